// At which of the selected ends a hole begins. HoleCurves.h finds the ends in the selected curves.
//
// The flat areas of a part outline a hole at its upper end, at its steps, and at its floor or lower end; whoever
// selects them all means one hole. And a circle may begin none: the part stands above the holes of its underside.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "cfiles/mesh/geom.h"

struct HoleEnd {
  Vec3 centre;
  double radius = 0;       // how far the curve lies from there
  bool isCircle = false;   // any other curve only gives the place
  bool isOffAxis = false;  // perhaps: the curve is neither level nor round, as the edge of half a wall or chamfer
};

struct HoleThread {
  double pitch = 0;
  bool isExternal = false;  // it stands round a boss
};

struct HoleCut {
  double width = 0, depth = 0;
  bool skipsDoubles = true;  // makes a hole once where several curves give its place
  double wideDepth = depth;  // so deep the tool has its width: a point is narrower. Below 0: only above the hole
  bool onlyMarks = false;    // a centre drill: what is above its cone stays out of the hole
  std::optional<HoleThread> thread = {};
  bool needsHole = false;    // taps, reamers, thread mills and boring bars can't make it
  bool addsToolTip = false;  // the user's choice, for a drill whose point is as wide as it is
};

// Told of the holes that are made. It knows what the block and the other operations say of their depth.
using HoleDepthJudge = std::function<void(const HoleCut &cut, std::span<const Vec3> holes)>;

// So much metal in the way of a tool is worth a question.
double holeends_WorthAQuestion();

// So far apart two ends are still on one axis: steps are drawn a little off it.
double holeends_AxisTolerance();

// The centres at which holes begin, in the order of the ends. Those that may lie beside their axis are doubted.
//
// Of the ends on one axis only the uppermost counts, and those at which a drill enters the part again after it has come
// out of it, as in the lower arm of a fork. Without a part it never does, nor where the hole above is so deep that it
// has gone in there already.
//
// Then the part tells what each circle is. Holes that it stands above, anywhere within the cut's width, are left out,
// with a remark; where there are no others they stay and are doubted. So are holes that begin at their own floor or
// lower end, and such as the part has less deep, or narrower, than they are cut. Without a part those are doubted that
// a drill seems to spot, and makes far wider than they are drawn; else those that are drawn narrower than the cut,
// where others have its width and none gets a thread. Last, a thread is doubted that is far wider than one of the
// circles, or round a boss far narrower.
std::vector<Vec3> holeends_FindHoles(const Geom *part, const HoleCut &cut, std::vector<HoleEnd> ends);

// The way down to a hole leads through what is still standing above it. So of holes less than `reach` apart, seen from
// above, the upper one comes first.
void holeends_PutUpperFirst(double reach, std::span<Vec3> holes);
