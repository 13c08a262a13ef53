// Passes that were planned about the axis, laid onto the part.
#pragma once

#include "cfiles/contact/rotary/projrotarypass.h"
#include "cfiles/strategies/rotary/RotaryLinks.h"

// Planned points are never farther apart, seen from the axis.
inline constexpr double kRotaryPlanStep = 3 * kRadiansPerDegree;

// What is cut without leaving the part.
using RotaryPiece = std::vector<RotaryPose>;

// A piece goes on from one pass into the next, until the tool misses the part or the piece is ended.
class RotaryLayer {
 public:
  RotaryLayer(const RotaryAxis &about, Projection &onto);
  RotaryLayer(const RotaryLayer &) = delete;

  // Where passes are to be planned: from there a drop always reaches the axis.
  double PlanRadius() const;

  // Fails as the rotary pass projector does.
  Status Lay(std::span<const Vec3> pass);
  // Ends the piece, and drops it if it is no longer than twice the tolerance.
  void EndPiece();

  std::vector<RotaryPiece> pieces;

 private:
  Status Take(const ToolPosition &position);

  const RotaryAxis axis;
  Projection &projection;
  Owned<RotaryPassProjector> projector;
  RotaryPiece piece;
};

// The cuts through its poses, raised by a height. The tool stands at the first.
void Path4_WriteCuts(const RotaryPiece &piece, double height, ClsToolpath &toolpath);
