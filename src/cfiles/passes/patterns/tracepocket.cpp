/*
 * Fills pocket regions with passes that step in from their borders, kept as trees on each region
 * until they become pass lists. The borders are the roots, and one diagram of the region yields
 * the inset loops for the levels below. Aligning works on the same trees, so it has to come before
 * linking, which uses them up.
 */
#include "cfiles/passes/patterns/tracepocket.h"

#include "VRONI/vor.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

RootFirst RootFirstOf(const PatternValues &values) {
  return values.side == CutSide::Outside ? RootFirst::FirstTree : RootFirst::None;
}

}  // namespace

Status tracepocket_AddInsets(const PatternValues &values, const NestNode &region, PassTree &tree) {
  const Vec3 size = bbox_Size(trace_GetTightBox(*region.boundary));
  // No point inside lies farther from the wall than half the shorter side of the box: 100 by 40
  // gives 20.
  const double reach = std::min(size.x, size.y) / 2;
  std::vector<const Trace *> islands = tracenest_RegionBoundaries(region, region.children);
  // The boundary heads this list, and goes to the diagram on its own.
  islands.erase(islands.begin());
  const VorDiagram *diagram = nullptr;
  QX_TRY(vor_GetDiagram(values.tolerance, reach, {&region.boundary, 1}, islands, diagram));
  const auto insetsAt = [&](double distance, TraceList &insets) {
    VorLoops loops;
    QX_TRY(vor_FindLoops(*diagram, distance, loops));
    for (const VorLoop &loop : loops) {
      const VorPlace place = vor_ClassifyLoop(*diagram, loop);
      // Only loops inside the boundary and outside the islands lie in the pocket.
      if (!place.inFirst || place.inSecond) continue;
      vor_LoopToTraces(*diagram, loop, distance, VorSide::Both, trace_FirstPosition(*region.boundary).z, insets);
    }
    return Status::Ok;
  };
  return tracepocket_AddLevels(values.stepover, reach, insetsAt, tree);
}

Status tracepocket_MakeOffsetPocketPasses(const PatternValues &values, NestNode &region) {
  PassTree &tree = region.subTree;
  trace_FreeTraceTree(tree);
  // Written this way round, the test also stops a NaN; the tree is then left empty.
  if (!(values.stepover >= kPointTolerance)) return Status::Ok;
  std::vector<PassTreeNode *> front;
  tracepocket_AddLevel(0, pattern_Borders(region), front, tree);
  QX_TRY(tracepocket_AddInsets(values, region, tree));
  tracepocket_ShapePasses(values, RootFirstOf(values), tree);
  if (values.cleanup || values.stepover <= values.radius) return Status::Ok;
  return TraceUncut_AddSpurs(SpurKinds::Middles, values, &region, tracepocket_PassesInOrder(tree));
}

void tracepocket_AlignPassStartsInTree(const PatternValues &values, NestTree &tree) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int) {
    tracepocket_AlignPassStarts(RootFirstOf(values), values.stepover, node.subTree);
  });
}

void tracepocket_LinkPassesInTree(double stepover, NestTree &tree) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int level) {
    // Only nodes on even levels get lists, but every node loses its tree.
    if (level % 2 == 0) node.passLists = tracepocket_LinkTree(stepover, false, node, node.subTree);
    trace_FreeTraceTree(node.subTree);
  });
}
