/*
 * Tells how far down a tool can come at a place before it meets stock. SetPasses starts a layer
 * and stores its moves as flat segments; Cut then sets the floor of the last layer, so it needs
 * SetPasses first. TipAt goes from the newest layer to the oldest and counts on newer ones being
 * lower.
 */
#include "cfiles/strategies/planar/LevelsAbove.h"

#include <algorithm>

#include "cfiles/curves/cv.h"
#include "cfiles/trace/TraceStroke.h"

LevelsAbove::LevelsAbove(const MillToolRecord &tool, double top, double lowestLevel)
    : stockTop(top), foot(tool, top - lowestLevel) {}

void LevelsAbove::SetPasses(const NestTree &passes) {
  Layer &layer = layers.emplace_back();
  std::vector<BoundingBox> boxes;
  tracenest_ForEachNode(passes, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) {
        const Owned<Trace> chords = trace_StrokeArcs(foot.Reach() / 50, *pass.trace);
        for (const TraceElement &element : trace_Elements(*chords)) {
          const Vec3 from = InXY(element.Start()), to = InXY(element.End());
          layer.moves.push_back({from, to});
          boxes.push_back(bbox_Union({from, from}, {to, to}));
        }
      }
    }
  });
  layer.index = BoxIndex(boxes);
}

std::vector<LevelsAbove::Move> LevelsAbove::MovesNear(const Vec3 &place, const Layer &layer) const {
  const double around = 2 * foot.Reach();
  BoundingBox box{place, place};
  bbox_ExpandBy(box, around);
  std::vector<Move> near;
  layer.index.ForEachOverlap(box, [&](int i) {
    const auto &[from, to] = layer.moves[i];
    const Foot nearest = cv_ClosestPointOnSegment2D(place, from, to);
    if (nearest.distance > around) return;
    // Only the stretch near the place is kept: of a move 100 long, with 10 for around and the
    // nearest point in its middle, that from 0.4 to 0.6. The lower bound keeps a move without
    // length from dividing by 0.
    const double share = around / std::max(DistanceXY(from, to), kPointTolerance);
    const auto at = [&](double t) { return Lerp(from, to, std::clamp(t, 0.0, 1.0)) + kAxisZ * layer.floor; };
    near.push_back({at(nearest.t - share), at(nearest.t + share)});
  });
  return near;
}

double LevelsAbove::TipAt(const Vec3 &place) const {
  CutGround ground(stockTop, foot);
  double tip = stockTop;
  for (auto layer = layers.rbegin(); layer != layers.rend() && tip > layer->floor; ++layer) {
    const std::vector<Move> near = MovesNear(place, *layer);
    const auto runsOver = [&](const Move &move) {
      return cv_ClosestPointOnSegment2D(place, move[0], move[1]).distance <= ground.CellSize() / 2;
    };
    // A pass that runs over the place, to within half a cell, has cut it down to its floor, so the
    // grid needn't be asked.
    if (std::ranges::any_of(near, runsOver)) return layer->floor;
    for (const auto &[from, to] : near) ground.Cut(from, to);
    tip = ground.TipAt(place);
  }
  return tip;
}
