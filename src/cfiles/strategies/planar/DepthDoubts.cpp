/*
 * Judges how deep the levels of a 2.5-axis toolpath cut, and adds a remark for the user where one
 * takes too much or nothing. path25_NoteLevels comes first, for each stack of levels, and gathers
 * in run.depths the deepest steps and the moves of the highest level. path25_DoubtDepths then
 * compares these with the tool's width and the typed step. Only if material above the top could
 * change the answer does it ask for the map of standing stock, and it adds one remark at most.
 */
#include "cfiles/strategies/planar/DepthDoubts.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

// Keeps the moves that lie wholly at the level, so those of a ramp or lead from above drop out.
// The last point is paired with itself, so even a pass of one point leaves a move.
void NotePass(const Trace &pass, double height, bool isOneOfSeveral, DepthNotes &depths) {
  for (const TraceNode *node = pass.used.head; node; node = bslist_Next(node, pass.used)) {
    const TraceNode *next = bslist_Next(node, pass.used);
    const Vec3 &from = node->data.position;
    const Vec3 &to = next ? next->data.position : from;
    if (std::max(from.z, to.z) <= height + kPointTolerance) depths.firstMoves.push_back({from, to, isOneOfSeveral});
  }
}

// DBL_MAX without moves, which makes the height above them hugely negative in path25_DoubtDepths,
// so that no deep cut is suspected.
double LowestOf(const DepthNotes &depths) {
  double lowest = DBL_MAX;
  for (const DepthNotes::Move &move : depths.firstMoves) lowest = std::min(lowest, move.from.z);
  return lowest;
}

// A hair of material may be an error of the map.
bool TakesAny(const StandingStock &standing, const PlanarRun &run) {
  if (!standing.IsKnown()) return false;
  const StandingTool figure = standing_ToolOf(run.job.tool);
  const double hair = standing.map.cellSize / 2 + run.tolerance;
  // The tool takes material where it would have to stand higher than the move to clear it. With
  // cells of 0.5 and a tolerance of 0.01 it must be by more than 0.26.
  return std::ranges::any_of(run.depths.firstMoves, [&](const DepthNotes::Move &move) {
    return standing_LowestTip(standing, figure, move.from, move.to) > move.from.z + hair;
  });
}

struct Depths {
  double ofAll = 0, ofSeveral = 0;
};

struct Step {
  std::string_view name;
  double depth = 0;  // 0 where none was typed
};

// Of the depth that is cut first.
Step StepOf(const MopCutParams &cut) {
  // Roughing comes first wherever it has a depth, so the finish step counts only when finishing is
  // all there is.
  const bool onlyFinishes = cut.roughDepth <= 0 && cut.finishDepth > 0 && !cut.useModelDepth();
  return onlyFinishes ? Step{"Finish Depth/Cut", cut.finishStepdown} : Step{"Rough Depth/Cut", cut.roughStepdown};
}

// The most that a level may take: of all, and of those whose depth is cut in several.
Depths MostOf(const PlanarRun &run) {
  constexpr double kMostSteps = 1.5;
  const double step = StepOf(run.cut).depth;
  // A step of 2 with a tolerance of 0.01 allows 3.01. Without a typed step the limit is DBL_MAX,
  // which no level exceeds.
  return {2 * run.job.tool.topRadius + run.tolerance, step > 0 ? kMostSteps * step + run.tolerance : DBL_MAX};
}

// Of what stands under the middle of the tool, or reaches under it from a side.
double TopUnder(const StandingStock &standing, double radius, const Vec3 &from, const Vec3 &to) {
  // The side spots reach just to the tool's edge: for a radius of 5 they lie 4 off the middle and
  // are 1 in radius. A move without length in XY has no side, and both fall on the middle.
  constexpr double kAside = 0.8, kSpot = 0.2;
  const Vec3 aside = Cross(kAxisZ, UnitOrZero(InXY(to - from))) * (kAside * radius);
  double top = standing_CoreTop(standing, radius, from, to);
  for (const Vec3 &side : {aside, -aside}) {
    top = std::max(top, standing_CoreTop(standing, kSpot * radius, from + side, to + side));
  }
  return top;
}

Depths DeepestFirstCuts(const StandingStock &standing, const PlanarRun &run) {
  Depths deepest;
  if (!standing.IsKnown()) return deepest;
  for (const auto &[from, to, isOneOfSeveral] : run.depths.firstMoves) {
    const double depth = TopUnder(standing, run.job.tool.radius, from, to) - from.z;
    deepest.ofAll = std::max(deepest.ofAll, depth);
    if (isOneOfSeveral) deepest.ofSeveral = std::max(deepest.ofSeveral, depth);
  }
  return deepest;
}

// Where the shank keeps off a wall a ledge stays, which begins at the level above. Deeper down it reaches that.
bool RubsOnLedge(double top, const ZLevels &levels, const MillToolRecord &tool) {
  // Levels must come from the highest down. With the top at 0, levels at -10, -20 and -30, flutes
  // of 15 and a shank that is widest from a depth of 20, the ledge begins at -10. At -20 the
  // flutes still reach up to -5, but at -30 only to -15, so the shank rubs.
  std::optional<double> ledgeTop;
  double above = top;
  for (const ZLevel &level : levels) {
    if (!ledgeTop && MTOOL_IsShankWidest(tool, top - level.height)) ledgeTop = above;
    if (ledgeTop && level.height + tool.fluteLength < *ledgeTop - kPointTolerance) return true;
    above = level.height;
  }
  return false;
}

