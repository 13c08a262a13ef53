#include "cfiles/strategies/planar/levels/AreaLevels.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/levels/LevelsFromPart.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/links/WayDown.h"
#include "cfiles/passes/patterns/LineReturns.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/passes/patterns/traceorder.h"
#include "cfiles/strategies/planar/curves/Nesting.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/strategies/planar/levels/LevelWriter.h"
#include "cfiles/strategies/planar/levels/TightCurves.h"
#include "cfiles/strategies/planar/part/PartApart.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

double HighestCurveOf(const NestNode &region, const PlanarRun &run) {
  double top = run.DrawnAt(*region.boundary);
  tracenest_ForEachNode(region.children,
                        [&](const NestNode &node, int) { top = std::max(top, run.DrawnAt(*node.boundary)); });
  return top;
}

// The height of the region's highest curve, or "Top (T)" if that is higher.
double TopOf(const NestNode &region, const PlanarRun &run) {
  const double top = HighestCurveOf(region, run);
  return std::max(top, run.TopOf(top));
}

// Adds levels up to a top, and leaves the others where they are. A hair more than a step gets no level of its own, for
// it may be an error of the top.
Status AddLevelsAbove(double top, double hair, double step, ZLevels &levels) {
  const double first = levels.head->height, height = top - first;
  int count = 0;
  if (!(step > 0 && height > hair)) return Status::Ok;
  QX_TRY(tah_CountSteps(height - hair, step, count));
  for (int i = 1; i < count; ++i) bslist_Prepend(MakeOwned<ZLevel>(), levels)->height = first + height * i / count;
  return Status::Ok;
}

// The top of what stands under the middle of the tool somewhere on the passes; -DBL_MAX if nothing does. Stops early if
// the user cancels, so the caller must check for that, too.
double TopOnPasses(const StandingStock &standing, double toolRadius, const NestTree &nest) {
  double top = -DBL_MAX;
  const auto look = [&](const Trace &pass) {
    const Owned<Trace> chords = trace_StrokeArcs(toolRadius / 8, pass);
    for (const TraceElement &element : trace_Elements(*chords)) {
      if (top >= standing.map.box.zMax || appsup_CheckAbort()) return;
      top = std::max(top, standing_CoreTop(standing, toolRadius, element.Start(), element.End()));
    }
  };
  tracenest_ForEachNode(nest, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) look(*pass.trace);
    }
  });
  return top;
}

Status MakeLevels(const AreaSteps &areaSteps, const NestNode &region, const PlanarRun &run, ZLevels &levels) {
  StepDown steps;
  QX_TRY(path25_GetStepDown(run.TopOf(TopOf(region, run)), run.cut, steps));
  const ElemArray<double> islandTops = run.cut.clearFlats() ? tah_CollectLevelHeights(region) : ElemArray<double>{};
  if (!run.cut.useModelDepth()) return tah_ComputeStepDownLevels(steps, islandTops, levels);
  const double radius = std::max(run.radius, areaSteps.radiusBefore);
  if (!areaSteps.makeRegions)
    return tah_ComputeStepDownLevelsToPart(steps, islandTops, region, radius, *run.partProbe, levels);
  Owned<LineProjector> projector;
  QX_TRY(passlink_CreateProjector(*run.partProbe, projector));
  return tah_ComputeProfileStepDownLevels(steps, run.job.samplingStep, *region.boundary, {radius, radius}, *projector,
                                          levels);
}

// The height above which the part counts beside a region whose wall has this foot. The tool spares the part only from a
// tolerance above that height, so a pocket that goes on below a chamfer would become wider by the tolerance on each
// side. There the height is lower. At a fillet that ends on the floor, a lower height would only leave more metal.
double FromWallFoot(double foot, const ZLevels &levels, const PlanarRun &run) {
  const bool goesOnBelow = !levels.empty() && bslist_GetLast(levels)->height < foot - run.tolerance;
  return goesOnBelow ? foot - 0.9 * run.tolerance : foot;
}

