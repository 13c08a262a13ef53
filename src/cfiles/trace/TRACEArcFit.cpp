#include "cfiles/trace/TRACEArcFit.h"

#include <algorithm>
#include <optional>
#include <span>

#include "cfiles/trace/TraceElement.h"

namespace {

constexpr std::size_t kFewestPoints = 4;
constexpr double kNormalTolerance = 5e-7;

// Points that follow each other in a trace, joined by lines.
using Run = std::span<TraceNode *const>;

const Vec3 &At(const TraceNode *node) { return node->data.position; }
const Vec3 &MiddleOf(Run run) { return At(run[(run.size() - 1) / 2]); }

struct Circle {
  Vec3 centre, normal;
  double radius = 0;
  double arcLength = 0;  // of the run that it was fitted to
};

Status CircleThrough(Run run, Circle &circle) {
  Arc arc;
  CoordFrame frame;
  if (bs_PointsEqualTol(At(run.front()), At(run.back()), kZeroTolerance)) return Status::Collinear;
  QX_TRY(cvArc_Through3Points(At(run.front()), MiddleOf(run), At(run.back()), arc, frame));
  circle = {ToWorld(frame, arc.centre), frame.axes.z, arc.radius, cvArc_Length(arc)};
  return Status::Ok;
}

// How far the points of a run and the middles of its lines lie off a circle, at most.
struct Deviation {
  double ofPoints = 0, ofMiddles = 0, axial = 0;

  void AddPoint(const Vec3 &point, const Circle &circle) { Add(point, circle, ofPoints); }
  void AddLastLine(Run run, const Circle &circle) {
    AddPoint(At(run.back()), circle);
    Add(Midpoint(At(run.back()), At(run[run.size() - 2])), circle, ofMiddles);
  }

  // The axial limit is an angle; on a large circle that alone would let a point stand far out of the plane.
  bool IsWithin(const ArcFitLimits &limits, const Circle &circle) const {
    const double widest = 2 * limits.tolerance;
    return ofPoints <= (limits.pointTolerance > 0 ? limits.pointTolerance : widest) && ofMiddles <= widest &&
           axial <= std::min(circle.radius, 2.0) * limits.tolerance;
  }

 private:
  void Add(const Vec3 &point, const Circle &circle, double &radial) {
    const Vec3 spoke = point - circle.centre;
    const double distance = Length(spoke);
    radial = std::max(radial, distance > kZeroTolerance ? std::abs(distance - circle.radius) : DBL_MAX);
    axial = std::max(axial, std::abs(Dot(spoke, circle.normal)));
  }
};

// Whether a growing run lies on each of its candidate circles. These hardly differ, so as a rule it is enough to know
// how far the run is off an earlier one, and how far that is off the candidate.
class RunGauge {
 public:
  explicit RunGauge(const ArcFitLimits &allowed) : limits(allowed) {}

  // Each run is the one before with one more point.
  bool LiesOn(const Circle &circle, Run run) {
    if (reference) {
      known.AddLastLine(run, *reference);
      if (BoundFor(circle).IsWithin(limits, circle)) return true;
    }
    reference = circle;
    known = {};
    known.AddPoint(At(run.front()), circle);
    for (std::size_t count = run.size(); count > 1 && known.IsWithin(limits, circle); --count) {
      known.AddLastLine(run.first(count), circle);
    }
    return known.IsWithin(limits, circle);
  }

 private:
  Deviation BoundFor(const Circle &circle) const {
    const Vec3 shift = circle.centre - reference->centre;
    const double farthest = reference->radius + std::max(known.ofPoints, known.ofMiddles);
    const double tilt = Distance(circle.normal, reference->normal) * farthest;
    const double radial = Length(shift) + std::abs(circle.radius - reference->radius);
    return {known.ofPoints + radial, known.ofMiddles + radial,
            known.axial + std::abs(Dot(shift, circle.normal)) + tilt};
  }

  const ArcFitLimits &limits;
  std::optional<Circle> reference;
  Deviation known;  // from the reference
};

bool TurnsBack(Run run) {
  const Run last = run.last(3);
  return Dot(At(last[2]) - At(last[1]), At(last[1]) - At(last[0])) < 0;
}

// Of the polyline through the points, each pushed away from the centre.
double PushedLength(Run run, const Vec3 &centre, double push) {
  const auto pushed = [&](const TraceNode *node) { return At(node) + UnitOrZero(At(node) - centre) * push; };
  double length = 0;
  for (std::size_t i = 1; i < run.size(); ++i) length += Distance(pushed(run[i - 1]), pushed(run[i]));
  return length;
}

// Guards against an arc that goes the long way round between points that lie close together.
bool CoversSweep(double tolerance, const Circle &circle, Run run) {
  const double needed = circle.arcLength + tolerance;
  // Fewer points and a lesser push can only give less.
  TraceNode *const three[] = {run.front(), run[run.size() / 2], run.back()};
  if (PushedLength(three, circle.centre, circle.radius) >= needed) return true;
  double farthest = 0;
  for (const TraceNode *node : run.first(run.size() - 1))
    farthest = std::max(farthest, Distance(At(node), circle.centre));
  return PushedLength(run, circle.centre, farthest) >= needed;
}

Status SweepOf(const Circle &circle, Run run, double &angle) {
  return bs_VectorAngle(At(run.front()) - circle.centre, At(run.back()) - circle.centre, circle.normal, angle);
}

// The lines of a run: whether one stands out among them, as a straight edge does.
class LineLengths {
 public:
  void Add(const Vec3 &from, const Vec3 &to) {
    const double length = Distance(from, to);
    second = std::max(second, std::min(length, longest));
    longest = std::max(longest, length);
  }
  bool AreAlike(double ratio) const { return ratio <= 0 || longest <= ratio * second; }

