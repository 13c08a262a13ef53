#include "cfiles/strategies/planar/LevelsAbove.h"

#include <algorithm>
#include <cfloat>

#include "cfiles/trace/TraceStroke.h"

LevelsAbove::LevelsAbove(const MillToolRecord &millTool, double stockTop, double lowestLevel)
    : tool(millTool), highest(std::max(stockTop - lowestLevel, 0.0)) {}

void LevelsAbove::SetPasses(const NestTree &passes) {
  CutGround &ground = floors.emplace_back(Floor{{highest, ToolFoot(tool, highest)}}).ground;
  tracenest_ForEachNode(passes, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      for (const TraceListNode &pass : list.traces) {
        const Owned<Trace> chords = trace_StrokeArcs(ground.CellSize() / 2, *pass.trace);
        for (const TraceElement &element : trace_Elements(*chords))
          ground.Cut(InXY(element.Start()), InXY(element.End()));
      }
    }
  });
}

double LevelsAbove::TipAt(const Vec3 &place) {
  double tip = DBL_MAX;
  for (Floor &floor : floors) {
    if (floor.height < DBL_MAX) tip = std::min(tip, floor.height + floor.ground.TipAt(place));
  }
  return tip;
}
