#include "CmdTargets/operations/ClearedPockets.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceRegions.h"

namespace {

bool IsPocketing(const MopRecord &op) {
  return op.regions && (op.type == MopType::Pocketing || op.type == MopType::AdvancedPocketing);
}

// Of a cut below curves, in a frame in which "Top (T)" counts from `zero`.
double FloorOf(const MopCutParams &cut, double zero, double curveTop) {
  return (cut.useGivenZ ? zero + cut.givenZ : curveTop) - cut.roughDepth - cut.finishDepth;
}

using VisitPocket = std::function<void(const Trace &rim, double floor)>;

void ForEachPocket(const MopRecord &op, const CoordFrame &frame, double zero, const VisitPocket &visit) {
  TraceList curves, boundaries;
  for (const Trace *curve : op.regions->traces) trace_AppendToList(trace_CopyInFrame(frame, *curve), curves);
  const PrepareOptions options{.doubles = DoubleHeights::Any};
  if (trace_PrepareRegions(options, 0, curves, boundaries) != Status::Ok) return;
  NestTree pockets = tah_NestOf(boundaries);
  tracenest_SplitIntoRegions(pockets);
  for (const NestNode &pocket : pockets) {
    visit(*pocket.boundary, FloorOf(op.strategy->cut, zero, tracenest_GetNodeBoundingBox(pocket).max.z));
  }
}

class Walls {
 public:
  Walls(const TraceList &curves, const MopCutParams &profile) {
    std::vector<BoundingBox> reaches;
    for (const Trace *curve : trace_TracesOf(curves)) {
      const BoundingBox box = trace_GetTightBox(*curve);
      walls.push_back({curve, FloorOf(profile, 0, box.max.z)});
      bbox_ExpandBy(reaches.emplace_back(box), near);
    }
    index = BoxIndex(reaches);
  }

  void FindAlong(const Trace &rim, double floor, std::set<int> &found) const {
    const Vec3 corner = trace_GetTightBox(rim).min;
    index.ForEachOverlap({corner, corner}, [&](int i) {
      const bool isAsDeep = floor <= walls[i].floor + bs_GetTolerance(Tolerance::General);
      if (isAsDeep && trace_AreTwins(near, rim, *walls[i].curve)) found.insert(i);
    });
  }

 private:
  struct Wall {
    const Trace *curve;
    double floor;
  };

  const double near = trace_MostBetweenCopies();
  std::vector<Wall> walls;
  BoxIndex index;
};

}  // namespace

std::set<int> pockets_FindCleared(const TraceList &curves, const MopRecord &profile, const PartModel &part) {
  const CoordFrame &frame = profile.toolpath->msys;
  const Walls walls(curves, profile.strategy->cut);
  std::set<int> cleared;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!IsPocketing(*op)) continue;
    const CoordFrame from = part.GetOperationMcs(op.get());
    if (!bs_PointsEqualTol(from.axes.z, frame.axes.z, kPointTolerance)) continue;
    const double zero = ToLocal(frame, from.origin).z;
    ForEachPocket(*op, frame, zero, [&](const Trace &rim, double floor) { walls.FindAlong(rim, floor, cleared); });
  }
  return cleared;
}
