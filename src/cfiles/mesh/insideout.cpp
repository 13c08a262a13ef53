#include "cfiles/mesh/insideout.h"

#include <list>

#include "cfiles/base/geometry/bs.h"

namespace {

// How far rounding may open a closed surface, as a share of its area times its extent. Even a foil encloses some
// thousand times more.
constexpr double kRounding = 1e-9;

// How open a surface may be, in parts of its volume: to enclose something at all, and to lack none of its faces.
constexpr double kNearlyClosed = 0.5, kClosed = 0.01;

// The sums that tell what a surface encloses.
struct Enclosure {
  BoundingBox box;
  double size = 0;              // of the surface
  Vec3 area;                    // the sum of the normals, each as long as its triangle is large
  std::array<Vec3, 3> moments;  // the same, times x, times y and times z

  void Add(const MeshTriangle &triangle) {
    const Triangle c = mesh_GetTriangleCorners(triangle);
    const Vec3 normal = Cross(c[1] - c[0], c[2] - c[0]) / 2, middle = (c[0] + c[1] + c[2]) / 3;
    for (const Vec3 &corner : c) bbox_AddPoint(box, corner);
    size += Length(normal);
    area += normal;
    for (const int axis : {0, 1, 2}) moments[axis] += middle[axis] * normal;
  }
  void Add(const Enclosure &other) {
    box = bbox_Union(box, other.box);
    size += other.size;
    area += other.area;
    for (const int axis : {0, 1, 2}) moments[axis] += other.moments[axis];
  }
};

enum class Normals { PointOut, PointIn, EncloseNothing };

// Which way the normals point, if the surface is nearly closed. About any point a closed surface with the volume V has
// the moments (V, 0, 0), (0, V, 0) and (0, 0, V), and its area adds up to nothing. How far the sums are from that says
// how open a surface is.
Normals NormalsOf(const Enclosure &sums, double mostOpen = kNearlyClosed) {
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
  if (openness < mostOpen * volume) return Normals::PointOut;
  if (openness < mostOpen * -volume) return Normals::PointIn;
  return Normals::EncloseNothing;
}

// An open mesh, as of a face, or a connected body of a closed one.
struct Piece {
  std::vector<MeshTriangle *> triangles;
  Enclosure sums;

  void Add(MeshTriangle &triangle) {
    triangles.push_back(&triangle);
    sums.Add(triangle);
  }
};
using Pieces = std::span<const Piece *const>;

Enclosure EnclosureOf(Pieces pieces) {
  Enclosure all;
  for (const Piece *piece : pieces) all.Add(piece->sums);
  return all;
}

Piece WholeOf(Mesh &mesh) {
  Piece whole;
  for (MeshTriangle &triangle : mesh.triangles) {
    if (triangle.IsLive()) whole.Add(triangle);
  }
  return whole;
}

bool IsClosed(const Mesh &mesh) {
  return std::ranges::all_of(mesh.edges, [](const MeshEdge &edge) { return !edge.IsLive() || edge.triangles[1]; });
}

Piece BodyFrom(MeshTriangle &first, MeshMark seen) {
  Piece body;
  const auto visit = [&](MeshTriangle *triangle) {
    if (!triangle || !triangle->IsLive() || std::exchange(triangle->mark, seen) == seen) return;
    body.Add(*triangle);
  };
  visit(&first);
  for (std::size_t i = 0; i < body.triangles.size(); ++i) {
    const MeshTriangle &triangle = *body.triangles[i];
    for (const MeshEdge *edge : triangle.edges) visit(edge->OtherTriangle(triangle));
  }
  return body;
}

std::vector<Piece> BodiesOf(Mesh &mesh, MeshMark seen) {
  std::vector<Piece> bodies;
  for (MeshTriangle &triangle : mesh.triangles) {
    if (triangle.IsLive() && triangle.mark != seen) bodies.push_back(BodyFrom(triangle, seen));
  }
  return bodies;
}

// Pieces whose boxes meet, each in its own or through others.
struct Group {
  BoundingBox box;
  std::list<const Piece *> pieces;
};

// Takes in all groups whose boxes meet its own, which grows by that.
void Add(Group group, std::vector<Group> &groups) {
  for (std::size_t i = 0; i < groups.size();) {
    Group &other = groups[i];
    if (!bbox_Overlaps(group.box, other.box)) {
      ++i;
      continue;
    }
    group.pieces.splice(group.pieces.end(), other.pieces);
    group.box = bbox_Union(group.box, other.box);
    if (&other != &groups.back()) other = std::move(groups.back());
    groups.pop_back();
    i = 0;
  }
  groups.push_back(std::move(group));
}

// The first pieces, up to where they close.
Pieces FirstSolidOf(Pieces pieces) {
  std::size_t count = 0;
  Enclosure sums;
  for (std::size_t i = 0; i < pieces.size() && (count == 0 || count == i); ++i) {
    sums.Add(pieces[i]->sums);
    if (NormalsOf(sums, kClosed) != Normals::EncloseNothing) count = i + 1;
  }
  return pieces.first(count);
}

// Marks the triangles of the pieces if these, taken together, are inside out. Pieces that enclose nothing together may
// be two groups, one behind the other in the part's order. Then each group is judged by itself:
// - An original and its mirrored copy. Where the two touch or overlap, their volumes cancel out.
// - A solid and the planes that were made to close its holes. The planes may outweigh what the solid encloses.
void MarkTogether(MeshMark mark, Pieces pieces) {
  const Normals normals = NormalsOf(EnclosureOf(pieces));
  if (normals == Normals::PointIn) {
    for (const Piece *piece : pieces) {
      for (MeshTriangle *triangle : piece->triangles) triangle->mark = mark;
    }
  }
  if (normals != Normals::EncloseNothing) return;
  const Pieces original = pieces.first(pieces.size() / 2), copy = pieces.last(pieces.size() / 2);
  const double size = EnclosureOf(original).size;
  if (pieces.size() % 2 == 0 && std::abs(EnclosureOf(copy).size - size) <= kPointTolerance * size) {
    MarkTogether(mark, original);
    MarkTogether(mark, copy);
  } else if (const Pieces solid = FirstSolidOf(pieces); !solid.empty()) {
    MarkTogether(mark, solid);
    MarkTogether(mark, pieces.subspan(solid.size()));
  }
}

void MarkInsideOut(MeshMark mark, const std::vector<Piece> &pieces) {
  std::vector<Group> groups;
  for (const Piece &piece : pieces) {
    Group group{piece.sums.box, {&piece}};
    bbox_ExpandBy(group.box, bs_GetTolerance(Tolerance::General));  // faces meet within that
    Add(std::move(group), groups);
  }
  for (Group &group : groups) {
    group.pieces.sort();  // as they lie in the part
    MarkTogether(mark, std::vector(group.pieces.begin(), group.pieces.end()));
  }
}

}  // namespace

MeshMark geom_MarkInsideOut(Geom &part) {
  const MeshMark seen = geom_NextMark(part), mark = geom_NextMark(part);
  std::vector<Piece> open;
  for (const Owned<Mesh> &mesh : part.meshes) {
    if (!IsClosed(*mesh)) {
      open.push_back(WholeOf(*mesh));
      continue;
    }
    const std::vector<Piece> bodies = BodiesOf(*mesh, seen);
    const auto pointsOut = [](const Piece &body) { return NormalsOf(body.sums) == Normals::PointOut; };
    if (!std::ranges::all_of(bodies, pointsOut)) MarkInsideOut(mark, bodies);  // usually all do
  }
  MarkInsideOut(mark, open);
  return mark;
}