// The height above which the part beside a region counts:
// - Usually, it is that of the region's highest curve, for the cut may be meant to go into the part.
// - For a profile, or if the region's boundary was drawn on a face of the part, it is the height of that curve,
//   whatever "Top (T)" and the islands are. So all that stands on the face counts.
// - If both ends of a wall were selected, it is the foot of the wall.
// - If the part tells the depth, it is the bottom of the part.
double PartFrom(bool isProfile, const NestNode &region, const ZLevels &levels, const PlanarRun &run) {
  if (run.cut.useModelDepth()) return run.job.part->box.min.z;
  const CurveFacts facts = run.FactsOf(*region.boundary);
  if (facts.wallFoot) return FromWallFoot(*facts.wallFoot, levels, run);
  const double top = tracenest_GetNodeBoundingBox(region).max.z;
  const double drawn = run.DrawnAt(*region.boundary);
  const bool isFace = isProfile || (facts.groundBeside && *facts.groundBeside <= drawn + run.tolerance);
  return isFace ? std::min(drawn, top) : top;
}

Status FindPartInTheWay(const AreaSteps &steps, const NestTree &regions, const RegionLevels &all, PlanarRun &run) {
  const bool isProfile = steps.makeRegions != nullptr, isLeft = run.cut.cutSide == CutSide::Left;
  std::vector<Triangle> apart;
  QX_TRY(isProfile ? path25_FindPartApart([=](const Trace &) { return CutBeside{isLeft}; }, run, apart)
                   : path25_FindPartApartInAreas(steps.splitNested ? AreaCut::Inside : AreaCut::OverEdges, run, apart));
  double lowest = run.top;
  auto levels = all.begin();
  for (const NestNode &region : regions) {
    const double partFrom = PartFrom(isProfile, region, *levels++, run);
    run.facts[region.boundary].partFrom = partFrom;
    lowest = std::min(lowest, partFrom);
  }
  run.inTheWay = std::make_shared<PartInTheWay>(run, lowest, std::move(apart));
  return Status::Ok;
}

bool HasRamp(const PlanarRun &run) {
  return pathentryexit_GetEntryExitParams(MopType::Pocketing, run.job.entryExit).ramp.kind != MaterialEntry::None;
}

// The passes of a region's levels, from the highest down.
class RegionCutter {
 public:
  RegionCutter(const AreaSteps &areaSteps, const NestNode &cutRegion, double lowest, PlanarRun &planarRun)
      : steps(areaSteps),
        region(cutRegion),
        partFrom(planarRun.FactsOf(*cutRegion.boundary).partFrom),
        lowestLevel(lowest),
        run(planarRun),
        top(tracenest_GetNodeBoundingBox(cutRegion).max.z),
        above(lowest, planarRun) {}

  // Adds levels above the first one for the stock that stands there. Call this before any level is cut.
  Status AddWhatStandsAbove(ZLevels &levels) {
    if (!steps.standing || !steps.standing->IsKnown() || levels.empty()) return Status::Ok;
    QX_TRY(Prepare(levels.head == bslist_GetLast(levels), levels.head->height));
    standingTop = TopOnPasses(*steps.standing, run.radius, pattern->nest);
    if (appsup_CheckAbort()) return Status::Aborted;
    walls.reset();
    const double hair = steps.standing->map.cellSize / 2 + run.tolerance;
    return AddLevelsAbove(*standingTop, hair, run.cut.roughStepdown, levels);
  }

  Status Cut(bool isLast, ZLevel &level) {
    QX_TRY(Prepare(isLast, level.height));
    tah_CopyLevel(*pattern, level);
    QX_TRY(steps.addLeads(*walls, isLast, level));
    if (!isLast) above.Cut(pattern, level, walls->highestRadius);
    run.contoursWithoutLead = std::max(run.contoursWithoutLead, TraceUncut_CountUncompensated(level.nest));
    return Status::Ok;
  }

