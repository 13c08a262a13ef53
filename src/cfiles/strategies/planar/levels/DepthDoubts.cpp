#include "cfiles/strategies/planar/levels/DepthDoubts.h"

#include <numeric>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/strategies/planar/levels/FacingDepth.h"
#include "cfiles/strategies/planar/levels/ThinRims.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

void AppendPass(const Trace &pass, double height, double tolerance, std::vector<DepthNotes::Move> &moves) {
  const Owned<Trace> chords = trace_StrokeArcs(tolerance, pass);
  for (const TraceElement &element : trace_Elements(*chords)) {
    const Vec3 &from = element.Start(), &to = element.End();
    if (std::max(from.z, to.z) <= height + kPointTolerance) moves.push_back({from, to});
  }
}

void AppendMoves(const ZLevel &level, double tolerance, std::vector<DepthNotes::Move> &moves) {
  tracenest_ForEachNode(level.nest, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) AppendPass(*pass.trace, level.height, tolerance, moves);
    }
  });
}

double LowestOf(const DepthNotes &depths) {
  double lowest = DBL_MAX;
  for (const DepthNotes::Move &move : depths.firstMoves) lowest = std::min(lowest, move.from.z);
  return lowest;
}

// Whether the first level removes any material. A hair of it may be an error of the map, but for a facing it is a last
// pass.
bool TakesAny(bool isFacing, const StandingStock &standing, const PlanarRun &run) {
  if (!standing.IsKnown()) return false;
  const StandingTool figure = standing_ToolOf(run.job.tool);
  const double hair = (isFacing ? 0 : standing.map.cellSize / 2) + bs_GetTolerance(Tolerance::General);
  return std::ranges::any_of(run.depths.firstMoves, [&](const DepthNotes::Move &move) {
    return appsup_CheckAbort() || standing_LowestTip(standing, figure, move.from, move.to) > move.from.z + hair;
  });
}

struct Step {
  std::string_view name;
  double depth = 0;  // 0 where none was typed
};

// The step of the depth that is cut first. A facing that only finishes may take either step, so the larger one counts.
Step StepOf(bool isFacing, const MopCutParams &cut) {
  const Step rough{"Rough Depth/Cut", cut.roughStepdown}, finish{"Finish Depth/Cut", cut.finishStepdown};
  const bool onlyFinishes = cut.roughDepth <= 0 && cut.finishDepth > 0 && !cut.useModelDepth();
  return !onlyFinishes || (isFacing && rough.depth > finish.depth) ? rough : finish;
}

double WidthOf(const PlanarRun &run) { return 2 * run.job.tool.topRadius; }

double MostStepsOf(const Step &step) {
  constexpr double kMostSteps = 1.5;
  return step.depth > 0 ? kMostSteps * step.depth : DBL_MAX;
}

// The most that a level may take.
double MostOf(const Step &step, const PlanarRun &run) {
  return std::min(WidthOf(run), MostStepsOf(step)) + run.tolerance;
}

// The top of what stands under the middle of the tool, or reaches under it from a side.
double TopUnder(const StandingStock &standing, double radius, const Vec3 &from, const Vec3 &to) {
  constexpr double kAside = 0.8, kSpot = 0.2;
  const Vec3 aside = Cross(kAxisZ, UnitOrZero(InXY(to - from))) * (kAside * radius);
  double top = standing_CoreTop(standing, radius, from, to);
  for (const Vec3 &side : {aside, -aside}) {
    top = std::max(top, standing_CoreTop(standing, kSpot * radius, from + side, to + side));
  }
  return top;
}

// Finds how much stands above the tip, at most, on the first cuts. What a thin rim has above the usual limit counts
// only if its cross-section is more than half that of a slot of one step.
Status FindDeepestFirstCut(const StandingStock &standing, const Step &step, const PlanarRun &run, double &deepest) {
  deepest = 0;
  if (!standing.IsKnown()) return Status::Ok;
  const double radius = run.job.tool.radius, most = MostOf(step, run);
  for (const auto &[from, to] : run.depths.firstMoves) {
    if (appsup_CheckAbort()) return Status::Aborted;
    deepest = std::max(deepest, TopUnder(standing, radius, from, to) - from.z);
  }
  if (deepest > most + standing.map.cellSize / 2) return Status::Ok;
  double rim = 0;
  QX_TRY(path25_FindThinRim({most, radius * (step.depth > 0 ? step.depth : WidthOf(run))}, standing, run, rim));
  deepest = std::max(deepest, rim);
  return Status::Ok;
}

