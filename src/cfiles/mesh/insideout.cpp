#include "cfiles/mesh/insideout.h"

#include <list>

#include "cfiles/base/geometry/bs.h"

namespace {

// Of the surface times its extent. A foil holds some thousand times more.
constexpr double kRounding = 1e-9;

// The sums that tell what a surface encloses.
struct Enclosure {
  BoundingBox box;
  double size = 0;              // of the surface
  Vec3 area;                    // the sum of the normals, each as long as its triangle is large
  std::array<Vec3, 3> moments;  // the same, times x, times y and times z
};

Enclosure EnclosureOf(const Mesh &mesh) {
  Enclosure sums{.box = mesh.box};
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    const Triangle c = mesh_GetTriangleCorners(triangle);
    const Vec3 area = Cross(c[1] - c[0], c[2] - c[0]) / 2, middle = (c[0] + c[1] + c[2]) / 3;
    sums.size += Length(area);
    sums.area += area;
    for (const int axis : {0, 1, 2}) sums.moments[axis] += middle[axis] * area;
  }
  return sums;
}

struct Face {
  const Mesh *mesh;
  Enclosure sums;
};
using Faces = std::span<const Face *const>;

Enclosure EnclosureOf(Faces faces) {
  Enclosure all;
  for (const Face *face : faces) {
    all.box = bbox_Union(all.box, face->sums.box);
    all.size += face->sums.size;
    all.area += face->sums.area;
    for (const int axis : {0, 1, 2}) all.moments[axis] += face->sums.moments[axis];
  }
  return all;
}

enum class Normals { PointOut, PointIn, EncloseNothing };

// About any point the moments of a closed surface are (V, 0, 0), (0, V, 0) and (0, 0, V), V being its volume, and its
// area adds up to nothing. How far they are from that says how open a surface is.
Normals NormalsOf(const Enclosure &sums) {
  const Vec3 centre = bbox_Centre(sums.box);
  const double extent = Length(bbox_Size(sums.box));
  std::array<Vec3, 3> moments = sums.moments;
  for (const int axis : {0, 1, 2}) moments[axis] -= centre[axis] * sums.area;
  const double volume = (moments[0].x + moments[1].y + moments[2].z) / 3;
  double openness = (Length(sums.area) / 2 + kRounding * sums.size) * extent;
  for (const int axis : {0, 1, 2}) {
    moments[axis][axis] -= volume;
    openness += Length(moments[axis]);
  }
  if (openness >= std::abs(volume) / 2) return Normals::EncloseNothing;
  return volume > 0 ? Normals::PointOut : Normals::PointIn;
}

bool IsClosed(const Mesh &mesh) {
  return std::ranges::all_of(mesh.edges, [](const MeshEdge &edge) { return !edge.IsLive() || edge.triangles[1]; });
}

// Faces whose boxes meet, each in its own or through others.
struct Group {
  BoundingBox box;
  std::list<const Face *> faces;
};

// Takes in all groups whose boxes meet its own, which grows by that.
void Add(Group group, std::vector<Group> &groups) {
  for (std::size_t i = 0; i < groups.size();) {
    Group &other = groups[i];
    if (!bbox_Overlaps(group.box, other.box)) {
      ++i;
      continue;
    }
    group.faces.splice(group.faces.end(), other.faces);
    group.box = bbox_Union(group.box, other.box);
    if (&other != &groups.back()) other = std::move(groups.back());
    groups.pop_back();
    i = 0;
  }
  groups.push_back(std::move(group));
}

// In the part's order a mirrored copy follows its original. Where the two touch or overlap, their volumes cancel out,
// but each half tells its own.
void FindInsideOut(Faces faces, std::unordered_set<const Mesh *> &found) {
  const Normals normals = NormalsOf(EnclosureOf(faces));
  if (normals == Normals::PointIn) {
    for (const Face *face : faces) found.insert(face->mesh);
  }
  if (normals != Normals::EncloseNothing || faces.size() % 2 != 0) return;
  const Faces original = faces.first(faces.size() / 2), copy = faces.last(faces.size() / 2);
  const double size = EnclosureOf(original).size;
  if (std::abs(EnclosureOf(copy).size - size) > kPointTolerance * size) return;
  FindInsideOut(original, found);
  FindInsideOut(copy, found);
}

}  // namespace

std::unordered_set<const Mesh *> geom_FindInsideOutMeshes(const Geom &part) {
  std::unordered_set<const Mesh *> found;
  std::vector<Face> open;
  for (const Owned<Mesh> &mesh : part.meshes) {
    const Enclosure sums = EnclosureOf(*mesh);
    if (!IsClosed(*mesh)) {
      open.push_back({mesh.get(), sums});
    } else if (NormalsOf(sums) == Normals::PointIn) {
      found.insert(mesh.get());
    }
  }
  std::vector<Group> groups;
  for (const Face &face : open) {
    Group group{face.sums.box, {&face}};
    bbox_ExpandBy(group.box, bs_GetTolerance(Tolerance::General));  // faces meet within that
    Add(std::move(group), groups);
  }
  for (Group &group : groups) {
    group.faces.sort();  // as they lie in the part
    FindInsideOut(std::vector(group.faces.begin(), group.faces.end()), found);
  }
  return found;
}