 private:
  // Makes the walls and the pattern for a level, unless those of the level before still hold.
  Status Prepare(bool isLast, double height) {
    // On the floor a curve at that height is its outline, or a hole's, unless it is an island in the plane of the rim.
    const double rim = trace_GetBoundingBox(*region.boundary).max.z;
    const double floorSlack = isLast ? std::clamp(rim - height, 0.0, bs_GetTolerance(Tolerance::General)) : 0;
    TraceList curves;
    tah_CollectNestTraces(height + floorSlack, region, curves);
    // A ball or a taper is widest at the highest wall, which may be an island's.
    trace_SetZ(top, *curves.head->trace);
    double cutRadius = 0, highestRadius = 0;
    QX_TRY(RadiusBelow(top, height, cutRadius));
    QX_TRY(RadiusBelow(run.top, height, highestRadius));
    // On the way down islands only ever join the walls, so their number tells.
    if (!walls || mayGrow || walls->cutRadius != cutRadius || walls->highestRadius != highestRadius ||
        bslist_Count(walls->curves) != bslist_Count(curves)) {
      QX_TRY(MakePattern(std::move(curves), cutRadius, highestRadius, height));
    }
    return Status::Ok;
  }

  Status RadiusBelow(double curveTop, double height, double &radius) const {
    return MTOOL_CutRadiusAtHeight(run.job.tool, std::max(curveTop - height, 0.0), radius);
  }

  Status MakePattern(TraceList curves, double cutRadius, double highestRadius, double height) {
    NestTree tree = tah_NestOf(curves);
    tracenest_OrientTree(tree);
    CurveIndex index(curves);
    const bool hasWalls = steps.splitNested || tree.head != bslist_GetLast(tree) || !tree.head->children.empty();
    if (hasWalls && MTOOL_IsShankWidest(run.job.tool, top - height)) run.heldOffByShank = true;
    TraceList lowestCurves;
    tah_CollectNestTraces(lowestLevel, region, lowestCurves);
    const bool hasIslandsBelow = bslist_Count(lowestCurves) > bslist_Count(curves);
    walls = AreaWalls{.curves = std::move(curves),
                      .tree = std::move(tree),
                      .index = std::move(index),
                      .cutRadius = cutRadius,
                      .highestRadius = highestRadius,
                      .partFrom = partFrom,
                      .above = &above,
                      .standingTop = standingTop,
                      .lowestLevel = lowestLevel,
                      .hasIslandsBelow = hasIslandsBelow};
    mayGrow = run.inTheWay->MayGrow({height, partFrom});
    pattern = std::make_shared<ZLevel>();
    pattern->height = height;
    return steps.makePasses(*walls, *pattern);
  }

  const AreaSteps &steps;
  const NestNode &region;
  const double partFrom, lowestLevel;
  PlanarRun &run;
  const double top;
  bool mayGrow = false;
  std::optional<AreaWalls> walls;
  std::optional<double> standingTop;
  LevelsAbove above;
  std::shared_ptr<ZLevel> pattern;  // for those walls, without leads
};

// Finds the stock that still stands, for ramps begin just above it. Where no stock was above the curves, nobody has cut
// there, and nothing is looked for.
Status FindStanding(PlanarRun &run) {
  const double top = path_MaterialTop(run.job.boxes, run.job.clearance, run.top);
  if (!run.job.findStanding || !HasRamp(run) || top <= run.lowestCurve + run.tolerance) return Status::Ok;
  return run.job.findStanding(run.standing);
}

// The region without the ground beside the walls that are cut with compensation.
Status KeepOffWalls(const PlanarRun &run, const TraceList &borders, TraceList &offWalls) {
  const double distance = 1.5 * path25_LargestOffset(run), tolerance = run.tolerance / 2;  // leaves room for a lead
  Traces walls;
  for (const Trace *border : trace_TracesOf(borders)) {
    if (TraceUncut_CanBeCompensated(*border)) walls.push_back(border);
  }
  TraceList beside;
  QX_TRY(traceoffset_TubeOfTraces(distance, tolerance, walls, beside));
  traceoffset_SetClass(kPointClass1, beside);
  return traceoffset_SubtractRegions(tolerance, borders, beside, offWalls);
}

