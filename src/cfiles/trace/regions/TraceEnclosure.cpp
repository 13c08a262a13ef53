/*
 * Tells how a whole trace lies to a closed one by classifying the middle of each stretch between
 * its corners and crossings. Within such a stretch the side can't change, so its middle speaks for
 * all of it. Both questions use the same middles and differ only in how they sum up the answers.
 */
#include "cfiles/trace/regions/TraceEnclosure.h"

namespace {

// The middle of every stretch into which the corners of `trace` and its crossings with others divide it; the first
// point of one without a length.
std::vector<Vec3> StretchMiddles(const Trace &trace, const CrossingIndex &others) {
  ElemArray<TraceIntersection> records;
  others.FindIntersections(trace, records);
  // The loop below goes through the records once, beside the elements, so they must be in the
  // order of the trace.
  array_Sort(records, [](const auto &x, const auto &y) { return trace_CompareLocations(x.a, y.a); });

  std::vector<Vec3> middles;
  const TraceIntersection *record = records.begin();
  for (const TraceElement &element : trace_Elements(trace)) {
    const FittedCurve curve = trace_FitElement(element);
    double from = 0;
    const auto cutAt = [&](double to) {
      // With cuts at 0.2 and again 0.2 on an element of length 10, the middles are at 0.1 and 0.6;
      // the second cut leaves no length and adds none.
      if ((to - from) * curve.Length() > kPointTolerance) middles.push_back(curve.PointAt((from + to) / 2));
      from = to;
    };
    for (; record != records.end() && record->a.index == element.index; ++record) {
      cutAt(std::clamp(record->a.parameter, 0.0, 1.0));
    }
    cutAt(1);
  }
  if (middles.empty() && !trace.empty()) middles.push_back(trace_FirstPosition(trace));
  return middles;
}

}  // namespace

TraceEnclosure::TraceEnclosure(const Trace &outer, double margin)
    : classifier(outer, margin), crossings(std::vector<const Trace *>{&outer}) {}

Containment TraceEnclosure::Classify(const Trace &trace) const {
  // Stays so unless some middle lies off the outer trace; one outside decides at once.
  Containment result = Containment::OnBoundary;
  for (const Vec3 &middle : StretchMiddles(trace, crossings)) {
    const Containment where = classifier.Classify(middle);
    if (where == Containment::Outside) return where;
    if (where == Containment::Inside) result = where;
  }
  return result;
}

bool TraceEnclosure::IsCrossedBy(const Trace &trace) const {
  bool isInside = false, isOutside = false;
  for (const Vec3 &middle : StretchMiddles(trace, crossings)) {
    const Containment where = classifier.Classify(middle);
    isInside |= where == Containment::Inside;
    isOutside |= where == Containment::Outside;
  }
  return isInside && isOutside;
}
