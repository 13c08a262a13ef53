// The frame that is drawn round a sheet, with a title block in it. It is no part, and the parts in it are no openings.
//
// A plate can also be a rectangle with its sides along the axes, and have texts and lines in it. But only the lines of
// a title block begin on the frame and end inside it, or make a box with texts in its corner: engraved ones keep off
// the edge, and bend lines run from edge to edge, or to an opening.
//
// Several sheets may lie beside each other, and something forgotten far away. So not each frame, but all of them
// together must take up half of the drawing, which is measured by its closed curves. A rectangle that takes up less may
// also be a view of a plate with its dimensions: there the lines that begin on the frame must also end on each other.
#pragma once

#include "cfiles/mesh/ImportRecords.h"
#include "cfiles/trace/trace.h"

// Finds the frames among the joined curves of a drawing, single or double. The attributes are in the order of the
// curves, and tell which are texts. Places within `near` of each other count as the same.
std::vector<const Trace *> part_FindSheetFrames(const TraceList &curves, const ImportAttributes &attributes,
                                                double near);
