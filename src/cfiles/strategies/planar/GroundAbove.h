// What the tool has cut beside a profile on the level above. A lead that leaves it meets stock that no level has taken
// off, and cuts all of that at once.
//
//   const GroundAbove above(level, radius);
//   if (!above.Holds(lead, tolerance)) ...
#pragma once

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/levels/tah.h"

class GroundAbove {
 public:
  // Of that level's passes and leads, which must outlive it and stay as they are.
  GroundAbove(const ZLevel &level, double toolRadius);

  // Whether the tool stays there all along a way. It may leave it by the tolerance.
  bool Holds(const Trace &way, double tolerance) const;
  // Takes off an open pass what leads away from there at its ends, as round something that breaks it. One that lies
  // elsewhere all along stays.
  void CutBack(double tolerance, Owned<Trace> &pass) const;

 private:
  std::vector<Vec3> PlacesOn(const Trace &way) const;
  bool Holds(const Vec3 &place, double tolerance) const;

  const double radius;
  const CurveIndex ways;
};
