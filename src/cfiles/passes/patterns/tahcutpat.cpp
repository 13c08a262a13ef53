/*
 * Runs one pattern over all regions of a tree, stopping at the first failure, and lengthens the
 * starts of finished passes. The linked pocket is the one pattern here made in stages, each
 * working on what the one before left in the tree.
 */
#include "cfiles/passes/patterns/tahcutpat.h"

#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/patterns/TraceFacing.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/passes/patterns/vcut.h"
#include "cfiles/trace/TraceMeasure.h"

Status tahcutpat_OffsetPattern(const RegionOffset &offset, const MillToolRecord &tool, NestTree &tree,
                               double &offsetDistance) {
  // Regions inside islands are always offset as pockets, whatever the mode of the top-level ones.
  // Their distance is discarded, so offsetDistance speaks for the top level alone.
  const RegionOffset pocket{OffsetMode::Pocket, offset.levelZ, offset.tolerance, offset.stock};
  const auto offsetPocket = [&](NestNode &region) {
    double ignored = 0;
    return traceoffset_OffsetRegionNode(pocket, tool, region, ignored);
  };
  for (NestNode &region : tree) {
    QX_TRY(traceoffset_OffsetRegionNode(offset, tool, region, offsetDistance));
    for (NestNode &island : region.children) QX_TRY(pattern_ForEachRegion(island.children, offsetPocket));
  }
  return Status::Ok;
}

Status tahcutpat_HatchNode(const PatternValues &values, NestNode &region) {
  return vcut_HatchRegion(values, region, region.passLists);
}

Status tahcutpat_ZigzagPattern(const PatternValues &values, NestTree &tree) {
  return pattern_ForEachRegion(tree, [&](NestNode &region) { return tahcutpat_HatchNode(values, region); });
}

Status tahcutpat_FacingPattern(const PatternValues &values, NestTree &tree) {
  return pattern_ForEachRegion(tree, [&](NestNode &region) { return TraceFacing_MakeFacingPasses(values, region); });
}

Status tahcutpat_PocketPattern(const PatternValues &values, NestTree &tree) {
  return pattern_ForEachRegion(tree,
                               [&](NestNode &region) { return tracepocket_MakeOffsetPocketPasses(values, region); });
}

Status tahcutpat_LinkedPocketPattern(const PatternValues &values, double reach, NestTree &tree) {
  QX_TRY(tahcutpat_PocketPattern(values, tree));
  // Spurs go in once the starts are aligned, and before linking, which needs the passes in their
  // final shape.
  tracepocket_AlignPassStartsInTree(values, tree);
  if (values.cleanup) QX_TRY(TraceUncut_CleanPocketRest(values, reach, tree));
  tracepocket_LinkPassesInTree(values.stepover, tree);
  return Status::Ok;
}

Status tahcutpat_ExtendFlaggedPasses(LineProjector *projector, double distance, NestNode &region) {
  for (TraceListHolder &list : region.passLists) {
    if (list.traces.empty() || list.traces.head->trace->front().flags != kPointExtendable) continue;
    Trace &pass = *list.traces.head->trace;
    const CurvePoint start = trace_GetEndPointAndTangent(TraceEnd::Start, pass);
    // The way leads straight back against the tangent: from a start at 0,0 heading along X, a
    // distance of 3 ends at -3,0. Without a projector it is not checked, and after a collision the
    // pass stays as it was.
    const Vec3 way[] = {start.point, start.point - start.tangent * distance};
    bool collides = false;
    if (projector) QX_TRY(passlink_ShapeCollides(true, way, *projector, collides));
    if (collides) continue;
    // Moving the start of an arc would bend it.
    if (pass.used.head->next->data.IsArcInterior()) ring_Prepend(pass, pass.front());
    // On a straight start this only makes the first line longer. Before an arc, the front is the
    // copy just put in, so the arc keeps its own start and a new line leads to it.
    pass.front().position = way[1];
  }
  return Status::Ok;
}
