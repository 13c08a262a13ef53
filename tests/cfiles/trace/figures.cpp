/*
 * Builds simple and random traces and reads them back as points, samples or an area. The random
 * builders start from one point and append lines or arcs, each beginning where the trace ends so
 * far. Moving returns a copy, so one figure can be compared in several frames.
 */
#include "cfiles/trace/figures.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMake.h"

namespace {

// A line, or an arc that bulges to either side by up to that share of its chord.
void AppendRandomElement(Random &random, double arcShare, double maxBulge, const Vec3 &end, Trace &trace) {
  if (!random.Chance(arcShare)) {
    trace_AppendPoint(trace, end);
    return;
  }
  const Vec3 start = trace_LastPosition(trace);
  // At least a tenth of the greatest bulge, so that an arc is not almost a straight line. The sign
  // picks the side.
  const double size = random.Real(maxBulge / 10, maxBulge), bulge = random.Chance() ? size : -size;
  trace_AppendArc(trace, Midpoint(start, end) + RightOf(end - start) * bulge, end);
}

}  // namespace

Owned<Trace> Polyline(const std::vector<Vec3> &points) { return trace_MakePolyline(points); }

Owned<Trace> Polygon(const std::vector<Vec3> &corners) {
  Owned<Trace> trace = Polyline(corners);
  // `front` needs at least one corner.
  trace_AppendPoint(*trace, corners.front());
  return trace;
}

Owned<Trace> Rectangle(const Vec3 &low, const Vec3 &high) {
  return Polygon({low, {high.x, low.y, low.z}, {high.x, high.y, low.z}, {low.x, high.y, low.z}});
}

Owned<Trace> Circle(const Vec3 &centre, double radius) {
  // Points a third of a turn apart, taken in rising angle, define the circle and make it run
  // counter-clockwise.
  const auto at = [&](double angle) { return cvArc_PointAtAngle(cvArc_Circle(centre, radius), angle); };
  return trace_MakeCircle3Points(at(0), at(kTwoPi / 3), at(2 * kTwoPi / 3));
}

Owned<Trace> RandomTrace(Random &random, int elements, double extent, double arcShare) {
  Owned<Trace> trace = Polyline({InXY(random.Point(extent))});
  for (int i = 0; i < elements; ++i) AppendRandomElement(random, arcShare, 0.8, InXY(random.Point(extent)), *trace);
  return trace;
}

Owned<Trace> RandomLoop(Random &random, int elements, const Vec3 &centre, double radius, double arcShare) {
  const double step = kTwoPi / elements;
  const auto corner = [&](int i) {
    const Arc circle = cvArc_Circle(InXY(centre), random.Real(radius / 2, radius));
    // The shift by up to 0.2 of a step keeps the corners in order: neighbours are 0.6 to 1.4 steps
    // apart. With four elements that is at most 126 degrees, so the centre stays inside.
    return cvArc_PointAtAngle(circle, (i + random.Real(-0.2, 0.2)) * step);
  };
  // So flat that every arc stays in the wedge between its corners.
  const double maxBulge = step / 20;
  // Kept in a variable because `corner` draws a new radius and angle on each call. A second
  // `corner(0)` would not return to this point, and the loop would stay open.
  const Vec3 first = corner(0);
  Owned<Trace> trace = Polyline({first});
  for (int i = 1; i <= elements; ++i) {
    AppendRandomElement(random, arcShare, maxBulge, i < elements ? corner(i) : first, *trace);
  }
  return trace;
}

CoordFrame OddFrame() {
  const Vec3 x = bs_RotateVector(kAxisX, kAxisZ, 37 * kRadiansPerDegree);
  return {{1234.567, -987.654, 0}, {x, LeftOf(x), kAxisZ}};
}

Owned<Trace> Moved(const Trace &trace, const CoordFrame &frame) {
  Owned<Trace> copy = trace_Copy(trace);
  // Interior points of arcs are moved too, so the arcs keep their shape.
  for (TracePoint &point : *copy) point.position = ToWorld(frame, point.position);
  return copy;
}

TraceList Moved(const TraceList &list, const CoordFrame &frame) {
  TraceList copy;
  for (const TraceListNode &node : list) trace_AppendToList(Moved(*node.trace, frame), copy);
  return copy;
}

std::vector<Vec3> Positions(const Trace &trace) {
  std::vector<Vec3> positions;
  for (const TracePoint &point : trace) positions.push_back(point.position);
  return positions;
}

std::vector<Vec3> Samples(const Trace &trace, int stepsPerElement) {
  // The start is added once and the steps below begin at 1, so joints are not doubled: 4 elements
  // at 500 steps give 2001 points.
  std::vector<Vec3> samples{trace_FirstPosition(trace)};
  for (const TraceElement &element : trace_Elements(trace)) {
    const FittedCurve curve = trace_FitElement(element);
    for (int i = 1; i <= stepsPerElement; ++i)
      samples.push_back(curve.PointAt(static_cast<double>(i) / stepsPerElement));
  }
  return samples;
}

double SignedArea(const Trace &trace) {
  CentroidSums sums;
  for (const TraceElement &element : trace_Elements(trace)) {
    trace_ArcCentroidTerms(element, trace_FirstPosition(trace), sums);
  }
  // The terms add up to twice the area, so a counter-clockwise square of side 4 sums to 32 and
  // gives 16.
  return sums.area / 2;
}
