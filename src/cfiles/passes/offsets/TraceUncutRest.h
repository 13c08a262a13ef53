// Where the centre of a tool must go to cut what a larger one, the reference tool, has left at one level.
//
// Let r1 and r2 be the distances that the two centres keep from the walls. Where the tool stands within r2 - r1 of a
// place that the reference tool could reach, all of it is in cleared ground. The rest is what else it can reach:
// nothing along straight walls, a region in every corner and neck that was too tight.
//
// Both routines append regions (see traceoffset.h) whose open sides lie towards the cleared ground. They fail as
// traceoffset_CutRadius does, and with Aborted when the user cancels. Then the list stays as it was.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "cfiles/passes/offsets/traceoffset.h"

struct RestLevel {
  double levelZ = 0;
  double stock = 0;  // that both tools leave on the walls
  double tolerance = 0;
};

// Appends the rest after the regions of the tree were pocketed or faced. Regions inside the islands of a face were
// pocketed.
Status TraceUncut_RestRegionsByTool(const RestLevel &level, const MillToolRecord &tool, OffsetMode before,
                                    const MillToolRecord &referenceTool, const NestTree &tree, TraceList &list);

struct ProfiledCurves {
  Traces curves;  // open or closed, at one height
  OffsetSide side = OffsetSide::Left;
  Traces others;  // both tools keep clear of these too
};

// Appends the rest after curves were profiled, on the profiled side only.
Status TraceUncut_RestRegionsByRadius(const RestLevel &level, const MillToolRecord &tool,
                                      const ProfiledCurves &profiled, double referenceRadius, TraceList &list);