 private:
  double longest = 0, second = 0;
};

// The longest run from a start that fits a circle.
struct Fit {
  std::size_t count = 0;  // of its points; 0 when there is none
  Circle circle;
  bool closing = false;  // its last line leads back to the start, or in line with it
};

bool TRACEArcFit_RunFits(const ArcFitLimits &limits, const Circle &circle, Run run, const Fit &before,
                         RunGauge &gauge) {
  if (before.count > 0 && !bs_PointsEqualTol(circle.normal, before.circle.normal, kNormalTolerance)) return false;
  double sweep = 0;
  return SweepOf(circle, run, sweep) == Status::Ok && !TurnsBack(run) && gauge.LiesOn(circle, run) &&
         CoversSweep(limits.tolerance, circle, run);
}

// The chord of a D also leads back to the start, but does not make it a circle.
bool LastLineFollows(const ArcFitLimits &limits, const Circle &circle, Run run) {
  Deviation deviation;
  deviation.AddLastLine(run, circle);
  return deviation.IsWithin(limits, circle) && !TurnsBack(run);
}

Fit LongestFit(const ArcFitLimits &limits, Run points) {
  Fit fit;
  RunGauge gauge(limits);
  LineLengths lines;
  for (std::size_t count = 2; count <= points.size(); ++count) {
    const Run run = points.first(count);
    lines.Add(At(run[count - 2]), At(run.back()));
    if (count < kFewestPoints) continue;
    if (!lines.AreAlike(limits.lineRatio)) break;
    Circle circle;
    const Status status = CircleThrough(run, circle);
    if (status == Status::Collinear && fit.count > 0 && LastLineFollows(limits, fit.circle, run)) {
      return {count, fit.circle, true};
    }
    if (status != Status::Ok || !TRACEArcFit_RunFits(limits, circle, run, fit, gauge)) break;
    fit = {count, circle};
  }
  return fit;
}

bool TRACEArcFit_AcceptRun(double minArcLength, const Circle &circle, Run run) {
  double sweep = 0;
  if (SweepOf(circle, run, sweep) != Status::Ok || sweep == 0) sweep = kTwoPi;
  return sweep * circle.radius >= minArcLength;
}

// Leaves the ends, and the points with these indices as interior points.
void KeepOnly(std::initializer_list<std::size_t> kept, Run run, Trace &trace) {
  for (std::size_t i = 1; i + 1 < run.size(); ++i) {
    if (std::ranges::count(kept, i) > 0) {
      run[i]->data = {kPointArcInterior, At(run[i])};
    } else {
      ring_RemoveNode(run[i], trace);
    }
  }
}

void TRACEArcFit_ReplaceRunByCircle(Run run, Trace &trace) {
  const std::size_t count = run.size();
  KeepOnly({count - 1 - 2 * count / 3, count - 1 - count / 3}, run, trace);
}

void TRACEArcFit_ReplaceRunByArc(const Circle &circle, Run run, Trace &trace) {
  // The ends of a very short arc are near each other too.
  const bool goesRound = circle.arcLength > kPi * circle.radius;
  if (goesRound && bs_PointsEqualTol(At(run.front()), At(run.back()), bs_GetTolerance(Tolerance::General))) {
    TRACEArcFit_ReplaceRunByCircle(run, trace);
  } else {
    KeepOnly({(run.size() - 1) / 2}, run, trace);
  }
}

void FitPolyline(const ArcFitLimits &limits, Run points, Trace &trace) {
  while (points.size() >= kFewestPoints) {
    const Fit fit = LongestFit(limits, points);
    const Run run = points.first(fit.count);
    if (fit.count > 0 && TRACEArcFit_AcceptRun(limits.minArcLength, fit.circle, run)) {
      TRACEArcFit_ReplaceRunByArc(fit.circle, run, trace);
    }
    if (fit.closing) return;
    points = points.subspan(fit.count > 0 ? fit.count - 1 : 1);
  }
}

}  // namespace

void TRACEArcFit_FitTrace(const ArcFitLimits &limits, Trace &trace) {
  std::vector<TraceNode *> polyline;  // since the last arc
  for (TraceNode &node : trace.used) {
    if (node.data.IsArcInterior()) {
      FitPolyline(limits, std::exchange(polyline, {}), trace);
    } else {
      polyline.push_back(&node);
    }
  }
  FitPolyline(limits, polyline, trace);
}

void TRACEArcFit_FitArcsInList(const ArcFitLimits &limits, TraceList &list) {
  for (TraceListNode &node : list) TRACEArcFit_FitTrace(limits, *node.trace);
  trace_MarkListChanged(list);
}
