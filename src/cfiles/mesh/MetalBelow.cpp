/*
 * Measures the metal under a circle by probing sixteen places on its rim. Each face found over the
 * circle's box is shown to the places, which add or take off its height, so faces may come in any
 * order and only the finished sum is a length. A middle value of the sums then stands for the
 * circle. Boxes and places are parallel lists, tied by the index that the face walk passes back.
 */
#include "cfiles/mesh/MetalBelow.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"

namespace {

constexpr int kPlaces = 16;

struct Place {
  Vec3 top;
  double metal = 0;  // below 0 in a body that is inside out

  // Adds the metal below a face that looks up, and takes off what lies below a face that looks down.
  void Meet(const Triangle &corners, const Vec3 &normal, double bottom) {
    if (!tri_ContainsPointXY(top, corners)) return;
    const std::optional<Vec3> face = tri_PlaneHeightAt(top, corners[0], normal);
    if (!face || face->z <= bottom) return;
    // Heights are capped at the top and counted from the bottom, so a pair of faces leaves the
    // metal between them. With top 10 and bottom 0, a block from 5 to 20 gives 10 - 5 = 5.
    metal += (normal.z > 0 ? 1 : -1) * (std::min(face->z, top.z) - bottom);
  }
};

// Places all round the circle, off the directions in which meshes have their edges.
std::vector<Place> PlacesOn(const SinkingCircle &circle) {
  std::vector<Place> places;
  for (int i = 0; i < kPlaces; ++i) {
    const double angle = kTwoPi * (i + 0.3) / kPlaces;
    places.push_back({circle.top + Vec3{std::cos(angle), std::sin(angle), 0} * circle.radius});
  }
  return places;
}

double MostMeet(const std::vector<Place> &places) {
  std::vector<double> metal;
  for (const Place &place : places) metal.push_back(std::abs(place.metal));
  // In descending order index 8 is the ninth largest, so at least nine of the sixteen places meet
  // that much or more.
  std::ranges::nth_element(metal, metal.begin() + kPlaces / 2, std::greater());
  return metal[kPlaces / 2];
}

}  // namespace

std::vector<double> mesh_MetalBelow(const Geom &body, std::span<const SinkingCircle> circles) {
  std::vector<BoundingBox> boxes;
  std::vector<std::vector<Place>> places;
  for (const SinkingCircle &circle : circles) {
    const Vec3 reach{circle.radius, circle.radius, 0};
    boxes.push_back({circle.top - reach - kAxisZ * circle.depth, circle.top + reach});
    places.push_back(PlacesOn(circle));
  }
  mesh_ForEachFaceOver(body, boxes, [&](int i, const Triangle &face, const Vec3 &normal) {
    const BoundingBox box = tri_Box(face);
    for (Place &place : places[i]) {
      if (bbox_ContainsPoint2D(place.top, box)) place.Meet(face, normal, boxes[i].min.z);
    }
  });
  std::vector<double> metal;
  for (const std::vector<Place> &each : places) metal.push_back(MostMeet(each));
  return metal;
}

void mesh_ForEachFaceOver(const Geom &body, std::span<const BoundingBox> boxes,
                          const std::function<void(int i, const Triangle &face, const Vec3 &normal)> &visit) {
  const BoxIndex index(boxes);
  for (const Owned<Mesh> &mesh : body.meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      const bool isWall = std::abs(triangle.normal.z) < kPointTolerance;
      if (isWall || !triangle.IsLive()) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      const BoundingBox box = tri_Box(corners);
      index.ForEachOverlap(box, [&](int i) {
        // There is no upper limit: a face above the box may still be the upper end of metal that
        // reaches down into it.
        if (box.max.z > boxes[i].min.z) visit(i, corners, triangle.normal);
      });
    }
  }
}
