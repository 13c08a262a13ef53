// The simulation kit's stock as the 3D view gets it, through HostDisplay::drawStock: closed, in world coordinates.
// All is borrowed, and good until the stock is next cut, restored or drawn.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "cfiles/base/color.h"
#include "cfiles/base/geometry/vec3.h"

// As narrow as a vertex array wants it.
struct FloatVec3 {
  float x = 0, y = 0, z = 0;
  friend bool operator==(const FloatVec3 &, const FloatVec3 &) = default;
};

constexpr FloatVec3 Narrowed(const Vec3 &v) { return {float(v.x), float(v.y), float(v.z)}; }
constexpr Vec3 Widened(const FloatVec3 &v) { return {v.x, v.y, v.z}; }

struct StockFacet {
  std::array<FloatVec3, 3> corners;  // counter-clockwise from outside
  FloatVec3 normal;                  // of the true surface there
  RgbColor color;
};

// No two sets of facets in a process have the same stamp, so the view may keep what it has made of them under it.
struct StockTile {
  std::uint64_t stamp = 0;
  std::span<const StockFacet> facets;
};

struct StockScene {
  std::span<const StockTile> tiles;  // those that have facets
  double opacity = 1;
};
