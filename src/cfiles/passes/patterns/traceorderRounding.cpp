#include <optional>

#include "cfiles/curves/cvX.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/patterns/traceorder.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// Beyond these there is no corner, or no room in it.
constexpr double kLeastAngle = 0.001, kGreatestAngle = 3.1;
constexpr double kFacetAngle = 30 * kRadiansPerDegree;  // curves are rarely cut into coarser lines

// The arc that replaces a corner.
struct Fillet {
  double leaves = 1, arrives = 0;  // parameters on the elements before and behind it
  std::optional<Vec3> middle;      // none: the corner stays
};

// The curve moved to its left; none for an arc that is used up.
std::optional<FittedCurveXY> ShiftedLeft(FittedCurveXY curve, double distance) {
  const Vec3 start = curve.start + LeftOf(curve.Evaluate(0).tangent) * distance;
  curve.end += LeftOf(curve.Evaluate(1).tangent) * distance;
  curve.start = start;
  curve.arc.radius += curve.arc.clockwise ? distance : -distance;
  if (!curve.straight && curve.arc.radius < kPointTolerance) return std::nullopt;
  return curve;
}

// The arc that rounds the corner between two elements, with its centre `toLeft` of both. It takes up no more than half
// of each, for the other halves are left to their other corners.
Fillet FilletOf(const FittedCurveXY &a, const FittedCurveXY &b, double toLeft) {
  const std::optional<FittedCurveXY> first = ShiftedLeft(a, toLeft), second = ShiftedLeft(b, toLeft);
  if (!first || !second) return {};
  const Crossings crossings = cvX_IntersectCurves(*first, *second);
  if (crossings.count == 0) return {};
  const Crossing &centre = crossings.at[crossings.count - 1];
  if (centre.s < 0.5 || centre.t > 0.5) return {};
  const Vec3 chordMiddle = Midpoint(a.PointAt(centre.s), b.PointAt(centre.t));
  const Vec3 outward = InXY(chordMiddle - centre.point);
  return {centre.s, centre.t, chordMiddle + UnitOrZero(outward) * (std::abs(toLeft) - Length(outward))};
}

double LargestRadius(const CornerRounding &rounding, double angle) {
  if (!(rounding.reach > 0 && rounding.stepover > 0)) return rounding.radius;
  const double q = std::cos(angle / 2);
  return std::min(rounding.radius, (rounding.reach * (1 + q) - rounding.stepover) / (1 - q));
}

// Whether the two may as well be chords of a smooth curve, which has no corner to round.
bool AreFacets(double tolerance, double angle, const FittedCurveXY &a, const FittedCurveXY &b) {
  const double sagitta = std::min(a.Length(), b.Length()) / 2 * std::tan(angle / 4);
  return angle <= kFacetAngle && sagitta <= tolerance;
}

Fillet RoundCorner(double tolerance, const CornerRounding &rounding, const FittedCurveXY &a, const FittedCurveXY &b) {
  const Vec3 in = a.Evaluate(1).tangent, out = b.Evaluate(0).tangent;
  const double turn = std::atan2(CrossXY(in, out), DotXY(in, out)), angle = std::abs(turn);
  if (angle < std::max(rounding.smallestAngle, kLeastAngle) ||
      angle > std::min(rounding.largestAngle, kGreatestAngle) || AreFacets(tolerance, angle, a, b)) {
    return {};
  }
  for (double radius = LargestRadius(rounding, angle); radius >= std::max(rounding.smallestRadius, tolerance);
       radius /= 2) {
    if (const Fillet fillet = FilletOf(a, b, std::copysign(radius, turn)); fillet.middle) return fillet;
  }
  return {};
}

}  // namespace

CornerRounding traceorder_RoundingOf(double tolerance, const CornerRoundParams &params) {
  if (!params.on || !(params.firstRadius > tolerance)) return {};
  const bool given = params.secondRadius > tolerance && params.secondRadius < params.firstRadius - kPointTolerance;
  return {params.firstRadius, given ? params.secondRadius : params.firstRadius / 5, params.smallestAngle,
          params.largestAngle};
}

void traceorder_RoundTrace(double tolerance, const CornerRounding &rounding, Trace &trace) {
  if (!(rounding.radius > tolerance && tolerance > 0)) return;
  std::vector<TraceElement> elements;
  for (const TraceElement &element : trace_Elements(trace)) {
    if (trace_ElementLength(element) > kTouchTolerance) elements.push_back(element);
  }
  const std::size_t count = elements.size();
  if (count < 2) return;
  std::vector<Fillet> fillets(count);  // behind each element
  for (std::size_t i = 0; i < (trace_IsClosedXY(trace) && !rounding.keepStart ? count : count - 1); ++i) {
    const FittedCurveXY a = trace_FitElementXY(elements[i]), b = trace_FitElementXY(elements[(i + 1) % count]);
    fillets[i] = RoundCorner(tolerance, rounding, a, b);
  }
  Trace rounded;
  trace_AppendPoint(rounded, trace_FitElement(elements[0]).PointAt(fillets.back().arrives));
  for (std::size_t i = 0; i < count; ++i) {
    const FittedCurve curve = trace_FitElement(elements[i]);
    const double from = fillets[(i + count - 1) % count].arrives, to = fillets[i].leaves;
    const bool usedUp = fillets[i].middle && curve.Length() * (to - from) <= kSnapDistance;
    if (!usedUp) trace_AppendCurvePart(rounded, curve, from, to, curve.PointAt(to));
    if (!fillets[i].middle) continue;
    trace_AppendArc(rounded, *fillets[i].middle,
                    trace_FitElement(elements[(i + 1) % count]).PointAt(fillets[i].arrives));
  }
  trace.used = std::move(rounded.used);
}

void traceorder_RoundCorners(double tolerance, const CornerRoundParams &params, NestNode &region) {
  CornerRounding rounding = traceorder_RoundingOf(tolerance, params);
  for (TraceListHolder &list : region.passLists) {
    rounding.keepStart = list.traces.head != bslist_GetLast(list.traces);
    for (TraceListNode &pass : list.traces) {
      if (pass.motionCode == kPassCut) traceorder_RoundTrace(tolerance, rounding, *pass.trace);
    }
  }
}
