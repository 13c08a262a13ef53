// The drop cutter once more, as the judge of the engine's: it looks at every triangle, knows no offsets and no formula
// of contact, and takes nothing from a tool but the four dimensions that a user types in.
#pragma once

#include <optional>

#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/tools/MTOOL.h"

// What lies this close to the tool's largest radius may count or not.
inline constexpr double kRimDoubt = 1e-6;

class BruteForceDrop {
 public:
  // For flat, ball and bull-nose tools, straight or tapered.
  BruteForceDrop(const MillToolRecord &tool, Soup part);

  // The height at which the tip stops; none where nothing is touched. `wider` makes the tool so much wider, or thinner.
  std::optional<double> TipAt(const Vec3 &place, double wider = 0) const;

  // By how much a tip lies too high, or below 0 too low; 0 for anything that the doubt at the rim allows. Infinite when
  // only one of the two touches the part.
  double ErrorOf(std::optional<double> tip, const Vec3 &place) const;

  // Of the tool's surface above its tip, at a distance from its axis up to Reach().
  double HeightAt(double distance) const;
  double Reach() const { return reach; }

 private:
  double TipOnTriangle(const Triangle &corners, double wider) const;
  double TipOnSegment(const Vec3 &a, const Vec3 &b, double wider) const;

  Soup triangles;  // the highest first
  std::vector<BoundingBox> boxes;
  double radius, corner, flat, cornerHeight, tangent, reach;
};
