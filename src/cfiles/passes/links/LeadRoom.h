// Where a lead from the side may go: the regions that the passes keep to, and what lies within `reach` of them. What
// the user left out of these may hold a clamp. Seen from above. The regions must stay as they are meanwhile.
#pragma once

#include <span>

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/trace/regions/tracenest.h"

class LeadRoom {
 public:
  LeadRoom(const NestTree &regions, double reach);

  bool Holds(std::span<const Vec3> way) const;

 private:
  double RoomAt(const Vec3 &point) const;
  bool HoldsLine(const Vec3 &from, const Vec3 &to) const;

  const double reach;
  std::vector<RegionClassifier> areas;
  const CurveIndex borders;
};
