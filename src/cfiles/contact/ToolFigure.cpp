/*
 * Turns a tool record into the profile that the contact rules work with. A straight tool has its
 * side and top at one radius and height, a tapered one keeps them apart, and a shape outside the
 * handled range gives no figure.
 */
#include "cfiles/contact/ToolFigure.h"

#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/toolpath/MTOOL.h"

namespace {

ToolFigure StraightFigure(const ToolEnd &end, double radius, double height) {
  return {end.flatRadius, end.cornerRadius, radius, height, radius, height};
}

// A ball that is cut off at the tool's radius.
ToolFigure CappedBall(const MillToolRecord &tool) {
  // The smaller radius keeps the root's argument from going negative. A ball of 5 cut off at
  // radius 3 ends at height 5 - 4 = 1.
  const double ball = tool.cornerRadius, radius = std::min(tool.radius, ball);
  return StraightFigure({0, ball}, radius, ball - std::sqrt(Square(ball) - Square(radius)));
}

}  // namespace

std::optional<ToolFigure> TPOS_FigureOf(const MillToolRecord &tool) {
  if (tool.shape == MillToolShape::Unnamed4) return CappedBall(tool);
  if (tool.shape < MillToolShape::Flat || tool.shape > MillToolShape::TaperCornerRadius) return std::nullopt;
  const ToolEnd end = TPOS_EndOf(tool);
  // The corner's arc rises by its own radius, so the straight side starts at that height.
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
