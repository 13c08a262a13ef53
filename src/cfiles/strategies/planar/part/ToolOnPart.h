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
  // Only what the part has above the height counts, and no tip goes lower than the lowest. The tool is grown by the
  // allowance. Fails as a projection does.
  Status Prepare(double height, double lowestTip, double allowance, const PlanarRun &run);

  // Whether it goes deeper into the part on a lead than where that leaves its pass.
  bool EntersMoreOnLead(const Trace &lead, const Vec3 &onPass) const;
  // Whether a move, up or down, takes the tool from above the part into it.
  bool GoesThrough(const Vec3 &from, const Vec3 &to) const;
  // Takes out of lines what would touch the part. Fails as the projector does.
  Status KeepLinesOff(TraceList &lines, HeldOff &heldOff) const;

 private:
  // Where it comes to rest.
  ToolPosition RestAt(const Vec3 &place) const;
  Status AppendFree(const Trace &line, TraceList &kept, HeldOff &heldOff) const;
  // To the open line, if there is one.
  Status AppendPiece(const std::array<Vec3, 2> &way, Trace *&open, TraceList &kept, HeldOff &heldOff) const;

  double tolerance = 0, longestPiece = 0;
  Owned<Geom> part;
  Owned<Projection> projection;
  Owned<LineProjector> projector;  // null when nothing is in the way
};
