// What lies inside a heap of triangles. A vertical line is inside where the winding is not 0, so overlapping bodies
// unite and a body may be turned inside out. A line that leaves the mesh through a gap, wider than a crack, is solid
// below its top.
#pragma once

#include <optional>
#include <span>

#include "cfiles/mesh/TRI.h"
#include "kits/simkit/stock/NodeGrid.h"

namespace simkit {

// A triangle cut at one y. Triangles that share a side agree on where that lies, so no line slips between them.
struct RowSpan {
  Vec3 left, right;
  int winding;  // 1 when the triangle faces up, else -1

  bool Covers(double x) const { return left.x <= x && x < right.x; }
  double HeightAt(double x) const { return left.z + (right.z - left.z) * ((x - left.x) / (right.x - left.x)); }
};
std::optional<RowSpan> CutRow(const Triangle &triangle, double y);

// Whether every side is run through as often forwards as backwards.
bool IsClosed(std::span<const Triangle> triangles);

enum class OpenColumns { Empty, SolidBelowTop };

// The grid is laid out for the box of the triangles, which are in the world.
void FillWithTriangles(std::span<const Triangle> triangles, OpenColumns open, NodeGrid &grid);

}  // namespace simkit
