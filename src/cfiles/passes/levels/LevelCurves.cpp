/*
 * Prepares the curves of levels: it lists the heights of island tops, picks and copies the curves
 * that count at a height, splits curves into walls and open sides, and carries a level's nests
 * over to another height. Nest nodes only point to their boundaries, while the trace lists filled
 * beside them own the curves, so a nest is of use only as long as its list. What is wall and what
 * is open is read from the point flags alone.
 */
#include "cfiles/passes/levels/LevelCurves.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

double TopOf(const NestNode &node) { return trace_GetBoundingBox(*node.boundary).max.z; }

// One flagged end is enough, so a single open point between two walls leaves no open side.
bool IsWall(const TraceElement &element) {
  return (element.startNode->data.flags | element.endNode->data.flags) & kPointClass1;
}

// A curve with none of these flags is wall throughout, although IsWall denies it for each element.
// So this must be asked before a curve is divided.
bool IsAllWall(const Trace &trace) {
  return std::none_of(trace.begin(), trace.end(), [](const TracePoint &point) {
    return !(point.flags & kPointClass1) && point.flags & (kPointClass2 | kPointSplit);
  });
}

void AppendElement(const TraceElement &element, Trace &trace) {
  // Neighbouring elements share a point, so only the first one adds its start.
  if (trace.empty()) ring_Append(trace, element.startNode->data);
  for (const TraceNode *node = element.startNode; node != element.endNode;) {
    node = node->next;
    ring_Append(trace, node->data);
  }
}

// Joins the last stretch and the first if they are one, which runs through the start of a closed border.
void JoinAtSeam(TraceList &stretches) {
  TraceListNode *last = bslist_GetLast(stretches);
  if (last == stretches.head) return;
  // If elements 1, 2, 5 and 6 of a closed border of six are walls, the stretches 1-2 and 5-6
  // become one, 5-6-1-2. The ends of an open trace lie apart and stay so.
  const double gap = Distance(trace_LastPosition(*last->trace), trace_FirstPosition(*stretches.head->trace));
  if (gap <= bs_GetTolerance(Tolerance::General)) trace_Join(std::move(bslist_PopHead(stretches)->trace), last->trace);
}

// The stretches of the trace that are walls, or those that are not.
TraceList StretchesOf(const Trace &trace, bool areWalls) {
  TraceList stretches;
  Trace *stretch = nullptr;
  for (const TraceElement &element : trace_Elements(trace)) {
    if (IsWall(element) != areWalls) {
      stretch = nullptr;
      continue;
    }
    if (!stretch) stretch = trace_AppendToList(ring_Create<TracePoint>(), stretches)->trace.get();
    AppendElement(element, *stretch);
  }
  JoinAtSeam(stretches);
  return stretches;
}

Owned<Trace> CopyAt(double height, const Trace &trace) {
  Owned<Trace> copy = trace_Copy(trace);
  trace_SetMotionCode(trace_GetMotionCode(trace), *copy);
  trace_SetZ(height, *copy);
  return copy;
}

void CopyPassLists(const NestNode &source, double height, NestNode &node) {
  for (const TraceListHolder &list : source.passLists) {
    TraceList &passes = bslist_Append(MakeOwned<TraceListHolder>(), node.passLists)->traces;
    for (const TraceListNode &pass : list.traces) {
      TraceListNode &copy = *trace_AppendToList(CopyAt(height, *pass.trace), passes);
      // These two belong to the list node, not to the trace, so CopyAt can't bring them along.
      copy.motionCode = pass.motionCode;
      copy.mark = pass.mark;
    }
  }
}

NestTree CopyNest(const NestTree &source, double height, TraceList &boundaries) {
  NestTree copy;
  // Entry d is the list that takes the next node of depth d. For depths 0, 1, 1 the third node
  // still finds the children of the first in entry 1; the resize below drops the lists of a
  // finished branch.
  std::vector<NestTree *> siblings{&copy};  // by depth
  tracenest_ForEachNode(source, [&](const NestNode &original, int depth) {
    NestNode &node = *bslist_Append(MakeOwned<NestNode>(), *siblings[depth]);
    node.source = trace_AppendToList(CopyAt(height, *original.boundary), boundaries);
    node.boundary = node.source->trace.get();
    CopyPassLists(original, height, node);
    siblings.resize(depth + 1);
    siblings.push_back(&node.children);
  });
  return copy;
}

}  // namespace

