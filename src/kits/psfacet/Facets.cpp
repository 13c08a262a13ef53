#include "kits/psfacet/Facets.h"

#include <algorithm>
#include <map>

#include "kits/psfacet/Meshing.h"

namespace {

// How the triangles on both sides of a side run along it.
struct SideUse {
  int balance = 0;
  std::set<int> faces;
};

std::map<MeshSide, SideUse> SidesOf(const Facets &facets) {
  std::map<MeshSide, SideUse> sides;
  for (const Triangle &triangle : facets.triangles) {
    for (int i = 0; i < 3; ++i) {
      const int from = triangle.points[i], to = triangle.points[(i + 1) % 3];
      SideUse &side = sides[std::minmax(from, to)];
      side.balance += from < to ? 1 : -1;
      side.faces.insert(triangle.face);
    }
  }
  return sides;
}

int CountFacesWithoutTriangles(const Body &body, const Facets &facets) {
  std::set<int> found;
  for (const Triangle &triangle : facets.triangles) found.insert(triangle.face);
  return static_cast<int>(body.faces.size() - found.size());
}

int CountFacesWithSlits(const Body &body, const BodyMesh &mesh) {
  std::set<int> faces;
  for (const auto &[side, use] : SidesOf(mesh.facets)) {
    if (use.balance == 0 || (!body.isSolid && mesh.open.contains(side))) continue;
    faces.insert(use.faces.begin(), use.faces.end());
  }
  return (static_cast<int>(faces.size()) + 1) / 2;  // mostly only one of two neighbours is wrong
}

double VolumeOf(const Facets &facets) {
  double sixfold = 0;
  for (const Triangle &triangle : facets.triangles) {
    const auto &[a, b, c] = triangle.points;
    sixfold += facets.points[a].XYZ().DotCross(facets.points[b].XYZ(), facets.points[c].XYZ());
  }
  return sixfold / 6;
}

int CountLostFaces(const Body &body, const BodyMesh &mesh) {
  if (const int lost = CountFacesWithoutTriangles(body, mesh.facets); lost > 0) return lost;
  if (const int slit = CountFacesWithSlits(body, mesh); slit > 0) return slit;
  return body.isSolid && !body.faces.empty() && VolumeOf(mesh.facets) <= 0;
}

}  // namespace

Facets FacetBody(const TransmitNode &node, double tolerance) {
  Geometry geometry;
  const Body body = BuildBody(node, geometry);
  BodyMesh mesh = MeshBody(body, tolerance);
  const int lost = CountLostFaces(body, mesh);
  if (lost == 0) return std::move(mesh.facets);
  throw BodyRefused(lost, std::to_string(lost) + (lost == 1 ? " face" : " faces") + " could not be built.");
}
