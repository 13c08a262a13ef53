/*
 * Mills faces level by level, with passes that may run out over the edge by an extension. For each
 * level the borders are set first, off the other faces, and the pattern is cut within them. Leads
 * or ramps follow, and then ways in from beside the block for passes that still start at the
 * level. Afterwards the passes are linked over a floor made with the same extension, and the
 * depths are doubted last.
 */
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/links/WayDown.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/strategies/planar/DepthDoubts.h"
#include "cfiles/strategies/planar/LinkFloors.h"
#include "cfiles/strategies/planar/OtherFaces.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

constexpr DriverLog kLog{"Face Machining", 7, 6};

// A negative extension counts as none. The borders and the link floor both ask here, so they reach
// equally far.
double ExtensionOf(const MopEntryExitParams &entryExit) {
  return entryExit.inAirType == AirEntry::Extension ? std::max(entryExit.extension, 0.0) : 0;
}

// walls.tree is offset in place. The borders taken from it must be kept off the other faces before
// the level gets them, since the pattern is cut from the level.
Status SetBorders(double tolerance, const OtherFaces &others, const PlanarRun &run, AreaWalls &walls, ZLevel &level) {
  const RegionOffset offset{OffsetMode::Face, level.height, tolerance, run.cut.stock, ExtensionOf(run.job.entryExit)};
  double offsetDistance = 0;
  QX_TRY(tahcutpat_OffsetPattern(offset, run.job.tool, walls.tree, offsetDistance));
  TraceList borders;
  traceoffset_TakeOffsets(walls.tree, borders);
  QX_TRY(others.KeepOff(walls, tolerance, borders));
  QX_TRY(path25_SetBorders(walls, run, std::move(borders), level));
  if (run.cut.compensation()) trace_SetMotionCodeTraceList(kBoundaryPass, level.regions);
  return Status::Ok;
}

void AddRamps(const LeadRules &rules, const AreaWalls &walls, ZLevel &level) {
  const auto &ramp = rules.params.ramp;
  const bool zigzag = ramp.kind == MaterialEntry::LinearRamp;
  // A ramp must begin above what stands there: with a ramp height of 2 and material 5 above the
  // level it starts at 5. The start of the first wall curve speaks for the whole area, so there
  // must be one.
  const double above = rules.rampFrom(trace_FirstPosition(*walls.curves.head->trace)) - level.height;
  tahcutpat_AddBoundaryLeadsToTree({rules.ceiling, std::max(ramp.height, above), ramp.angle, zigzag, ramp.legLength},
                                   level.nest);
}

