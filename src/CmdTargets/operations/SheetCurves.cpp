#include "CmdTargets/operations/SheetCurves.h"

#include "CmdTargets/operations/ClearedPockets.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/regions/TraceSurroundings.h"

namespace {

bool GoesThroughStock(const ClsToolpath &toolpath, const PartModel &part) {
  BoundingBox block;
  if (!part.GetStock() || stock_GetBox(&toolpath.msys, nullptr, *part.GetStock(), block) != Status::Ok) return false;
  const double bottom = block.min.z + bs_GetTolerance(Tolerance::General);
  return std::ranges::any_of(
      toolpath.records, [&](const ClsRecord &record) { return record.IsPosition() && record.position().z <= bottom; });
}

}  // namespace

std::optional<SheetCurves> sheet_CurvesOf(const MopRecord &op, const PartModel &part) {
  const bool isProfile = op.type == MopType::Profiling || op.type == MopType::AdvancedProfiling;
  const bool isCarving = op.type == MopType::Engraving && op.strategy->cut.engraveControl() != EngraveControl::OnCurves;
  if (!isCarving && (!isProfile || part.GetSurfaceCount() > 0)) return std::nullopt;
  SheetCurves curves;
  const auto hasGap = [&](const Trace &trace) { return isProfile && trace_HasSmallGap(trace); };
  const auto append = [&](const Trace &trace, TraceList &list) {
    Owned<Trace> copy = trace_CopyInFrame(op.toolpath->msys, trace);
    if (hasGap(trace)) trace_CloseXY(*copy);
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
  for (TraceList *list : {&curves.selected, &curves.others, &curves.hidden}) {
    TraceProfile_OrientBySide(op.strategy->cut.cutSide, *list);
  }
  curves.areCutThrough = GoesThroughStock(*op.toolpath, part);
  if (isProfile) curves.pockets = pockets_FindCleared(curves.selected, op, part);
  return curves;
}
