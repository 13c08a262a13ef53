// The ways down into the first pass of a region. The region bounds the tool's centre, so a ramp that stays in it cuts
// nothing that it must not.
//
// A ramp is a polyline that falls at its angle (radians, between 0 and a right angle) from the height above the pass,
// or from the ceiling if that is lower. It is null when there is no room for it.
#pragma once

#include "cfiles/trace/regions/tracenest.h"

struct RampSite {
  const NestNode &region;  // with its islands
  const Trace &pass;
  double ceiling = 0;
};

// On a circle that touches the pass at its start, on the left if it fits there.
Owned<Trace> TAHOffset_MakeHelixRamp(const RampSite &site, double height, double angle, double radius);

// To and fro on the line along which the pass sets out, as far as the region allows; none on less than a quarter of it.
Owned<Trace> TAHOffset_MakeZigzagRamp(const RampSite &site, double height, double legLength, double angle);

// Along the pass; the length is that of the slope. On a pass less than two offsets across it would be a plunge, so it
// goes round the pass's start at the offset, or along the nearest boundary, and ends beside the pass.
Owned<Trace> TAHOffset_MakePathRamp(const RampSite &site, double offset, double length, double angle);