// Straight out of the block. Null when the tool is beside it already, and when all ways are long or blocked.
Owned<Trace> WayOut(const LeadRules &rules, const Trace &face, const PlanarRun &run, const Vec3 &start) {
  constexpr double kLongestInDiameters = 6;
  const BoundingBox &block = run.job.boxes.stock;
  if (!bbox_IsValid(block) || start.z >= block.max.z) return nullptr;
  const double beside = run.radius + passlink_AirGap();
  // How far the middle of the tool must go to be clear of each side, in the order of kWays. With a
  // block up to 100 in x, a radius of 5 and a gap of 1, a start at 98 has 8 to go.
  const double lengths[] = {block.max.x + beside - start.x, start.x - block.min.x + beside,
                            block.max.y + beside - start.y, start.y - block.min.y + beside};
  constexpr Vec3 kWays[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
  const std::size_t nearest = std::ranges::min_element(lengths) - lengths;
  // At the gap or less the tool's edge is already level with the side or past it: a start at 105
  // in that block has 1 left. At the other end, a radius of 5 allows ways up to 60.
  if (lengths[nearest] <= passlink_AirGap() || lengths[nearest] > kLongestInDiameters * 2 * run.radius) return nullptr;
  Owned<Trace> way = std::move(trace_MakeLineNode(start, start + kWays[nearest] * lengths[nearest])->trace);
  const bool crossesFace = trace_ClassifyPoint(start, face) == Containment::Inside || trace_Intersects(*way, face);
  const bool isBlocked = crossesFace || rules.isBlocked(*way) || (rules.entersPart && rules.entersPart(*way, start));
  if (isBlocked) way.reset();
  return way;
}

// What a block has around its face is cut from the side, and not from above.
void ComeInFromOutside(const LeadRules &rules, const Trace &face, const PlanarRun &run, ZLevel &level) {
  tracenest_ForEachNode(level.nest, [&](NestNode &node, int) {
    const TraceListHolder *before = nullptr;
    for (TraceListHolder &list : node.passLists) {
      const Vec3 start = trace_FirstPosition(*list.traces.head->trace);
      // The tool is already there when the list before ended at this start, so a way in would only
      // break the cut.
      const bool isThere = before && Distance(pattern_EndOf(*before), start) <= kPointTolerance;
      before = &list;
      // A start above the level has a lead or ramp from higher up and needs no way from the side.
      if (isThere || start.z > level.height + kPointTolerance) continue;
      Owned<Trace> way = WayOut(rules, face, run, start);
      // WayOut runs from the start outwards, but the tool comes in, so the way must end where the
      // pass begins.
      if (way) ring_Reverse(*way);
      bslist_Prepend(pass_Make(kPassExtension, std::move(way)), list.traces);
    }
  });
}

Status AddLeads(const OtherFaces &others, const PlanarRun &run, const AreaWalls &walls, ZLevel &level) {
  QX_TRY(path25_JoinOneWayLines(run, level));
  LeadRules rules = path25_AreaLeadRules(MopType::Facing, walls, level.height, run.cut.stock, run);
  rules.isBlocked = [&](const Trace &lead) { return others.Block(walls, rules.tolerance, lead); };
  // Zigzag lines get only ramps, and those only if a material entry is chosen; the other patterns
  // get the full leads of an area.
  if (run.cut.pattern != CutPattern::Linear) {
    QX_TRY(path25_AddAreaLeads(rules, level));
  } else if (rules.params.ramp.kind != MaterialEntry::None) {
    AddRamps(rules, walls, level);
  }
  // Comes last, because it tells by the height of a start whether a lead or ramp is there already.
  ComeInFromOutside(rules, *walls.curves.head->trace, run, level);
  return Status::Ok;
}

Status Face(PlanarRun &run) {
  QX_TRY(path25_PrepareAreas({}, run));
  PatternValues values;
  QX_TRY(path25_GetPatternValues(run, values));
  values.smallestCornerRadius = run.cut.smallestRoundingRadius();
  const OtherFaces others(run);

  // Borders are made for every pattern. One that isn't listed here adds no passes of its own to
  // them.
  const auto makePasses = [&](AreaWalls &walls, ZLevel &level) {
    QX_TRY(SetBorders(values.tolerance, others, run, walls, level));
    switch (run.cut.pattern) {
      case CutPattern::Linear: return path25_CutToWalls(tahcutpat_ZigzagPattern, values, run, walls.curves, level);
      case CutPattern::Offset:
      case CutPattern::PartOffset:
        QX_TRY(tahcutpat_FacingPattern(values, level.nest));
        path25_FinishOffsets(run.cut, level);
        return Status::Ok;
      default: return Status::Ok;
    }
  };
  const auto addLeads = [&](const AreaWalls &walls, bool, ZLevel &level) {
    return AddLeads(others, run, walls, level);
  };
  QX_TRY(path25_CutAreas({.splitNested = false, .makePasses = makePasses, .addLeads = addLeads}, run));

  const auto makeFloor = [&] {
    return path25_MakeFacingLinkFloor(run.tolerance, run.radius, ExtensionOf(run.job.entryExit), run.curves);
  };
  QX_TRY(path25_LinkOverFloor(makeFloor, run));
  // A face may be passed over without any depth, so true keeps back the remark that nothing is
  // cut. Levels that are too deep are still reported.
  return path25_DoubtDepths(true, run);
}

}  // namespace

Status path25_Facing(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath, Face);
}
