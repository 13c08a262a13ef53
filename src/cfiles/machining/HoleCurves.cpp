#include "cfiles/machining/HoleCurves.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/regions/TraceSurroundings.h"

namespace {

struct HoleCurve {
  const Trace *curve = nullptr;
  Vec3 centre;  // where its hole begins
};

Vec3 CentreOf(const Trace &curve, HoleTool tool) {
  const Vec3 &start = trace_FirstPosition(curve);
  const TraceElement first = *trace_Elements(curve);
  if (tool == HoleTool::Drill && first.IsCurved() && trace_CountElements(curve) == 1) {
    Vec3 centre = start;
    const Status found = trace_GetArcCentre(first.Position(0), first.Position(1), first.Position(2), centre);
    return found == Status::Ok ? centre : start;
  }
  return trace_IsClosedXY(curve) ? InXY(trace_GetCentroid(curve)) + kAxisZ * start.z : start;
}

double RadiusOf(const HoleCurve &hole) { return DistanceXY(hole.centre, trace_FirstPosition(*hole.curve)); }

// Nearly a circle, also one in short lines with few digits, or a point; but no letter O. Small circles come with as few
// as five corners, but six corners of a wide one are those of a nut.
bool IsRound(const HoleCurve &hole) {
  constexpr double kMostOff = 0.02, kFilled = 0.85, kFilledIfSmall = 0.74;  // of the circle
  const double rounding = bs_IsMetric() ? 0.025 : 0.001, smallRadius = bs_IsMetric() ? 3.2 : 0.125;
  double nearest = DBL_MAX, farthest = 0, area = 0;
  for (const TracePoint &point : *hole.curve) {
    const double distance = DistanceXY(hole.centre, point.position);
    nearest = std::min(nearest, distance);
    farthest = std::max(farthest, distance);
  }
  const double radius = (nearest + farthest) / 2, filled = radius <= smallRadius ? kFilledIfSmall : kFilled;
  return trace_GetArea(*hole.curve, area) == Status::Ok && farthest - radius <= std::max(kMostOff * radius, rounding) &&
         area >= filled * kPi * radius * radius;
}

bool IsPoint(const HoleCurve &hole) { return RadiusOf(hole) == 0 && IsRound(hole); }

// Outlines.

// Marks the curves that are outlines and not holes: they hold others beside their middle. A circle that itself lies in
// another curve isn't marked, for it may be a bore with a smaller hole in it.
std::vector<bool> FindOutlines(const std::vector<SurroundedCurve> &nest, const std::vector<HoleCurve> &holes) {
  std::vector<bool> isOutline(holes.size());
  for (const SurroundedCurve &curve : nest) {
    for (int place = curve.around; place >= 0; place = nest[place].around) {
      const SurroundedCurve &outer = nest[place];
      const bool isBore = outer.circle && outer.around >= 0 && !outer.isCopy;
      const double aside = DistanceXY(holes[curve.number].centre, holes[outer.number].centre);
      if (!isBore && aside > holeends_AxisTolerance()) isOutline[outer.number] = true;
    }
  }
  return isOutline;
}

// Whether a point lies inside any of the curves. The inner curves are asked as well: a frame that is drawn as one line,
// with a seam, doesn't hold the points in its window, but the curve round the window does.
bool HavePointInside(const std::vector<SurroundedCurve> &nest, const std::vector<HoleCurve> &holes) {
  std::vector<Vec3> points;
  for (const HoleCurve &hole : holes) {
    if (IsPoint(hole)) points.push_back(hole.centre);
  }
  return std::ranges::any_of(nest, [&](const SurroundedCurve &curve) {
    const TraceClassifier classifier(*holes[curve.number].curve);
    const auto isInside = [&](const Vec3 &point) { return classifier.Classify(point) == Containment::Inside; };
    return std::ranges::any_of(points, isInside);
  });
}

// Whether round curves or points inside other curves show where the holes are. A round curve that lies in no other may
// be a pocket among pockets, and a point there marks the drawing's zero.
bool ShowHoles(const std::vector<SurroundedCurve> &nest, const std::vector<HoleCurve> &holes) {
  const auto isHole = [&](const SurroundedCurve &curve) {
    return curve.around >= 0 && !curve.isCopy && IsRound(holes[curve.number]);
  };
  return std::ranges::any_of(nest, isHole) || HavePointInside(nest, holes);
}

void LeaveOutOutlines(const std::vector<SurroundedCurve> &nest, std::vector<HoleCurve> &holes) {
  const std::vector<bool> isOutline = FindOutlines(nest, holes);
  if (std::ranges::find(isOutline, true) == isOutline.end()) return;
  const bool onlyRound = ShowHoles(nest, holes);
  std::size_t number = 0;
  std::erase_if(holes, [&](const HoleCurve &hole) { return isOutline[number++] || (onlyRound && !IsRound(hole)); });
}

// Ends.

bool IsLevel(const Trace &curve) {
  return bbox_Size(trace_GetTightBox(curve)).z <= 2 * bs_GetTolerance(Tolerance::General);
}

// Whether the curve is roughly round about its centre, seen from above. So are the rims of holes on a slope.
bool RunsRoundCentre(const HoleCurve &hole) {
  constexpr double kNearestShare = 0.6;  // of the farthest
  double farthest = 0;
  for (const TracePoint &point : *hole.curve) farthest = std::max(farthest, DistanceXY(hole.centre, point.position));
  return trace_FindClosestElement(hole.centre, *hole.curve).distance >= kNearestShare * farthest;
}

HoleEnd EndOf(const HoleCurve &hole) {
  const Trace &curve = *hole.curve;
  const std::optional<TraceCircle> circle = trace_FindCircle(curve);
  const bool isLevel = circle && circle->radius * Length(InXY(circle->normal)) <= bs_GetTolerance(Tolerance::General);
  const bool isOffAxis = trace_IsClosed(curve) && !IsLevel(curve) && !RunsRoundCentre(hole);
  return {hole.centre, RadiusOf(hole), isLevel, isOffAxis};
}

}  // namespace

std::vector<Vec3> holecurves_Find(const std::vector<const Trace *> &curves, HoleTool tool, const HoleCut &cut,
                                  const Geom *part) {
  std::vector<HoleCurve> holes;
  for (const Trace *curve : curves) holes.push_back({curve, CentreOf(*curve, tool)});
  const bool areBosses = cut.thread && cut.thread->isExternal;
  if (!part && !areBosses) LeaveOutOutlines(trace_FindSurroundingsFromAbove(curves), holes);
  std::vector<HoleEnd> ends;
  for (const HoleCurve &hole : holes) ends.push_back(EndOf(hole));
  return holeends_FindHoles(areBosses ? nullptr : part, cut, std::move(ends));
}
