// What the program hwtranslate answers on its standard output. It is started as `hwtranslate step|iges PATH`.
//
// A message is its kind, the number of bytes that follow (both int32), and those bytes. A list is an int32 count and
// its items, a text a list of bytes; other numbers are doubles unless said.
//
//   attributes  has a colour (int32), red, green and blue in percent, level (int32), label (text; UTF-8 from STEP)
//   knots       degree (int32), list of knots
//   curve       knots, list of x, y, z, weight
//   surface     knots in u, knots in v, list of x, y, z, weight
#pragma once

#include <cstdint>

enum class HwMessage : std::int32_t {
  Count = 1,  // of the points, curves and faces to come (int32)
  Point = 2,  // attributes, x, y, z
  Curve = 3,  // attributes, curve
  Face = 4,   // attributes, surface, list of loops: each a list of curves of the parameter plane, in order
  End = 5,    // faces lost, places lost, whether all faces belong to solids (int32). An answer without it is worth
              // nothing.
};
