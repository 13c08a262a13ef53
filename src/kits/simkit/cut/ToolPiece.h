// A tool or a holder as convex bodies of revolution, in the world's unit. Heights count from the tip.
//
// A piece's distance is negative inside, convex, never falls with the radius and changes no faster than the point
// moves. So it is convex in space and along a move too, on which all of the cutting rests.
#pragma once

#include <span>
#include <vector>

#include "cfiles/base/bbox.h"

namespace simkit {

// In the half plane of radius and height.
struct SectionPoint {
  double radius = 0, height = 0;
};

// A distance with its unit gradient; as a cone, the distance of the tip.
struct SectionDistance {
  double distance, outward, upward;
};

struct ToolPiece {
  double radius = 0, bottom = 0, top = 0;  // the cylinder around it
  double corner = 0;                       // without cones it is that cylinder, so rounded at the bottom
  std::vector<SectionDistance> cones;      // with them it is what lies inside all

  [[gnu::always_inline]] SectionDistance At(SectionPoint point) const {
    return cones.empty() ? FromCylinder(point) : FromCones(point);
  }

 private:
  [[gnu::always_inline]] SectionDistance FromCylinder(SectionPoint point) const {
    const double out = point.radius - (radius - corner), down = bottom + corner - point.height;
    if (corner > 0 && out > 0 && down > 0) {
      const double length = std::sqrt(out * out + down * down), share = 1 / length;
      return {length - corner, out * share, -down * share};
    }
    if (point.height - top > std::max(out, down) - corner) return {point.height - top, 0, 1};
    return out > down ? SectionDistance{out - corner, 1, 0} : SectionDistance{down - corner, 0, -1};
  }

  [[gnu::always_inline]] SectionDistance FromCones(SectionPoint point) const {
    const SectionDistance *farthest = cones.data();
    double most = -DBL_MAX;
    for (const SectionDistance &cone : cones) {
      const double distance = cone.distance + cone.outward * point.radius + cone.upward * point.height;
      farthest = distance > most ? &cone : farthest;
      most = std::max(most, distance);
    }
    return {most, farthest->outward, farthest->upward};
  }
};

// None when the sizes make no body.
std::vector<ToolPiece> RoundedCylinder(double length, double radius, double corner);

// The outline runs from the tip up. A hollow in the tip is taken for solid. Where pieces meet, each that can reaches a
// little into the other, so that no film stays between their cuts.
std::vector<ToolPiece> PiecesOfOutline(std::span<const SectionPoint> outline);

}  // namespace simkit