// Notes the walls along which a region was cut: those of its islands and, in a pocket, its boundary. A face is open on
// all sides. Profiled curves are no areas, and nothing is noted for them.
void NoteWalls(const AreaSteps &steps, const NestNode &region, const ZLevels &levels, PlanarRun &run) {
  const double highest = HighestCurveOf(region, run) - run.tolerance;
  const auto note = [&](const Trace &curve, bool cutsInside) {
    const bool leftIsInside = trace_GetOrientation(curve) != Orientation::Clockwise;
    path25_NoteWall({&curve, leftIsInside == cutsInside, run.DrawnAt(curve) >= highest},
                    run.FactsOf(*region.boundary).partFrom, levels, run);
  };
  if (steps.makeRegions) return;
  if (steps.splitNested) note(*region.boundary, true);
  // Pockets have been split, so only a face has areas inside its islands.
  tracenest_ForEachNode(region.children,
                        [&](const NestNode &node, int depth) { note(*node.boundary, depth % 2 == 1); });
}

}  // namespace

Status path25_CutAreas(const AreaSteps &steps, PlanarRun &run) {
  if (run.cut.useModelDepth()) QX_TRY(path25_MakePartProbe(run));
  NestTree regions = steps.makeRegions ? steps.makeRegions() : tah_NestOf(run.curves);
  if (!steps.makeRegions) QX_TRY(path25_CheckNesting(regions, run.tolerance));
  if (steps.splitNested) tracenest_SplitIntoRegions(regions);
  // Before any pass is made, for which another tool may be dropped onto the part.
  RegionLevels all;
  for (const NestNode &region : regions) QX_TRY(MakeLevels(steps, region, run, all.emplace_back()));
  run.partProbe.reset();
  QX_TRY(FindStanding(run));
  QX_TRY(FindPartInTheWay(steps, regions, all, run));
  auto next = all.begin();
  for (const NestNode &region : regions) {
    ZLevels &levels = *next++;
    const double lowest = levels.empty() ? 0 : bslist_GetLast(levels)->height;
    run.depths.hasIslands = run.depths.hasIslands || !region.children.empty();
    if (!levels.empty()) path25_NoteUnderPart(*region.boundary, TopOf(region, run), lowest, run);
    RegionCutter cutter(steps, region, lowest, run);
    QX_TRY(cutter.AddWhatStandsAbove(levels));
    for (ZLevel &level : levels) {
      QX_TRY(cutter.Cut(&level == bslist_GetLast(levels), level));
      if (appsup_CheckAbort()) return Status::Aborted;
    }
    path25_NoteLevels(TopOf(region, run), levels, run);
    path25_NoteRoom(*region.boundary, levels, run);
    NoteWalls(steps, region, levels, run);
  }
  return path25_WriteLevels(std::move(all), run);
}

Status path25_SetBorders(const AreaWalls &walls, PlanarRun &run, TraceList borders, ZLevel &level) {
  QX_TRY(run.inTheWay->KeepOff({level.height, walls.partFrom, run.cut.stock}, borders, run.heldOffByShank));
  trace_FreeNestTree(level.nest);
  level.regions = std::move(borders);
  level.nest = tah_NestOf(level.regions);
  return Status::Ok;
}

