// Where the part of a drawing lies. Some curves are only drawn beside it or across its edge, and don't count:
//
// - Grooves that run out past the edge of a panel: a closed curve that crosses another one with more than four times
//   its area, and has at least three quarters of its box in the box of that one. An ear of the part sticks out farther,
//   and counts.
// - Rebates, open slots and the shoulders of tenons: a closed curve that fills its own box, crosses another one with
//   more than one and a half times its area, and reaches only a little past the box of that one. A lug, or the stem of
//   a T, may be a rectangle of its own, too, but it reaches farther, and counts. An ear with a hole in it also counts.
// - Middle lines: a straight line that runs through a closed curve and out on both sides, with at least a third of it
//   in the box of that curve. The side of an outline may run through a notch in the same way, but with less of it
//   inside, and counts.
// - Titles and notes: letters that came with the drawing, and stand beside the box of all else, which must be that of
//   one closed curve. Letters that stand round that box, or reach into it, are to be engraved, and count. So are they
//   when one of them is higher than a quarter of the box's shorter side.
#pragma once

#include "objects/MGraphic.h"

// The box of the curves that count; in the frame's coordinates if there is a frame.
BoundingBox outline_GetPartBox(const ObjectList &curves, const CoordFrame *frame = nullptr);
