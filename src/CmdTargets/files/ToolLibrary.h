// The tool library (*.csv): a version line, a line of column names, and one line for each tool.
//
//   Version: 5.000000
//   ToolType,Name,Type,Holder Diameter,Holder Length,Shank Diameter,Diameter,Corner Radius,...
//   MILL,Ball 6,BALL,30.000000,45.000000,6.000000,6.000000,3.000000,...
//
// A field may stand in quotation marks, as spreadsheets write a field with a comma; a mark in the field is then
// doubled. A file of any other version, or of none, lacks the columns of holder, shank and tip. The file names no unit.
// In a number a comma counts as a point.
//
// Tables may be typed by hand. Capitals matter only in the first column, and a type may be called as on its button in
// Create/Select Tool. A mill of an unknown type gets the shape that follows from its dimensions. Texts may be UTF-8.
#pragma once

#include <functional>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/toolpath/tools/Tool.h"

// Commas and line breaks in texts become blanks.
Status toollibrary_Write(OutputFile &file, const ToolList &tools);

// The outline of a user-defined mill, from the file that its line names; null when that can't be read.
using ProfileReader = std::function<Owned<Trace>(const std::string &path)>;

// `faultyLines` gets the number of tool lines that gave no tool; a remark names the first number in each that
// can't be read. All other lines are ignored. If no tool was read, and lines have other separators than commas, a
// remark says so.
Status toollibrary_Read(InputFile &file, const ProfileReader &readProfile, ToolList &tools, int &faultyLines);