Status path25_GetPatternValues(const PlanarRun &run, PatternValues &values) {
  const MopCutParams &cut = run.cut;
  double stepover = 0;
  QX_TRY(path_ComputeStepover(cut, run.job.tool, nullptr, ScallopShape::Sphere, stepover));
  const double width = LengthXY(bbox_Size(trace_GetListBoundingBox(run.curves))) + 2 * run.radius;
  if (!(width / stepover <= kMaxSteps)) return Status::BadStepover;
  values = {.direction = cut.cutDirection,
            .side = cut.cutSide,
            .cleanup = cut.cleanup() != 0,
            .stepover = stepover,
            .tolerance = run.tolerance / 2,
            .radius = path25_PatternRadius(stepover, run),
            .angle = cut.cutAngle * kRadiansPerDegree,
            .cornerRadius = cut.cornerRounding ? std::optional(cut.roundingRadius()) : std::nullopt};
  return Status::Ok;
}

Status path25_CutToWalls(const MakePattern &makePattern, const PatternValues &values, const PlanarRun &run,
                         const TraceList &curves, ZLevel &level) {
  if (!run.cut.compensation() || !values.cleanup) return makePattern(values, level.nest);
  TraceList offWalls;
  QX_TRY(KeepOffWalls(run, level.regions, offWalls));
  NestTree inner = tah_NestOf(offWalls);
  PatternValues withoutWalls = values;
  withoutWalls.cleanup = false;
  QX_TRY(makePattern(withoutWalls, inner));
  QX_TRY(pattern_ForEachRegion(level.nest, [&](NestNode &region) {
    pattern_AddWallPasses(values, region, region.passLists);
    return Status::Ok;
  }));
  TraceUncut_JoinBoundaryPasses(curves, level.nest);
  TraceUncut_SetBoundaryLinkCodes(values.direction, level.nest);
  // The cuts come first.
  bslist_AppendList(std::move(level.nest), inner);
  level.nest = std::move(inner);
  bslist_AppendList(std::move(offWalls), level.regions);
  return Status::Ok;
}

Status path25_JoinOneWayLines(const PlanarRun &run, ZLevel &level) {
  if (run.cut.pattern != CutPattern::Linear || run.cut.cutDirection == CutDirection::Mixed) return Status::Ok;
  return pattern_ForEachRegion(level.nest, [&](NestNode &region) {
    return returns_JoinLines({run.entryExit.linkClearance, 2 * run.radius, run.transferHeight}, region);
  });
}

void path25_FinishOffsets(const MopCutParams &cut, ZLevel &level) {
  if (cut.compensation()) TraceUncut_SetBoundaryLinkCodes(cut.cutDirection, level.nest);
  if (!cut.smoothConnections()) return;
  for (NestNode &region : level.nest) traceorder_CollectPasses(PassKind::Area, region);
}

LeadRules path25_LeadRules(MopType type, const CurveIndex &walls, double touchDistance, const ToolPlace &place,
                           const PlanarRun &run) {
  return {.params = pathentryexit_GetEntryExitParams(type, run.job.entryExit),
          .walls = walls,
          .touchDistance = touchDistance,
          .tolerance = run.tolerance / 2,
          .ceiling = run.transferHeight,
          .compensation = run.cut.compensation() != 0,
          .largestOffset = path25_LargestOffset(run),
          .direction = run.cut.cutDirection,
          .entersPart = [&run, place](const Trace &lead, const Vec3 &onPass) {
            return run.inTheWay->IsEnteredBy(lead, onPass, place);
          }};
}

std::function<double(const Vec3 &place)> path25_RampFrom(const AreaWalls &walls) {
  return [above = walls.above](const Vec3 &place) { return above->TipAt(place) + passlink_AirGap(); };
}

LeadRules path25_AreaLeadRules(MopType type, const AreaWalls &walls, double levelZ, double stock,
                               const PlanarRun &run) {
  LeadRules rules = path25_LeadRules(type, walls.index, walls.cutRadius + stock, {levelZ, walls.partFrom, stock}, run);
  rules.rampFrom = path25_RampFrom(walls);
  return rules;
}

Status path25_AddAreaLeads(const LeadRules &rules, ZLevel &level) {
  if (rules.params.ramp.kind == MaterialEntry::None) return Status::Ok;
  return pathentryexit_AddEntryExitToTree(rules, level.nest);
}
