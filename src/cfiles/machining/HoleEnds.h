// At which of the chosen curves a hole begins. Every operation that makes holes asks here.
//
// The flat areas of a part outline a hole at its upper end, at its steps, and at its floor or lower end; whoever
// selects them all means one hole. And a circle may begin none: the part stands above the holes of its underside.
#pragma once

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
HoleEnd holeends_Of(const Vec3 &centre, const Trace &curve);

struct HoleThread {
  double pitch = 0;
  bool isExternal = false;  // it stands round a boss
};

struct HoleCut {
  double width = 0, depth = 0;
  bool skipsDoubles = true;  // makes a hole once where several curves give its place
  double wideFrom = 0;       // so far above the end of a hole the tool gets its width: a point is narrower
  std::optional<HoleThread> thread = {};
};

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
// lower end. Last, a thread is doubted that is far wider than one of the circles, or round a boss far narrower.
std::vector<Vec3> holeends_FindHoles(const Geom *part, const HoleCut &cut, std::vector<HoleEnd> ends);

// The way down to a hole leads through what is still standing above it. So of holes less than `reach` apart, seen from
// above, the upper one comes first.
void holeends_PutUpperFirst(double reach, std::span<Vec3> holes);
