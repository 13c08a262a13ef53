// Smooths finished passes for machines that dislike sharp turns. What can't be smoothed stays as it is.
#pragma once

#include "cfiles/trace/regions/tracenest.h"

// The angle of a corner is its change of direction, in radians: 0 straight on, pi back.
struct CornerRoundParams {
  bool on = true;
  double firstRadius = 0;
  double secondRadius = 0;  // the smallest; a fifth of the first unless it lies between the tolerance and that
  double smallestAngle = kRadiansPerDegree;
  double largestAngle = kPi;
};

// The cuts of the region's pass lists; not the passes along its walls.
void traceorder_RoundCorners(double tolerance, const CornerRoundParams &params, NestNode &region);

struct CornerRounding {
  double radius = 0;
  double smallestRadius = 0;  // the radius is halved until it fits, down to this
  double smallestAngle = kRadiansPerDegree;
  double largestAngle = kPi;
  // With both, the radius is so small that nothing is left between this pass and the next.
  double reach = 0, stepover = 0;
  bool keepStart = false;  // the seam of a closed trace stays sharp
};

// Radii and angles, as the user's values mean them.
CornerRounding traceorder_RoundingOf(double tolerance, const CornerRoundParams &params);

// A closed trace whose seam is rounded starts behind that corner.
void traceorder_RoundTrace(double tolerance, const CornerRounding &rounding, Trace &trace);

enum class PassKind {
  Area = 0,     // the node is a region: the passes stay in it
  Profile = 2,  // the passes must not cross the node's curve
};

// Joins pass lists that meet, and bends each straight connection between two closed cuts into two arcs.
void traceorder_CollectPasses(PassKind kind, NestNode &node);
