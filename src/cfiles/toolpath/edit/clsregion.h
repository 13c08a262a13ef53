// Picking the part of a toolpath that lies inside a region drawn in the view, and turning picked pieces into curves.
#pragma once

#include "cfiles/toolpath/edit/clspick.h"
#include "cfiles/trace/trace.h"

// Replaces the entries by the places at which the toolpath enters and leaves the closed region, seen along the Z axis
// of the view's frame; its border counts as inside. The region is in world coordinates. When `firstIndex` is 0 it
// becomes the number of the record at which the first move across the border starts.
Status cls_SelectRecordsInRegion(const CoordFrame &viewFrame, const Trace &region, const ClsToolpath &toolpath,
                                 ClsPickRing &ring, int &firstIndex);

// Compares two crossings by their parameter on side B: -1, 0 or 1, for array_Sort.
int cls_CompareCrossingParam(const TraceIntersection &a, const TraceIntersection &b);

// Appends a trace for each piece, in world coordinates. Arcs stay arcs unless they wind upwards or downwards.
Status cls_PickedPiecesToTraces(const ClsToolpath &toolpath, const ClsPickRing &ring, TraceList &traces);
