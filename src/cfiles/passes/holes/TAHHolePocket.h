// The passes that mill a round hole or a thread: helices, flat spirals, circles and lines about one upright axis.
//
// All that turn make whole turns, so each begins and ends at the axis' start angle. All append to the list, and a pass
// without length is left out. BadArgument for a pitch or step-over that takes more than kMaxSteps turns.
#pragma once

#include "cfiles/passes/PassCodes.h"

struct HoleAxis {
  Vec3 centre;  // its z plays no part
  bool clockwise = false;
  double startAngle = 0;
  double tolerance = 0;  // of chords

  // After so many turns.
  Vec3 PointAt(double radius, double z, double turns = 0) const;
};

struct HoleHelix {
  double radius = 0;
  double top = 0, bottom = 0;
  double pitch = 0;  // at most; DBL_MAX: straight down
};

// The pitch of a helix that falls at the angle, in degrees.
double TAHHolePocket_PitchAtAngle(double radius, double degrees);

// Downwards, as a kPassHelix; a kPassCut where it goes straight down.
Status TAHHolePocket_MakeHelixPasses(const HoleAxis &axis, const HoleHelix &helix, TraceList &passes);

struct HoleFloor {
  double z = 0;
  double innerRadius = 0, outerRadius = 0;
  double stepover = 0;
};

// From the end of a helix of the inner radius: circles that clear the core, a line to the axis and back, a circle that
// levels the helix's floor, and a kPassSpiral out to the outer radius.
Status TAHHolePocket_MakeSpiralPass(const HoleAxis &axis, const HoleFloor &floor, TraceList &passes);

void TAHHolePocket_MakeCirclePass(const HoleAxis &axis, double z, double radius, TraceList &passes);
void TAHHolePocket_MakeLinePass(const Vec3 &from, const Vec3 &to, TraceList &passes);

// How many turns a kPassHelix or kPassSpiral makes about the centre: above 0 when counter-clockwise.
int TAHHolePocket_CountTurns(const Vec3 &centre, const Trace &pass);
