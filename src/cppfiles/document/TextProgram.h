// The program that the user's desktop has for plain text.
//
// The desktop is asked for the program by the type of the text. xdg-open would go by the file's name, and give a
// machine program to whatever else ends in ".nc".
#pragma once

#include <string>
#include <vector>

// The command that shows the file; empty when the desktop has no such program. A program that works in a terminal gets
// one.
std::vector<std::string> desktop_CommandForText(const std::string &path);
