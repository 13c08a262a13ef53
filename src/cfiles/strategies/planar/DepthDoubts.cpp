#include "cfiles/strategies/planar/DepthDoubts.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

void NotePass(const Trace &pass, double height, std::vector<std::pair<Vec3, Vec3>> &moves) {
  for (const TraceNode *node = pass.used.head; node; node = bslist_Next(node, pass.used)) {
    const TraceNode *next = bslist_Next(node, pass.used);
    const Vec3 &from = node->data.position;
    const Vec3 &to = next ? next->data.position : from;
    if (std::max(from.z, to.z) <= height + kPointTolerance) moves.emplace_back(from, to);
  }
}

double LowestOf(const DepthNotes &depths) {
  double lowest = DBL_MAX;
  for (const auto &[from, to] : depths.firstMoves) lowest = std::min(lowest, from.z);
  return lowest;
}

// A hair of material may be an error of the map.
bool TakesAny(const StandingStock &standing, const PlanarRun &run) {
  if (!standing.IsKnown()) return false;
  const StandingTool figure = standing_ToolOf(run.job.tool);
  const double hair = standing.map.cellSize / 2 + run.tolerance;
  return std::ranges::any_of(run.depths.firstMoves, [&](const auto &move) {
    return standing_LowestTip(standing, figure, move.first, move.second) > move.first.z + hair;
  });
}

double DeepestFirstCut(const StandingStock &standing, const PlanarRun &run) {
  double deepest = 0;
  if (!standing.IsKnown()) return deepest;
  for (const auto &[from, to] : run.depths.firstMoves) {
    deepest = std::max(deepest, standing_CoreTop(standing, run.job.tool.radius, Midpoint(from, to)) - from.z);
  }
  return deepest;
}

// Where the shank keeps off a wall a ledge stays, which begins at the level above. Deeper down it reaches that.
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

void DoubtDeepLevel(std::string_view english, double depth, double width) {
  remarks_AddDoubt({0, english, {text_Format("%.4g", depth), text_Format("%.4g", width)}});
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
  const ZLevel &first = *levels.head;
  tracenest_ForEachNode(first.nest, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) NotePass(*pass.trace, first.height, depths.firstMoves);
    }
  });
}

Status path25_DoubtDepths(bool mayTakeNone, const PlanarRun &run) {
  const double diameter = 2 * run.job.tool.topRadius, most = diameter + run.tolerance;
  if (run.depths.deepestLevel > most) {
    DoubtDeepLevel("One level is %1 deep, and the tool is only %2 wide.  \"Rough Depth/Cut\" says how deep a level is.",
                   run.depths.deepestLevel, diameter);
    return Status::Ok;
  }
  const bool hasNoDepth = !mayTakeNone && run.depths.deepestLevel <= run.tolerance;
  const double materialTop = path_MaterialTop(run.job.boxes, run.job.clearance, run.top);
  if (!run.job.findStanding || (!hasNoDepth && materialTop - LowestOf(run.depths) <= most)) return Status::Ok;

  const StandingStock *standing = nullptr;
  QX_TRY(run.job.findStanding(standing));
  const double deepest = DeepestFirstCut(*standing, run);
  if (deepest > most + standing->map.cellSize / 2) {
    DoubtDeepLevel(run.cut.useGivenZ
                       ? "One level is %1 deep, and the tool is only %2 wide.  Material stands above \"Top (T)\"."
                       : "One level is %1 deep, and the tool is only %2 wide.  Material stands above its curve: type a "
                         "\"Top (T)\".",
                   deepest, diameter);
  } else if (hasNoDepth && !TakesAny(*standing, run)) {
    remarks_AddDoubt(
        {0, "The toolpath cuts no depth, and takes no material.  \"Total Cut Depth\" says how deep it goes."});
  }
  return Status::Ok;
}
