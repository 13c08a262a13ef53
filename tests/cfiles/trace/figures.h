// Traces for tests and benchmarks.
#pragma once

#include <utility>
#include <vector>

#include "cfiles/trace/trace.h"
#include "support/random.h"

Owned<Trace> Polyline(const std::vector<Vec3> &points);
// Closed: the first corner is repeated.
Owned<Trace> Polygon(const std::vector<Vec3> &corners);
// Counter-clockwise from `low`, at its height.
Owned<Trace> Rectangle(const Vec3 &low, const Vec3 &high);
// One element, counter-clockwise from angle 0; ring_Reverse makes it clockwise.
Owned<Trace> Circle(const Vec3 &centre, double radius);

// Open, at z 0, between random points within +-extent: it crosses itself. That share of its elements are arcs.
Owned<Trace> RandomTrace(Random &random, int elements, double extent, double arcShare = 0.5);
// Closed, counter-clockwise, at z 0 and not crossing itself: a star of at least four elements round the centre, its
// corners between half the radius and the radius away.
Owned<Trace> RandomLoop(Random &random, int elements, const Vec3 &centre, double radius, double arcShare = 0.5);

// A turn by 37 degrees and a move by (1234.567, -987.654): quarter turns hide nearly every fault.
CoordFrame OddFrame();
// A copy whose positions are taken from the frame to the world.
Owned<Trace> Moved(const Trace &trace, const CoordFrame &frame);
TraceList Moved(const TraceList &list, const CoordFrame &frame);

// ListOf(Circle({}, 5), Polyline({...}))
template <class... Traces>
TraceList ListOf(Traces... traces) {
  TraceList list;
  (trace_AppendToList(std::move(traces), list), ...);
  return list;
}

// Interior points too.
std::vector<Vec3> Positions(const Trace &trace);
// The trace as a polyline for brute force: that many equal steps along every element.
std::vector<Vec3> Samples(const Trace &trace, int stepsPerElement);
// Positive when it runs counter-clockwise. A gap counts as a line.
double SignedArea(const Trace &trace);
