/*
 * Puts extra GOTOs into level moves that turn the table. post_LinearizeProgram takes the records
 * out and appends them again in order, with the new points before their target.
 * post_LinearizeSegment decides from which end to divide, and post_LinearizeStep lays the points,
 * with steps that grow with the radius.
 */
#include "ppg/engine/PostLinearize.h"

#include <cmath>
#include <optional>

#include "cfiles/base/geometry/bs.h"

namespace {

constexpr int kMostPoints = 100'000;

bool TurnsTheTable(const Vec3 &a, const Vec3 &b) {
  const bool level = bs_IsEqualTol(a.z, b.z, kPointTolerance) && DistanceXY(a, b) > kPointTolerance;
  // A move along a ray from the Z axis changes the radius alone: (1, 1) and (3, 3) both lie at 45
  // degrees, so it isn't divided.
  return level && std::abs(std::atan(a.y / a.x) - std::atan(b.y / b.x)) > kPointTolerance;
}

}  // namespace

ElemArray<Vec3> post_LinearizeStep(double tolerance, Vec3 point, const Vec3 &end) {
  ElemArray<Vec3> points;
  while (points.size() < kMostPoints) {
    // Half the chord whose arc rises by the tolerance: at radius 50 and tolerance 0.01 this gives
    // 0.9999, so a step of about 2.
    const double halfChordSquared = 2 * LengthXY(point) * tolerance - Square(tolerance);
    if (halfChordSquared <= 0) break;
    const double share = 2 * std::sqrt(halfChordSquared) / Distance(point, end);
    // Ends when the rest is shorter than a step. The negated test also stops on NaN, and a
    // distance of 0 makes the share infinite.
    if (!(share + kPointTolerance <= 1)) break;
    point = array_Append(Lerp(point, end, share), points);
  }
  return points;
}

ElemArray<Vec3> post_LinearizeSegment(double tolerance, const Vec3 &from, const Vec3 &to) {
  ElemArray<Vec3> points;
  if (TurnsTheTable(from, to)) {
    // Steps fit the radius at their inner end, so an inward move is laid from its end and then
    // reversed.
    const bool inward = DotXY(from, from) >= DotXY(to, to);
    points = inward ? post_LinearizeStep(tolerance, to, from) : post_LinearizeStep(tolerance, from, to);
    if (inward) array_Reverse(points);
  }
  array_Append(to, points);
  return points;
}

void post_LinearizeProgram(double tolerance, PostClProgram &program) {
  List<PostClRecord> source = std::move(program.records);
  std::optional<Vec3> previous;
  bool drilling = false;
  while (Owned<PostClRecord> record = bslist_PopHead(source)) {
    if (record->kind == PostClKind::Cycle) drilling = !postcl_IsCycleOff(*record);
    if (record->kind != PostClKind::Goto || drilling) {
      // A FEDRAT leaves the tool where it is. After other records, such as a CIRCLE, the next GOTO
      // may not be a straight line from the last point, so it goes in undivided.
      if (record->kind != PostClKind::Fedrat) previous.reset();
      bslist_Append(std::move(record), program.records);
      continue;
    }
    const Vec3 target = record->As<PostClGoto>();
    for (const Vec3 &point : post_LinearizeSegment(tolerance, previous.value_or(target), target)) {
      bslist_Append(postcl_NewRecord(PostClKind::Goto, point), program.records);
    }
    previous = target;
  }
}
