/*
 * Cuts typed counts to whole numbers within the limit of a run, and adds single pattern items as
 * circles or points.
 */
#include "command/cad/points/PointItems.h"

std::optional<int> CountOf(double typed) {
  return std::abs(typed) <= kMostNewCurves ? std::optional(static_cast<int>(typed)) : std::nullopt;
}

Status PatternCommand::AddItem(const PointItems &items, const Vec3 &place, TraceList &curves) const {
  if (items.circles) return AddCircle(place, items.radius, curves);
  return Add(trace_MakePointNode(place), curves);
}
