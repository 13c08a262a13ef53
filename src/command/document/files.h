// The commands that need no mouse declare themselves in this folder: files.cpp, post.cpp, operations.cpp, part.cpp.
// Here is what others need of the files' side.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "CmdTargets/files/PartFormats.h"
#include "classlib/FileDialog.h"

// The last four part files, the newest first. They live in the profile, which is stored at once.
std::vector<std::string> RecentFiles();
void AddRecentFile(const std::string &path);

// The save dialog of a part file.
std::optional<std::string> AskPartSavePath(const std::string &proposed);

// Begins in the folder and with the format of the last file, which it notes.
std::optional<std::string> AskToImport(const QString &title, ImportUse use, std::string &last);

// For an open dialog: all formats at once, then each.
std::vector<FileKind> FileKindsFor(ImportUse use);
