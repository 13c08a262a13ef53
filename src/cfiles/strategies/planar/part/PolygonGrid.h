// Boost.Polygon works on whole numbers. On finer grids than this its unions of many triangles now and then come out
// empty, or damage the memory.
#pragma once

inline constexpr double kPolygonGrid = 1 << 22;  // steps along a box's diagonal
