/*
 * Fills an open region with passes. Where walls stand, a Voronoi diagram of them gives lines at
 * growing distances, which are clipped to the region; without walls, insets of the border are
 * used. Either way the passes gather in a tree by level, are shaped, aligned and given spurs, and
 * are then linked into the region's lists. Passes along the open sides are a separate step, which
 * needs those lists to be finished.
 */
#include "cfiles/passes/patterns/TraceFacing.h"

#include "VRONI/vor.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceClip.h"

namespace {

Status AddPassesRoundWalls(const PatternValues &values, const NestNode &region, TraceList walls, PassTree &tree) {
  // The diagonal of the box: no point of the region is farther from a wall in it. A region of 30
  // by 40 is searched up to 50.
  const double reach = LengthXY(bbox_Size(trace_GetTightBox(*region.boundary)));
  const VorDiagram *diagram = nullptr;
  QX_TRY(vor_GetDiagram(values.tolerance, reach, trace_TracesOf(walls), {}, diagram));
  std::vector<PassTreeNode *> front;
  tracepocket_AddLevel(0, std::move(walls), front, tree);
  const auto passesAt = [&](double distance, TraceList &passes) {
    VorLoops loops;
    QX_TRY(vor_FindLoops(*diagram, distance, loops));
    for (const VorLoop &loop : loops) {
      vor_LoopToTraces(*diagram, loop, distance, VorSide::Both, trace_FirstPosition(*region.boundary).z, passes);
    }
    ElemArray<TraceIntersection> crossings;
    // Lines round a wall also run out over the open sides. Clipping cuts them there, which is why
    // such passes are open.
    trace_ClipTraceListByRegion(crossings, &region, passes);
    trace_RemoveShortTraces(kSnapDistance, passes);
    return Status::Ok;
  };
  return tracepocket_AddLevels(values.stepover, reach, passesAt, tree);
}

// The border itself is no pass: there the tool only touches the edge of the face.
Status AddPassesOfPlainFace(const PatternValues &values, const NestNode &region, PassTree &tree) {
  QX_TRY(tracepocket_AddInsets(values, region, tree));
  // A face too narrow for an inset still needs one pass, so it gets a line half a step-over from
  // its border: 5 for a step-over of 10.
  if (!tree.empty()) return Status::Ok;
  TraceList strip;
  QX_TRY(traceoffset_OffsetRegion(values.stepover / 2, values.tolerance, region, strip));
  std::vector<PassTreeNode *> front;
  tracepocket_AddLevel(1, std::move(strip), front, tree);
  return Status::Ok;
}

// Puts a pass along each open side in front of the region's other passes. If an open side runs all round, its pass
// starts, and so ends, near the first of the others, which goes on there.
void PutOpenSidesFirst(CutDirection direction, NestNode &region) {
  TraceList sides;
  for (const TraceListNode &border : pattern_Borders(region)) {
    bslist_AppendList(tah_OpenSidesOf(*border.trace), sides);
  }
  List<TraceListHolder> lists;
  for (TraceListNode &side : sides) {
    // Borders have the region on their left, but climb milling needs it on the right.
    if (direction != CutDirection::Conventional) ring_Reverse(*side.trace);
    if (!region.passLists.empty()) {
      trace_StartNear(trace_FirstPosition(*region.passLists.head->traces.head->trace), side.trace);
    }
    pattern_OpenList(pass_Make(kPassCut, std::move(side.trace)), lists);
  }
  bslist_AppendList(std::move(region.passLists), lists);
  region.passLists = std::move(lists);
}

}  // namespace

Status TraceFacing_MakeFacingPasses(const PatternValues &values, NestNode &region) {
  bslist_FreeAll(region.passLists);
  // Written as a negation so that a step-over that is not a number is turned away too. The old
  // lists are gone by then.
  if (!(values.stepover >= kPointTolerance)) return Status::Ok;
  TraceList walls = pattern_Walls(region);
  const bool plain = walls.empty();
  PassTree tree;
  QX_TRY(plain ? AddPassesOfPlainFace(values, region, tree)
               : AddPassesRoundWalls(values, region, std::move(walls), tree));
  const RootFirst rootFirst = plain ? RootFirst::All : RootFirst::None;
  tracepocket_ShapePasses(values, rootFirst, tree);
  tracepocket_AlignPassStarts(rootFirst, values.stepover, tree);
  // Up to the radius, nothing between two passes is out of reach. With radius 5 and step-over 9,
  // straight passes leave nothing, their middle being 4.5 from both, but inside a square corner a
  // point is 5.3 from both. Such corners are cut only with cleanup.
  if (values.stepover > values.radius) {
    const SpurKinds kinds = values.cleanup ? SpurKinds::Both : SpurKinds::Middles;
    QX_TRY(TraceUncut_AddSpurs(kinds, values, &region, tracepocket_PassesInOrder(tree)));
  }
  region.passLists = tracepocket_LinkTree(values.stepover, plain, region, tree);
  return Status::Ok;
}

void TraceFacing_FollowOpenSides(CutDirection direction, NestTree &tree) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int depth) {
    if (depth % 2 == 0) PutOpenSidesFirst(direction, node);
  });
}
