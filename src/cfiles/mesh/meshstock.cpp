/*
 * Builds simple meshes as plain lists of corner triples, which FinishedMesh turns into finished
 * meshes. The order of the corners decides which way a normal points, so the builders choose it
 * with care, and geom_ExtrudeFace turns it round afterwards where needed. The functions for a
 * geometry return early on a bad argument or a failure, and set their output only on success.
 */
#include "cfiles/mesh/meshstock.h"

#include <algorithm>

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr std::string_view kStockName = "Stock Mesh", kMergedName = "Merged Mesh";

using Triangles = std::vector<Triangle>;

Owned<Mesh> FinishedMesh(std::string_view name, const Triangles &triangles) {
  Owned<Mesh> mesh = mesh_Create(name, std::max(static_cast<int>(triangles.size()), 1));
  // There is room for all, and finishing sets the normals.
  for (const Triangle &corners : triangles) static_cast<void>(mesh_AddTriangle(corners, {}, *mesh));
  mesh_Finish(*mesh);
  return mesh;
}

Owned<Geom> GeomOfMesh(Owned<Mesh> mesh, GeomSource source = GeomSource::Built) {
  Owned<Geom> geom = geom_Create(false, source);
  geom_AddMesh(std::move(mesh), *geom);
  return geom;
}

// The box (0, 0, 0) to (100, 50, 20) with the margin (5, 5, 3) becomes (-5, -5, 0) to (105, 55,
// 23). Without the sorting, a margin would shrink a swapped box.
BoundingBox StockBox(const BoundingBox &box, const Vec3 &margin) {
  const BoundingBox sorted = cv_BoxOfTwoPoints(box.min, box.max);
  return {sorted.min - InXY(margin), sorted.max + margin};
}

Triangles LevelRectangle(const BoundingBox &box, double z) {
  const auto [low, high] = box;
  const Vec3 ll{low.x, low.y, z}, hl{high.x, low.y, z}, hh{high.x, high.y, z}, lh{low.x, high.y, z};
  return {{ll, hl, hh}, {ll, hh, lh}};
}

bool HasWidthXY(const Vec3 &size) { return size.x >= kPointTolerance && size.y >= kPointTolerance; }

// Calls `visit(from, to)` along a polyline, passing over points that coincide with the one before.
template <class Visit>
void ForEachStep(const Trace &polyline, Visit &&visit) {
  Vec3 from = trace_FirstPosition(polyline);
  for (const TracePoint &point : polyline) {
    // `from` moves only with a visit, so short steps add up instead of getting lost: of points at
    // 0, 0.6 and 1.2 tolerances on a line, the second is passed over and the third gives a step
    // from 0 to 1.2.
    if (Distance(from, point.position) > kPointTolerance) visit(std::exchange(from, point.position), point.position);
  }
}

// The parallelogram over from-to, facing (to - from) x up. With from-to along x and up along z
// that is -y, the right-hand side of the step and so the outside of a counter-clockwise outline.
void AddWall(const Vec3 &from, const Vec3 &to, const Vec3 &up, Triangles &triangles) {
  triangles.push_back({from, to, from + up});
  triangles.push_back({to + up, from + up, to});
}

// Bottom, lid, and a wall on each side that is a boundary; they face outwards when the triangle faces `up`.
void AddPrism(const MeshTriangle &triangle, const Vec3 &up, Triangles &triangles) {
  const Triangle c = mesh_GetTriangleCorners(triangle);
  if (triangle.IsLive()) triangles.insert(triangles.end(), {{c[1], c[0], c[2]}, {c[0] + up, c[1] + up, c[2] + up}});
  for (int i = 0; i < 3; ++i) {
    const MeshEdge &side = *triangle.edges[i];
    // Side i is taken to join corner i and the one after it. A side with another triangle beyond
    // it gets no wall, which would lie inside the body.
    if (side.IsLive() && !side.OtherTriangle(triangle)) AddWall(c[i], c[(i + 1) % 3], up, triangles);
  }
}

// Weighted by area, so that a large triangle counts for more than a tiny one that looks elsewhere.
// Reads the stored normals, so the face must have them up to date.
Vec3 AreaVectorOf(const Mesh &face) {
  Vec3 sum;
  for (const MeshTriangle &triangle : face.triangles) {
    if (triangle.IsLive()) sum += triangle.normal * tri_Area(mesh_GetTriangleCorners(triangle));
  }
  return sum;
}

}  // namespace

Owned<Mesh> mesh_CreateBoxStock(const BoundingBox &box, const Vec3 &margin) {
  const auto [l, h] = StockBox(box, margin);
  // Low or high in x, y and z.
  const Vec3 lll{l.x, l.y, l.z}, hll{h.x, l.y, l.z}, hhl{h.x, h.y, l.z}, lhl{l.x, h.y, l.z};
  const Vec3 llh{l.x, l.y, h.z}, hlh{h.x, l.y, h.z}, hhh{h.x, h.y, h.z}, lhh{l.x, h.y, h.z};
  // clang-format off
  return FinishedMesh(kStockName, {{llh, hlh, hhh}, {llh, hhh, lhh},    // top
                                   {hhl, hll, lll}, {lhl, hhl, lll},    // bottom
                                   {lll, hlh, llh}, {hlh, lll, hll},    // front
                                   {lhh, hhh, lhl}, {hhl, lhl, hhh},    // back
                                   {llh, lhh, lll}, {lhl, lll, lhh},    // left
                                   {hll, hhh, hlh}, {hhh, hll, hhl}});  // right
  // clang-format on
}

