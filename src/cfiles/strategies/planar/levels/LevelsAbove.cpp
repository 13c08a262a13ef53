/*
 * Answers, from the levels cut so far, how low the tool's tip may go at a place and whether the
 * tool stands on ground that was cut. Levels are reported through Cut from the top down; the
 * questions about held places refer to the latest one, so at least one must have been reported.
 * Moves and ways of a layer are worked out when first needed. Where the levels have not cut, the
 * stock left by earlier operations may still settle the answer.
 */
#include "cfiles/strategies/planar/levels/LevelsAbove.h"

#include <algorithm>

#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/curves/cv.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr double kStepShare = 0.25;  // of the tool's radius, between the places looked at
constexpr double kMostSteps = 200;
constexpr int kDirections = 24;
constexpr double kSliverShare = 0.25;  // of the tool's radius

Vec3 Direction(int i) {
  const double angle = 2 * kPi * i / kDirections;
  return {std::cos(angle), std::sin(angle), 0};
}

double StockTop(const PlanarRun &run) { return path_MaterialTop(run.job.boxes, run.job.clearance, run.top); }

template <class Visit>
void ForEachPass(const NestTree &tree, const Visit &visit) {
  tracenest_ForEachNode(tree, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) visit(*pass.trace);
    }
  });
}

}  // namespace

bool path25_ShankNeedsRoom(const MillToolRecord &tool, double depth) {
  return MTOOL_IsShankWidest(tool, depth) && MTOOL_ShankRadius(tool) > tool.topRadius + path25_Sliver(tool);
}

// `foot` is made from `stockTop`, so the class must declare `stockTop` first: members are
// initialized in the order of their declaration.
LevelsAbove::LevelsAbove(double lowestLevel, const PlanarRun &planarRun)
    : run(planarRun), stockTop(StockTop(run)), foot(run.job.tool, stockTop - lowestLevel) {}

// Successive levels with the same passes share one layer, which takes the height of the latest.
// Only the address of `level` is kept, so it must stay in place, with its passes, while questions
// are asked.
void LevelsAbove::Cut(const std::shared_ptr<const ZLevel> &passes, const ZLevel &level, double radius) {
  if (!layers.empty()) layers.back().ways.reset();  // of any but the last they are hardly ever asked for
  if (layers.empty() || layers.back().passes != passes) layers.push_back({passes});
  layers.back().last = &level;
  const MillToolRecord &tool = run.job.tool;
  lastRadius = path25_ShankNeedsRoom(tool, DBL_MAX) ? std::min(radius, tool.topRadius) : radius;
}

// Where a ramp may begin.

LevelsAbove::Moves LevelsAbove::MovesOn(const ZLevel &passes) const {
  // Heights are left out, for the moves serve all levels of the layer; MovesNear adds the latest
  // height.
  Moves moves;
  std::vector<BoundingBox> boxes;
  ForEachPass(passes.nest, [&](const Trace &pass) {
    const Owned<Trace> chords = trace_StrokeArcs(foot.Reach() / 50, pass);
    for (const TraceElement &element : trace_Elements(*chords)) {
      const Vec3 from = InXY(element.Start()), to = InXY(element.End());
      moves.all.push_back({from, to});
      boxes.push_back(bbox_Union({from, from}, {to, to}));
    }
  });
  moves.index = BoxIndex(boxes);
  return moves;
}

std::vector<LevelsAbove::Move> LevelsAbove::MovesNear(const Vec3 &place, Layer &layer) const {
  if (!layer.moves) layer.moves = MovesOn(*layer.passes);
  const double around = 2 * foot.Reach();
  BoundingBox box{place, place};
  bbox_ExpandBy(box, around);
  std::vector<Move> near;
  layer.moves->index.ForEachOverlap(box, [&](int i) {
    const auto &[from, to] = layer.moves->all[i];
    const Foot nearest = cv_ClosestPointOnSegment2D(place, from, to);
    if (nearest.distance > around) return;
    // Keeps only the piece of a move near the place: with 10 around and a move of 100 whose
    // nearest point is at 0.5, that is 0.4 to 0.6. The lower bound prevents a division by zero for
    // a move without length.
    const double share = around / std::max(DistanceXY(from, to), kPointTolerance);
    const auto at = [&](double t) { return Lerp(from, to, std::clamp(t, 0.0, 1.0)) + kAxisZ * layer.last->height; };
    near.push_back({at(nearest.t - share), at(nearest.t + share)});
  });
  return near;
}