void DoubtDeepLevel(std::string_view english, double depth, const Step &limit) {
  remarks_AddDoubt(
      {0, english, {text_Format("%.4g", depth), text_Format("%.4g", limit.depth), std::string(limit.name)}});
}

// What one level takes is more than the tool is wide, or than a step and a half.
struct DeepLevelTexts {
  std::string_view width, step;
};
constexpr DeepLevelTexts kDeepSteps{
    "One level is %1 deep, and the tool is only %2 wide.  \"Rough Depth/Cut\" says how deep a level is.",
    "One level is %1 deep, and \"%3\" is only %2.  The page \"Cut Levels\" shows how the depth is "
    "shared."};
constexpr DeepLevelTexts kMaterialAboveTop{
    "One level is %1 deep, and the tool is only %2 wide.  Material stands above \"Top (T)\".",
    "One level is %1 deep, and \"%3\" is only %2.  Material stands above \"Top (T)\"."};
constexpr DeepLevelTexts kMaterialAboveCurve{
    "One level is %1 deep, and the tool is only %2 wide.  Material stands above its curve: type a \"Top (T)\", "
    "from which the depth then counts.",
    "One level is %1 deep, and \"%3\" is only %2.  Material stands above its curve: type a \"Top (T)\", "
    "from which the depth then counts."};

// Whether one is too deep, by more than a hair.
bool DoubtDeepLevels(const DeepLevelTexts &texts, const Depths &deepest, double hair, const PlanarRun &run) {
  // The width is tried first and ends the check, so a level that breaks both limits gives one
  // remark.
  const Depths most = MostOf(run);
  if (deepest.ofAll > most.ofAll + hair) {
    DoubtDeepLevel(texts.width, deepest.ofAll, {"", 2 * run.job.tool.topRadius});
    return true;
  }
  if (deepest.ofSeveral <= most.ofSeveral + hair) return false;
  DoubtDeepLevel(texts.step, deepest.ofSeveral, StepOf(run.cut));
  return true;
}

}  // namespace

void path25_NoteLevels(double top, const ZLevels &levels, PlanarRun &run) {
  if (levels.empty()) return;
  DepthNotes &depths = run.depths;
  // Measured from the top as given, before run.TopOf may change it. A hit from an earlier stack of
  // levels is kept.
  run.shankRubs = run.shankRubs || RubsOnLedge(top, levels, run.job.tool);
  top = run.TopOf(top);
  const ZLevel &first = *levels.head;
  const bool areSeveral = &first != bslist_GetLast(levels);
  for (const ZLevel &level : levels) {
    // Each level counts from the one above: a top of 0 with levels at -3 and -5 gives 3 and 2.
    const double depth = std::exchange(top, level.height) - level.height;
    depths.deepestLevel = std::max(depths.deepestLevel, depth);
    if (areSeveral) depths.deepestOfSeveral = std::max(depths.deepestOfSeveral, depth);
  }
  // Only the first level can meet material that stands above the top, so the passes below it
  // aren't noted.
  tracenest_ForEachNode(first.nest, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) NotePass(*pass.trace, first.height, areSeveral, depths);
    }
  });
}

Status path25_DoubtDepths(bool mayTakeNone, const PlanarRun &run) {
  const DepthNotes &depths = run.depths;
  // The levels alone decide here, so no map is needed and no hair allowed for its cells.
  if (DoubtDeepLevels(kDeepSteps, {depths.deepestLevel, depths.deepestOfSeveral}, 0, run)) return Status::Ok;
  const bool hasNoDepth = !mayTakeNone && depths.deepestLevel <= run.tolerance;
  const double above = path_MaterialTop(run.job.boxes, run.job.clearance, run.top) - LowestOf(depths);
  const Depths most = MostOf(run);
  const bool areSeveral = std::ranges::any_of(depths.firstMoves, &DepthNotes::Move::isOneOfSeveral);
  // Compares the whole height of material over the lowest first move, so that the map is asked for
  // only when a limit could be passed. With material up to 12, a move at -1 and a limit of 10.01,
  // the 13 between them call for it.
  const bool mayBeDeep = above > most.ofAll || (areSeveral && above > most.ofSeveral);
  if (!run.job.findStanding || (!hasNoDepth && !mayBeDeep)) return Status::Ok;

  const StandingStock *standing = nullptr;
  QX_TRY(run.job.findStanding(standing));
  const DeepLevelTexts &texts = run.cut.useGivenZ ? kMaterialAboveTop : kMaterialAboveCurve;
  if (DoubtDeepLevels(texts, DeepestFirstCuts(*standing, run), standing->map.cellSize / 2, run)) return Status::Ok;
  if (hasNoDepth && !TakesAny(*standing, run)) {
    remarks_AddDoubt(
        {0, "The toolpath cuts no depth, and takes no material.  \"Total Cut Depth\" says how deep it goes."});
  }
  return Status::Ok;
}
