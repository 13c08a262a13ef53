/*
 * Trims the passes along one wall so that they stay clear of neighbouring closed curves. An index
 * finds the curves that are near, and IsPartBeside then tells by their orientation which of them
 * bound a part. KeepOff cuts the passes back in turn from the wall's own curve, from parts that
 * rise above the level, and from taller parts at a wider distance. Open curves trim nothing; the
 * places behind them are collected instead. Groups of taller curves are made on first use and
 * kept, so KeepOff and Block change the object.
 */
#include "cfiles/strategies/planar/operations/OtherProfiles.h"

#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

double TopOf(const Trace &curve) { return trace_FirstPosition(curve).z; }

// One point of `curve` settles the side, which is enough only because intersecting curves are
// refused. A counterclockwise `other` has its inside on the left, so `curve` must lie inside it;
// round a clockwise one it must lie outside.
bool IsPartBeside(const Trace &curve, const Trace &other) {
  if (&other == &curve || !trace_IsClosedXY(other)) return false;
  const bool inside = trace_ClassifyPoint(trace_FirstPosition(curve), other) == Containment::Inside;
  return inside != (trace_GetOrientation(other) == Orientation::Clockwise) && !trace_Intersects(other, curve);
}

// The middles of what a tool takes behind a line that it comes nearer to than its reach, but not round the line's ends.
void AppendTakenBehind(const Trace &line, double reach, const Trace &pass, std::vector<Vec3> &taken) {
  const CurveIndex index({&line});
  const auto isEnd = [&](const Vec3 &foot) {
    return std::min(DistanceXY(foot, trace_FirstPosition(line)), DistanceXY(foot, trace_LastPosition(line))) <=
           kPointTolerance;
  };
  // Gives how far the tool may go on without coming within its reach.
  const auto look = [&](const Vec3 &tip) {
    const auto [element, foot, distance] = index.NearestTo(tip);
    // Near an end this may be negative. The least step of the loop below then carries the tool on.
    if (distance >= reach || isEnd(foot.point)) return distance - reach;
    const Vec3 behind = RightOf(foot.tangent);
    // With a reach of 5 and the tip 3 to the left of the line, the tool takes 2 behind it, and the
    // middle lies (5 - 3) / 2 = 1 behind.
    const Vec3 middle = foot.point + behind * ((reach + DotXY(tip - foot.point, behind)) / 2);
    taken.push_back({middle.x, middle.y, tip.z});
    return 0.0;
  };
  constexpr double kMostSteps = 10'000;  // a slip may make a line that never ends
  const Owned<Trace> chords = trace_StrokeArcs(reach / 8, pass);
  for (const TraceElement &element : trace_Elements(*chords)) {
    const double length = trace_ElementLength(element), leastStep = std::max(reach / 4, length / kMostSteps);
    for (double done = 0; done < length;) {
      // The distance to the line can't shrink by more than the tool moves, so a step as long as
      // the gap skips no contact.
      done += std::max(look(Lerp(element.Start(), element.End(), done / length)), leastStep);
    }
  }
}

}  // namespace

OtherProfiles::OtherProfiles(double cutTolerance, const Traces &curves) : tolerance(cutTolerance), all{curves} {}

void OtherProfiles::Group::AppendNear(const Trace &trace, double distance, const Trace &own, Traces &parts) const {
  // The index counts in the order of `curves`, so its numbers select from that list. Several
  // passes may be near one part, which is added once.
  for (const int i : index.CurvesNearer(trace, distance)) {
    if (!std::ranges::count(parts, curves[i]) && IsPartBeside(own, *curves[i])) parts.push_back(curves[i]);
  }
}

Traces OtherProfiles::Group::PartsNear(const TraceList &passes, double distance, const Trace &own) const {
  Traces parts;
  for (const TraceListNode &pass : passes) AppendNear(*pass.trace, distance, own, parts);
  return parts;
}