// Goes from the latest layer upwards, adding the cuts of each to the same ground, and stops once
// the tip is no higher than the next layer. With layers at -2 and -4, a tip of -3 after the lower
// one settles it, whereas -1 needs the upper one too. A move within half a cell of the place gives
// its level's height at once.
double LevelsAbove::TipAt(const Vec3 &place) {
  CutGround ground(stockTop, foot);
  double tip = stockTop;
  for (auto layer = layers.rbegin(); layer != layers.rend() && tip > layer->last->height; ++layer) {
    const std::vector<Move> near = MovesNear(place, *layer);
    const auto runsOver = [&](const Move &move) {
      return cv_ClosestPointOnSegment2D(place, move[0], move[1]).distance <= ground.CellSize() / 2;
    };
    if (std::ranges::any_of(near, runsOver)) {
      tip = layer->last->height;
      break;
    }
    for (const auto &[from, to] : near) ground.Cut(from, to);
    tip = ground.TipAt(place);
  }
  return std::min(tip, path25_StandingTop(place, run));
}

// Whether a lead stays on ground that was cut.

const CurveIndex &LevelsAbove::WaysOn(Layer &layer) {
  if (layer.ways) return *layer.ways;
  std::vector<const Trace *> ways;
  for (const NestTree *nest : {&layer.last->nest, &layer.last->finishNest}) {
    ForEachPass(*nest, [&](const Trace &way) { ways.push_back(&way); });
  }
  return layer.ways.emplace(ways);
}

std::vector<Vec3> LevelsAbove::PlacesOn(const Trace &way) const {
  std::vector<Vec3> places{trace_FirstPosition(way)};
  for (const TraceElement &element : trace_Elements(way)) {
    const FittedCurveXY curve = trace_FitElementXY(element);
    // With a radius of 10, an element of 12 takes 5 steps of 2.4. The upper limit wins on long
    // ones: 1000 takes 200 steps of 5. At least one step is made, so the end of each element is
    // included.
    const double wanted = std::ceil(trace_ElementLength(element) / (kStepShare * lastRadius));
    const double steps = std::clamp(wanted, 1.0, kMostSteps);
    for (double i = 1; i <= steps; ++i) places.push_back(curve.Evaluate(i / steps).point);
  }
  return places;
}

bool LevelsAbove::Holds(const Trace &way, double tolerance) {
  return std::ranges::all_of(PlacesOn(way), [&](const Vec3 &place) { return Holds(place, tolerance); });
}

bool LevelsAbove::Holds(const ZLevel &passes, double tolerance) {
  // An abort makes the answer false, so false alone doesn't prove that ground is missing.
  const auto isHeld = [&](const Vec3 &place) { return !appsup_CheckAbort() && Holds(place, tolerance); };
  bool holds = true;
  for (const NestTree *nest : {&passes.nest, &passes.finishNest}) {
    ForEachPass(*nest, [&](const Trace &pass) { holds = holds && std::ranges::all_of(PlacesOn(pass), isHeld); });
  }
  return holds;
}

bool LevelsAbove::IsOnGround(const Trace &pass, double tolerance) {
  return std::ranges::any_of(PlacesOn(pass), [&](const Vec3 &place) { return HoldsMill(place, tolerance); });
}

