#include "CmdTargets/operations/SheetCurves.h"

#include <map>

#include "CmdTargets/operations/ClearedPockets.h"
#include "CmdTargets/operations/SharedDepths.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/machining/HoleEnds.h"
#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/strategies/planar/Path2.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceSurroundings.h"

namespace {

bool IsProfile(const MopRecord &op) { return op.type == MopType::Profiling || op.type == MopType::AdvancedProfiling; }

double LowestPlace(const ClsToolpath &toolpath) {
  double lowest = DBL_MAX;
  for (const ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) lowest = std::min(lowest, record.position().z);
  }
  return lowest;
}

// How much of the stock is below the lowest place of the tool; DBL_MAX without a stock.
double StockBelow(const ClsToolpath &toolpath, const PartModel &part) {
  BoundingBox block;
  if (!part.GetStock() || stock_GetBox(&toolpath.msys, nullptr, *part.GetStock(), block) != Status::Ok) return DBL_MAX;
  return std::max(std::min(LowestPlace(toolpath), block.max.z) - block.min.z, 0.0);
}

// Whether a profile only cuts through a thin layer, like the copper of a circuit board. Wider mills don't: they score
// panels, or cut the walls of shallow recesses. With a negative allowance, edges are broken.
bool IsScratch(double depth, const MopRecord &op) {
  const double deepest = bs_IsMetric() ? 0.3 : 0.012, widest = bs_IsMetric() ? 2 : 0.08;
  double radius = 0;
  return depth > kPointTolerance && depth <= deepest + kPointTolerance && op.strategy->cut.stock >= 0 &&
         MTOOL_CutRadiusAtHeight(*op.tool->mill, depth, radius) == Status::Ok && 2 * radius <= widest + kPointTolerance;
}

// Whether two profiles may cut out the same part: they go equally deep, and at least about half through the stock. They
// needn't go through it, because a skin may hold the part, or a thin plate may lie on what the vice holds. The rest is
// then cut away from the other side.
bool CutOutTogether(double depth, double stockBelow, double stockBelowOther) {
  constexpr double kMostBelow = 1.25;  // of the depth
  const double play = std::min(depth / 10, holeends_WorthAQuestion());
  return stockBelow <= kMostBelow * depth + kPointTolerance && std::abs(stockBelow - stockBelowOther) <= play;
}

// Whether the tool goes round the outside of a closed curve, as seen from above.
bool RunsRoundOutside(const MopCutParams &cut, const Trace &curve) {
  const Orientation outside = cut.cutSide == CutSide::Left ? Orientation::Clockwise : Orientation::CounterClockwise;
  return !path25_RunsOnCurves(cut) && trace_GetOrientation(curve) == outside;
}

// The curves of the part, with their copies as they were drawn.
using CopiesOf = std::map<const Trace *, const Trace *>;

void AddCutsOf(const MopRecord &profile, const CopiesOf &copies, SheetCurves &curves) {
  for (const Trace *curve : profile.regions->traces) {
    const auto copy = copies.find(curve);
    if (copy == copies.end()) continue;
    curves.cutAsDeepByOthers.insert(copy->second);
    if (RunsRoundOutside(profile.strategy->cut, *copy->second)) curves.cutOutByOthers.insert(copy->second);
  }
}

void AddOtherProfiles(const MopRecord &op, const MopRecord *edited, double stockBelow, const PartModel &part,
                      const CopiesOf &copies, SheetCurves &curves) {
  const Vec3 &up = op.toolpath->msys.axes.z;
  const double depth = depths_Of(op);
  for (const Owned<MopRecord> &other : part.GetOperationRing()) {
    if (other.get() == edited || !IsProfile(*other) || !other->toolpath || !other->regions) continue;
    const bool isFromThisSide = bs_PointsEqualTol(other->toolpath->msys.axes.z, up, kPointTolerance);
    if (isFromThisSide && CutOutTogether(depth, stockBelow, StockBelow(*other->toolpath, part)))
      AddCutsOf(*other, copies, curves);
  }
}

}  // namespace

std::optional<SheetCurves> sheet_CurvesOf(const MopRecord &op, const MopRecord *edited, const PartModel &part) {
  const bool isProfile = IsProfile(op);
  const bool isCarving = op.type == MopType::Engraving && op.strategy->cut.engraveControl() != EngraveControl::OnCurves;
  if (!isCarving && (!isProfile || part.GetSurfaceCount() > 0)) return std::nullopt;
  SheetCurves curves;
  CopiesOf copies;
  const auto hasGap = [&](const Trace &trace) { return isProfile && trace_HasSmallGap(trace); };
  const auto append = [&](const Trace &trace, TraceList &list) {
    Owned<Trace> copy = trace_CopyInFrame(op.toolpath->msys, trace);
    if (hasGap(trace)) trace_CloseXY(*copy);
    copies[&trace] = copy.get();
    trace_AppendToList(std::move(copy), list);
  };
  const std::set<const Trace *> selected(op.regions->traces.begin(), op.regions->traces.end());
  for (const Trace *trace : op.regions->traces) append(*trace, curves.selected);
  for (const MGraphic *curve : part.database.GetObjects(kAllCurves)) {
    const Trace &trace = *curve->GetTrace();
    if (!selected.contains(&trace) && (trace_IsClosed(trace) || hasGap(trace))) {
      append(trace, curve->IsHidden() ? curves.hidden : curves.others);
    }
  }
  const double stockBelow = StockBelow(*op.toolpath, part);
  if (isProfile) AddOtherProfiles(op, edited, stockBelow, part, copies, curves);
  for (TraceList *list : {&curves.selected, &curves.others, &curves.hidden}) {
    TraceProfile_OrientBySide(op.strategy->cut.cutSide, *list);
  }
  curves.areCutThrough = stockBelow <= bs_GetTolerance(Tolerance::General);
  const double reached = trace_GetListBoundingBox(curves.selected).max.z - LowestPlace(*op.toolpath);
  const double depth = reached > 0 ? reached : depths_Of(op);  // from the other side the curves lie below the cut
  curves.areCutOut = curves.areCutThrough || stockBelow <= depth / 10 + kPointTolerance;
  curves.areScratched = isProfile && !curves.areCutThrough && IsScratch(depth, op);  // a drill may carve, too
  if (isProfile) curves.pockets = pockets_FindCleared(curves.selected, op, part);
  return curves;
}
