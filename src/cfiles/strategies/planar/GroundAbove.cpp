/*
 * Judges whether a tool moving along a trace stays within what the passes and finish passes of one
 * level have cleared. The constructor gathers those traces into an index of nearest distances. The
 * queries then sample the trace and test the samples one by one, and CutBack uses the same samples
 * to shorten an open pass.
 */
#include "cfiles/strategies/planar/GroundAbove.h"

#include <algorithm>

#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"

namespace {

constexpr double kStepShare = 0.25;  // of the tool's radius, between the places looked at
constexpr double kMostSteps = 200;
constexpr int kDirections = 24;

std::vector<const Trace *> PassesOf(const ZLevel &level) {
  std::vector<const Trace *> passes;
  for (const NestTree *nest : {&level.nest, &level.finishNest}) {
    tracenest_ForEachNode(*nest, [&](const NestNode &node, int) {
      for (const TraceListHolder &list : node.passLists)
        std::ranges::copy(trace_TracesOf(list.traces), std::back_inserter(passes));
    });
  }
  return passes;
}

}  // namespace

GroundAbove::GroundAbove(const ZLevel &level, double toolRadius) : radius(toolRadius), ways(PassesOf(level)) {}

std::vector<Vec3> GroundAbove::PlacesOn(const Trace &way) const {
  std::vector<Vec3> places{trace_FirstPosition(way)};
  for (const TraceElement &element : trace_Elements(way)) {
    const FittedCurveXY curve = trace_FitElementXY(element);
    // The end of an element is among its places, as i / steps reaches 1. With a radius of 4 a step
    // is about 1, so a length of 10.5 gives 11 steps. Beyond 50 radii the cap makes them sparser.
    const double steps = std::clamp(std::ceil(trace_ElementLength(element) / (kStepShare * radius)), 1.0, kMostSteps);
    for (double i = 1; i <= steps; ++i) places.push_back(curve.Evaluate(i / steps).point);
  }
  return places;
}

bool GroundAbove::Holds(const Trace &way, double tolerance) const {
  return std::ranges::all_of(PlacesOn(way), [&](const Vec3 &place) { return Holds(place, tolerance); });
}

void GroundAbove::CutBack(double tolerance, Owned<Trace> &pass) const {
  const auto isHeld = [&](const Vec3 &place) { return Holds(place, tolerance); };
  // A pass whose two ends both hold is left whole, even where its middle strays.
  if (trace_IsClosedXY(*pass) || (isHeld(trace_FirstPosition(*pass)) && isHeld(trace_LastPosition(*pass)))) return;
  const std::vector<Vec3> places = PlacesOn(*pass);
  const auto first = std::ranges::find_if(places, isHeld);
  // Searched from the back, so this is a reverse iterator; comparing addresses tells whether only
  // one place holds, which leaves nothing to extract.
  const auto last = std::find_if(places.rbegin(), places.rend(), isHeld);
  if (first == places.end() || &*first == &*last) return;
  const auto locate = [&](const Vec3 &place) {
    return trace_LocationOfFoot(trace_FindClosestElement(place, *pass), *pass);
  };
  pass = trace_ExtractBetween(WalkDirection::Forward, *pass, locate(*first), locate(*last));
}

// Its rim, and what may stand between two ways.
bool GroundAbove::Holds(const Vec3 &place, double tolerance) const {
  if (ways.NearestTo(place).distance <= tolerance) return true;
  // Away from the ways, a place holds only if no point looked at on these two circles is farther
  // than a radius from a way.
  for (const double around : {radius - tolerance, radius / 2}) {
    for (int i = 0; i < kDirections; ++i) {
      const double angle = 2 * kPi * i / kDirections;
      const Vec3 onTool = place + Vec3{std::cos(angle), std::sin(angle), 0} * std::max(around, 0.0);
      if (ways.NearestTo(onTool).distance > radius) return false;
    }
  }
  return true;
}
