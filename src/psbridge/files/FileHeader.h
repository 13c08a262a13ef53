// The text header in front of the kernel's files.
#pragma once

#include <cstdio>
#include <string>
#include <string_view>

// The header of a file that is to be written, up to where the file's data begin. `data` is the kernel's own text for
// the header: each part of it that ends in ';' gets a line.
std::string fileheader_Text(int kind, int form, std::string_view key, std::string_view path, std::string_view data);

// Passes over the header of a file that is read from its start, if it has one. False when reading fails.
bool fileheader_Skip(std::FILE *file);
