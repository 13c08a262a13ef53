/*
 * Writes meshes as STL, as text or as binary. The two functions for a geometry hand a mesh writer
 * to WriteMeshes, which opens the file, calls the writer for one mesh after the other and commits
 * at the end; the first failure returns before the commit. A writer sends its lines or bytes
 * without looking at each result, and returns the file's status once per mesh.
 */
#include "cfiles/mesh/meshstl.h"

#include <charconv>

#include "cfiles/base/files/archive.h"

namespace {

constexpr int kHeaderBytes = 80;
constexpr std::string_view kAttributeBytes = "00";

// The digits of "%e", several times faster: a simulated stock has millions of facets.
void WriteAsciiVector(std::string_view keyword, const Vec3 &v, OutputFile &file) {
  constexpr int kDecimals = 6;
  // Long enough: both keywords used here have 14 characters, and a number with its space takes at
  // most 15, as in -1.234567e+100, which makes 59.
  char line[80];
  char *end = std::copy(keyword.begin(), keyword.end(), line);
  for (const double value : {v.x, v.y, v.z}) {
    *end++ = ' ';
    end = std::to_chars(end, std::end(line) - 1, value, std::chars_format::scientific, kDecimals).ptr;
  }
  file.WriteLine({line, end});
}

void WriteFloats(const Vec3 &v, OutputFile &file) { archive_WriteAll(file, float(v.x), float(v.y), float(v.z)); }

Status WriteMeshes(const std::string &path, const Geom &geom, Status (*write)(OutputFile &, const Mesh &)) {
  OutputFile file;
  if (file.Open(path) != Status::Ok) return Status::WriteFailed;
  for (const Owned<Mesh> &mesh : geom.meshes) QX_TRY(write(file, *mesh));
  return file.Commit();
}

}  // namespace

void mesh_WriteStlAsciiFacet(OutputFile &file, const Vec3 &normal, const Triangle &corners) {
  WriteAsciiVector("  FACET NORMAL", normal, file);
  file.WriteLine("    OUTER LOOP");
  for (const Vec3 &corner : corners) WriteAsciiVector("      VERTEX  ", corner, file);
  file.WriteLine("    ENDLOOP");
  file.WriteLine("  ENDFACET");
}

Status mesh_WriteStlAscii(OutputFile &file, const Mesh &mesh) {
  if (mesh.triangles.empty()) return file.status();
  // A mesh whose triangles are all deleted gets this far and gives a solid without facets.
  file.WriteLine("SOLID");
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (triangle.IsLive()) mesh_WriteStlAsciiFacet(file, triangle.normal, mesh_GetTriangleCorners(triangle));
  }
  file.WriteLine("ENDSOLID");
  return file.status();
}

Status mesh_WriteStlBinary(OutputFile &file, const Mesh &mesh) {
  archive_WriteText(kStlBinaryTitle, kHeaderBytes, file);
  // The count stands before the records, so the loop must write exactly one for each triangle
  // counted, deleted or not.
  archive_WriteCount(mesh.triangles.size(), file);
  for (const MeshTriangle &triangle : mesh.triangles) {
    WriteFloats(triangle.normal, file);
    for (const Vec3 &corner : mesh_GetTriangleCorners(triangle)) WriteFloats(corner, file);
    file.Write(kAttributeBytes);
  }
  return file.status();
}

Status geom_WriteStlAscii(const std::string &path, const Geom &geom) {
  return WriteMeshes(path, geom, mesh_WriteStlAscii);
}

Status geom_WriteStlBinary(const std::string &path, const Geom &geom) {
  return WriteMeshes(path, geom, mesh_WriteStlBinary);
}
