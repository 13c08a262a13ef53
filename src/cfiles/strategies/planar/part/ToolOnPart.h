// The tool dropped onto the part, for the ways that no single level bounds: leads, whose pass may be meant to go into
// the part, and lines that are carved at changing heights.
#pragma once

#include <array>

#include "cfiles/contact/projection/projline.h"
#include "cfiles/strategies/planar/PlanarRun.h"

// What has kept the tool off somewhere.
struct HeldOff {
  bool byFlutes = false, byShank = false;
};

class ToolOnPart {
 public:
  // Makes the tool ready to be dropped onto triangles of the part. No tip goes lower than `lowestTip`. The tool is
  // grown by the allowance. Fails as a projection does.
  Status Prepare(const std::vector<Triangle> &triangles, double lowestTip, double allowance, const PlanarRun &run);

  // Whether the tool goes deeper into the part on a lead than at the point where the lead leaves its pass.
  bool EntersMoreOnLead(const Trace &lead, const Vec3 &onPass) const;
  // Whether a move, up or down, takes the tool from above the part into it.
  bool GoesThrough(const Vec3 &from, const Vec3 &to) const;
  // Takes out of lines what would touch the part. Fails as the projector does.
  Status KeepLinesOff(TraceList &lines, HeldOff &heldOff) const;

 private:
  // Where the tool comes to rest when it comes down at a place.
  ToolPosition RestAt(const Vec3 &place) const;
  // Whether the tool touches the part on an upright way, of which the projector knows nothing.
  bool TouchesUpright(const Vec3 &from, const Vec3 &to) const;
  Status AppendFree(const Trace &line, TraceList &kept, HeldOff &heldOff) const;
  // Appends a piece that touches nothing to the `open` line, or begins a new one. A piece that touches the part ends
  // the line.
  Status AppendPiece(const std::array<Vec3, 2> &way, Trace *&open, TraceList &kept, HeldOff &heldOff) const;

  double tolerance = 0, longestPiece = 0;
  Owned<Geom> part;
  Owned<Projection> projection;
  Owned<LineProjector> projector;  // null when nothing is in the way
};
