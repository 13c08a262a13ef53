#include "kits/simkit/calls/CutGrid.h"

#include <thread>

#include "kits/simkit/calls/LiRecords.h"
#include "kits/simkit/cut/Slabs.h"

namespace simkit {
namespace {

constexpr int kStrokesPerThread = 250;

int Threads() {
  static const int cores = int(std::thread::hardware_concurrency());  // which takes long to find out
  return std::max(ControlOr(LiControl::Threads, cores), 1);
}

}  // namespace

void CutGrid::Note(const ToolPieces &tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
                   const LiEvent &clash) {
  AddStrokes(tool, from, to, style, grid, strokes);
  clashes.resize(strokes.size(), clash);
  if (std::ssize(strokes) >= kStrokesPerThread * Threads()) Latest();
}

NodeGrid &CutGrid::Latest() {
  if (strokes.empty()) return grid;
  const std::vector<Stroke> made = std::exchange(strokes, {});
  const std::vector<LiEvent> events = std::exchange(clashes, {});
  const std::vector<bool> took = CarveAll(made, Threads(), grid);
  for (std::size_t k = 0; k < made.size(); ++k) {
    if (took[k] && events[k].first) RaiseEvent(kLiClashEvent, events[k]);
  }
  return grid;
}

}  // namespace simkit
