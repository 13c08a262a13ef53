#include "kits/simkit/calls/CutGrid.h"

#include <chrono>

#include "kits/simkit/calls/LiRecords.h"
#include "kits/simkit/cut/Slabs.h"

namespace simkit {
namespace {

constexpr int kMostPerThread = 250;
constexpr int kFewestPerThread = 50;  // unless they take long, a further thread costs more than it saves
constexpr double kLongest = 0.2;      // seconds: meanwhile a cancel isn't heard

}  // namespace

void CutGrid::Note(const ToolPieces &tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
                   const LiEvent &clash) {
  AddStrokes(tool, from, to, style, grid, strokes);
  clashes.resize(strokes.size(), clash);
  if (std::ssize(strokes) >= most) MakeCuts(Threads());
}

NodeGrid &CutGrid::Latest() {
  if (!strokes.empty()) MakeCuts(std::min(Threads(), int(strokes.size()) / kFewestPerThread));
  return grid;
}

void CutGrid::MakeCuts(int threads) {
  using Clock = std::chrono::steady_clock;
  const std::vector<Stroke> made = std::exchange(strokes, {});
  const std::vector<LiEvent> events = std::exchange(clashes, {});
  const Clock::time_point start = Clock::now();
  const std::vector<bool> took = CarveAll(made, threads, grid);
  const std::chrono::duration<double> time = Clock::now() - start;
  most = int(std::clamp(made.size() * kLongest / time.count(), 1.0, 1.0 * kMostPerThread * Threads()));
  for (std::size_t k = 0; k < made.size(); ++k) {
    if (took[k] && events[k].first) RaiseEvent(kLiClashEvent, events[k]);
  }
}

}  // namespace simkit
