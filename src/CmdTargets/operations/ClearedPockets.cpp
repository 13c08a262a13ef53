/*
 * Matches the curves of a profile against the boundaries of pocketing operations. Walls indexes
 * the profile's curves with the highest floor that still counts as deep enough for each. Every
 * pocketing whose axis points the same way then has its regions rebuilt in the profile's frame,
 * and their rims and islands are looked up in that index. The numbers returned are places in the
 * order of trace_TracesOf.
 */
#include "CmdTargets/operations/ClearedPockets.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/machining/HoleEnds.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceRegions.h"

namespace {

bool IsPocketing(const MopRecord &op) {
  return op.regions && (op.type == MopType::Pocketing || op.type == MopType::AdvancedPocketing);
}

// The height of the floor that a cut leaves: below "Top (T)", which is measured from `zero`, or else below the top of
// its curves.
double FloorOf(const MopCutParams &cut, double zero, double curveTop) {
  // With zero 5, givenZ -1 and depths 3 and 1 the floor is at 0; without a given top, curves at 2
  // put it at -2.
  return (cut.useGivenZ ? zero + cut.givenZ : curveTop) - cut.roughDepth - cut.finishDepth;
}

// The most that is left on a floor for the profile.
double MostLeft(const MopCutParams &profile) {
  return std::min((profile.roughDepth + profile.finishDepth) / 10, holeends_WorthAQuestion() / 2);
}

using VisitPocket = std::function<void(const NestNode &pocket, double floor)>;

// Visits the pockets that an operation clears. If its curves cross there are none: Generate refuses such curves.
void ForEachPocket(const MopRecord &op, const CoordFrame &frame, double zero, const VisitPocket &visit) {
  // Prepares copies, so the operation's own curves keep their frame and shape.
  TraceList curves, boundaries;
  for (const Trace *curve : op.regions->traces) trace_AppendToList(trace_CopyInFrame(frame, *curve), curves);
  const PrepareOptions options{.doubles = DoubleHeights::Any};
  if (trace_PrepareRegions(options, 0, curves, boundaries) != Status::Ok) return;
  NestTree pockets = tah_NestOf(boundaries);
  tracenest_SplitIntoRegions(pockets);
  for (const NestNode &pocket : pockets) {
    visit(pocket, FloorOf(op.strategy->cut, zero, tracenest_GetNodeBoundingBox(pocket).max.z));
  }
}

class Walls {
 public:
  // Keeps pointers into `curves`, so that list must outlive this object.
  Walls(const TraceList &curves, const MopCutParams &profile) {
    std::vector<BoundingBox> reaches;
    for (const Trace *curve : trace_TracesOf(curves)) {
      const BoundingBox box = trace_GetTightBox(*curve);
      // Zero is 0 here because the curves are already in the profile's frame. Walls and reaches
      // grow together, so an index found in one is valid in the other.
      walls.push_back({curve, FloorOf(profile, 0, box.max.z) + MostLeft(profile)});
      bbox_ExpandBy(reaches.emplace_back(box), near);
    }
    index = BoxIndex(reaches);
  }

  void FindAlong(const Trace &curve, double floor, std::set<int> &found) const {
    // One corner is enough to search with: a twin's corner lies within `near` of the wall's own,
    // hence in the widened box. The costlier comparison of shapes then runs on few curves.
    const Vec3 corner = trace_GetTightBox(curve).min;
    index.ForEachOverlap({corner, corner}, [&](int i) {
      // Heights are negative downwards: if the profile goes to -10 and 1 may be left, a floor at
      // -9.5 passes and one at -8 doesn't.
      const bool isAsDeep = floor <= walls[i].highestFloor + bs_GetTolerance(Tolerance::General);
      if (isAsDeep && trace_AreTwins(near, curve, *walls[i].curve)) found.insert(i);
    });
  }

 private:
  struct Wall {
    const Trace *curve;
    double highestFloor;
  };

  const double near = trace_MostBetweenCopies();
  std::vector<Wall> walls;
  BoxIndex index;
};

}  // namespace

ClearedPockets pockets_FindCleared(const TraceList &curves, const MopRecord &profile, const PartModel &part) {
  const CoordFrame &frame = profile.toolpath->msys;
  const Walls walls(curves, profile.strategy->cut);
  ClearedPockets cleared;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!IsPocketing(*op)) continue;
    const CoordFrame from = part.GetOperationMcs(op.get());
    if (!bs_PointsEqualTol(from.axes.z, frame.axes.z, kPointTolerance)) continue;
    // A top typed for the pocketing counts from its own origin, which may be higher or lower than
    // the profile's.
    const double zero = ToLocal(frame, from.origin).z;
    ForEachPocket(*op, frame, zero, [&](const NestNode &pocket, double floor) {
      walls.FindAlong(*pocket.boundary, floor, cleared.rims);
      for (const NestNode &island : pocket.children) walls.FindAlong(*island.boundary, floor, cleared.islands);
    });
  }
  return cleared;
}
