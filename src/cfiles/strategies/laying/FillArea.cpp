/*
 * Translates the run's block into the values of a pattern, lets that pattern fill the whole tree,
 * and then goes through the regions one by one. The rounding works on the passes that the pattern
 * has left in a region, and comes before they are collected for smooth connections. A zigzag needs
 * a step in between, which moves its turns into the cuts.
 */
#include "cfiles/strategies/laying/FillArea.h"

#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/passes/patterns/traceorder.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

PatternValues ValuesOf(CutPattern pattern, double slack, const PathRun &run) {
  const MopCutParams &cut = run.cut;
  PatternValues values{.direction = cut.cutDirection,
                       .side = cut.cutSide,
                       .cleanup = cut.cleanup() != 0 || pattern != CutPattern::Linear,  // only lines have a switch
                       .stepover = run.stepover,
                       .tolerance = run.tolerance / 2,
                       .radius = path_EffectiveRadius(run),
                       .slack = slack,
                       .angle = cut.cutAngle * kRadiansPerDegree};
  if (cut.cornerRounding) values.cornerRadius = cut.roundingRadius();
  return values;
}

Status MakePasses(CutPattern pattern, double reach, const PatternValues &values, NestTree &regions) {
  switch (pattern) {
    case CutPattern::Linear: return tahcutpat_ZigzagPattern(values, regions);
    case CutPattern::Offset: return tahcutpat_LinkedPocketPattern(values, reach, regions);
    case CutPattern::PartOffset: return tahcutpat_FacingPattern(values, regions);
    default: return Status::Ok;
  }
}

CornerRoundParams RoundingOf(const MopCutParams &cut) {
  CornerRoundParams rounding{.firstRadius = cut.roundingRadius(),
                             .secondRadius = cut.smallestRoundingRadius(),
                             .smallestAngle = cut.smallestRoundedAngle * kRadiansPerDegree};
  // Zero or less means that the block sets no upper limit; the default of CornerRoundParams then
  // stays.
  if (cut.largestRoundedAngle > 0) rounding.largestAngle = cut.largestRoundedAngle * kRadiansPerDegree;
  return rounding;
}

// The corners of a zigzag lie between its cuts and the pieces of border that join them. Each cut takes over the line of
// border next to it, so that they can be rounded; the border's own corners stay as they are.
void TakeTurnsIntoCuts(double tolerance, TraceList &passes) {
  TraceList taken;
  while (Owned<TraceListNode> link = bslist_PopHead(passes)) {
    // The link is off its list already. So its neighbours are the last one taken and the head of
    // what remains, and either is null at an end of the list.
    TraceListNode *before = bslist_GetLast(taken), *after = passes.head;
    const bool joinsCuts = link->motionCode != kPassCut && before && after && before->motionCode == kPassCut &&
                           after->motionCode == kPassCut;
    if (!joinsCuts) {
      bslist_Append(std::move(link), taken);
      continue;
    }
    // The arcs become short lines first, so that the border can hand over its ends point by point.
    link->trace = trace_StrokeArcs(tolerance / 4, *link->trace);
    Trace &border = *link->trace;
    // The border shares its first and last point with the cuts. Of a border A B C D, the cut
    // before it gets B, the cut after it gets C as its new start, and B C remains. Of A B C only B
    // remains, to which both cuts now run, and the link is dropped.
    ring_RemoveNode(border.used.head, border);
    ring_Append(*before->trace, border.front());
    ring_RemoveNode(bslist_GetLast(border.used), border);
    if (border.empty()) {
      // The border was a single line, and the cut before it already ends where the next one
      // starts. The two become one pass, which stays last in `taken` and so can take over the next
      // turn as well.
      trace_Join(std::move(bslist_PopHead(passes)->trace), before->trace);
    } else {
      ring_Prepend(*after->trace, border.back());
      if (!trace_IsDegenerate(border)) bslist_Append(std::move(link), taken);
    }
  }
  passes = std::move(taken);
}

void RoundCorners(CutPattern pattern, const PathRun &run, NestNode &region) {
  if (pattern == CutPattern::Offset) return;  // it has rounded its own
  for (TraceListHolder &list : region.passLists) {
    if (pattern == CutPattern::Linear) TakeTurnsIntoCuts(run.tolerance, list.traces);
  }
  traceorder_RoundCorners(run.tolerance, RoundingOf(run.cut), region);
}

}  // namespace

Status path_FillArea(CutPattern pattern, double reach, const PathRun &run, NestTree &regions, double slack) {
  QX_TRY(MakePasses(pattern, reach, ValuesOf(pattern, slack, run), regions));
  const MopCutParams &cut = run.cut;
  return pattern_ForEachRegion(regions, [&](NestNode &region) {
    if (cut.cornerRounding) RoundCorners(pattern, run, region);
    if (cut.smoothConnections() && pattern != CutPattern::Linear) traceorder_CollectPasses(PassKind::Area, region);
    return Status::Ok;
  });
}

double path_EffectiveRadius(const PathRun &run) {
  // A ball of radius 5 has no flat end, so a step-over of 1 gives 0.5 rather than zero. With a
  // corner radius of 1 the flat end counts: 4.
  return std::max(run.tool->radius - run.tool->cornerRadius, run.stepover / 2);
}
