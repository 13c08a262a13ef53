// Tools for tests, benchmarks and lab.
#pragma once

#include <string_view>

#include "cfiles/toolpath/tools/Tool.h"

// A milling tool from a short text; null when the text makes none. Sizes are diameters, angles degrees from the axis:
//
//   flat:10    ball:10    bull:10:2 (corner radius)    taper:6:10 (angle)    taper:6:10:1 (angle, corner radius)
//   lollipop:10:4 (neck)    face:50 (half as wide above its flutes)
//   dovetail:10:30 (angle; short flutes leave it a neck)
Owned<MillToolRecord> ParseTool(std::string_view text, double fluteLength = 50);

// The same, or one of:
//
//   thread:10:1.5 (pitch)    drill:6 (118 degrees)    drill:6:180 (its point)    center:8:3 (length of the pilot)
//   reamer:6    tap:6:1 (pitch)    bore:20    backbore:20
Owned<ToolEntry> ParseToolEntry(std::string_view text, double fluteLength = 50);

// A twist drill with a point of 118 degrees.
Owned<DrillToolRecord> MakeDrill(double diameter);

// Above the flutes, and so much longer than these.
Status GiveShank(double diameter, double length, MillToolRecord &tool);
Status GiveInserts(double width, MillToolRecord &tool);

// The holder begins `reach` above the tip; longer flutes are cut short.
Status MountInHolder(HolderSize holder, double reach, ToolEntry &tool);