ElemArray<double> tah_CollectLevelHeights(const NestNode &region) {
  ElemArray<double> heights;
  tracenest_ForEachNode(region.children, [&](const NestNode &node, int depth) {
    // Even depths are islands, odd ones the regions inside them.
    if (depth % 2 == 0) array_Append(TopOf(node), heights);
  });
  std::ranges::sort(heights, std::greater());
  // Tops that are nearly level share the height of the highest, at which none of their islands is in the way.
  constexpr double kSameHeight = 0.001;
  // The plain difference will do because the heights descend: 10, 9.9995 and 9.9 leave 10 and 9.9.
  const auto end = std::unique(heights.begin(), heights.end(), [](double a, double b) { return a - b <= kSameHeight; });
  array_Truncate(heights, static_cast<int>(end - heights.begin()));
  return heights;
}

void tah_CollectNestTraces(double height, const NestNode &node, TraceList &list) {
  trace_AppendToList(trace_Copy(*node.boundary), list);
  tracenest_ForEachNode(node.children, [&](const NestNode &inner, int) {
    // Each inner curve is judged by its own top, even if the island around it is too low.
    if (TopOf(inner) >= height - kPointTolerance) trace_AppendToList(trace_Copy(*inner.boundary), list);
  });
}

void tah_CollectListTraces(double height, const NestTree &nodes, TraceList &list) {
  for (const NestNode &node : nodes) tah_CollectNestTraces(height, node, list);
}

TraceList tah_CopyTraces(const TraceList &traces) {
  TraceList copy;
  for (const TraceListNode &node : traces) trace_AppendToList(trace_Copy(*node.trace), copy);
  return copy;
}

// True if the whole curve is wall; it is then copied undivided. Otherwise only its wall stretches
// are added, which may be none.
bool tah_SplitTraceAtFlaggedPoints(const Trace &trace, TraceList &pieces) {
  if (IsAllWall(trace)) {
    trace_AppendToList(trace_Copy(trace), pieces);
    return true;
  }
  bslist_AppendList(StretchesOf(trace, true), pieces);
  return false;
}

TraceList tah_OpenSidesOf(const Trace &trace) { return IsAllWall(trace) ? TraceList{} : StretchesOf(trace, false); }

NestTree tah_NestOf(TraceList &curves) {
  NestTree tree;
  tracenest_MakeNodes(curves, tree);
  tracenest_BuildTree(tree);
  return tree;
}

void tah_CopyLevel(const ZLevel &source, ZLevel &level) {
  // Drops everything but the height, which the caller must have set. The source must therefore be
  // another level.
  level = {.height = level.height};
  level.nest = CopyNest(source.nest, level.height, level.regions);
  level.finishNest = CopyNest(source.finishNest, level.height, level.finishRegions);
}

void tahnest_MakeLevelNestNodes(ZLevel &level) {
  trace_FreeNestTree(level.nest);
  tracenest_MakeNodes(level.regions, level.nest);
}

void tahnest_CopyLevelNestNodes(ZLevel &level) {
  TraceList copies = trace_CopyTraceList(level.regions);
  // The nodes are made while the copies are still in a list of their own, so that curves already
  // in finishRegions don't get a second node.
  tracenest_MakeNodes(copies, level.finishNest);
  bslist_AppendList(std::move(copies), level.finishRegions);
}

void tahzlevel_LevelsToNestList(ZLevels &levels, NestTree &nests, TraceList &curves) {
  for (ZLevel &level : levels) {
    // The level's own nodes go first, for its curves are about to leave it.
    trace_FreeNestTree(level.nest);
    tracenest_MakeNodes(level.regions, nests);
    bslist_AppendList(std::move(level.regions), curves);
  }
}
