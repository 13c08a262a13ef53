// What lies in what among closed curves as they were drawn: some of them twice, some across others, some at another
// height. For boundaries that were prepared take tracenest.h.
#pragma once

#include <optional>
#include <vector>

#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceClassify.h"

struct SurroundedCurve {
  int number = 0;       // its place among the given curves
  int around = -1;      // the place here, before its own, of the smallest one that holds it or lies on it
  bool isCopy = false;  // a twin of that one
  Orientation direction = Orientation::None;
  std::optional<TraceCircle> circle;  // that it is
};

// Only what lies wholly in a curve of its own height is in it. Curves that are open, not level or without an area are
// left out.
std::vector<SurroundedCurve> trace_FindSurroundings(const std::vector<const Trace *> &curves);
// As if all were level, and at one height.
std::vector<SurroundedCurve> trace_FindSurroundingsFromAbove(const std::vector<const Trace *> &curves);

// Whether an open curve passes for an outline with a gap that nobody sees: of at most 2 % of its length, and half as
// wide as the curve.
bool trace_HasSmallGap(const Trace &curve);

// Whether two curves are circles with one centre as seen from above, even if copies of them were measured.
bool trace_AreConcentric(const std::optional<TraceCircle> &circle, const std::optional<TraceCircle> &other);

// Whether a closed curve is a rectangle along the axes as seen from above, as that round a sheet.
bool trace_FillsBox(const Trace &curve);
