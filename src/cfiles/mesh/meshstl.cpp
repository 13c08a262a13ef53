#include "cfiles/mesh/meshstl.h"

#include "cfiles/base/archive.h"
#include "cfiles/base/text.h"

namespace {

constexpr int kHeaderBytes = 80;
constexpr std::string_view kAttributeBytes = "00";

void WriteAsciiVector(const char *keyword, const Vec3 &v, OutputFile &file) {
  file.WriteLine(text_Format("%s%e %e %e", keyword, v.x, v.y, v.z));
}

void WriteAsciiFacet(const MeshTriangle &triangle, OutputFile &file) {
  WriteAsciiVector("  FACET NORMAL ", triangle.normal, file);
  file.WriteLine("    OUTER LOOP");
  for (const Vec3 &corner : mesh_GetTriangleCorners(triangle)) WriteAsciiVector("      VERTEX   ", corner, file);
  file.WriteLine("    ENDLOOP");
  file.WriteLine("  ENDFACET");
}

void WriteFloats(const Vec3 &v, OutputFile &file) { archive_WriteAll(file, float(v.x), float(v.y), float(v.z)); }

Status WriteMeshes(const std::string &path, const Geom &geom, Status (*write)(OutputFile &, const Mesh &)) {
  OutputFile file;
  if (file.Open(path) != Status::Ok) return Status::WriteFailed;
  for (const Owned<Mesh> &mesh : geom.meshes) QX_TRY(write(file, *mesh));
  return file.Commit();
}

}  // namespace

Status mesh_WriteStlAscii(OutputFile &file, const Mesh &mesh) {
  if (mesh.triangles.empty()) return file.status();
  file.WriteLine("SOLID");
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (triangle.IsLive()) WriteAsciiFacet(triangle, file);
  }
  file.WriteLine("ENDSOLID");
  return file.status();
}

Status mesh_WriteStlBinary(OutputFile &file, const Mesh &mesh) {
  archive_WriteText("Tessaly STL File Output", kHeaderBytes, file);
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
