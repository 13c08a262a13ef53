/*
 * Recognises curves that run along each other, and drops those that a rule gives up for their
 * twin. Costs rise from step to step: an index of boxes proposes pairs, their corners are
 * compared, the rule is asked, and only then are points of each curve classified against the
 * other. Doubles are a case of this, with a rule that lets the last copy stay.
 */
#include "cfiles/trace/regions/TraceTwins.h"

#include <algorithm>
#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

bool AreNear(const BoundingBox &a, const BoundingBox &b, double tolerance) {
  return DistanceXY(a.min, b.min) <= tolerance && DistanceXY(a.max, b.max) <= tolerance;
}

bool RunsAlong(const Trace &curve, const Trace &other, double tolerance) {
  const TraceClassifier classifier(other, tolerance);
  const auto isNear = [&](const Vec3 &point) { return classifier.Classify(point) == Containment::OnBoundary; };
  // Three points for each element: ends alone would take an arc for its chord.
  for (const TraceElement &element : trace_Elements(curve)) {
    if (!isNear(element.Start()) || !isNear(trace_ElementMidpoint(element)) || !isNear(element.End())) return false;
  }
  return true;
}

}  // namespace

double trace_MostBetweenCopies() { return bs_IsMetric() ? 0.05 : 0.002; }

// Both directions are needed, as a curve may run along a part of another that goes on elsewhere.
bool trace_AreTwins(double tolerance, const Trace &curve, const Trace &other) {
  return AreNear(trace_GetTightBox(curve), trace_GetTightBox(other), tolerance) && RunsAlong(curve, other, tolerance) &&
         RunsAlong(other, curve, tolerance);
}

void trace_DropTwins(double tolerance, const TwinRule &isReplaced, TraceList &curves) {
  const std::vector<const Trace *> all = trace_TracesOf(curves);
  std::vector<BoundingBox> boxes, around;
  for (const Trace *curve : all) {
    boxes.push_back(trace_GetTightBox(*curve));
    bbox_ExpandBy(around.emplace_back(boxes.back()), tolerance);
  }
  const BoxIndex index(around);
  std::set<const Trace *> replaced;
  for (int i = 0; i < std::ssize(all); ++i) {
    // The lower corner is enough to search with: twins have theirs within the tolerance of each
    // other, and the boxes in the index are widened by it.
    index.ForEachOverlap({boxes[i].min, boxes[i].min}, [&](int k) {
      // The search also meets curve i itself, with `isTwinLater` false; the rule must refuse that
      // pair, or the curve would go for itself.
      const bool goes = AreNear(boxes[i], boxes[k], tolerance) && isReplaced(*all[i], *all[k], k > i) &&
                        trace_AreTwins(tolerance, *all[i], *all[k]);
      if (goes) replaced.insert(all[i]);
      return !goes;
    });
  }
  // Removed only now, so a curve that goes still counts as a twin: of three copies the first two
  // go, each for a later one.
  bslist_RemoveIf([&](const TraceListNode &node) { return replaced.contains(node.trace.get()); }, curves);
}

void trace_DropDoubles(DoubleHeights heights, TraceList &curves) {
  const auto topOf = [](const Trace &curve) { return trace_GetTightBox(curve).max.z; };
  const auto areLevel = [&](const Trace &a, const Trace &b) {
    return std::abs(topOf(a) - topOf(b)) <= bs_GetTolerance(Tolerance::General);
  };
  const auto isDouble = [&](const Trace &curve, const Trace &twin, bool isTwinLater) {
    return isTwinLater && trace_IsClosedXY(curve) && trace_IsClosedXY(twin) &&
           (heights == DoubleHeights::Any || areLevel(curve, twin));
  };
  trace_DropTwins(trace_MostBetweenCopies(), isDouble, curves);
}
