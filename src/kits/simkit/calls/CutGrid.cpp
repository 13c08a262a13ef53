#include "kits/simkit/calls/CutGrid.h"

#include "kits/simkit/calls/LiRecords.h"
#include "kits/simkit/cut/Slabs.h"

namespace simkit {
namespace {

constexpr int kMostPerThread = 250;
constexpr int kFewestPerThread = 50;  // a further thread costs more than it saves
constexpr double kMostEffort = 4e6;   // for each thread: 0.1 s at most, and so long a cancel is not heard

// A stroke takes as long as its surface in the stock is large.
double EffortOf(const Stroke &stroke, const NodeGrid &grid) {
  const Vec3 end = ToPoint(grid.Tiles() * kTileNodes);
  const auto along = [&](int axis) {
    return std::min(stroke.reach.max[axis], end[axis]) - std::max(stroke.reach.min[axis], 0.0);
  };
  return 2 * (along(0) * along(1) + along(1) * along(2) + along(2) * along(0));
}

}  // namespace

void CutGrid::Note(const ToolPieces &tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
                   const LiEvent &clash) {
  AddStrokes(tool, from, to, style, grid, strokes);
  for (; clashes.size() < strokes.size(); clashes.push_back(clash)) effort += EffortOf(strokes[clashes.size()], grid);
  const int threads = Threads();
  if (std::ssize(strokes) >= kMostPerThread * threads || effort >= kMostEffort * threads) MakeCuts(threads);
}

NodeGrid &CutGrid::Latest() {
  if (!strokes.empty()) MakeCuts(std::min(Threads(), int(strokes.size()) / kFewestPerThread));
  return grid;
}

void CutGrid::MakeCuts(int threads) {
  effort = 0;
  const std::vector<Stroke> made = std::exchange(strokes, {});
  const std::vector<LiEvent> events = std::exchange(clashes, {});
  const std::vector<bool> took = CarveAll(made, threads, grid);
  for (std::size_t k = 0; k < made.size(); ++k) {
    if (took[k] && events[k].first) RaiseEvent(kLiClashEvent, events[k]);
  }
}

}  // namespace simkit
