// Random arcs that know their own points by plain trigonometry, to check the engine against.
#pragma once

#include "cfiles/curves/FittedCurve.h"
#include "support/random.h"

// About the origin of a frame, in its XY plane.
struct KnownArc {
  CoordFrame frame;
  double radius = 1;
  double start = 0;
  double sweep = 1;  // negative: clockwise; +-2 pi: a circle

  bool IsCircle() const { return std::abs(sweep) == kTwoPi; }
  ArcSpan Span() const { return IsCircle() ? ArcSpan::Circle : ArcSpan::Arc; }
  Vec3 At(double t) const {
    return ToWorld(frame, Vec3{std::cos(start + sweep * t), std::sin(start + sweep * t)} * radius);
  }
  Vec3 Tangent(double t) const {
    const Vec3 left{-std::sin(start + sweep * t), std::cos(start + sweep * t)};
    return ToWorld(frame.axes, sweep > 0 ? left : -left);
  }
  // A FittedCurve or FittedCurveXY through three of its points.
  template <class Curve>
  Curve Fit() const {
    return {Span(), At(0), At(0.4), At(IsCircle() ? 0.7 : 1)};
  }
};

// Every fifth is a circle.
inline KnownArc RandomArc(Random &random, const CoordFrame &frame, double minRadius, double maxRadius) {
  const double sweep = random.Chance(0.2) ? kTwoPi : random.Real(0.2, 6);
  return {frame, random.Magnitude(minRadius, maxRadius), random.Real(0, kTwoPi), random.Chance() ? sweep : -sweep};
}
