// Clean-ups of a whole toolpath, run after a strategy or after reading an old file.
#pragma once

#include <functional>

#include "cfiles/base/status.h"
#include "cfiles/toolpath/clscircle.h"

// Replaces arcs by straight moves that stay within the tolerance of them: all arcs, those up to a radius, or those
// wanted. A CIRCLE that lacks a position before or after it stays. After a failure the arcs before the one that failed
// are replaced.
Status cls_StrokeCircles(double tolerance, ClsToolpath &toolpath);
Status cls_StrokeSmallCircles(double tolerance, double maxRadius, ClsToolpath &toolpath);
Status cls_StrokeCirclesIf(const std::function<bool(const ClsCircle &)> &wanted, double tolerance,
                           ClsToolpath &toolpath);
// The same for one move that is an arc.
Status cls_ReplaceArcByPoints(double tolerance, const ClsMove &move, ClsToolpath &toolpath);

// Drops the positions and circles that hold something that is not a number, and the arcs that lose an end by it.
void cls_RemoveInvalidRecords(ClsToolpath &toolpath);

// Drops each marker, and each paint record, that repeats the last one of its kind. One that follows a RAPID or
// FEDRAT record stays, because it is what brings its own feed back.
void cls_RemoveRepeatedMarkers(ClsToolpath &toolpath);

// Turns COLOR records into markers.
void cls_PaintToMotionTypes(ClsToolpath &toolpath);

// For text of other systems, which colour nearly every cut and mean no feed by it: behind the first FEDRAT each paint
// record goes, or becomes the last FEDRAT again where a RAPID or a marker would hold on.
void cls_PaintToFeedrates(ClsToolpath &toolpath);
