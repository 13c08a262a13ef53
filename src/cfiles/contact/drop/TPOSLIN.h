// The tool, lowered along Z through `query`, against the edge from a to b.
#pragma once

#include "cfiles/contact/drop/ToolFigure.h"

enum class EdgeLocation { Start = 1, End = 2, Inside = 3 };

struct EdgeContact : Contact {
  EdgeLocation location;
};

// Where the tool touches the edge; none when the edge lies beyond the tool's reach. A level edge is touched where it
// comes nearest to the axis, an upright one at its top.
std::optional<EdgeContact> TPOSLIN_EdgeContact(const Vec3 &query, const ToolFigure &tool, const Vec3 &a, const Vec3 &b);
