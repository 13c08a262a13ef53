#include "cfiles/mesh/insideout.h"

#include <list>

#include "cfiles/base/geometry/bs.h"

namespace {

// Of the surface times its extent. A foil holds some thousand times more.
constexpr double kRounding = 1e-9;

struct Body {
  std::list<const Mesh *> meshes;
  BoundingBox box;
  double size = 0;              // of the surface
  Vec3 area;                    // the sum of the normals, each as long as its triangle is large
  std::array<Vec3, 3> moments;  // the same, times x, times y and times z
};

Body BodyOf(const Mesh &mesh) {
  Body body{.meshes = {&mesh}, .box = mesh.box};
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    const Triangle c = mesh_GetTriangleCorners(triangle);
    const Vec3 area = Cross(c[1] - c[0], c[2] - c[0]) / 2, middle = (c[0] + c[1] + c[2]) / 3;
    body.size += Length(area);
    body.area += area;
    for (const int axis : {0, 1, 2}) body.moments[axis] += middle[axis] * area;
  }
  return body;
}

// About any point the moments of a closed surface are (V, 0, 0), (0, V, 0) and (0, 0, V), V being its volume, and its
// area adds up to nothing. How far they are from that says how open a surface is.
bool IsInsideOut(const Body &body) {
  const Vec3 centre = bbox_Centre(body.box);
  const double extent = Length(bbox_Size(body.box));
  std::array<Vec3, 3> moments = body.moments;
  for (const int axis : {0, 1, 2}) moments[axis] -= centre[axis] * body.area;
  const double volume = (moments[0].x + moments[1].y + moments[2].z) / 3;
  double openness = (Length(body.area) / 2 + kRounding * body.size) * extent;
  for (const int axis : {0, 1, 2}) {
    moments[axis][axis] -= volume;
    openness += Length(moments[axis]);
  }
  return openness < -volume / 2;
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
    body.size += other.size;
    body.area += other.area;
    for (const int axis : {0, 1, 2}) body.moments[axis] += other.moments[axis];
    if (&other != &bodies.back()) other = std::move(bodies.back());
    bodies.pop_back();
    i = 0;
  }
  bodies.push_back(std::move(body));
}

}  // namespace

std::unordered_set<const Mesh *> geom_FindInsideOutMeshes(const Geom &part) {
  std::vector<Body> bodies;
  std::unordered_set<const Mesh *> found;
  for (const Owned<Mesh> &mesh : part.meshes) {
    Body body = BodyOf(*mesh);
    if (IsClosed(*mesh)) {
      if (IsInsideOut(body)) found.insert(mesh.get());
    } else {
      bbox_ExpandBy(body.box, bs_GetTolerance(Tolerance::General));  // faces meet within that
      Add(std::move(body), bodies);
    }
  }
  for (const Body &body : bodies) {
    if (IsInsideOut(body)) found.insert(body.meshes.begin(), body.meshes.end());
  }
  return found;
}