// Finds out whether more than `most` stands above the tip, near the middle of the tool, on any first or last level.
// Farther out, stock may stand at any height: whoever finishes a wall in one pass has roughed it. True if the stock
// isn't known.
Status FindSolidLevels(double most, const PlanarRun &run, bool &areSolid) {
  constexpr double kMiddle = 0.6;     // in a corner the rest of a wall reaches farther in
  constexpr double kNextNode = 0.71;  // in cells, from any place
  areSolid = true;
  StandingStock points;
  if (run.job.findStandingPoints) QX_TRY(run.job.findStandingPoints({}, points));
  const std::vector<DepthNotes::Move> &first = run.depths.firstMoves, &last = run.depths.lastMoves;
  if (!points.IsKnown() || first.empty()) return Status::Ok;
  const double reach = std::max(kMiddle * run.job.tool.radius, kNextNode * points.map.cellSize);
  const auto isSolid = [&](const DepthNotes::Move &move) {
    bool stands = appsup_CheckAbort();
    GBUFFSCAN_ForEachNodeNear(
        move.from, move.to, reach, points.map, [&](float height) { return height > move.from.z + most; },
        [&](std::size_t, double) { stands = true; });
    return stands;
  };
  areSolid = std::ranges::any_of(first, isSolid) || std::ranges::any_of(last, isSolid);
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

// How high the curves lie in the block, as a share of it.
double HeightInBlock(const PlanarRun &run) {
  const BoundingBox &block = run.job.boxes.stock;
  return (run.top - block.min.z) / (block.max.z - block.min.z);
}

// Whether the curves lie low in the block, under metal that was to become the part, as a drawing does once its plate is
// turned over.
//
// Plate turned over: the lowest curves of the drawing count in any case. Higher ones may also be copies for this side,
// or lie round a boss of the first side. They count only if metal still stands far above them.
//
// First side: the block may have been put too high. Here, too, metal must still stand far above the curves. If the
// drawing reaches up into that metal, low curves are the outlines of floors, and don't count. But a facing that goes
// below its curve counts even then: nobody faces below a floor, so the curve isn't the outline of one.
Status LieUnderMetal(bool isFacing, const PlanarRun &run, bool &isUnder) {
  const bool isTurnedOver = bs_PointsEqualTol(run.toolpath.msys.axes.z, -kAxisZ, kPointTolerance);
  const BoundingBox &drawing = run.job.boxes.curves;
  const double height = HeightInBlock(run), middle = std::midpoint(run.top, run.job.boxes.stock.max.z);
  isUnder = isTurnedOver && height <= 0.4 && run.top <= drawing.min.z + kPointTolerance;
  const bool facesBelow = isFacing && run.cut.roughDepth + run.cut.finishDepth > 0;
  const bool mayBe = isTurnedOver ? height <= 0.3 : height <= 0.2 && (facesBelow || drawing.max.z < middle);
  if (isUnder || !mayBe || !run.job.findStanding) return Status::Ok;
  const StandingStock *standing = nullptr;
  QX_TRY(run.job.findStanding(standing));
  isUnder = std::ranges::any_of(run.depths.firstMoves, [&](const DepthNotes::Move &move) {
    return appsup_CheckAbort() || standing_CoreTop(*standing, run.job.tool.radius, move.from, move.to) > middle;
  });
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

// Whether the shank rubs on a ledge. Where a wide shank keeps the tool off a wall, a ledge stays, which begins at the
// level above. On deeper levels the shank comes down to the ledge.
bool RubsOnLedge(double top, const ZLevels &levels, const MillToolRecord &tool) {
  std::optional<double> ledgeTop;
  double above = top;
  for (const ZLevel &level : levels) {
    if (!ledgeTop && MTOOL_IsShankWidest(tool, top - level.height)) ledgeTop = above;
    if (ledgeTop && level.height + tool.fluteLength < *ledgeTop - kPointTolerance) return true;
    above = level.height;
  }
  return false;
}

// What one level takes is more than the tool is wide, or than a step and a half.
struct DeepLevelTexts {
  std::string_view width, step;
};
constexpr DeepLevelTexts kDeepSteps{
    "One level is %1 deep, and the tool is only %2 wide.  Type the depth of a level as \"Rough Depth/Cut\".",
    "One level is %1 deep, and \"%3\" is only %2.  The page \"Cut Levels\" shows how the depth is divided into "
    "levels."};
constexpr DeepLevelTexts kMaterialAboveTop{
    "One level is %1 deep, and the tool is only %2 wide.  There is material above \"Top (T)\".",
    "One level is %1 deep, and \"%3\" is only %2.  There is material above \"Top (T)\"."};
constexpr DeepLevelTexts kMaterialAboveCurve{
    "One level is %1 deep, and the tool is only %2 wide.  There is material above its curve.  Type a \"Top (T)\": the "
    "depth is then measured from there.",
    "One level is %1 deep, and \"%3\" is only %2.  There is material above its curve.  Type a \"Top (T)\": the depth "
    "is then measured from there."};
// A carving begins at its top, from which the depth of every line follows.
constexpr std::string_view kMaterialAboveCarving =
    "One level is %1 deep, and \"%3\" is only %2.  There is material above the carving.  Face that place first.  If "
    "the material should stay, type its height as \"Top (T)\" instead.";

const DeepLevelTexts &TextsOfMaterialAbove(const PlanarRun &run) {
  return run.cut.useGivenZ ? kMaterialAboveTop : kMaterialAboveCurve;
}

void AddDeepLevelDoubt(std::string_view text, double depth, double limit, const Step &step) {
  remarks_AddDoubt({0, text, {text_Format("%.4g", depth), text_Format("%.4g", limit), std::string(step.name)}});
}

// Asks about the deepest level if it is deeper than MostOf by more than `hair`. True if it is.
bool DoubtDeepLevel(const DeepLevelTexts &texts, double depth, double hair, const Step &step, const PlanarRun &run) {
  if (depth <= MostOf(step, run) + hair) return false;
  const double width = WidthOf(run);
  const bool isTooWide = depth > width + run.tolerance + hair;
  AddDeepLevelDoubt(isTooWide ? texts.width : texts.step, depth, isTooWide ? width : step.depth, step);
  return true;
}

// Asks about a toolpath without depth. On a face of the part, the text also says how to face down to the curve, which
// lies on that face. In a drawing it doesn't, for there the curve may lie at the far side of the plate.
void DoubtNoMaterial(bool isFaceOfPart) {
  const char *text = "The toolpath has no depth, and removes no material.  Type the depth as \"Total Cut Depth\".";
  if (isFaceOfPart) {
    text =
        "The toolpath has no depth, and removes no material.  Type the depth as \"Total Cut Depth\".  Without \"Top "
        "(T)\", the tool goes down to the curve.";
  }
  remarks_AddDoubt({0, text});
}

void DoubtWalls(const PlanarRun &run) {
  if (run.cutWalls.empty()) return;
  const double reach = run.radius + std::max(run.cut.stock, 0.0) + run.tolerance;
  const auto isCutAt = [&](const Vec3 &place) {
    return std::ranges::any_of(run.depths.firstMoves, [&](const DepthNotes::Move &move) {
      return cv_ClosestPointOnSegment2D(place, move.from, move.to).distance <= reach;
    });
  };
  const WallLoss loss = path25_WhatWallsLose(run.cutWalls, run.job.tool, *run.job.part, isCutAt);
  if (loss.belowEdge) {
    remarks_AddDoubt({0,
                      "Below a curve the part's wall reaches into the cut, as it does under a chamfer, and will be cut "
                      "away.  With \"Use 3D Model to Detect Depth\" the tool stays clear of the wall."});
  }
  if (loss.lug) {
    remarks_AddDoubt({0,
                      "Below a curve something sticks out from the part's wall, and will be cut off.  With \"Use 3D "
                      "Model to Detect Depth\" the cut ends above it."});
  }
  if (loss.belowFloor > 0) {
    remarks_AddDoubt({0,
                      "A curve is on a floor of the part, at the foot of a wall, and the tool goes %1 below that "
                      "floor.  Select the upper edge of the wall, or type the height of that edge as \"Top (T)\".",
                      {text_Format("%.4g", loss.belowFloor)}});
  }
}

}  // namespace

void path25_NoteLevels(double top, const ZLevels &levels, PlanarRun &run) {
  if (levels.empty()) return;
  DepthNotes &depths = run.depths;
  run.shankRubs = run.shankRubs || RubsOnLedge(top, levels, run.job.tool);
  top = run.TopOf(top);
  for (const ZLevel &level : levels) {
    depths.deepestLevel = std::max(depths.deepestLevel, std::exchange(top, level.height) - level.height);
  }
  AppendMoves(*levels.head, run.radius / 8, depths.firstMoves);
  AppendMoves(*bslist_GetLast(levels), run.radius / 8, depths.lastMoves);
}

void path25_NoteUnderPart(const Trace &curve, double top, double floor, PlanarRun &run) {
  if (!run.job.part) return;
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const BoundingBox &part = run.job.part->box;
  const bool isAtBottom = top <= part.min.z + tolerance && part.min.z < part.max.z - tolerance;
  if (isAtBottom && floor < top - tolerance && bbox_Overlaps2D(trace_GetTightBox(curve), part))
    run.cutsUnderPart = true;
}

void path25_NoteWall(CutWall wall, double partFrom, const ZLevels &levels, PlanarRun &run) {
  wall.top = run.DrawnAt(*wall.curve);
  if (!run.job.part || levels.empty() || partFrom < wall.top - run.tolerance) return;
  wall.floor = bslist_GetLast(levels)->height;
  run.cutWalls.push_back(wall);
}

Status path25_DoubtCurvesAtBottom(bool isFacing, const PlanarRun &run, bool &isAsked) {
  isAsked = false;
  if (run.job.part || run.cut.useGivenZ || !bbox_IsValid(run.job.boxes.stock)) return Status::Ok;
  QX_TRY(LieUnderMetal(isFacing, run, isAsked));
  if (isAsked) {
    remarks_AddDoubt({0,
                      "The curves are at the bottom of the stock, and the tool cuts from the top of the stock down to "
                      "them.  Type a \"Top (T)\": the depth is then measured from there."});
  }
  return Status::Ok;
}

void path25_DoubtBelowStock(const PlanarRun &run) {
  if (run.job.doubtBelowStock && !run.cutsUnderPart) run.job.doubtBelowStock();
}

Status path25_DoubtDepths(bool isFacing, const PlanarRun &run) {
  DoubtWalls(run);
  bool isAsked = false;
  QX_TRY(path25_DoubtCurvesAtBottom(isFacing, run, isAsked));
  if (isAsked) return Status::Ok;
  if (isFacing) QX_TRY(path25_DoubtFacingDepth(run));
  path25_DoubtBelowStock(run);
  const DepthNotes &depths = run.depths;
  const Step step = StepOf(isFacing, run.cut);
  if (depths.deepestLevel > MostOf(step, run)) {
    bool areSolid = false;
    QX_TRY(FindSolidLevels(MostOf(step, run), run, areSolid));
    if (areSolid) DoubtDeepLevel(kDeepSteps, depths.deepestLevel, 0, step, run);
    return Status::Ok;
  }
  // What was typed is exact, and may be a coat of paint.
  const double noDepth = run.cut.useModelDepth() ? run.tolerance : kPointTolerance;
  const bool needsNoDepth = isFacing && (!run.cut.useGivenZ || !bbox_IsValid(run.job.boxes.stock));
  const bool hasNoDepth = !needsNoDepth && depths.deepestLevel <= noDepth;
  const double above = path_MaterialTop(run.job.boxes, run.job.clearance, run.top) - LowestOf(depths);
  if (!run.job.findStanding || (!hasNoDepth && above <= MostOf(step, run))) return Status::Ok;

  const StandingStock *standing = nullptr;
  QX_TRY(run.job.findStanding(standing));
  double deepest = 0;
  QX_TRY(FindDeepestFirstCut(*standing, step, run, deepest));
  if (DoubtDeepLevel(TextsOfMaterialAbove(run), deepest, standing->map.cellSize / 2, step, run)) return Status::Ok;
  if (hasNoDepth && !TakesAny(isFacing, *standing, run)) {
    DoubtNoMaterial(isFacing && run.job.part);
  }
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

Status path25_MayStandAbove(const std::vector<Vec3> &places, const PlanarRun &run, bool &mayStand) {
  const StandingStock *standing = nullptr;
  if (!places.empty() && run.job.findStanding) QX_TRY(run.job.findStanding(standing));
  mayStand = std::ranges::any_of(places, [&](const Vec3 &place) {
    if (!standing || !standing->IsKnown()) return true;
    return standing_CoreTop(*standing, 0, place) > place.z + run.tolerance;
  });
  return Status::Ok;
}

double path25_MostOfFirstCut(const PlanarRun &run) { return MostStepsOf(StepOf(false, run.cut)) + run.tolerance; }

void path25_DoubtMaterialOverLine(double depth, const PlanarRun &run) {
  const Step step = StepOf(false, run.cut);
  const bool isCarved = run.cut.engraveControl() != EngraveControl::OnCurves;
  AddDeepLevelDoubt(isCarved ? kMaterialAboveCarving : TextsOfMaterialAbove(run).step, depth, step.depth, step);
}
