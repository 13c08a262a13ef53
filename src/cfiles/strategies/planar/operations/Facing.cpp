#include <array>

#include "cfiles/base/host/remarks.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/links/WayDown.h"
#include "cfiles/passes/patterns/TraceFacing.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/strategies/planar/operations/OtherFaces.h"
#include "cfiles/strategies/planar/part/LinkFloors.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

constexpr DriverLog kLog{"Face Machining", 7, 6};

double ExtensionOf(const MopEntryExitParams &entryExit) {
  return entryExit.inAirType == AirEntry::Extension ? std::max(entryExit.extension, 0.0) : 0;
}

Status SetBorders(double tolerance, const OtherFaces &others, PlanarRun &run, AreaWalls &walls, ZLevel &level) {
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

// Finds the place nearest to a point on the cuts of a level. Its passes along walls don't count.
TraceFoot NearestCut(const Vec3 &place, const ZLevel &level) {
  TraceFoot nearest;
  tracenest_ForEachNode(level.nest, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) {
        if (pass.motionCode != kPassCut) continue;
        const TraceFoot foot = trace_FindClosestElement(place, *pass.trace);
        if (foot.distance < nearest.distance) nearest = foot;
      }
    }
  });
  return nearest;
}

// Finds level ways in from beside the block, so that the tool doesn't come down into the material around a face.
class WaysIn {
 public:
  // The standing stock may be null or unknown.
  WaysIn(const PlanarRun &planarRun, const StandingStock *standingStock)
      : run(planarRun), block(planarRun.job.boxes.stock), standing(standingStock) {}

  static double LongestOf(const PlanarRun &run) { return kLongestInDiameters * 2 * run.radius; }

  bool KnowBlock() const { return bbox_IsValid(block); }

  // Call this before asking for the ways into a level: it keeps those of the level above, which lower levels follow.
  void BeginLevel(const AreaWalls &walls) {
    const std::optional<double> top = run.cut.useGivenZ ? run.cut.givenZ : walls.standingTop;
    isFirst = walls.above->IsEmpty();
    firstTop = top.value_or(DBL_MAX);
    above = std::exchange(here, {});
  }

  // Finds the shortest way to a start from beside the block, or none if the start is in the air already. False if the
  // way is too long or blocked, crosses the face, or has more material over it than the level can take.
  bool Find(const LeadRules &rules, const Trace &face, const Vec3 &start, Owned<Trace> &way) {
    const Vec3 out = WayOut(start);
    if (start.z >= block.max.z || LengthXY(out) <= passlink_AirGap()) return true;
    const Line line{start + out, start};
    if (LengthXY(out) > run.longestWayIn || !IsFreeAbove(line)) return false;
    Owned<Trace> tried = trace_MakePolyline(line);
    if (CrossesFace(face, *tried) || IsBlocked(rules, *tried)) return false;
    // Around a face below a typed top there are mostly finished faces, and a ramp does less harm than a groove.
    if (run.cut.useGivenZ && IsBlockHigher() && CutsGroove(face, line)) return false;
    here.push_back(line);
    way = std::move(tried);
    return true;
  }

  // Finds a way that comes onto a closed pass where the pass is nearest to a side of the block, and runs along the pass
  // to its start. Null if the pass is open, or no such way is free.
  Owned<Trace> FindAlong(const LeadRules &rules, const Trace &face, const Trace &pass) {
    if (!trace_IsClosedXY(pass)) return nullptr;
    for (auto &[length, line, way] : DetoursTo(pass)) {
      if (DistanceXY(line[0], line[1]) > run.longestWayIn || !IsFreeAbove(line)) continue;
      if (CutsGroove(face, line) || IsBlocked(rules, *trace_MakePolyline(line))) continue;
      here.push_back(line);
      return std::move(way);
    }
    return nullptr;
  }

