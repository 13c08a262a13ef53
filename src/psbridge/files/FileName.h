// The names of the kernel's files.
#pragma once

#include <string>
#include <string_view>

// How the header of a written file calls them; "unknown" for others.
std::string_view filename_KindName(int kind);
std::string_view filename_FormName(int form);

// The path for a key; empty when it is no sound one. Schema files are in the folder that P_SCHEMA names.
std::string filename_ForWriting(int kind, int form, std::string_view key);
// The same path, but of the file that is there, in whatever case, if there is one.
std::string filename_ForReading(int kind, int form, std::string_view key);
