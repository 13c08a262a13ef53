// A tool or a holder as convex bodies of revolution, in the world's unit. Heights count from the tip.
//
// A piece's distance is negative inside, convex, never falls with the radius and changes no faster than the point
// moves. So it is convex in space and along a move too, on which all of the cutting rests.
#pragma once

#include <span>
#include <vector>

#include "cfiles/base/geometry/bbox.h"

namespace simkit {

// In the half plane of radius and height.
struct SectionPoint {
  double radius = 0, height = 0;
};

// A distance with its unit gradient; as a cone, the distance of the tip.
struct SectionDistance {
  double distance, outward, upward;
};

// An end mill's end: a flat, a corner and a side that leans outwards.
struct RoundedEnd {
  double flat = 0, corner = 0, sine = 0, cosine = 1;
};

struct ToolPiece {
  double radius = 0, bottom = 0, top = 0;  // the cylinder around it
  RoundedEnd end;                          // without cones it is that cylinder with this end
  // With cones it is what lies inside all. They run from the bottom up: those that face down or out, and the others.
  std::vector<SectionDistance> lowerCones, upperCones;

  [[gnu::always_inline]] SectionDistance At(SectionPoint point) const {
    return lowerCones.empty() ? FromCylinder(point) : FromCones(point);
  }

 private:
  [[gnu::always_inline]] SectionDistance FromCylinder(SectionPoint point) const {
    const double out = point.radius - end.flat, down = end.corner - point.height;
    if (end.corner > 0 && out > 0 && down * end.cosine > out * end.sine) {
      const double length = std::sqrt(out * out + down * down), share = 1 / length;
      return {length - end.corner, out * share, -down * share};
    }
    const double side = out * end.cosine + down * end.sine - end.corner;
    const double shank = point.radius - radius, below = -point.height, above = point.height - top;
    if (side >= std::max({shank, below, above})) return {side, end.cosine, -end.sine};
    if (shank >= std::max(below, above)) return {shank, 1, 0};
    return below > above ? SectionDistance{below, 0, -1} : SectionDistance{above, 0, 1};
  }

  [[gnu::always_inline]] SectionDistance FromCones(SectionPoint point) const {
    const SectionDistance lower = FromFarthest(lowerCones, point), upper = FromFarthest(upperCones, point);
    return lower.distance > upper.distance ? lower : upper;
  }

  // Within a quarter turn the distances rise to one peak, which halving finds. Deep inside they may have more, and the
  // answer be too low.
  [[gnu::always_inline]] static SectionDistance FromFarthest(std::span<const SectionDistance> cones,
                                                             SectionPoint point) {
    const auto distanceOf = [&](const SectionDistance &cone) {
      return cone.distance + cone.outward * point.radius + cone.upward * point.height;
    };
    const SectionDistance *first = cones.data();
    for (std::size_t count = cones.size(); count > 1; count -= count / 2) {
      const SectionDistance *middle = first + count / 2;
      first += (distanceOf(*middle) > distanceOf(middle[-1])) * (count / 2);
    }
    return {distanceOf(*first), first->outward, first->upward};
  }
};

// None when the sizes make no body.
std::vector<ToolPiece> RoundedCylinder(double length, double radius, const RoundedEnd &end);

// The outline runs from the tip up. A hollow in the tip is taken for solid. Where pieces meet, each that can reaches a
// little into the other, so that no film stays between their cuts.
std::vector<ToolPiece> PiecesOfOutline(std::span<const SectionPoint> outline);

}  // namespace simkit
