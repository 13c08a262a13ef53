/*
 * Walks a chain from its head and puts new points between neighbours where the caller's test asks
 * for them and the probe finds a fitting one. Both walks stay at a node after an insertion, so the
 * shortened pair is looked at again before they move on.
 */
#include "cfiles/contact/grid/gbufftrace.h"

#include "cfiles/base/geometry/bs.h"

namespace {

constexpr double kLeastCosine = 0.866;
constexpr double kSamePlaceInSteps = 0.01, kLeastLengthInSteps = 0.1;

// The places to probe around the middle of a chord; none if the chord has no direction seen from above.
std::optional<ProbePoints> PointsAround(const Vec3 &a, const Vec3 &b, double distance) {
  const Vec3 along = UnitOrZero(b - a, kZeroTolerance), right = UnitOrZero(Cross(along, kAxisZ), kZeroTolerance);
  if (right == Vec3{}) return {};
  const Vec3 middle = Midpoint(a, b);
  return ProbePoints{middle - along * distance, middle + along * distance, middle + right * distance,
                     middle - right * distance};
}

// With a at (0, 0) and b at (10, 0), the point (5, 2) passes, as 50 >= 0.866 * 10 * 5.39 = 46.6;
// (5, 4) fails, as 50 < 55.5.
bool BelongsBetween(const Vec3 &a, const Vec3 &point, const Vec3 &b, double leastLength) {
  const double chord = DistanceXY(a, b), rest = DistanceXY(point, b);
  return chord >= leastLength && rest >= leastLength &&
         std::abs(DotXY(b - a, b - point)) >= kLeastCosine * chord * rest;
}

struct Splitter {
  double probeDistance, leastLength;
  const ChainProbe &probe;
  TracePoint &newPoint;

  bool FindsPointAfter(const TraceNode &node) const {
    const Vec3 &a = node.data.position, &b = node.next->data.position;
    const std::optional<ProbePoints> around = PointsAround(a, b, probeDistance);
    return around && probe(*around, newPoint) && BelongsBetween(a, newPoint.position, b, leastLength);
  }
};

}  // namespace

Status gbufftrace_RefineChain(double step, double probeDistance, const ChainProbe &probe, const ChainInsert &insert,
                              const ChainPairTest &test, TracePoint &newPoint, Trace &chain) {
  const Splitter splitter{probeDistance, kLeastLengthInSteps * step, probe, newPoint};
  for (TraceNode *a = chain.used.head; a && bslist_Next(a, chain.used);) {
    bool split = false;
    // Neighbours within a hundredth of a step, seen from above, are passed over untested, however
    // much their heights differ.
    if (!bs_PointsEqualTol(InXY(a->data.position), InXY(a->next->data.position), kSamePlaceInSteps * step))
      QX_TRY(test(a->data, a->next->data, split));
    if (split && splitter.FindsPointAfter(*a)) {
      QX_TRY(insert(chain, newPoint, a));
    } else {
      a = a->next;
    }
  }
  return Status::Ok;
}

Status gbufftrace_RefineChainByTriples(double probeDistance, const ChainProbe &probe, const ChainInsert &insert,
                                       const ChainTripleTest &test, TracePoint &newPoint, Trace &chain) {
  const Splitter splitter{probeDistance, kZeroTolerance, probe, newPoint};
  bool reachedLastPair = false;
  for (TraceNode *a = chain.used.head; a && bslist_Next(a, chain.used);) {
    const TraceNode *afterB = bslist_Next(a->next, chain.used);
    bool split = !afterB;
    // Stays set after an insertion. If p goes between the last two points a and b, then a, p is
    // tested with b behind it; without a split the walk ends there, and p, b is not probed.
    reachedLastPair = reachedLastPair || !afterB;
    if (afterB) QX_TRY(test(a->data, afterB->data, a->next->data, split));
    if (split && splitter.FindsPointAfter(*a)) {
      QX_TRY(insert(chain, newPoint, a));
    } else {
      a = reachedLastPair ? nullptr : a->next;
    }
  }
  return Status::Ok;
}
