/*
 * Compares moves with the heights at which the tool comes to rest on the part. The collision
 * checks cut a shape or a stroked trace into moves and give each to MoveCollides; those for
 * heights and sides collect positions through ForEachContact instead. Every check sets its own
 * line on the shared projector, so none depends on the one before, but two must not be interleaved
 * on the same projector.
 */
#include "cfiles/passes/links/LeadChecks.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/machining/RapidBend.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

// Shows `visit` the valid positions along a line.
template <class Visit>
Status ForEachContact(const Vec3 &from, const Vec3 &to, LineProjector &projector, Visit &&visit) {
  proj_SetLine(from, to, projector);
  // The projector's own sink is only set aside. The temporary one refers to locals of this call,
  // so no return may come before the old one is back; hence the status is kept and handed on last.
  PositionSink owners = std::exchange(projector.append, [&](const ToolPosition &position) {
    if (position.valid) visit(position);
    return Status::Ok;
  });
  const Status status = status_Guard([&] { return proj_ProjectLine(projector); });
  projector.append = std::move(owners);
  return status;
}

// Tests the exact worst place of the move, not samples, which would add their own tolerance.
Status MoveCollides(const Vec3 &from, const Vec3 &to, LineProjector &projector, bool &collides) {
  proj_SetLine(from, to, projector);
  QX_TRY(proj_PrepareLine(projector));
  const double tolerance = projector.projection->tolerances.Mean();
  const auto isSunk = [&](const Vec3 &tip) {
    const ToolPosition rest = proj_PositionAt(projector, InXY(tip));
    // Where the tool touches nothing there is no valid rest, and nothing to sink into. With a
    // tolerance of 0.01 and a tip at 5, a rest at 5.02 collides and one at 5.005 does not.
    return rest.valid && rest.tip.z > tip.z + tolerance;
  };
  const auto standingAt = [](const Vec3 &tip) { return ToolPosition{.query = InXY(tip), .tip = tip, .valid = true}; };
  // The way between is searched only if both ends are free. For that search the ends pose as
  // positions of the tool.
  collides =
      isSunk(from) || isSunk(to) || proj_FindCut(projector, standingAt(from), standingAt(to), tolerance).has_value();
  return Status::Ok;
}

Status IsSunkAt(const Vec3 &tip, LineProjector &projector, bool &isSunk) {
  // A line without length serves to ask about a single place.
  proj_SetLine(tip, tip, projector);
  QX_TRY(proj_PrepareLine(projector));
  const ToolPosition rest = proj_PositionAt(projector, InXY(tip));
  isSunk = rest.valid && rest.tip.z > tip.z + projector.projection->tolerances.Mean();
  return Status::Ok;
}

// Whether the tool stands in the part, and not just a hair too near to a wall: beside an upright wall a hair is as deep
// as the wall is high. So the tool counts as free if moving it by the tolerance to some side would free it.
Status LeansIn(const Vec3 &tip, LineProjector &projector, bool &leansIn) {
  constexpr int kSides = 8;
  QX_TRY(IsSunkAt(tip, projector, leansIn));
  // Each try overwrites the result, so the loop stops at the first free place. The tool leans in
  // only if its own place and all eight around it are sunk.
  for (int side = 0; side < kSides && leansIn; ++side) {
    const double angle = kTwoPi * side / kSides;
    const Vec3 way = Vec3{std::cos(angle), std::sin(angle), 0} * projector.projection->tolerances.Mean();
    QX_TRY(IsSunkAt(tip + way, projector, leansIn));
  }
  return Status::Ok;
}

// Where a move leaves the circle about `centre`, seen from above; its end lies outside.
Vec3 OutsideOf(const Vec3 &centre, double radius, const Vec3 &from, const Vec3 &to) {
  const Vec3 start = from - centre, way = to - from;
  // Solves a*t*t + 2*b*t + c = 0 for the share t of the move and takes the larger root, the way
  // out. For radius 4 and a move from 1 to 11 through the centre's axis, a is 100, b 10 and c -15,
  // so t is 0.3 and the exit lies at 4. A start on or outside the circle is returned as it is,
  // which also covers a radius of 0.
  const double a = DotXY(way, way), b = DotXY(start, way), c = DotXY(start, start) - Square(radius);
  return c >= 0 ? from : Lerp(from, to, (std::sqrt(b * b - a * c) - b) / a);
}

LeadShape PolylineOf(const Trace &trace, const LineProjector &projector) {
  // Chords at a quarter of the tolerance leave most of it to the comparison with the part.
  const Owned<Trace> stroked = trace_StrokeArcs(projector.projection->tolerances.Mean() / 4, trace);
  LeadShape points;
  for (const TracePoint &point : *stroked) points.push_back(point.position);
  return points;
}

