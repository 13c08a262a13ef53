/*
 * Turns a tool record into the figure that contact tests work on, and finds where such a figure
 * meets a plane. A straight tool gets the same values for side and top, so one set of rules serves
 * it and the tapered one.
 */
#include "cfiles/contact/drop/ToolFigure.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/toolpath/tools/MTOOL.h"

namespace {

ToolFigure StraightFigure(const ToolEnd &end, double radius, double height) {
  return {end.flatRadius, end.cornerRadius, radius, height, radius, height};
}

// A ball that is cut off at the tool's radius.
ToolFigure CappedBall(const MillToolRecord &tool) {
  const double ball = tool.cornerRadius, radius = std::min(tool.radius, ball);
  // A ball of 5 on a tool of radius 3 ends at height 5 - sqrt(25 - 9) = 1. The cap on `radius`
  // keeps the root real.
  return StraightFigure({0, ball}, radius, ball - std::sqrt(Square(ball) - Square(radius)));
}

}  // namespace

Vec3 ToolFigure::TouchingPoint(const Vec3 &up) const {
  const double lean = LengthXY(up);
  if (lean <= kZeroTolerance) return {};
  const Vec3 uphill = InXY(up) / -lean;
  const double onCorner = flatRadius + cornerRadius * lean;
  // A plane steeper than the taper, or one that would touch the corner beyond the tool's edge,
  // meets the top rim. A ball of 5 capped at 3 would touch at 4 for a lean of 0.8, so it touches
  // at 3.
  if (up.z < taperSine || onCorner > topRadius) return uphill * topRadius + kAxisZ * topHeight;
  return uphill * onCorner + kAxisZ * (cornerRadius * (1 - up.z));
}

std::optional<ToolFigure> TPOS_FigureOf(const MillToolRecord &tool) {
  if (tool.shape == MillToolShape::Unnamed4) return CappedBall(tool);
  if (tool.shape < MillToolShape::Flat || tool.shape > MillToolShape::TaperCornerRadius) return std::nullopt;
  const ToolEnd end = TPOS_EndOf(tool);
  if (!end.tapered) return StraightFigure(end, tool.radius, end.cornerRadius);
  return ToolFigure{.flatRadius = end.flatRadius,
                    .cornerRadius = end.cornerRadius,
                    .sideRadius = tool.baseRadius,
                    .sideHeight = tool.tangentHeight,
                    .topRadius = tool.topRadius,
                    .topHeight = tool.tangentHeight + tool.taperLength,
                    .taperSine = tool.taperSine,
                    .taperCosine = tool.taperCosine,
                    .taperTangent = tool.taperTangent};
}
