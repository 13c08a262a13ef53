// Lines and arcs from the outlines of triangles. Of these the corners lie on the true edges of a part, and only the
// chords between them don't. Where several triangles meet an edge, there are also points in the middle of lines and
// chords.
#pragma once

#include "cfiles/trace/trace.h"

// A straight edge becomes one line and a round rim one circle, as long as the chords are within twice the tolerance of
// it. A closed outline that begins within an arc then begins at a corner. One that isn't planar stays as it is.
void CADOutline_Fit(double tolerance, Owned<Trace> &outline);
