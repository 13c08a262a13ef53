// The point of a trace that is nearest to a given one, and how near two traces come. Of equally near places the
// earliest wins.
#pragma once

#include "cfiles/trace/TraceElement.h"

// Nothing this far away is found.
inline constexpr double kFarAway = 1e10;

struct TraceFoot {
  Vec3 point;
  double distance = kFarAway;
  double parameter = 0;
  TraceElement element;  // of kind None when nothing was found
};

// Seen from above: the foot has the height of the line's start (of its end when it is that end), or the arc's mean.
TraceFoot trace_FindClosestElement(const Vec3 &point, const Trace &trace);
// In space.
TraceFoot trace_FindClosestPoint(const Vec3 &point, const Trace &trace);

// Seen from above: 1 to the left of the trace, -1 to the right, 0 on it or straight ahead of an end.
int trace_SideOfPoint(const Vec3 &point, const Trace &trace);

// An end of the first trace and one of the second.
enum class EndPair { EndToStart = 0, EndToEnd = 1, StartToStart = 2, StartToEnd = 3 };

struct ClosestEnds {
  EndPair which = EndPair::EndToStart;
  double distance = 0;
};

// In space.
ClosestEnds trace_ClosestEnds(const Trace &a, const Trace &b);

// Seen from above; point1 and t1 are on `a`. Elements that cross have distance 0.
PointPair trace_ElementDistance(const TraceElement &a, const TraceElement &b);

struct TraceApproach : PointPair {
  TraceElement element1, element2;
};

// The same for whole traces. Elements shorter than kPointTolerance take no part; without others the distance is
// DBL_MAX.
TraceApproach trace_ClosestApproach(const Trace &a, const Trace &b);