  // Finds the way to a start from the nearest cut of the level, on which the tool comes down in the air. If that way is
  // blocked there is none, and the tool comes down at the start itself: the cut has taken what stood under its middle.
  // False if no cut is that near.
  bool FindOverCuts(const LeadRules &rules, double radius, const ZLevel &level, const Vec3 &start,
                    Owned<Trace> &way) const {
    // A pass that begins by switching the compensation on comes after all cuts of its level.
    const TraceFoot cut = NearestCut(start, level);
    if (cut.distance > radius) return false;
    Owned<Trace> tried = trace_MakePolyline(Line{cut.point, start});
    if (!IsBlocked(rules, *tried)) way = std::move(tried);
    return true;
  }

  std::vector<Vec3> missing;  // at these starts, which have no ramp either

 private:
  using Line = std::array<Vec3, 2>;
  static constexpr double kLongestInDiameters = 6;
  static constexpr double kSameShare = 0.05;     // of the radius
  static constexpr double kSampleShare = 0.1;    // of the radius, between the places where a way is examined
  static constexpr double kWidthShare = 0.9;     // of the radius: the rim of the tool may touch what stays
  static constexpr double kDoubtfulCells = 2.5;  // at the edge of what was cut

  // How far from the block the middle of the tool is when the tool is beside it.
  double BesideBlock() const { return run.radius + passlink_AirGap(); }

  // The shortest move that takes the tool from a start to beside the block; zero if it is there already.
  Vec3 WayOut(const Vec3 &start) const {
    const double beside = BesideBlock();
    const Vec3 ways[] = {
        kAxisX * std::max(block.max.x + beside - start.x, 0.0), kAxisX * std::min(block.min.x - beside - start.x, 0.0),
        kAxisY * std::max(block.max.y + beside - start.y, 0.0), kAxisY * std::min(block.min.y - beside - start.y, 0.0)};
    return *std::ranges::min_element(ways, {}, LengthXY);
  }

  struct Detour {
    double length = 0;  // of the part along the pass
    Line line;          // on which the tool comes onto the pass
    Owned<Trace> way;   // both
  };

  // The detour that comes straight from a side of the block onto the pass, where the two are nearest to each other.
  static Detour DetourFrom(const Line &side, const Trace &reversedPass) {
    const TraceApproach nearest = trace_ClosestApproach(reversedPass, *trace_MakePolyline(side));
    const Vec3 &place = nearest.point1, out{nearest.point2.x, nearest.point2.y, place.z};
    TraceList pieces;
    trace_SplitAtLocation(reversedPass, {&reversedPass, nearest.element1.startNode, place, nearest.t1}, pieces);
    Owned<Trace> way = std::move(pieces.head->trace);
    const double length = trace_GetLengthXY(*way);
    trace_AppendPoint(*way, out);
    trace_RemoveDegenerateElements(way);
    if (way) ring_Reverse(*way);
    return {length, {out, place}, std::move(way)};
  }

  // A detour from each side of the block. The one with the shortest run along the pass comes first.
  std::vector<Detour> DetoursTo(const Trace &pass) const {
    // Of equally near elements the first counts. On the reversed pass that is the one with the shortest run.
    const Owned<Trace> reversedPass = trace_Copy(pass);
    ring_Reverse(*reversedPass);
    BoundingBox around = block;
    bbox_ExpandBy(around, BesideBlock());
    const Owned<TraceListNode> sides = trace_MakeBoxRectangleNode(around);
    std::vector<Detour> detours;
    for (const TraceElement &side : trace_Elements(*sides->trace)) {
      detours.push_back(DetourFrom({side.Start(), side.End()}, *reversedPass));
    }
    std::ranges::sort(detours, {}, &Detour::length);
    return detours;
  }

  // Whether no more material stands over a way than the level can take. Below the first level, that is only sure where
  // the level above has come in.
  bool IsFreeAbove(const Line &line) const {
    // Around a face that was milled before, the block may be higher than what the first level takes.
    if (isFirst) return !IsBlockHigher() || WasCleared(line);
    const double hair = kSameShare * run.radius;
    return std::ranges::any_of(above, [&](const Line &other) {
      return DistanceXY(line[0], other[0]) <= hair && DistanceXY(line[1], other[1]) <= hair;
    });
  }

