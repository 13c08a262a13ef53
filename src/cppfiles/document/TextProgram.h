// The program that the user's desktop has for plain text.
//
// It is asked for by the type: xdg-open goes by a file's name, and gives a machine program to whatever else ends in
// ".nc".
#pragma once

#include <string>
#include <vector>

// What to start to see the file; empty when the desktop has no such program. One that works in a terminal gets one.
std::vector<std::string> desktop_CommandForText(const std::string &path);
