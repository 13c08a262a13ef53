// Tip segments: for one line in XY, the stretches over which the tool may rest on each element of the part. They are
// worked out once from the offsets that the line crosses, and serve every drop on it (TPOSIndex.h).
//
// A place t on the line is 0 at its start and 1 at its end.
#pragma once

#include "cfiles/contact/drop/TPOS.h"
#include "cfiles/mesh/GRID.h"

struct TipSegment {
  double t1 = 0, t2 = 0;  // where the line enters and leaves the offset; either may lie outside 0..1
  double ceiling = 0;     // nowhere between them does the element hold the tip higher
  MeshElement element;

  // Only of a facet, on which contact and tip run straight.
  Vec3 entryContact, exitContact;
  double tipAboveContact = 0;

  Vec3 ContactAt(double t) const { return Lerp(entryContact, exitContact, t2 > t1 ? (t - t1) / (t2 - t1) : 0); }
};

// Replaces `segments` with those of the hits (GRID_CollectNearSegment with GridLists::Offsets), in their order. The
// offsets must be this tool's. A line without length has none, nor has an upright facet, which is left to its edges.
void TPOS_BuildTipSegments(const Vec3 &start, const Vec3 &end, const MillToolRecord &tool,
                           const ElemArray<GridHit> &hits, ElemArray<TipSegment> &segments);
