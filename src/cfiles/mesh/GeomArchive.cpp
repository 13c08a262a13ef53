/*
 * Stores a geometry as a mesh count, a short header and the meshes, and builds it again from the
 * same sequence. The version number picks a pair of mesh functions through LayoutOf, so writing
 * and reading agree on the layout. Both readers take the count themselves and share ReadAfterCount
 * for the rest, which relies on the file standing just behind the count.
 */
#include "cfiles/mesh/GeomArchive.h"

#include <algorithm>

#include "cfiles/base/files/archive.h"

namespace {

struct MeshLayout {
  Status (*write)(OutputFile &, const Mesh &);
  Status (*read)(InputFile &, Owned<Mesh> &);
  bool holdsEmptyMesh;
};

constexpr MeshLayout kV1{mesharchive_WriteV1, mesharchive_ReadV1, false};
constexpr MeshLayout kV2{mesharchive_WriteV2, mesharchive_ReadV2, false};
constexpr MeshLayout kV3{mesharchive_WriteV3, mesharchive_ReadV3, true};

constexpr double kFloatVersion = 2.54, kFaceSetVersion = 3, kNewestVersion = 5;
constexpr double kWritableVersions[] = {2.5, kFloatVersion, kFaceSetVersion, 4, kNewestVersion};

// The bounds are exclusive below: 2.5 gives kV1, 2.54 gives kV2, and 3, 4 and 5 give kV3.
const MeshLayout &LayoutOf(double version) {
  return version < kFloatVersion ? kV1 : version < kFaceSetVersion ? kV2 : kV3;
}

// The pointers are borrowed from `geom`, which must outlive the list.
std::vector<const Mesh *> MeshesToWrite(const MeshLayout &layout, const Geom &geom) {
  std::vector<const Mesh *> meshes;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    const bool empty = mesh->vertices.empty() || mesh->edges.empty() || mesh->triangles.empty();
    if (!empty || layout.holdsEmptyMesh) meshes.push_back(mesh.get());
  }
  return meshes;
}

Status ReadAfterCount(const MeshLayout &layout, std::int32_t meshCount, InputFile &file, Owned<Geom> &geom) {
  Owned<Geom> made = geom_Create(false, GeomSource::Built);
  QX_TRY(archive_ReadText(made->name, kArchiveNameBytes, file));
  QX_TRY(archive_ReadFlag(made->metric, file));
  QX_TRY(archive_Read(made->source, file));
  for (int i = 0; i < meshCount; ++i) {
    Owned<Mesh> mesh;
    QX_TRY(layout.read(file, mesh));
    geom_AddMesh(std::move(mesh), *made);
  }
  // Handed over only after the last mesh is read, so a failure on the way leaves the caller's
  // geometry as it was.
  geom = std::move(made);
  return Status::Ok;
}

}  // namespace

Status GeomArchive_Write(double version, OutputFile &file, const Geom *geom) {
  // Compared exactly: 2.51 is refused, although LayoutOf would find a layout for it.
  if (std::ranges::count(kWritableVersions, version) == 0) return Status::UnknownArchiveVersion;
  const MeshLayout &layout = LayoutOf(version);
  const std::vector<const Mesh *> meshes = geom ? MeshesToWrite(layout, *geom) : std::vector<const Mesh *>{};
  // Counts the meshes that are left after filtering, because the reader loops exactly this often.
  archive_WriteCount(std::ssize(meshes), file);
  // A null `geom` also ends here, so the lines below may dereference it.
  if (meshes.empty()) return file.status();
  archive_WriteText(geom->name, kArchiveNameBytes, file);
  archive_WriteFlag(geom->metric, file);
  archive_Write(geom->source, file);
  for (const Mesh *mesh : meshes) QX_TRY(layout.write(file, *mesh));
  return Status::Ok;
}

Status GeomArchive_Read(double version, InputFile &file, Owned<Geom> &geom) {
  std::int32_t meshCount = 0;
  QX_TRY(archive_Read(meshCount, file));
  if (meshCount == 0) {
    geom.reset();
    return Status::Ok;
  }
  // Written as a negation so that a NaN version is refused too.
  if (!(version <= kNewestVersion)) return Status::UnknownArchiveVersion;
  return ReadAfterCount(LayoutOf(version), meshCount, file, geom);
}

Status GeomArchive_ReadV1(InputFile &file, Owned<Geom> &geom) {
  std::int32_t meshCount = 0;
  QX_TRY(archive_Read(meshCount, file));
  return ReadAfterCount(kV1, meshCount, file, geom);
}
