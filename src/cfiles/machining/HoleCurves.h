// Which of the selected curves are holes, and where each hole begins. Drilling, tapping, boring, hole pocketing and
// thread milling all ask here.
//
//   const std::vector<Vec3> holes = holecurves_Find(curves, HoleTool::Drill, cut, part);
//
// Where a hole begins:
//
//   curve                 drilled                milled
//   point                 there                  there
//   circle                at its centre          in its middle (*)
//   other closed curve    in its middle (*)      in its middle (*)
//   arc                   at its centre          at its first point
//   other open curve      at its first point     at its first point
//
//   (*) at the height of the curve's first point. On a sloping circle that isn't the height of the centre.
//
// Which curves are holes:
//
// - With a part, the part tells: see HoleEnds.h.
// - Without a part the curves are a drawing, and the user may have selected all of it. A curve that holds another one
//   beside its middle is an outline, and no hole. But a circle in another curve is a hole, whatever it holds. If a
//   drawing with outlines has points or round curves inside other curves, only points and round curves are holes: the
//   rest are letters, grooves, and panels without holes. If it has none, each curve except the outlines is a hole,
//   because pockets are drilled before they are milled.
// - For an external thread every curve is a boss. Neither the part nor the other curves change that.
//
// In each case, curves on one axis usually are one hole, and the user is asked about doubtful holes: see
// holeends_FindHoles.
#pragma once

#include <vector>

#include "cfiles/machining/HoleEnds.h"

enum class HoleTool { Drill, Mill };

// Returns where the holes begin, in the order of their curves. `part` is null if there is only a drawing.
std::vector<Vec3> holecurves_Find(const std::vector<const Trace *> &curves, HoleTool tool, const HoleCut &cut,
                                  const Geom *part);
