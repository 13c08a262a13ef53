// Measures of the moves alone, which tell their kinds by the feeds that a job starts with:
//
//   plunge, approach, engage, cut, retract, depart     the length of the moves of that kind
//   engagedrop, retractdrop      and the height that these cover
//   moves       how many cuts there are; of an operation without any, the plunges count as such
//   passes      runs of cuts
//   arcs        in the CL text
//   startx, starty, startz, endx, endy, endz           of the cuts
//   top, bottom, left, right     of the cuts: the extremes in z and x
//   spread      how much farther from the middle of all cuts the last one ends than the first one starts
//   alongx      the share of the cuts' length that runs along x, either way
//   drift       along x: the share of it that runs forward less the share that runs back
//   turn        the area that the cuts go round, counter-clockwise
//   corners     where the cuts turn by more than 45 degrees
//   transfer    the mean height of the rapid moves between the first cut and the last
#pragma once

#include "cfiles/strategies/judge/Cutting.h"

Measures MeasureCourse(const MillJob &job);
