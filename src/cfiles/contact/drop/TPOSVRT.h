// The tool, lowered along Z through `query`, against one point.
#pragma once

#include "cfiles/contact/drop/ToolFigure.h"

// Where the tool touches a vertex; none when the vertex lies beyond the tool's reach.
inline std::optional<Contact> TPOSVRT_VertexContact(const Vec3 &query, const ToolFigure &tool, const Vec3 &vertex) {
  constexpr double kReachShare = 1 + 5e-13;  // the rim itself counts, whatever the rounding
  const double distance = DistanceXY(query, vertex);
  if (distance > tool.topRadius * kReachShare) return std::nullopt;
  return Contact{vertex, {query.x, query.y, vertex.z - tool.HeightAt(distance)}};
}