  // Whether the block reaches above what the first level takes.
  bool IsBlockHigher() const { return firstTop < block.max.z - run.tolerance; }

  // Whether earlier operations have cleared the way. They may have left a rim that this level can take as well.
  bool WasCleared(const Line &line) const {
    if (!standing || !standing->IsKnown()) return false;
    const auto &[out, start] = line;
    const double cell = standing->map.cellSize;
    const double mostTop = std::max(firstTop + cell / 2, start.z + path25_MostOfFirstCut(run)) + run.tolerance;
    const StandingTool tool{.flutes = TPOS_Disc(std::max(run.radius - kDoubtfulCells * cell, 0.0))};
    return standing_LowestTip(*standing, tool, start, out) <= mostTop && IsClearBeyondRim(line);
  }

  // Whether nothing is left on the way beyond the tool's reach on the passes: the tool would cut a groove into that.
  bool IsClearBeyondRim(const Line &line) const {
    const auto &[out, start] = line;
    const Vec3 rim = Lerp(start, out, std::min(run.radius / DistanceXY(start, out), 1.0));
    return standing_CoreTop(*standing, 0, rim, out) <= start.z;
  }

  // Whether the tool would cut a groove into what is around a face: that may stay as it is, or be another part. The
  // whole width of the tool counts, because its middle may run along a slot or an edge.
  bool CutsGroove(const Trace &face, const Line &line) const {
    const auto &[out, start] = line;
    if (!standing || !standing->IsKnown()) return DistanceXY(start, out) > run.radius + BesideBlock();
    const double step = kSampleShare * run.radius, width = kWidthShare * run.radius;
    const Vec3 inward = UnitOrZero(start - out), aside = Cross(kAxisZ, inward);
    const double length = DistanceXY(start, out);
    for (double along = 0; along < length + width; along += step) {
      for (double beside = -width; beside <= width; beside += step) {
        const bool isUnderTool = std::hypot(std::max(along - length, 0.0), beside) <= width;
        if (isUnderTool && StaysAround(face, out + along * inward + beside * aside)) return true;
      }
    }
    return false;
  }

  // Whether material is left at a place that the passes over the face don't reach.
  bool StaysAround(const Trace &face, const Vec3 &place) const {
    return standing_CoreTop(*standing, 0, place) > place.z + kPointTolerance &&
           trace_ClassifyPoint(place, face, run.radius) == Containment::Outside;
  }

  static bool CrossesFace(const Trace &face, const Trace &way) {
    return trace_ClassifyPoint(trace_LastPosition(way), face) == Containment::Inside || trace_Intersects(way, face);
  }

  // Whether a way comes too near to an island. The first of the walls is the face's outline, which doesn't count.
  static bool MeetsIsland(const LeadRules &rules, const Trace &way) {
    const std::vector<int> met = rules.walls.CurvesNearer(way, rules.touchDistance - rules.tolerance);
    return !met.empty() && met.back() > 0;
  }

  // Whether an island, another face or the part is in the way.
  bool IsBlocked(const LeadRules &rules, const Trace &way) const {
    if (MeetsIsland(rules, way) || rules.isBlocked(way)) return true;
    Owned<Trace> outward = trace_Copy(way);
    ring_Reverse(*outward);
    // `entersPart` keeps the stock below the tool, too, but it is only left on walls.
    trace_OffsetZ(std::max(run.cut.stock, 0.0), *outward);
    return rules.entersPart(*outward, trace_FirstPosition(*outward));
  }

  const PlanarRun &run;
  const BoundingBox &block;
  const StandingStock *const standing;
  bool isFirst = true;
  double firstTop = DBL_MAX;      // of what the first level takes
  std::vector<Line> above, here;  // of the level above, and of this one
};

// Whether a lower level has walls that this one lacks.
bool MeetsWallsBelow(const PlanarRun &run, const AreaWalls &walls, const TraceList &borders) {
  return walls.hasIslandsBelow || run.inTheWay->IsInTheWay({walls.lowestLevel, walls.partFrom, run.cut.stock}, borders);
}

