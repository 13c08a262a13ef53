/*
 * Builds a ramp upwards from the trace's point nearest to the start, then turns it over so that it
 * is run downwards. Climb keeps the distance still to cover as seen from above; each step along
 * the trace uses some of it up, while the height grows by the slope. Elements are fed to it one
 * after another until that distance is gone.
 */
#include <algorithm>

#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr double kMostRounds = 1000;
// The shortest step of a ramp, in general tolerances: the decimals of a program would bend a shorter one.
constexpr double kLeastStepShare = 0.25;

// A ramp, built from its foot upwards until it is long enough.
class Climb {
 public:
  Climb(const Vec3 &foot, double length, double angle)
      : ramp(ring_Create<TracePoint>()), left(length * std::cos(angle)), slope(std::tan(angle)) {
    trace_AppendPoint(*ramp, foot);
  }

  bool IsDone() const { return left <= kPointTolerance; }

  // Between two parameters of an element.
  void Follow(const TraceElement &element, double from, double to) {
    const FittedCurveXY curve = trace_FitElementXY(element);
    int chords = 1;
    if (!curve.straight) {
      const double sagitta = bs_GetTolerance(Tolerance::General) / 10;
      // A chord of sweep a leaves its arc by about radius * a * a / 8, solved here for a. Radius
      // 10 and a sagitta of 0.001 give 35.4 chords per radian, so a quarter circle gets 56.
      chords += static_cast<int>(curve.Sweep() * std::abs(to - from) * std::sqrt(curve.arc.radius / (8 * sagitta)));
    }
    for (int i = 1; i <= chords && !IsDone(); ++i) StepTo(curve.PointAt(from + (to - from) * i / chords));
  }

  // From its top down.
  Owned<Trace> Take() {
    if (ramp->used.head == bslist_GetLast(ramp->used)) return nullptr;
    ring_Reverse(*ramp);
    return std::move(ramp);
  }

 private:
  void StepTo(const Vec3 &point) {
    const Vec3 from = trace_LastPosition(*ramp), way = InXY(point - from);
    // A skipped point loses nothing, for the next step is measured from the last point kept.
    if (Length(way) <= kLeastStepShare * bs_GetTolerance(Tolerance::General)) return;
    const double run = std::min(Length(way), left);
    trace_AppendPoint(*ramp, from + way * (run / Length(way)) + kAxisZ * (run * slope));
    left -= run;
  }

  Owned<Trace> ramp;
  double left;  // seen from above
  double slope;
};

}  // namespace

Owned<Trace> tahcutpat_RampAlongTrace(double ceiling, const Vec3 &start, const Trace &trace, double length,
                                      double angle) {
  if (!(length > 0 && angle > kZeroTolerance && angle < kPi / 2)) return nullptr;
  const TraceFoot foot = trace_FindClosestElement(start, trace);
  if (foot.element.kind == ElementKind::None) return nullptr;
  const double z = foot.element.Start().z;
  // A ceiling 5 above the foot allows 10 along a slope of 30 degrees. One at or below the foot
  // leaves nothing to climb, and the result is null.
  length = std::min(length, (ceiling - z) / std::sin(angle));
  if (!(trace_GetLengthXY(trace) * kMostRounds > length * std::cos(angle))) return nullptr;
  std::vector<TraceElement> elements;
  for (const TraceElement &element : trace_Elements(trace)) elements.push_back(element);
  const int count = static_cast<int>(elements.size());
  const bool closed = trace_IsClosedXY(trace);

  Climb climb({foot.point.x, foot.point.y, z}, length, angle);
  // A closed trace is climbed against its direction, so that the reversed ramp runs with it.
  climb.Follow(foot.element, foot.parameter, 0);
  int corner = foot.element.index;
  bool forward = !closed;
  // The bound on visits ends the loop even if steps too short to keep never use up the distance.
  for (double visits = 0; !climb.IsDone() && visits < 2 * kMostRounds * count; ++visits) {
    if (closed && corner == 0) corner = count;
    if (!closed && corner == (forward ? count : 0)) forward = !forward;
    climb.Follow(elements[forward ? corner++ : --corner], !forward, forward);
  }
  return climb.Take();
}
