// Writes the records of a toolpath as APT CL text, the input of the post-processor. cls_WriteAptOperation
// (machining/clsop.h) puts an operation's opening lines in front and fills in the settings.
//
// Markers become FEDRAT and RAPID lines where the speed changes. A GOTO that repeats the line before it is left out.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>

#include "cfiles/base/OutputFile.h"
#include "cfiles/toolpath/cls.h"

struct AptSettings {
  bool metric = true;
  std::optional<ClsFeeds> feeds;
  double zTranslationPercent = 100;  // of the cut feed
  // Whether the post takes a helix or a spiral as its two records; else it gets the points.
  bool helixRecords = false, spiralRecords = false;
  bool toolChanged = true;  // else LOADTL is left out
  // Whole lines, with their line ends.
  std::string linesAfterMode, linesAfterToolChange;
  // For a head that tilts about a pivot this far above the tip: positions are written in the machine's frame.
  std::optional<double> pivotLength;
  // The first GOTO also turns the rotary axes, as a GOTO5AX.
  std::optional<std::pair<ClsRotaryAngle, ClsRotaryAngle>> firstGotoAngles;
};

// Whether a marker or a paint record asks for a feed. Without feeds only transfers can be written, as RAPID.
bool cls_NeedsFeeds(const ClsToolpath &toolpath);

// NullReference, and nothing is written, when feeds are needed and missing; NoValidData for a number that is not
// finite; WriteFailed.
Status cls_WriteAptRecords(const AptSettings &settings, const ClsToolpath &toolpath, OutputFile &file);

// Pieces of lines, without line ends.

// "TLCHPT/1.000000,2.000000,3.000000"
std::string cls_AptPoints(std::string_view word, std::initializer_list<Vec3> points);
// "MSYS/" with the origin and the three axes.
std::string cls_AptFrame(const CoordFrame &msys);
// "90.000000,CCLW"
std::string cls_AptAngle(const ClsRotaryAngle &angle);
// "AAXIS,"; empty for an axis without a name.
std::string_view cls_AptAxisWord(ClsTableAxis axis);
// "MMPM" or "IPM"
std::string_view cls_FeedUnitWord(bool metric);
// What follows "CYCLE/". A countersink tells the tool's tip angle, in degrees.
std::string cls_AptCycleText(const ClsCycle &cycle, double feed, double tipAngle);
// With spaces for its line breaks, so that no part of a user's text is taken for a statement.
std::string cls_AptOneLine(std::string_view text);
