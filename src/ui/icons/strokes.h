// The little language in which icons are written. An icon is strokes with ";" between them, and a stroke is an ink and
// its figures:
//
//   "part R2 14 21 21; cut M2 9 21 9 >; dot 2 9"       a grey block, a blue arrow over it, an orange point
//
// Coordinates are the pixels of an icon of 24, from 0 to 23, y down. At any size upright and level lines are moved onto
// whole pixels, and all have one weight.
//
//   M x y x y ...    a polyline; L goes on with one, Z closes it
//   Q, C             go on with a curve of two or three points
//   R x y x y        a rectangle by its corners
//   O x y r          a circle; E x y rx ry an ellipse
//   A x y r from to  an arc, in degrees, counter-clockwise as seen
//   >  <             an arrowhead at the end or the start of the figure before
//
// The inks are in strokes.cpp; `dot` and `pin` take only points. The stroke "@NAME" is a figure that several icons have
// (kMotifs), and "@NAME x y scale" that one shrunk and moved.
#pragma once

#include <span>
#include <string_view>

class QPainter;

// The painter is scaled to kIconCanvas. A mistake in the text ends the program, with the word.
void DrawStrokes(std::string_view strokes, QPainter &painter);

struct Motif {
  std::string_view name, strokes;
};

struct IconText {
  int id;
  std::string_view strokes;
};

extern const std::span<const Motif> kMotifs;
extern const std::span<const IconText> kWindowIcons, kDrawingIcons, kMachiningIcons;
