// The tool library (*.csv): a version line, a line of column names, and one line for each tool.
//
//   Version: 5.000000
//   ToolType,Name,Type,Holder Diameter,Holder Length,Shank Diameter,Diameter,Corner Radius,...
//   MILL,Ball 6,BALL,30.000000,45.000000,6.000000,6.000000,3.000000,...
//
// A field may stand in quotes, as spreadsheets write one with a comma; a mark in it is then doubled. Any other version,
// or none, lacks the columns of holder, shank and tip. The file names no unit. In a number a comma counts as a point.
//
// For tables typed by hand capitals matter only in the first column, and a type may be called as on its button. A mill
// of an unknown type is what its dimensions make. Texts may be UTF-8.
#pragma once

#include <functional>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/toolpath/tools/Tool.h"

// Commas and line breaks in texts become blanks.
Status toollibrary_Write(OutputFile &file, const ToolList &tools);

// The outline of a user-defined mill, from the file that its line names; null when that can't be read.
using ProfileReader = std::function<Owned<Trace>(const std::string &path)>;

// `faultyLines` counts the lines that should have given a tool and did not; a remark names each number that can't be
// read. All other lines are passed over, and a remark says so when they are those of a table without commas.
Status toollibrary_Read(InputFile &file, const ProfileReader &readProfile, ToolList &tools, int &faultyLines);
