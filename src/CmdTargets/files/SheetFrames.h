// The frame that is drawn round a sheet, with a title block in it. It is no part, and the parts in it are no openings.
//
// A plate can also be a rectangle with its sides along the axes, and have texts and lines in it. But only the lines of
// a title block begin on the frame and end inside it, or make a box with texts in its corner: engraved ones keep off
// the edge, and bend lines run from edge to edge, or to an opening.
//
// Several sheets may lie beside each other, and something forgotten far away. So the frames are measured together, by
// the closed curves. In one that doesn't fill the drawing the lines must also end on each other: it may be a view of a
// plate with its dimensions.
#pragma once

#include "cfiles/mesh/ImportRecords.h"
#include "cfiles/trace/trace.h"

// The frames among the joined curves of a drawing, single or double. The records are by position, and tell the texts.
// What lies within `near` counts as the same place.
std::vector<const Trace *> part_FindSheetFrames(const TraceList &curves, const ImportAttributes &attributes,
                                                double near);