// Trims only the ends: places between the first and the last held one stay even if they aren't
// held. A closed pass is left whole, as is one with fewer than two held places.
void LevelsAbove::CutBack(double tolerance, Owned<Trace> &pass) {
  const auto isHeld = [&](const Vec3 &place) { return HoldsMill(place, tolerance); };
  if (trace_IsClosedXY(*pass) || (isHeld(trace_FirstPosition(*pass)) && isHeld(trace_LastPosition(*pass)))) return;
  const std::vector<Vec3> places = PlacesOn(*pass);
  const auto first = std::ranges::find_if(places, isHeld);
  const auto last = std::find_if(places.rbegin(), places.rend(), isHeld);
  if (first == places.end() || &*first == &*last) return;
  const auto locate = [&](const Vec3 &place) {
    return trace_LocationOfFoot(trace_FindClosestElement(place, *pass), *pass);
  };
  pass = trace_ExtractBetween(WalkDirection::Forward, *pass, locate(*first), locate(*last));
}

bool LevelsAbove::Holds(const Vec3 &place, double tolerance) {
  return HoldsMill(place, tolerance) && HasRoomForShank(place);
}

// Whether the mill, without its shank, stands on cut ground at a place. Looks at the mill's rim, and halfway to it for
// what may stand between two ways.
bool LevelsAbove::HoldsMill(const Vec3 &place, double tolerance) {
  const CurveIndex &ways = WaysOn(layers.back());
  if (ways.IsWithin(tolerance, place)) return true;
  // At a place 2 beside a lone straight way, with radius 5 and tolerance 0.1, the outermost rim
  // point is 6.9 from the way, so it needs an earlier operation to have cleared it.
  for (const double around : {lastRadius - tolerance, lastRadius / 2}) {
    for (int i = 0; i < kDirections; ++i) {
      const Vec3 onTool = place + Direction(i) * std::max(around, 0.0);
      if (!ways.IsWithin(lastRadius, onTool) && !WasClearedBefore(onTool, layers.back().last->height)) return false;
    }
  }
  return true;
}

// Whether the shank stands only where some level or an earlier operation has cut. So it may rub on the ledges that it
// has left below its own wall.
bool LevelsAbove::HasRoomForShank(const Vec3 &place) {
  const MillToolRecord &tool = run.job.tool;
  if (!path25_ShankNeedsRoom(tool, run.top - place.z)) return true;
  const double around = MTOOL_ShankRadius(tool) - path25_Sliver(tool);
  for (int i = 0; i < kDirections; ++i) {
    const Vec3 onShank = place + Direction(i) * around;
    const auto hasCut = [&](Layer &layer) { return WaysOn(layer).IsWithin(lastRadius, onShank); };
    // The latest layer is asked first, as asking the others may rebuild indexes that Cut dropped.
    // For earlier stock the height is a flute length above the tip: at -30 with flutes of 20, only
    // what stands above -10 matters.
    const bool isFree = hasCut(layers.back()) || WasClearedBefore(onShank, place.z + tool.fluteLength) ||
                        std::ranges::any_of(layers, hasCut);
    if (!isFree) return false;
  }
  return true;
}

const StandingStock *LevelsAbove::Standing() {
  // Asked only here, when it is needed: an operation that has got an answer goes out of date with the earlier ones.
  const bool asks = !std::exchange(hasAsked, true) && run.job.findStanding;
  // After a failure all counts as standing.
  if (asks && run.job.findStanding(standing) != Status::Ok) standing = nullptr;
  return standing && standing->IsKnown() ? standing : nullptr;
}

bool LevelsAbove::WasClearedBefore(const Vec3 &place, double height) {
  const StandingStock *known = Standing();
  // Unknown stock counts as standing.
  if (!known) return false;
  // A sliver does no harm, and beside a wall the map may show one that isn't there.
  const double cell = known->map.cellSize, middle = cell + std::min(cell, kSliverShare * run.radius);
  // With cells of 2 and a radius of 4, `middle` is 2 + 1 = 3, so 6 is passed on.
  return standing_CoreTop(*known, 2 * middle, place) <= height + run.tolerance;
}