Owned<Mesh> mesh_CreateBasePlane(const BoundingBox &box, const Vec3 &margin) {
  const BoundingBox grown = StockBox(box, margin);
  return FinishedMesh(kStockName, LevelRectangle(grown, grown.min.z));
}

Owned<Mesh> mesh_CreatePartingPlane(const BoundingBox &box) {
  return FinishedMesh("Parting Plane Mesh", LevelRectangle(StockBox(box, {}), bbox_Centre(box).z));
}

Owned<Mesh> mesh_CreateQuad(const std::array<Vec3, 5> &points) {
  // For a square 0 1 2 3 whose point 4 equals point 0, these are 0 1 2 and 2 3 0, which share the
  // diagonal.
  return FinishedMesh(kStockName, {{points[0], points[1], points[2]}, {points[2], points[3], points[4]}});
}

Owned<Mesh> mesh_CreateExtrusion(const Trace &trace, const Vec3 &direction, double length) {
  if (trace.empty()) return nullptr;
  Triangles triangles;
  ForEachStep(trace, [&](const Vec3 &from, const Vec3 &to) { AddWall(from, to, direction * length, triangles); });
  return FinishedMesh("ExtrusionMesh", triangles);
}

Status mesh_CreateCylinderStock(const Vec3 &centre, const Vec3 &xDirection, const Vec3 &axis, double height,
                                double radius, Owned<Mesh> &mesh) {
  Owned<Trace> circle;
  QX_TRY(trace_MakeCircle(centre, radius, xDirection, axis, circle));
  const Vec3 up = axis * height;
  Triangles triangles;
  // Arcs are stroked first because ForEachStep sees points alone. Each chord gives four triangles,
  // one in the bottom, two in the wall and one in the lid, so 36 chords give 144. The bottom runs
  // against the circle and the lid with it.
  ForEachStep(*trace_StrokeArcs(bs_GetTolerance(Tolerance::General), *circle), [&](const Vec3 &from, const Vec3 &to) {
    triangles.push_back({to, from, centre});
    AddWall(from, to, up, triangles);
    triangles.push_back({to + up, centre + up, from + up});
  });
  mesh = FinishedMesh("Cylinder Stock Mesh", triangles);
  return Status::Ok;
}

Status geom_CreateBoxStock(const BoundingBox &box, const Vec3 &margin, Owned<Geom> &geom) {
  // Taken from the box as stored: swapped bounds count as a negative extent here, though
  // mesh_CreateBoxStock would sort them.
  const Vec3 size = bbox_Size(box) + margin;
  if (!(HasWidthXY(size) && size.z >= kPointTolerance)) return Status::BadArgument;
  geom = GeomOfMesh(mesh_CreateBoxStock(box, margin));
  return Status::Ok;
}

Status geom_CreatePartingPlane(const BoundingBox &box, Owned<Geom> &geom) {
  if (!HasWidthXY(bbox_Size(box))) return Status::BadArgument;
  geom = GeomOfMesh(mesh_CreatePartingPlane(box));
  return Status::Ok;
}

Status geom_CreateCylinderStock(const Vec3 &centre, const Vec3 &xDirection, const Vec3 &axis, double height,
                                double radius, Owned<Geom> &geom) {
  Owned<Mesh> mesh;
  QX_TRY(mesh_CreateCylinderStock(centre, xDirection, axis, height, radius, mesh));
  geom = GeomOfMesh(std::move(mesh), GeomSource::CylinderStock);
  return Status::Ok;
}

Status geom_ExtrudeFace(const Mesh &face, const Vec3 &vector, Owned<Geom> &geom) {
  if (face.triangles.empty()) return Status::BadArgument;
  Triangles triangles;
  for (const MeshTriangle &triangle : face.triangles) AddPrism(triangle, vector, triangles);
  // AddPrism faces outwards only when the face looks along the vector. A face that looks up,
  // extruded by (0, 0, -5), gives a negative product, and swapping two corners of every triangle
  // turns the body round. This must come before FinishedMesh, which sets the normals.
  if (Dot(AreaVectorOf(face), vector) < 0) {
    for (Triangle &corners : triangles) std::swap(corners[0], corners[1]);
  }
  geom = GeomOfMesh(FinishedMesh(kMergedName, triangles));
  return Status::Ok;
}

Status geom_MergeMeshes(const Geom &geom, Owned<Mesh> &mesh) {
  const auto isEmpty = [](const Owned<Mesh> &part) { return part->triangles.empty(); };
  // Also true for a geometry without meshes. If all triangles are deleted, the test lets them pass
  // and the result is an empty mesh.
  if (std::all_of(geom.meshes.begin(), geom.meshes.end(), isEmpty)) return Status::BadArgument;
  Triangles triangles;
  for (const Owned<Mesh> &part : geom.meshes) {
    for (const MeshTriangle &triangle : part->triangles) {
      if (triangle.IsLive()) triangles.push_back(mesh_GetTriangleCorners(triangle));
    }
  }
  mesh = FinishedMesh(kMergedName, triangles);
  return Status::Ok;
}
