/*
 * Builds the motions that open a round hole: a helix down, circles that clear the core, and a
 * spiral outwards. Helix and spiral share AppendTurns, which turns them into chords, while circles
 * are made from three points. HoleAxis::PointAt gives every position, so the pieces meet at the
 * same start angle and can follow one another without a gap. CountTurns goes the other way and
 * reads the number of turns from the finished points.
 */
#include "cfiles/passes/holes/TAHHolePocket.h"

#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/levels/tah.h"
#include "cfiles/trace/TraceMake.h"

namespace {

constexpr double kLeastPointsInTurn = 16, kMostPoints = 5e6;
constexpr double kUprightDegrees = 89.9;

struct Turning {
  double radius, z;
};

// Radius and height change evenly with the angle.
Status AppendTurns(MotionCode code, const HoleAxis &axis, Turning from, Turning to, int turns, TraceList &passes) {
  // A chord over the angle a strays from its circle by about r * a^2 / 8, solved here for a.
  // Radius 10 and tolerance 0.01 give 0.0894 radians, thus 71 points in a turn. The larger radius
  // decides, since there the chords stray most; the least number keeps small circles from becoming
  // coarse polygons.
  const double chordAngle = std::sqrt(8 * axis.tolerance / std::max(from.radius, to.radius));
  const double inTurn = std::max(std::ceil(kTwoPi / chordAngle), kLeastPointsInTurn), count = inTurn * turns;
  // Written as a negation so that a NaN is refused as well. A tolerance of 0 makes the count
  // infinite and ends here too, before a point is made.
  if (!(count <= kMostPoints)) return Status::BadArgument;
  Owned<Trace> trace = ring_Create<TracePoint>();
  for (int i = 0; i <= count; ++i) {
    const double radius = std::lerp(from.radius, to.radius, i / count), z = std::lerp(from.z, to.z, i / count);
    // The fmod brings the angle back to exactly 0 at each whole turn, so the last point stands at
    // the start angle without accumulated rounding.
    trace_AppendPoint(*trace, axis.PointAt(radius, z, std::fmod(i, inTurn) / inTurn));
  }
  bslist_Append(pass_Make(code, std::move(trace)), passes);
  return Status::Ok;
}

void AppendLine(MotionCode code, const Vec3 &from, const Vec3 &to, TraceList &passes) {
  if (Distance(from, to) > kPointTolerance) bslist_Append(trace_MakeLineNode(from, to), passes)->motionCode = code;
}

// Clears the floor inside `innerRadius` in circles, as far as the axis itself: however large the step-over, no pin is
// left there.
Status ClearCore(const HoleAxis &axis, const HoleFloor &floor, TraceList &passes) {
  int steps = 0;
  QX_TRY(tah_CountSteps(floor.innerRadius, floor.stepover, steps));
  // Inner radius 5 and step-over 2 give 5, 3, 1 and 0 for steps 0 to 3. At 0 the line reaches the
  // axis, and MakeCirclePass leaves out the circle.
  const auto at = [&](int step) { return std::max(floor.innerRadius - step * floor.stepover, 0.0); };
  for (int i = 1; i <= steps; ++i) {
    TAHHolePocket_MakeLinePass(axis.PointAt(at(i - 1), floor.z), axis.PointAt(at(i), floor.z), passes);
    TAHHolePocket_MakeCirclePass(axis, floor.z, at(i), passes);
  }
  // Back to the inner radius, where the levelling circle and the spiral begin.
  TAHHolePocket_MakeLinePass(axis.PointAt(at(steps), floor.z), axis.PointAt(at(0), floor.z), passes);
  return Status::Ok;
}

}  // namespace

Vec3 HoleAxis::PointAt(double radius, double z, double turns) const {
  const double angle = startAngle + (clockwise ? -kTwoPi : kTwoPi) * turns;
  return {centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle), z};
}

// One turn unrolled is a slope over the circumference: radius 5 at 3 degrees falls 31.4 * 0.0524,
// about 1.65. Near the upright the tangent grows without bound, so DBL_MAX stands for straight
// down, which MakeHelixPasses tests for.
double TAHHolePocket_PitchAtAngle(double radius, double degrees) {
  return degrees >= kUprightDegrees ? DBL_MAX : kTwoPi * radius * std::tan(degrees * kRadiansPerDegree);
}

Status TAHHolePocket_MakeHelixPasses(const HoleAxis &axis, const HoleHelix &helix, TraceList &passes) {
  const auto &[radius, top, bottom, pitch] = helix;
  if (top - bottom <= kPointTolerance) return Status::Ok;
  if (pitch == DBL_MAX || radius < kPointTolerance) {
    AppendLine(kPassCut, axis.PointAt(radius, top), axis.PointAt(radius, bottom), passes);
    return Status::Ok;
  }
  if (!(pitch > kPointTolerance)) return Status::BadArgument;
  int turns = 0;
  QX_TRY(tah_CountSteps(top - bottom, pitch, turns));
  // Whole turns share the height evenly, so the true pitch may be smaller than asked: a height of
  // 10 with pitch 3 takes 4 turns of 2.5.
  return AppendTurns(kPassHelix, axis, {radius, top}, {radius, bottom}, std::max(turns, 1), passes);
}

Status TAHHolePocket_MakeSpiralPass(const HoleAxis &axis, const HoleFloor &floor, TraceList &passes) {
  const auto &[z, inner, outer, stepover] = floor;
  // Tested before ClearCore, so that a bad step-over leaves the list as it was.
  if (!(stepover > kPointTolerance)) return Status::BadArgument;
  QX_TRY(ClearCore(axis, floor, passes));
  TAHHolePocket_MakeCirclePass(axis, z, inner, passes);
  if (outer - inner <= kPointTolerance) return Status::Ok;
  int turns = 0;
  QX_TRY(tah_CountSteps(outer - inner, stepover, turns));
  return AppendTurns(kPassSpiral, axis, {inner, z}, {outer, z}, std::max(turns, 1), passes);
}

void TAHHolePocket_MakeCirclePass(const HoleAxis &axis, double z, double radius, TraceList &passes) {
  if (radius < kPointTolerance) return;
  const auto at = [&](double turns) { return axis.PointAt(radius, z, turns); };
  bslist_Append(pass_Make(kPassCut, trace_MakeCircle3Points(at(0), at(1.0 / 3), at(2.0 / 3))), passes);
}

void TAHHolePocket_MakeLinePass(const Vec3 &from, const Vec3 &to, TraceList &passes) {
  AppendLine(kPassConnection, from, to, passes);
}

// Adds up the signed angles between neighbouring spokes. Each must be under half a turn, which the
// 16 or more points in a turn ensure. A spiral from the axis loses its first step, at most a
// sixteenth of a turn, and the rounding makes up for it.
int TAHHolePocket_CountTurns(const Vec3 &centre, const Trace &pass) {
  double angle = 0;
  Vec3 before = trace_FirstPosition(pass) - centre;
  for (const TracePoint &point : pass) {
    const Vec3 spoke = point.position - centre;
    // A spiral may begin on the axis, where rounding has the word.
    if (LengthXY(before) > kPointTolerance) angle += std::atan2(CrossXY(before, spoke), DotXY(before, spoke));
    before = spoke;
  }
  return static_cast<int>(std::lround(angle / kTwoPi));
}
