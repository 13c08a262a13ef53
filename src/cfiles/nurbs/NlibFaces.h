// Trimmed faces from loose loops of the parameter plane: closed polylines, in any order and sense.
#pragma once

#include "cfiles/trace/regions/tracenest.h"
#include "cfiles/trace/splines/NlibInterface.h"

// Appends a face for each outer loop, with its holes; an island in a hole is a face of its own. They get the surface
// and the material of `model`. The loops must not cross each other, and are changed.
Status NlibInterface_BuildFacesFromLoops(double parameterTolerance, TraceList &loops, const NurbsFace &model,
                                         NurbsFaces &faces);

// Builds a single face from all the loops as they are. The outer loop comes first.
Status NlibInterface_BuildFace(const std::vector<const Trace *> &loops, const NurbsFace &model, NurbsFaces &faces);
