#include "cfiles/mesh/insideout.h"

#include <list>

#include "cfiles/base/geometry/bs.h"

namespace {

// Of what its box holds; a foil that lies askew fills more.
constexpr double kLeastShare = 1e-6;

// Around a closed surface the sums of x n, y n and z n, n being the normal of each bit of area, are all three its
// volume, from wherever x, y and z count.
struct Body {
  std::list<const Mesh *> meshes;
  BoundingBox box;
  Vec3 area, volume;  // the sums of n, and of x n.x, y n.y and z n.z
};

Body BodyOf(const Mesh &mesh) {
  Body body{.meshes = {&mesh}, .box = mesh.box};
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    const Triangle c = mesh_GetTriangleCorners(triangle);
    const Vec3 area = Cross(c[1] - c[0], c[2] - c[0]) / 2, middle = (c[0] + c[1] + c[2]) / 3;
    body.area += area;
    body.volume += {middle.x * area.x, middle.y * area.y, middle.z * area.z};
  }
  return body;
}

// In an open surface, or where bodies cancel out, the volumes from both corners of the box disagree.
bool IsInsideOut(const Body &body) {
  double least = DBL_MAX, most = -DBL_MAX;
  for (const Vec3 &corner : {body.box.min, body.box.max}) {
    for (const int axis : {0, 1, 2}) {
      const double volume = body.volume[axis] - corner[axis] * body.area[axis];
      least = std::min(least, volume);
      most = std::max(most, volume);
    }
  }
  const Vec3 size = bbox_Size(body.box);
  return most < least / 2 && most < -kLeastShare * size.x * size.y * size.z;
}

bool IsClosed(const Mesh &mesh) {
  return std::ranges::all_of(mesh.edges, [](const MeshEdge &edge) { return !edge.IsLive() || edge.triangles[1]; });
}

// Takes in all bodies whose boxes meet its own, which grows by that.
void Add(Body body, std::vector<Body> &bodies) {
  for (std::size_t i = 0; i < bodies.size();) {
    Body &other = bodies[i];
    if (!bbox_Overlaps(body.box, other.box)) {
      ++i;
      continue;
    }
    body.meshes.splice(body.meshes.end(), other.meshes);
    body.box = bbox_Union(body.box, other.box);
    body.area += other.area;
    body.volume += other.volume;
    if (&other != &bodies.back()) other = std::move(bodies.back());
    bodies.pop_back();
    i = 0;
  }
  bodies.push_back(std::move(body));
}

}  // namespace

std::unordered_set<const Mesh *> geom_FindInsideOutMeshes(const Geom &part) {
  std::vector<Body> closed, open;
  for (const Owned<Mesh> &mesh : part.meshes) {
    Body body = BodyOf(*mesh);
    if (IsClosed(*mesh)) {
      closed.push_back(std::move(body));
    } else {
      bbox_ExpandBy(body.box, bs_GetTolerance(Tolerance::General));  // faces meet within that
      Add(std::move(body), open);
    }
  }
  std::unordered_set<const Mesh *> found;
  for (const std::vector<Body> &bodies : {closed, open}) {
    for (const Body &body : bodies) {
      if (IsInsideOut(body)) found.insert(body.meshes.begin(), body.meshes.end());
    }
  }
  return found;
}
