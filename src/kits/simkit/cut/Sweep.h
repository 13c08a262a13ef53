// All that a convex piece passes through on a straight move with a fixed axis. Points and distances are in cells.
#pragma once

#include "kits/simkit/cut/ToolPiece.h"
#include "kits/simkit/stock/NodeGrid.h"

namespace simkit {

// In cells.
inline constexpr double kInside = -0.002;  // only what lies deeper is taken, so a tool that comes back finds nothing
inline constexpr double kExact = 0.001;

// In the world; the axis is of unit length.
struct ToolMove {
  Vec3 from, to, axis;
};

// A plane that touches the distance from below: nowhere is the distance less than it says.
struct Tangent {
  double distance;  // at the point that was asked for
  Vec3 gradient;
};

class Sweep {
 public:
  // The body is shrunk by `spared`, in the world's unit.
  Sweep(const ToolPiece &swept, const ToolMove &move, double spared, const NodeGrid &grid);

  // The box around the same, in the world.
  static BoundingBox BoxOf(const ToolPiece &piece, const ToolMove &move);

  bool IsShrunk() const { return shrink > 0; }

  // At most `slack` too low, unless it is `enough` or more.
  [[gnu::always_inline]] Tangent At(const Vec3 &point, double slack, double enough = DBL_MAX) const {
    const Vec3 local = ToTool(point);
    return ToGrid(Least(local, Passing(local), slack * cell, enough * cell - shrink));
  }

  bool Holds(const Vec3 &point) const { return At(point, kExact, kInside).distance < kInside; }

  // Within kExact, and faster than one by one.
  static constexpr int kMostAtOnce = 128;
  void AtEach(std::span<const Vec3> points, std::span<Tangent> tangents) const;

 private:
  // The distance from the piece at one time of the move, 0 to 1, and how it changes with the time.
  struct Moment {
    double time, slope;
    Tangent tangent;
  };

  Vec3 ToTool(const Vec3 &point) const { return ToLocal(axes, point - start) * cell; }
  Tangent ToGrid(const Tangent &local) const {
    return {(local.distance + shrink) * perCell, ToWorld(axes, local.gradient)};
  }

  [[gnu::always_inline]] Moment AtTime(const Vec3 &point, double time) const {
    const double x = point.x - time * across, radius = std::sqrt(x * x + point.y * point.y + DBL_MIN);
    const SectionDistance section = piece.At({radius, point.z - time * along});
    const double share = section.outward / radius;
    const Vec3 gradient{x * share, point.y * share, section.upward};
    return {time, -gradient.x * across - gradient.z * along, {section.distance, gradient}};
  }

  // When the axis comes nearest to the point.
  [[gnu::always_inline]] Moment Passing(const Vec3 &point) const {
    return AtTime(point, std::min(std::max(point.x * perAcross, 0.0), 1.0));
  }

  // Mostly the slope says that the least is there, or at the end to which it falls.
  [[gnu::always_inline]] Tangent Least(const Vec3 &point, const Moment &passing, double slack, double enough) const {
    const double endTime = passing.slope < 0;
    if (std::abs(passing.slope) < level || passing.time == endTime) return passing.tangent;
    const Moment end = AtTime(point, endTime);
    if (end.slope * passing.slope >= 0) return end.tangent;
    return passing.slope < 0 ? LeastBetween(point, passing, end, slack, enough)
                             : LeastBetween(point, end, passing, slack, enough);
  }

  Tangent LeastBetween(const Vec3 &point, Moment early, Moment late, double slack, double enough) const;

  const ToolPiece &piece;
  Vec3 start;
  Matrix3 axes;          // z is the tool's, and the move lies in the XZ plane
  double across, along;  // the move in these axes
  double perAcross;
  double cell, perCell, shrink;
  double level;  // a slope that makes no difference
};

}  // namespace simkit