Traces OtherProfiles::Beside(const Trace &curve, double distance) const {
  Traces parts;
  all.AppendNear(curve, distance, curve, parts);
  return parts;
}

Traces OtherProfiles::Facing(const Trace &curve, double distance) const {
  Traces parts = Beside(curve, distance);
  // The test is made the other way round, too. An open `curve` fails it for every part, so the
  // result is then empty.
  std::erase_if(parts, [&](const Trace *part) { return !IsPartBeside(*part, curve); });
  return parts;
}

// Whether passes come back to their own wall, as the outer ones of several do beside a pass that goes round something
// else.
bool OtherProfiles::ComeBack(const ProfileWall &wall, const TraceList &passes) const {
  const auto comesBack = [&](const TraceListNode &pass) {
    const std::vector<int> near = all.index.CurvesNearer(*pass.trace, wall.distance - 2 * tolerance);
    return std::ranges::any_of(near, [&](int i) { return all.curves[i] == &wall.curve; });
  };
  return trace_IsClosedXY(wall.curve) && std::ranges::any_of(passes, comesBack);
}

const OtherProfiles::Group &OtherProfiles::TallerThan(const Trace &curve) {
  // The key is the exact height, so curves with equal tops share one group. References into the
  // map stay valid when more groups are added.
  const auto [found, isNew] = taller.try_emplace(TopOf(curve));
  if (isNew) {
    const auto isTaller = [&](const Trace *other) { return TopOf(*other) > TopOf(curve) + kPointTolerance; };
    Traces curves;
    std::ranges::copy_if(all.curves, std::back_inserter(curves), isTaller);
    found->second = {curves};
  }
  return found->second;
}

Status OtherProfiles::KeepOff(const ProfileWall &wall, double &nextTop, TraceList &passes) {
  const double hair = tolerance / 2;
  const auto keepClearOf = [&](const Traces &parts, double distance) {
    return parts.empty() ? Status::Ok : TraceProfile_KeepClearOf(parts, distance, hair, passes);
  };
  // With a distance of 5 and a tolerance of 0.01, passes count as coming back below 4.98, and are
  // then kept 4.995 away. Passes at their proper distance are left alone.
  if (ComeBack(wall, passes)) QX_TRY(keepClearOf({&wall.curve}, wall.distance - hair));

  Traces parts = all.PartsNear(passes, wall.distance - hair, wall.curve);
  std::erase_if(parts, [&](const Trace *part) {
    const bool isBelow = TopOf(*part) <= wall.levelZ;
    // Such a part trims nothing here. The caller compares the next level with this height, and
    // makes new passes once the tool goes below it.
    if (isBelow) nextTop = std::max(nextTop, TopOf(*part));
    return isBelow;
  });
  QX_TRY(keepClearOf(parts, wall.distance));

  if (!IsWiderAbove(wall)) return Status::Ok;
  return keepClearOf(TallerThan(wall.curve).PartsNear(passes, wall.highestDistance - hair, wall.curve),
                     wall.highestDistance);
}

void OtherProfiles::AppendTakenBehindLines(const ProfileWall &wall, const TraceList &passes,
                                           std::vector<Vec3> &taken) const {
  const double reach = wall.distance - wall.allowance - 2 * tolerance;
  if (reach <= tolerance) return;  // the tip of a pointed mill
  for (const TraceListNode &pass : passes) {
    for (const int i : all.index.CurvesNearer(*pass.trace, reach)) {
      const Trace &line = *all.curves[i];
      // A line whose top is at or below the level has nothing above the tip that could be taken.
      const bool isWall = &line != &wall.curve && !trace_IsClosedXY(line) && TopOf(line) > wall.levelZ;
      if (isWall) AppendTakenBehind(line, reach, *pass.trace, taken);
    }
  }
}

bool OtherProfiles::Block(const ProfileWall &wall, const Trace &way) {
  return IsWiderAbove(wall) && TallerThan(wall.curve).index.IsNearer(way, wall.highestDistance - tolerance);
}
