// Sorts points into bands by their distance from a part's triangles, negative inside. All is in the world.
#pragma once

#include <span>

#include "cfiles/base/color.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/mesh/TRI.h"

namespace simkit {

class Comparison {
 public:
  // The limits rise, and there is one colour more.
  Comparison(std::span<const Triangle> part, std::span<const double> bandLimits, std::span<const RgbColor> bandColours);

  // An open part is solid below its top, without end. The stock's uncut sides and bottom lie in that too, and are no
  // gouge: for them `isRawSide` is set.
  int BandOf(const Vec3 &point, bool isRawSide) const;

  const std::vector<RgbColor> colours;

 private:
  struct Face {
    Triangle corners;
    Vec3 normal;
    BoundingBox box;
  };

  // What the upright line through a point meets.
  struct Column {
    int windingAbove = 0, windingOfAll = 0;
    bool covered = false;
  };

  Column ColumnAt(const Vec3 &point) const;
  double DistanceTo(const Vec3 &point) const;
  bool IsInside(const Vec3 &point, bool isRawSide) const;
  int BandAt(double distance) const;

  std::vector<double> limits;
  double innerLimit = DBL_MAX, outerLimit = 0;  // of the limits' sizes
  std::vector<Face> faces;
  BoxIndex index;
  mutable const Face *lastNearest = nullptr;  // neighbouring points are asked for one after the other
};

}  // namespace simkit
