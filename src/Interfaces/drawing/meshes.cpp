/*
 * Turns the faces of a drawing into meshes in world coordinates. The two kinds that have a vertex
 * table become numbered triangles, which MeshOf maps and hands to partfile_CreateMesh; the loose
 * faces of a block are mapped corner by corner and gathered into one mesh. Where the map mirrors,
 * the corners of a triangle are taken in reverse, which keeps its front at the front. A null
 * result means that no mesh came of it.
 */
#include "Interfaces/drawing/dumpers.h"
#include "Interfaces/partfile.h"
#include "cfiles/base/geometry/bs.h"

namespace {

Owned<Mesh> MeshOf(const std::vector<Vec3> &vertices, IndexedFaces faces, const DwgPlace &place) {
  ElemArray<Vec3> points;
  for (const Vec3 &vertex : vertices) array_Append(place.toWorld(vertex), points);
  for (int i = 0; place.toWorld.Mirrors() && i < faces.triples.size(); i += 3)
    std::swap(faces.triples[i], faces.triples[i + 2]);
  Owned<Mesh> mesh;
  return partfile_CreateMesh("", points, std::move(faces), mesh) == Status::Ok ? std::move(mesh) : nullptr;
}

void AddTriangle(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Affine &map, FaceSet &faces) {
  MESHFaceSet_AddCorners(map.Mirrors() ? Triangle{map(c), map(b), map(a)} : Triangle{map(a), map(b), map(c)}, faces);
}

}  // namespace

Owned<Mesh> PolyFaceMeshDumper(const OdDbPolyFaceMesh &mesh, const DwgPlace &place) {
  IndexedFaces faces;
  for (const auto &[a, b, c, d] : mesh.faces) {
    // Corners are numbered from 1 and may be negative, so 1, -2, 3, 4 gives the triangles 0 1 2
    // and 0 2 3. Zero stands for no corner.
    if (a == 0 || b == 0 || c == 0) continue;
    faces.Add(std::abs(a) - 1, std::abs(b) - 1, std::abs(c) - 1);
    if (d != 0 && d != c) faces.Add(std::abs(a) - 1, std::abs(c) - 1, std::abs(d) - 1);
  }
  return MeshOf(mesh.vertices, std::move(faces), place);
}

Owned<Mesh> PolygonMeshDumper(const OdDbPolygonMesh &mesh, const DwgPlace &place) {
  const int rows = mesh.rows, columns = mesh.columns;
  // Multiplied in 64 bits, since two large counts could overflow an int and slip past the test.
  if (rows < 1 || columns < 1 || std::int64_t{rows} * columns > std::ssize(mesh.vertices)) return nullptr;
  IndexedFaces faces;
  // Wraps around: with 3 rows of 4 columns, row 3 is row 0 again, which joins the ends of a closed
  // mesh. For an open one the loops stop one earlier, at 2 strips.
  const auto at = [&](int row, int column) { return row % rows * columns + column % columns; };
  for (int row = 0; row < rows - !mesh.closedInM; ++row) {
    for (int column = 0; column < columns - !mesh.closedInN; ++column) {
      faces.Add(at(row, column), at(row, column + 1), at(row + 1, column));
      faces.Add(at(row + 1, column), at(row, column + 1), at(row + 1, column + 1));
    }
  }
  return MeshOf(mesh.vertices, std::move(faces), place);
}

Owned<Mesh> DwgImport_BuildFaceMesh(const OdDbBlockTableRecord &block, const DwgPlace &place) {
  std::optional<FaceSet> faces;
  for (const OdDbEntity &entity : block.entities) {
    const auto *face = std::get_if<OdDbFace>(&entity.shape);
    if (!face) continue;
    // Made at the first face, so that a block without faces gives null.
    if (!faces) faces.emplace();
    const auto &[a, b, c, d] = face->corners;
    AddTriangle(a, b, c, place.toWorld, *faces);
    // A fourth corner that lies on the first or the third adds no area, and the face stays one
    // triangle.
    if (Distance(d, a) >= kZeroTolerance && Distance(d, c) >= kZeroTolerance)
      AddTriangle(a, c, d, place.toWorld, *faces);
  }
  Owned<Mesh> mesh;
  return faces && MESHFaceSet_CreateMesh("", std::move(*faces), mesh) == Status::Ok ? std::move(mesh) : nullptr;
}
