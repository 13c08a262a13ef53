/*
 * Measures distance from curves by trying each of them, as a yardstick for faster methods, and
 * makes closed regions to try them on. Both makers start with an outer wall and append reversed
 * islands; RandomPocket keeps only islands that pass IsFree, while WavyPocket relies on its
 * spacing.
 */
#include "VRONI/distances.h"

#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

Owned<Trace> Wavy(const Vec3 &centre, double radius, int points) {
  std::vector<Vec3> corners;
  for (int i = 0; i < points; ++i) {
    // The waves add at most 0.2, so r stays between 0.8 and 1.2 of the radius and the outline
    // cannot cross itself.
    const double a = kTwoPi * i / points, r = radius * (1 + 0.15 * std::sin(7 * a) + 0.05 * std::sin(31 * a + 1));
    corners.push_back(centre + Vec3{std::cos(a), std::sin(a), 0} * r);
  }
  return Polygon(corners);
}

bool IsFree(const Trace &island, const TraceList &pocket) {
  // Once nothing crosses, one point speaks for the whole island. The second test is for an older
  // island that the new one would enclose.
  if (trace_IntersectsTraceList(island, pocket) || !IsInRegion(trace_FirstPosition(island), pocket)) return false;
  return std::ranges::none_of(pocket, [&](const TraceListNode &other) {
    return trace_ClassifyPoint(trace_FirstPosition(*other.trace), island) == Containment::Inside;
  });
}

}  // namespace

CurveDistance::CurveDistance(const std::vector<const Trace *> &traces) {
  for (const Trace *trace : traces) {
    for (const TraceElement &element : trace_Elements(*trace)) curves.push_back(trace_FitElementXY(element));
  }
}

double CurveDistance::operator()(const Vec3 &point) const {
  double least = DBL_MAX;
  for (const FittedCurveXY &curve : curves) {
    // An arc is no nearer than its full circle, so one that cannot beat the least so far is
    // skipped.
    const bool hopeless = !curve.straight && std::abs(DistanceXY(point, curve.arc.centre) - curve.arc.radius) >= least;
    if (!hopeless) least = std::min(least, curve.ClosestPoint(point).distance);
  }
  return least;
}

bool IsInRegion(const Vec3 &point, const TraceList &region) {
  const auto holds = [&](const TraceListNode &node) {
    return trace_ClassifyPoint(point, *node.trace) == Containment::Inside;
  };
  // Inside the wall counts one; inside an island too makes two, so out.
  return std::ranges::count_if(region, holds) % 2;
}

TraceList RandomPocket(Random &random) {
  TraceList pocket = ListOf(RandomLoop(random, random.Int(4, 24), {}, random.Real(30, 50), random.Real(0, 1)));
  for (int tries = random.Int(0, 4); tries > 0; --tries) {
    const Vec3 centre = InXY(random.Point(20));
    const double radius = random.Real(1, 9);
    Owned<Trace> island =
        random.Chance() ? Circle(centre, radius) : RandomLoop(random, random.Int(4, 8), centre, radius);
    ring_Reverse(*island);
    if (IsFree(*island, pocket)) trace_AppendToList(std::move(island), pocket);
  }
  return Moved(pocket, random.FrameXY(500));
}

TraceList WavyPocket(int points, bool withIslands) {
  TraceList pocket = ListOf(Wavy({}, 50, points));
  // Centres run from -24 to 24, 16 apart. Islands reach at most 3.6, so they stay apart, and the
  // corner ones end at 37.6, within the wall's least radius of 40.
  for (int i = 0; withIslands && i < 16; ++i) {
    ring_Reverse(
        *trace_AppendToList(Wavy({-24.0 + 16 * (i % 4), -24.0 + 16 * (i / 4), 0}, 3, points / 10), pocket)->trace);
  }
  return pocket;
}