Status AddLeads(const OtherFaces &others, const AreaWalls &walls, const PlanarRun &run, WaysIn &waysIn, ZLevel &level) {
  QX_TRY(path25_JoinOneWayLines(run, level));
  LeadRules rules = path25_AreaLeadRules(MopType::Facing, walls, level.height, run.cut.stock, run);
  rules.params.approachHeight = 0;
  rules.params.exit = {};  // the passes run over the edge
  rules.isBlocked = [&](const Trace &lead) { return others.Block(walls, rules.tolerance, lead); };
  waysIn.BeginLevel(walls);
  if (waysIn.KnowBlock()) {
    const Trace &face = *walls.curves.head->trace;
    rules.comesIn = [&](const Vec3 &start, bool switchesOn, Owned<Trace> &way) {
      return waysIn.Find(rules, face, start, way) ||
             (switchesOn && waysIn.FindOverCuts(rules, walls.cutRadius, level, start, way));
    };
    const bool isPlain = walls.tree.head->children.empty() && !walls.hasIslandsBelow;
    if (isPlain && run.cut.pattern != CutPattern::Linear) {
      rules.comesInAlong = [&](const Trace &pass) { return waysIn.FindAlong(rules, face, pass); };
    }
    rules.plunges = [&](const Vec3 &start) { waysIn.missing.push_back(start); };
  }
  return pathentryexit_AddEntryExitToTree(rules, level.nest);
}

Status DoubtPlunges(const std::vector<Vec3> &bottoms, const PlanarRun &run) {
  bool isInBlock = false;
  QX_TRY(path25_MayStandAbove(bottoms, run.radius, run, isInBlock));
  if (isInBlock) {
    remarks_AddDoubt({0,
                      "The tool goes straight down into the stock.  It can't come in from the side, and a ramp has no "
                      "room or isn't chosen.  You can choose a ramp on the page \"Entry\"."});
  }
  return Status::Ok;
}

Status Face(PlanarRun &run) {
  const StandingStock *standing = nullptr;
  const bool knowsBlock = bbox_IsValid(run.job.boxes.stock);
  if (knowsBlock && run.job.findStanding) QX_TRY(run.job.findStanding(standing));
  QX_TRY(path25_PrepareAreas({}, run));
  PatternValues values;
  QX_TRY(path25_GetPatternValues(run, values));
  values.smallestCornerRadius = run.cut.smallestRoundingRadius();
  const OtherFaces others(run);
  run.longestWayIn = WaysIn::LongestOf(run);
  WaysIn waysIn(run, standing);

  const auto makePasses = [&](AreaWalls &walls, ZLevel &level) {
    QX_TRY(SetBorders(values.tolerance, others, run, walls, level));
    const bool meetsWalls = MeetsWallsBelow(run, walls, level.regions);
    if (run.cut.pattern == CutPattern::Linear) {
      QX_TRY(path25_CutToWalls(tahcutpat_ZigzagPattern, values, run, walls.curves, level));
    } else if (run.cut.pattern == CutPattern::Offset || run.cut.pattern == CutPattern::PartOffset) {
      QX_TRY(tahcutpat_FacingPattern(values, level.nest));
      path25_FinishOffsets(run.cut, level);
    }
    if (meetsWalls) TraceFacing_FollowOpenSides(run.cut.cutDirection, level.nest);
    return Status::Ok;
  };
  const auto addLeads = [&](const AreaWalls &walls, bool, ZLevel &level) {
    return AddLeads(others, walls, run, waysIn, level);
  };
  QX_TRY(path25_CutAreas({.splitNested = false,
                          .standing = run.cut.useGivenZ ? nullptr : standing,
                          .makePasses = makePasses,
                          .addLeads = addLeads},
                         run));

  const auto makeFloor = [&] {
    return path25_MakeFacingLinkFloor(run.tolerance, run.radius, ExtensionOf(run.job.entryExit), run.curves);
  };
  QX_TRY(path25_LinkOverFloor(makeFloor, run));
  QX_TRY(DoubtPlunges(waysIn.missing, run));
  return path25_DoubtDepths(true, run);
}

}  // namespace

Status path25_Facing(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath, Face);
}