Status LastContact(const Vec3 &from, const Vec3 &to, LineProjector &projector, ToolPosition &last) {
  // Without any contact the height stays at the lowest value, so that such a side counts as lower
  // than any that touches.
  last.tip.z = -DBL_MAX;
  return ForEachContact(from, to, projector, [&](const ToolPosition &position) { last = position; });
}

}  // namespace

Status passlink_CreateProjector(Projection &projection, Owned<LineProjector> &projector) {
  return proj_CreateLineProjector(
      projection, [](const ToolPosition &) { return Status::Ok; }, {}, projector);
}

Status passlink_ShapeCollides(bool skipNearFirst, std::span<const Vec3> points, LineProjector &projector,
                              bool &collides) {
  const double skipped = skipNearFirst ? passlink_Margin(projector.projection->tolerances) : 0;
  bool found = false;
  for (std::size_t i = 1; i < points.size() && !found; ++i) {
    const Vec3 &from = points[i - 1], &to = points[i];
    // A move without length in plan would make OutsideOf divide by zero.
    if (DistanceXY(from, to) < kZeroTolerance) continue;
    if (DistanceXY(points[0], to) >= skipped) {
      // The end lies outside the skipped circle, so the move is tested from where it leaves the
      // circle.
      QX_TRY(MoveCollides(OutsideOf(points[0], skipped, from, to), to, projector, found));
    } else if (DistanceXY(points[0], from) > skipped) {
      // The move runs into the circle. Seen backwards it leaves it, which gives the same outer
      // part. A move with both ends inside is not tested here.
      QX_TRY(MoveCollides(OutsideOf(points[0], skipped, to, from), from, projector, found));
    }
  }
  collides = found;
  return Status::Ok;
}

Status passlink_LeadCollides(std::span<const Vec3> shape, LineProjector &projector, bool &collides) {
  QX_TRY(passlink_ShapeCollides(true, shape, projector, collides));
  const double skipped = passlink_Margin(projector.projection->tolerances);
  // The first check left out the surroundings of the first point. The points that follow it within
  // the margin are tried here with the milder test, up to the first one beyond.
  for (std::size_t i = 1; i < shape.size() && !collides && DistanceXY(shape[0], shape[i]) <= skipped; ++i) {
    QX_TRY(LeansIn(shape[i], projector, collides));
  }
  return Status::Ok;
}

Status passlink_TraceCollides(const Trace &trace, LineProjector &projector, bool &collides) {
  return passlink_ShapeCollides(false, PolylineOf(trace, projector), projector, collides);
}

Status passlink_TraceCollidesAwayFromEnd(TraceEnd skipped, const Trace &trace, LineProjector &projector,
                                         bool &collides) {
  LeadShape points = PolylineOf(trace, projector);
  // Only the surroundings of the first point can be skipped, so the end to skip is brought to the
  // front.
  if (skipped == TraceEnd::End) std::ranges::reverse(points);
  return passlink_ShapeCollides(true, points, projector, collides);
}

Status passlink_MaxHeightAlongLine(const Vec3 &a, const Vec3 &b, LineProjector &projector, double &height) {
  double highest = -DBL_MAX;
  QX_TRY(ForEachContact(a, b, projector, [&](const ToolPosition &at) { highest = std::max(highest, at.tip.z); }));
  height = highest;
  return Status::Ok;
}

Status passlink_RaiseOverBend(const Vec3 &from, const Vec3 &to, LineProjector &projector, double &height) {
  const std::optional<Vec3> bend = rapid_FindBend(from, to);
  if (!bend) return Status::Ok;
  double before = 0, after = 0;
  QX_TRY(passlink_MaxHeightAlongLine(from, *bend, projector, before));
  QX_TRY(passlink_MaxHeightAlongLine(*bend, to, projector, after));
  // The old height takes part, so it is never lowered, and a leg without contact adds only
  // -DBL_MAX.
  height = std::max({height, before, after});
  return Status::Ok;
}

Status passlink_ChooseLeadSide(const PassEnd &end, LineProjector &projector, LeadSide &side) {
  // Points to the left of the pass, seen from above. For an upright pass it is zero; both looks
  // then find the same, and the choice falls on the left.
  const Vec3 step = UnitOrZero(Cross(kAxisZ, end.direction)) * (2 * projector.projection->tolerances.Mean());
  ToolPosition left, right;
  QX_TRY(LastContact(end.point, end.point + step, projector, left));
  QX_TRY(LastContact(end.point, end.point - step, projector, right));
  // Equal heights do not tell the sides apart, so the place of the contact beside the tip decides
  // instead.
  const bool level = left.valid && bs_IsEqualTol(left.tip.z, right.tip.z, kPointTolerance);
  const bool toRight = level ? DotXY(step, left.contact - left.tip) < 0 : left.tip.z > right.tip.z;
  side = toRight ? LeadSide::Right : LeadSide::Left;
  return Status::Ok;
}
