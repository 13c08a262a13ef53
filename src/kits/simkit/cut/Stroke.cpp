/*
 * Turns a tool's move between two places into strokes, piece by piece. An unchanged axis gives one
 * straight move for each piece, a turning one a chain of short moves. Either way the move's box is
 * brought into the grid, and only a move whose box overlaps it is appended to the caller's list.
 */
#include "kits/simkit/cut/Stroke.h"

#include "cfiles/base/geometry/bs.h"

namespace simkit {
namespace {

// In cells.
constexpr double kRimStep = 0.25, kFinestRimStep = 0.02;
constexpr double kFarthest = 1e12;

bool IsWithinReach(const ToolPlace &place, const NodeGrid &grid) {
  // A tip that is not a number fails the comparison too, so it is turned away here.
  return Length(grid.FromWorld(place.tip)) < kFarthest && IsFinite(place.axis);
}

// Breaks a cut down.
class StrokeMaker {
 public:
  StrokeMaker(const ToolPieces &cutter, const CutStyle &cutStyle, NodeGrid &stock, std::vector<Stroke> &made)
      : tool(cutter), style(cutStyle), grid(stock), strokes(made) {}

  void Add(const ToolPlace &from, const ToolPlace &to) {
    for (const ToolPiece &piece : *tool) {
      if (from.axis == to.axis) {
        AddMove(piece, {from.tip, to.tip, to.axis});
      } else {
        AddTurning(piece, from, to);
      }
    }
  }

 private:
  void AddMove(const ToolPiece &piece, const ToolMove &move) {
    const BoundingBox box = Sweep::BoxOf(piece, move), reach{grid.FromWorld(box.min), grid.FromWorld(box.max)};
    if (!bbox_Overlaps(reach, {{}, ToPoint(grid.Tiles() * kTileNodes)})) return;
    // The pointer shares ownership of the whole tool but points to one piece, so the stroke keeps
    // its piece alive.
    strokes.push_back({{tool, &piece}, move, reach, style.spared, grid.ColourIndex(style.colour), style.onlyTouches});
  }

  // Each step has the axis of its middle.
  void AddTurning(const ToolPiece &piece, const ToolPlace &from, const ToolPlace &to) {
    const Vec3 normal = Cross(from.axis, to.axis);
    const double angle = std::atan2(Length(normal), Dot(from.axis, to.axis));
    Vec3 pivot = UnitOrZero(normal, kZeroTolerance);
    // Opposite axes have no cross product, yet need half a turn, so any pivot square to the start
    // will do. Y serves unless the axis leans towards it.
    if (pivot == Vec3{}) pivot = UnitOrZero(Cross(from.axis, std::abs(from.axis.y) < 0.5 ? kAxisY : kAxisZ));
    const double rimStep = std::clamp(style.rimStep / grid.cell, kFinestRimStep, kRimStep);
    const double rim = std::min<double>(piece.radius / grid.cell, kMostCellsAlong);
    // A quarter turn with a rim of 10 cells and steps of 0.25 gives int(62.8) + 1 = 63 steps, so
    // none exceeds the limit. The one added also keeps a tiny angle from giving no step.
    const int steps = int(angle * rim / rimStep) + 1;
    for (int step = 0; step < steps; ++step) {
      const auto tipAt = [&](double at) { return Lerp(from.tip, to.tip, at / steps); };
      const Vec3 axis = bs_RotateVector(from.axis, pivot, angle * (step + 0.5) / steps);
      AddMove(piece, {tipAt(step), tipAt(step + 1), axis});
    }
  }

  const ToolPieces &tool;
  const CutStyle &style;
  NodeGrid &grid;
  std::vector<Stroke> &strokes;
};

}  // namespace

void AddStrokes(const ToolPieces &tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
                NodeGrid &grid, std::vector<Stroke> &strokes) {
  if (grid.SlotCount() == 0 || !IsWithinReach(from, grid) || !IsWithinReach(to, grid)) return;
  StrokeMaker(tool, style, grid, strokes).Add(from, to);
}

}  // namespace simkit
