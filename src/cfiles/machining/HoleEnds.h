// Tells at which of the selected ends a hole begins. HoleCurves.h finds the ends in the selected curves.
//
// A hole in a part has a curve at its upper end, at each of its steps, and at its floor or lower end. Whoever selects
// them all means one hole. And at some circles no hole begins: the part covers the holes of its underside.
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

// Gets the holes that are made, and asks the user about depths that don't suit the block or the other operations.
using HoleDepthJudge = std::function<void(const HoleCut &cut, std::span<const Vec3> holes)>;

// The length of metal in the way of a tool above which the user is asked.
double holeends_WorthAQuestion();

// How far apart two ends on one axis may lie, seen from above. Steps are drawn a little off it.
double holeends_AxisTolerance();

// Returns the centres at which holes begin, in the order of the ends.
//
// Ends on one axis are one hole, which begins at the uppermost. But where a drill comes out of the part and enters it
// again farther down, as in the lower arm of a fork, another hole begins, unless the upper hole is deep enough to go in
// there, too. Without a part there is only the uppermost.
//
// Circles that the part covers, anywhere within the width of the cut, are left out, with a remark. If it covers all
// selected holes, all stay, and the user is asked.
//
// The user is also asked about
// - holes whose centre may lie beside their axis
// - with a part: holes that begin at their own floor or lower end, or at the bottom of the part
// - with a part: holes that are less deep or narrower in it than they are cut
// - without a part: holes that a drill seems only to spot, but makes far wider than they are drawn
// - without a part: holes that are drawn narrower than the cut, if others have its width and none gets a thread
// - an inside thread that is far wider than one of the circles, or an external one that is far narrower
std::vector<Vec3> holeends_FindHoles(const Geom *part, const HoleCut &cut, std::vector<HoleEnd> ends);

// Puts the upper one of two holes first if they are no more than `reach` apart, seen from above. If the lower one came
// first, the way down to it would lead through material that the upper one removes.
void holeends_PutUpperFirst(double reach, std::span<Vec3> holes);
