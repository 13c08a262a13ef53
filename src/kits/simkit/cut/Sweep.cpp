#include "kits/simkit/cut/Sweep.h"

namespace simkit {
namespace {

constexpr double kNoWay = 1e-9, kNoFall = 1e-5;  // cells
constexpr int kMostRounds = 60;

Vec3 AnySquareTo(const Vec3 &axis) { return UnitOrZero(Cross(axis, std::abs(axis.x) < 0.5 ? kAxisX : kAxisY)); }

}  // namespace

Sweep::Sweep(const ToolPiece &swept, const ToolMove &move, double spared, const NodeGrid &grid)
    : piece(swept),
      start(grid.FromWorld(move.from)),
      cell(grid.cell),
      perCell(1 / cell),
      shrink(spared),
      level(kNoFall * cell) {
  const Vec3 way = move.to - move.from, sideways = Cross(move.axis, way);
  const bool crosses = Length(sideways) > kNoWay * (cell + Length(way));
  axes.z = move.axis;
  axes.y = crosses ? UnitOrZero(sideways) : AnySquareTo(move.axis);
  axes.x = Cross(axes.y, axes.z);
  across = crosses ? Dot(way, axes.x) : 0;
  perAcross = crosses ? 1 / across : 0;
  along = Dot(way, axes.z);
}

BoundingBox Sweep::BoxOf(const ToolPiece &piece, const ToolMove &move) {
  BoundingBox box;
  for (const Vec3 &tip : {move.from, move.to}) {
    for (const double height : {piece.bottom, piece.top}) bbox_AddPoint(box, tip + move.axis * height);
  }
  const auto rim = [&](double part) { return piece.radius * std::sqrt(std::max(1 - Square(part), 0.0)); };
  bbox_Expand(box, {rim(move.axis.x), rim(move.axis.y), rim(move.axis.z)});
  return box;
}

void Sweep::AtEach(std::span<const Vec3> points, std::span<Tangent> tangents) const {
  // Static, or they would be zeroed for every call.
  static thread_local constinit std::array<Vec3, kMostAtOnce> locals{};
  static thread_local constinit std::array<Moment, kMostAtOnce> passings{};
  for (std::size_t k = 0; k < points.size(); ++k) locals[k] = ToTool(points[k]);
  for (std::size_t k = 0; k < points.size(); ++k) passings[k] = Passing(locals[k]);
  for (std::size_t k = 0; k < points.size(); ++k)
    tangents[k] = ToGrid(Least(locals[k], passings[k], kExact * cell, DBL_MAX));
}

// How near the piece comes to the point between the two moments, as a lower bound. The distance is convex in time, so
// it lies above where the two tangents meet. Their gradients, blended so that the slope is 0, give a plane that holds
// for the whole move, also where the least is a kink.
Tangent Sweep::LeastBetween(const Vec3 &point, Moment early, Moment late, double slack, double enough) const {
  for (int round = 0;; ++round) {
    const double perSlope = 1 / (late.slope - early.slope), share = -early.slope * perSlope;
    const double wait =
        (early.tangent.distance - late.tangent.distance + late.slope * (late.time - early.time)) * perSlope;
    const double lowest = early.tangent.distance + early.slope * wait;
    if (lowest >= enough || std::min(early.tangent.distance, late.tangent.distance) - lowest <= slack ||
        round == kMostRounds) {
      return {lowest, Lerp(early.tangent.gradient, late.tangent.gradient, share)};
    }
    // A smooth least is nearer to where the slope, taken as linear, is 0.
    const Moment between = AtTime(point, early.time + (round == 0 ? share * (late.time - early.time) : wait));
    (between.slope < 0 ? early : late) = between;
  }
}

}  // namespace simkit
