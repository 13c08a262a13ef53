// Where to look at a curve or surface so that nothing is missed, and how far what is seen there strays from flat.
#pragma once

#include "kits/nlib/nlib.h"

// No span is halved more often than this: one with a jump never becomes flat.
inline constexpr int kMaxHalvings = 20;

// Rising: the ends of the range, and the knots between them that stand at least so many times.
std::vector<double> nlib_KnotsInRange(const NlibKnots &knots, int leastMultiplicity);
// Where it may have a corner or a crease.
inline std::vector<double> nlib_Breaks(const NlibKnots &knots) { return nlib_KnotsInRange(knots, knots.degree); }

// Rising from `low` to `high`, both included: every knot between them, and between these at least one parameter and as
// many as the degree asks for.
std::vector<double> nlib_Samples(const NlibKnots &knots, double low, double high);

// How far a patch is from the two triangles of its corners.
struct PatchSag {
  double along[2] = {};  // of its lines in u and in v, from their chords
  double twist = 0;      // of its middle, from a diagonal
  int longer = kAlongU;  // the direction of its longer sides
};
PatchSag nlib_MeasureSag(const PointGrid &samples);

struct Halving {
  bool along[2] = {};

  bool Any() const { return along[kAlongU] || along[kAlongV]; }
};
// The directions in which a patch must be halved for its triangles to come within the tolerance.
Halving nlib_HalvingFor(const PatchSag &sag, double tolerance);

// A span of a curve in the parameter plane of a surface, against its chord there.
struct TrimSag {
  double onSurface = 0;  // the distance between the two, once they are on the surface
  bool bulges = false;   // by a tenth of the chord's length
};
TrimSag nlib_MeasureTrimSag(const NlibCurve &curve, const NlibSurface &surface, double t0, double t1);

// Appends the rising parameters between t0 and t1 whose chords stay within half the tolerance on the surface. Spans
// that bulge are halved twice more, so that a hole smaller than the tolerance stays a hole.
void nlib_DivideTrimSpan(const NlibCurve &curve, const NlibSurface &surface, double tolerance, double t0, double t1,
                         std::vector<double> &parameters);
