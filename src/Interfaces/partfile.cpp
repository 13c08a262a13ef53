/*
 * Brings the triangles of a file into a mesh or a geometry. The partfile_Read pair opens the file
 * and runs the reader on it; partfile_CreateMesh checks the numbers, drops triangles with broken
 * points, cuts the table down to the points in use and builds the mesh. That order matters,
 * because the two helpers index the table without a check. Results are handed out at the end, so
 * after a failure the caller's pointer is as it was.
 */
#include "Interfaces/partfile.h"

#include <algorithm>

#include "cfiles/base/text/text.h"

namespace {

// Closes the gaps in place; `kept` can't overtake `first`, so nothing is overwritten before it is
// read. If the second of three triangles is bad, the third moves from 6..8 to 3..5 and the list is
// cut to 6.
void LeaveOutNotFinite(const ElemArray<Vec3> &points, IndexedFaces &faces) {
  VertexNumbers &triples = faces.triples;
  int kept = 0;
  for (int first = 0; first + 2 < triples.size(); first += 3) {
    const bool finite = std::all_of(&triples[first], &triples[first] + 3, [&](int i) { return IsFinite(points[i]); });
    for (int i = 0; finite && i < 3; ++i) triples[kept++] = triples[first + i];
    faces.leftOut += !finite;
  }
  array_Truncate(triples, kept);
}

// The points that the triples name, as vertices. Renumbers the triples to match.
ElemArray<MeshVertex> NamedVertices(const ElemArray<Vec3> &points, VertexNumbers &triples) {
  constexpr int kUnnamed = -1;
  // There must be at least one triple. The table of new numbers spans just the range in use: 500,
  // 502, 507 need 8 entries, not the whole point table, and become 0, 1, 2.
  const auto [lowest, highest] = std::ranges::minmax(triples);
  std::vector<int> newNumbers(highest - lowest + 1, kUnnamed);
  // Any value but kUnnamed will do as a mark; the real number follows below, in ascending order,
  // which keeps the order of the points.
  for (const int number : triples) newNumbers[number - lowest] = 0;
  ElemArray<MeshVertex> vertices;
  array_Reserve(vertices, static_cast<int>(newNumbers.size() - std::ranges::count(newNumbers, kUnnamed)));
  for (int number = lowest; number <= highest; ++number) {
    if (newNumbers[number - lowest] == kUnnamed) continue;
    newNumbers[number - lowest] = vertices.size();
    array_Append({points[number]}, vertices);
  }
  for (int &number : triples) number = newNumbers[number - lowest];
  return vertices;
}

}  // namespace

Status partfile_Read(const std::string &path, MeshReading read, Owned<Geom> empty, Owned<Geom> &geom) {
  InputFile file;
  Owned<Mesh> mesh;
  QX_TRY(file.Open(path));
  QX_TRY(read(path, file, mesh));
  geom_AddMesh(std::move(mesh), *empty);
  geom = std::move(empty);
  return Status::Ok;
}

Status partfile_Read(const std::string &path, GeomReading read, Owned<Geom> empty, Owned<Geom> &geom) {
  InputFile file;
  QX_TRY(file.Open(path));
  QX_TRY(read(path, file, *empty));
  geom = std::move(empty);
  return Status::Ok;
}

Status partfile_CreateMesh(const std::string &path, const ElemArray<Vec3> &points, IndexedFaces faces,
                           Owned<Mesh> &mesh) {
  if (!std::ranges::all_of(faces.triples, [&](int i) { return points.HasIndex(i); })) return Status::BadArgument;
  // The reader may have left out triangles already; just those dropped here, for a broken point,
  // mark the mesh as cut short.
  const int leftOutBefore = faces.leftOut;
  LeaveOutNotFinite(points, faces);
  const bool isDamaged = faces.leftOut > leftOutBefore;
  Owned<Mesh> made;
  if (!faces.triples.empty()) {
    QX_TRY(MESHFaceSet_CreateMesh(text_Utf8ToCp1252(path), faces.triples, NamedVertices(points, faces.triples), made));
    made->leftOut += faces.leftOut;
    made->cutShort = isDamaged;
    // The status stays Ok with a null mesh, and the count of what was left out goes with it.
    if (std::ranges::none_of(made->triangles, &MeshTriangle::IsLive)) made = nullptr;
  }
  mesh = std::move(made);
  return Status::Ok;
}

Status partfile_AddMesh(const std::string &path, const ElemArray<Vec3> &points, IndexedFaces faces, Geom &geom) {
  Owned<Mesh> mesh;
  // Taken before the faces are moved away. With 5 triangles and 2 already left out, a missing mesh
  // adds 7 to the geometry's count.
  const int count = faces.triples.size() / 3 + faces.leftOut;
  QX_TRY(partfile_CreateMesh(path, points, std::move(faces), mesh));
  if (!mesh) geom.leftOut += count;
  geom_AddMesh(std::move(mesh), geom);
  return Status::Ok;
}

void partfile_MarkCutShort(Geom &geom) {
  for (Owned<Mesh> &mesh : geom.meshes) mesh->cutShort = true;
}
