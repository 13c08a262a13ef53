// Where the part of a drawing lies. What is only drawn beside it, or across its edge, doesn't tell:
//
// - a closed curve that crosses one of more than four times its area, and has three quarters of its box in that one's,
//   as a groove that runs out past the edge of a panel. An ear sticks out farther;
// - one that fills its own box, crosses one of more than one and a half times its area, and reaches only a little past
//   that one's box, as a rebate, an open slot or the shoulder of a tenon. A lug, or the stem of a T, that is a
//   rectangle of its own reaches farther, and an ear may have a hole;
// - a straight line that runs through a closed curve and out on both sides, as a middle line. At least a third of it
//   lies there: a short notch may cross the side of an outline;
// - a title and notes, whose letters came with the drawing. One closed curve must hold all else, and they stand beside
//   its box. They count when they stand round it, or reach into it, and when one letter is higher than a quarter of its
//   shorter side: then they are to be engraved.
#pragma once

#include "objects/MGraphic.h"

// Of the curves that tell it; in the frame's coordinates when there is one.
BoundingBox outline_GetPartBox(const ObjectList &curves, const CoordFrame *frame = nullptr);
