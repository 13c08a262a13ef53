/*
 * Looks for rims in two passes, first cheaply on the given map, then in small fine windows round
 * the worst places. Each first move is sampled where it passes near the stock, and what stands
 * across the tool's width there is summed up as a section. The largest suspects are measured
 * again, and the first that still exceeds the limit gives the depth.
 */
#include "cfiles/strategies/planar/levels/ThinRims.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/curves/cv.h"

namespace {

constexpr double kFineCell = 0.005, kHair = 0.02;  // of the tool's radius
constexpr double kSuspicious = 0.5;                // of the limit, on a coarse map that may show less of a rim, too
constexpr int kMostWindows = 16;

// What stands across the way at a place.
struct Rim {
  Vec3 place, across;
  double section = 0, depth = 0;
};

// Sums up, across the tool's width, what stands higher than the usual depth. With a limit of 2,
// two samples 0.05 wide at depth 5 give a section of (5 - 2) * 0.05 * 2 = 0.3. The outermost 2% of
// the radius is left out on either side.
void Measure(const RimLimit &limit, const StandingStock &standing, double radius, Rim &rim) {
  const double width = std::max(standing.map.cellSize, kFineCell * radius), reach = (1 - kHair) * radius;
  rim.section = rim.depth = 0;
  for (double aside = -reach; aside <= reach; aside += width) {
    const double depth = standing_CoreTop(standing, 0, rim.place + rim.across * aside) - rim.place.z;
    rim.section += std::max(depth - limit.depth, 0.0) * width;
    rim.depth = std::max(rim.depth, depth);
  }
}

// Appends the rims on a move that may be too large. Looks only near the stock, for the move may be far longer.
void AddRims(const RimLimit &limit, const StandingStock &standing, double radius, const DepthNotes::Move &move,
             std::vector<Rim> &rims) {
  const auto &[from, to] = move;
  const BoundingBox box = GBUFF_BoundsFromBox(standing.map.box);
  const double around = LengthXY(bbox_Size(box)) / 2 + radius, length = DistanceXY(from, to);
  const Foot middle = cv_ClosestPointOnSegment2D(bbox_Centre(box), from, to);
  if (middle.distance > around) return;
  const Vec3 along = UnitOrZero(InXY(to - from));
  // With a length of 100, the middle at 0.5 and 20 around it, only 30 to 70 is sampled. A move
  // without length in XY gets no steps.
  const double first = std::max(middle.t * length - around, 0.0), last = std::min(middle.t * length + around, length);
  const double steps = std::ceil((last - first) / std::max(radius, standing.map.cellSize));
  for (int i = 0; i < steps; ++i) {
    Rim rim{from + along * std::lerp(first, last, (i + 0.5) / steps), Cross(kAxisZ, along)};
    Measure(limit, standing, radius, rim);
    if (rim.section > kSuspicious * limit.section) rims.push_back(rim);
  }
}

Status LookClosely(const RimLimit &limit, const PlanarRun &run, Rim &rim) {
  const double radius = run.job.tool.radius;
  BoundingBox window{rim.place, rim.place};
  bbox_ExpandBy(window, 1.1 * radius);
  StandingStock points;
  QX_TRY(run.job.findStandingPoints({window, kFineCell * radius}, points));
  // Where the points are unknown, the section stays 0 and the rim is dropped.
  rim.section = 0;
  if (points.IsKnown()) Measure(limit, points, radius, rim);
  return Status::Ok;
}

}  // namespace

Status path25_FindThinRim(const RimLimit &limit, const StandingStock &standing, const PlanarRun &run, double &depth) {
  depth = 0;
  const double radius = run.job.tool.radius;
  if (!standing.IsKnown() || !run.job.findStandingPoints || radius <= kPointTolerance) return Status::Ok;
  std::vector<Rim> rims;
  for (const DepthNotes::Move &move : run.depths.firstMoves) {
    if (appsup_CheckAbort()) return Status::Aborted;
    AddRims(limit, standing, radius, move, rims);
  }
  // The largest sections come first, as the number of windows is limited.
  std::ranges::stable_sort(rims, std::greater(), &Rim::section);
  std::vector<Vec3> looked;
  for (Rim &rim : rims) {
    // One window stands for its neighbourhood; places skipped here use up none of the windows.
    const auto isNear = [&](const Vec3 &place) { return DistanceXY(place, rim.place) < 4 * radius; };
    if (std::ranges::any_of(looked, isNear)) continue;
    if (looked.size() == kMostWindows) break;
    looked.push_back(rim.place);
    QX_TRY(LookClosely(limit, run, rim));
    if (rim.section <= limit.section) continue;
    depth = rim.depth;
    break;
  }
  return Status::Ok;
}
