/*
 * Answers which curves lie near a point or a trace without measuring all of them. The constructor
 * measures the curves' elements and indexes their boxes under the same numbers, so a box found
 * leads straight to its element. Each query first sorts out boxes that are too far away and then
 * measures the exact distance to the elements left.
 */
#include "cfiles/passes/leads/CurveIndex.h"

#include <set>

#include "cfiles/trace/near/TraceDistance.h"

namespace {

// Zero inside the rectangle, and never more than the distance to anything in it, so a box can be
// ruled out by it. From (7, 8) to a box from 0 to 4 both ways it is 9 + 16 = 25.
double SquaredDistance(const BoxIndex::Rect &rect, const Vec3 &point) {
  return Square(std::max({rect.minX - point.x, point.x - rect.maxX, 0.0})) +
         Square(std::max({rect.minY - point.y, point.y - rect.maxY, 0.0}));
}

}  // namespace

CurveIndex::CurveIndex(const std::vector<const Trace *> &curves) : elements(trace_MeasureElements(curves)) {
  std::vector<BoundingBox> all;
  for (const MeasuredElement &element : elements) all.push_back(element.box);
  boxes = BoxIndex(all);
}

CurveIndex::Nearest CurveIndex::NearestTo(const Vec3 &point) const {
  Nearest nearest;
  // Until an element is found every box qualifies; afterwards the limit shrinks with each nearer
  // one.
  const auto mayBeNearer = [&](const BoxIndex::Rect &rect) {
    return !nearest.element || SquaredDistance(rect, point) < Square(nearest.distance);
  };
  boxes.Search(mayBeNearer, [&](int i) {
    const FittedCurveXY &curve = elements[i].curve;
    const Foot foot = curve.ClosestPoint(point);
    const double distance = DistanceXY(foot.point, point);
    if (distance < nearest.distance) nearest = {&elements[i], curve.Evaluate(foot.t), distance};
  });
  return nearest;
}

bool CurveIndex::IsWithin(double distance, const Vec3 &point) const {
  bool found = false;
  const auto mayBeWithin = [&](const BoxIndex::Rect &rect) {
    // Slightly wider than the exact test below, so that rounding cannot rule out a box whose curve
    // lies right at the distance.
    return SquaredDistance(rect, point) <= Square(distance + kPointTolerance);
  };
  boxes.Search(mayBeWithin, [&](int i) {
    found = DistanceXY(elements[i].curve.ClosestPoint(point).point, point) <= distance;
    return !found;
  });
  return found;
}

// The visitor ends the search with false.
template <class Visit>
void CurveIndex::ForEachNearer(const Trace &trace, double distance, Visit &&visit) const {
  // Keeps its value for elements that are not near enough, and carries the visitor's false out of
  // the inner search to end the outer loop as well.
  bool goesOn = true;
  for (const TraceElement &element : trace_Elements(trace)) {
    BoundingBox window = trace_FitElementXY(element).Box();
    bbox_ExpandBy(window, distance);
    boxes.ForEachOverlap(window, [&](int i) {
      if (trace_ElementDistance(element, elements[i]).distance < distance) goesOn = visit(elements[i]);
      return goesOn;
    });
    if (!goesOn) return;
  }
}

bool CurveIndex::IsNearer(const Trace &trace, double distance) const {
  bool found = false;
  ForEachNearer(trace, distance, [&](const MeasuredElement &) {
    found = true;
    return false;
  });
  return found;
}

std::vector<int> CurveIndex::CurvesNearer(const Trace &trace, double distance) const {
  // A curve may be met through several elements; the set lists it once, in ascending order.
  std::set<int> found;
  ForEachNearer(trace, distance, [&](const MeasuredElement &element) {
    found.insert(element.traceNumber);
    return true;
  });
  return {found.begin(), found.end()};
}

// With distance 2 and tolerance 0.01 a trace touches when nearer than 1.99. A distance within the
// tolerance leaves nothing to measure against and counts as touching, even without curves.
bool TraceProfile_TouchesTrace(double distance, double tolerance, const Trace &trace, const CurveIndex &curves) {
  return distance <= tolerance || curves.IsNearer(trace, distance - tolerance);
}
