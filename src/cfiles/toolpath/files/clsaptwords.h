// Pieces of the lines of APT CL text, without line ends. Numbers have six decimals.
#pragma once

#include <initializer_list>

#include "cfiles/toolpath/clsrecord.h"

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
