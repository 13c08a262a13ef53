// Names of files that aren't UTF-8, as older systems left them on a memory stick or in an archive.
//
// Within the program every path is UTF-8; there such a name is read as code page 1252. Both ways give back what went
// in.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// From bytes that the system gave us: an argument, an entry of a folder.
std::string diskname_ToPath(std::string_view bytes);

// What the system knows the file or folder by: `path` itself, unless only the other name is there.
std::string diskname_Find(const std::string &path);

// The plain files of a folder that have such names, as the program writes them, in order.
std::vector<std::string> diskname_ListOld(const std::string &folder);
