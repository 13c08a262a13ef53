// The ground of the part beneath an operation's curves: how deep it may go there, and what its islands are.
//
//   double ground = 0;
//   QX_TRY(ground_HighestInside(region, toolRadius, *probe, ground));
//
// A probe is a projection of a thin flat tool. It is dropped so closely that nothing slips through between two places,
// however thin. Places over nothing have no ground; where there is no other, the height is -DBL_MAX. All fail as the
// projection does.
#pragma once

#include "cfiles/contact/projection/projline.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/trace/regions/tracenest.h"

// The middles of so many stretches of equal length, on the curve itself.
std::vector<CurvePoint> ground_PlacesAlong(const Trace &curve, int count);

// Which way the part steps up across a curve, along most of it.
enum class GroundStep { None, UpToTheLeft, UpToTheRight };

struct GroundAcross {
  GroundStep step = GroundStep::None;
  bool isClear = false;     // nearly everywhere, unlike on a slope
  bool isEven = true;       // nowhere higher on one side
  double lowest = DBL_MAX;  // ground on either side
};

// The probe, whose radius is at most `halfWidth`, is dropped twice that from the curve. Where that shows no step, as
// behind a thin rib, it looks nearer.
Status ground_LookAcross(const Trace &curve, double halfWidth, LineProjector &probe, GroundAcross &across);

// How far a curve may be drawn above or below the ground that it is meant for.
double ground_Hair();

// Up to which side the part ends at a curve that was drawn at `height`: it is as high there, but for a hair, and lower
// on the other side, however short that stretch is. None where it ends nowhere.
Status ground_FindEdge(const Trace &curve, double height, double halfWidth, LineProjector &probe, GroundStep &edge);

// Finds the highest ground within the area and outside its islands.
// - The ground must be at least `margin` away from all these curves. So walls and slopes along them don't count, nor
//   what a curve that was drawn too large takes in. Where the curves are too near to each other for that, the middle
//   between them counts.
// - Steep slopes that rise to a curve are walls, however wide they are. In the middle between near curves, gentle
//   slopes that rise to a curve are walls, too.
// - Level ground also counts nearer to the curves: at the foot of a wall, and where it ends at the curve, as the top of
//   a thin wall does.
// - A gap beside an island that is narrower than twice the margin only counts when there is no other ground.
Status ground_HighestInside(const NestNode &area, double margin, Projection &probe, double &height);

// What a tool sweeps that runs along a curve.
struct SweptGround {
  double from = 0, to = 0;             // distances from the curve
  std::vector<const Trace *> outside;  // parts beside it that the tool keeps clear of, on the right of their curves
};

// The same on one side of a curve. Where there is nothing from `from` on, nearer level ground counts. A closed curve
// that has no such room inside is taken as an area.
enum class GroundSide { Left, Right };
Status ground_HighestBeside(const Trace &curve, GroundSide side, const SweptGround &swept, Projection &probe,
                            double &height);
