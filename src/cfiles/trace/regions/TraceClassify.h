// Inside and outside of closed traces, and their sense of turning. All is seen from above: z plays no part. Arcs are
// taken exactly. Where a trace crosses itself, what it encloses an odd number of times is inside.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "cfiles/curves/cv.h"
#include "cfiles/trace/trace.h"

enum class Containment : std::int32_t { OnBoundary = -1, Outside = 0, Inside = 1 };

enum class Orientation : std::int32_t { Clockwise = -1, None = 0, CounterClockwise = 1 };

// By the signed area; None when there is next to none. The trace need not be closed.
Orientation trace_GetOrientation(const Trace &trace);

// A point within `margin` of the trace is on it. Looks at every element: for more than a few points take a
// TraceClassifier, which gives the same answers.
Containment trace_ClassifyPoint(const Vec3 &point, const Trace &trace, double margin = kTouchTolerance);

// Classifies many points against one trace, each in logarithmic time. It keeps no pointer into the trace.
class TraceClassifier {
 public:
  explicit TraceClassifier(const Trace &trace, double margin = kTouchTolerance);
  TraceClassifier(TraceClassifier &&) noexcept;
  TraceClassifier &operator=(TraceClassifier &&) noexcept;
  ~TraceClassifier();

  Containment Classify(const Vec3 &point) const;

 private:
  struct Pieces;
  std::unique_ptr<Pieces> pieces;
};

bool trace_PointOutsideBoxXY(const Vec3 &point, const BoundingBox &box, double tolerance);

// A point inside, with z 0, in the middle of a stretch across the trace that is longer than twice the tolerance.
std::optional<Vec3> trace_FindInteriorPoint(double tolerance, const Trace &trace);

// Whether no part of `inner` lies outside `outer`, seen along the frame's z axis. They may touch.
bool trace_IsInsideInFrame(const CoordFrame &frame, const Trace &outer, const Trace &inner);
