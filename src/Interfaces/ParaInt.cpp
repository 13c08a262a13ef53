/*
 * Brings solid parts into the modelling kernel and turns their bodies into meshes. Both ways of
 * reading empty the kernel's session, load a part and sort what arrives into bodies and
 * assemblies, whose bodies are added. The caller gets tags, which stay valid only while the
 * session keeps those parts, so bodies must be faceted before the next part is read. Each kernel
 * call goes through StatusOf, which tells a cancel from a failure.
 */
#include "Interfaces/ParaInt.h"

#include <unistd.h>

#include <filesystem>
#include <span>

#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/mesh/MESHFaceSet.h"
#include "psbridge/psbridge.h"

namespace {

// The kernel measures in metres.
constexpr double kMillimetresPerMetre = 1000;

// Arrays that the kernel hands out must go back to it, not to delete.
struct FreeKernelMemory {
  void operator()(void *memory) const { PK_MEMORY_free(memory); }
};
template <class Item>
using KernelArray = std::unique_ptr<Item[], FreeKernelMemory>;

// The returned code only says that something went wrong; the last error tells whether the user
// stopped it.
Status StatusOf(std::int32_t error) {
  if (error == 0) return Status::Ok;
  PkError last{};
  PK_ERROR_ask_last(&last);
  return last.code == kPkCancelled ? Status::Aborted : Status::KernelFailed;
}

// Calls an operation of the kernel that hands out a count and an array.
template <class Ask>
Status AskTags(Ask ask, std::vector<KernelTag> &tags) {
  std::int32_t count = 0;
  KernelTag *items = nullptr;
  QX_TRY(StatusOf(ask(&count, &items)));
  // Takes ownership before the copy, so the array is freed even if assign throws.
  const KernelArray<KernelTag> owner(items);
  tags.assign(items, items + count);
  return Status::Ok;
}

// Lets the kernel ask during long work whether the user wants to stop.
void ListenForCancel() {
  PK_SESSION_register_cancel([] { return appsup_CheckAbort(); });
}

// Appends in the order of the parts and does not clear what is already selected.
Status SelectClass(PkClass wanted, const std::vector<KernelTag> &parts, std::vector<KernelTag> &selected) {
  for (const KernelTag part : parts) {
    std::int32_t kind = 0;
    QX_TRY(StatusOf(PK_ENTITY_ask_class(part, &kind)));
    if (kind == wanted) selected.push_back(part);
  }
  return Status::Ok;
}

// The tables start zeroed, so the destructor meets no stray pointers when faceting fails early.
// Copying is barred because two copies would free the same arrays.
struct FacetTables : PkFacetTables {
  FacetTables() : PkFacetTables{} {}
  FacetTables(const FacetTables &) = delete;
  FacetTables &operator=(const FacetTables &) = delete;
  ~FacetTables() {
    for (std::int32_t *table : {facetFins, finFin, finVertex, vertexPoint}) PK_MEMORY_free(table);
    PK_MEMORY_free(points);
  }
};

PkFacetOptions OptionsFor(double tolerance) {
  // Triangles only: ParaInt_FacetBody counts on three fins for each facet. The tolerance must
  // already be in metres.
  return {.maxSides = 3,
          .hasCurveChord = true,
          .hasSurfacePlane = true,
          .hasFacetPlane = true,
          .curveChord = tolerance,
          .surfacePlane = tolerance,
          .facetPlane = tolerance};
}

// A small file can describe bodies that no memory holds, so the meshes may have half of it.
std::int64_t MostTriangles() {
  constexpr std::int64_t kBytesEach = 200;
  // With 16 GiB of memory, 8 GiB at 200 bytes each allow about 42.9 million triangles.
  return std::int64_t{sysconf(_SC_PHYS_PAGES)} * sysconf(_SC_PAGESIZE) / 2 / kBytesEach;
}

}  // namespace

// Reads the file through a link with a short path. The kernel takes no long path, and adds the extension itself, in
// lower case: that may name another file.
Status ParaInt_ReadPartFile(const std::string &path, std::vector<KernelTag> &bodies) {
  const PkForm form = bs_HasExtension(path, ".x_b") ? kPkBinary : kPkText;
  std::string key;
  QX_TRY(tempdir_ProcessFolder(key));
  key += "solid";
  const TemporaryFile link(key + (form == kPkBinary ? ".x_b" : ".x_t"));
  std::error_code error;
  // The target must be absolute, since a relative one would be looked up from the link's folder.
  std::filesystem::create_symlink(std::filesystem::absolute(path, error), link.path, error);
  if (error) return Status::CannotOpenFile;
  // The link has to exist until this returns, as the kernel opens the file through it.
  return ParaInt_ReceivePartFile(key, form, bodies);
}

Status ParaInt_ReceivePartFile(const std::string &key, PkForm form, std::vector<KernelTag> &bodies) {
  ListenForCancel();
  std::int32_t version = 0;
  // Asked before the deletion, so a file that fails here leaves the earlier parts in the kernel.
  QX_TRY(StatusOf(PK_PART_receive_version(key.c_str(), form, &version)));
  QX_TRY(ParaInt_DeleteParts());
  const PkPartReceiveOptions options{.form = form};
  std::vector<KernelTag> parts;
  const auto receive = [&](std::int32_t *count, KernelTag **tags) {
    return PK_PART_receive(key.c_str(), &options, count, tags);
  };
  QX_TRY(AskTags(receive, parts));
  return ParaInt_BodiesOf(parts, bodies);
}

Status ParaInt_ReadSolidEdgeBodies(const std::string &path, std::vector<KernelTag> &bodies) {
  ListenForCancel();
  // The bodies are found by asking for all parts of the session, so older ones must be gone first.
  QX_TRY(ParaInt_DeleteParts());
  QX_TRY(StatusOf(SE_ReadBodyFromDocument(path.c_str(), nullptr)));
  std::vector<KernelTag> parts;
  QX_TRY(AskTags(PK_SESSION_ask_parts, parts));
  return ParaInt_BodiesOf(parts, bodies);
}

Status ParaInt_AssemblyBodies(KernelTag assembly, std::vector<KernelTag> &bodies) {
  std::vector<KernelTag> parts, found;
  const auto ask = [&](std::int32_t *count, KernelTag **tags) { return PK_ASSEMBLY_ask_parts(assembly, count, tags); };
  QX_TRY(AskTags(ask, parts));
  QX_TRY(SelectClass(kPkBodyClass, parts, found));
  // Handed over only once all has succeeded; until then the caller's list is unchanged.
  bodies = std::move(found);
  return Status::Ok;
}

Status ParaInt_BodiesOf(const std::vector<KernelTag> &parts, std::vector<KernelTag> &bodies) {
  std::vector<KernelTag> found, assemblies;
  QX_TRY(SelectClass(kPkBodyClass, parts, found));
  QX_TRY(SelectClass(kPkAssemblyClass, parts, assemblies));
  for (const KernelTag assembly : assemblies) {
    std::vector<KernelTag> placed;
    QX_TRY(ParaInt_AssemblyBodies(assembly, placed));
    found.insert(found.end(), placed.begin(), placed.end());
  }
  bodies = std::move(found);
  return Status::Ok;
}

// One solid with two sheets keeps the solid and sets leftOut to 2; two sheets alone both stay, and
// leftOut is 0. Bodies that are neither solid nor sheet stay in either case.
Status ParaInt_LeaveOutSheets(std::vector<KernelTag> &bodies, int &leftOut) {
  std::vector<KernelTag> others;
  bool anySolid = false;
  for (const KernelTag body : bodies) {
    std::int32_t kind = 0;
    QX_TRY(StatusOf(PK_BODY_ask_kind(body, &kind)));
    anySolid |= kind == kPkSolid;
    if (kind != kPkSheet) others.push_back(body);
  }
  leftOut = anySolid ? static_cast<int>(bodies.size() - others.size()) : 0;
  if (anySolid) bodies = std::move(others);
  return Status::Ok;
}

Status ParaInt_FacetBodies(bool metric, const std::string &name, double tolerance, const std::vector<KernelTag> &bodies,
                           Owned<Geom> &geom) {
  if (bodies.empty()) return Status::Ok;
  Owned<Geom> made = geom_Create(metric, GeomSource::SolidKernel);
  std::int64_t room = MostTriangles();
  for (const KernelTag body : bodies) {
    Owned<Mesh> mesh;
    QX_TRY(ParaInt_FacetBody(metric, name, tolerance, body, mesh));
    // The room is shared by all bodies and checked after each, so a part with many small ones is
    // stopped as well.
    if (mesh) room -= mesh->triangles.size();
    if (room < 0) return Status::OutOfMemory;
    geom_AddMesh(std::move(mesh), *made);
  }
  geom = std::move(made);
  return Status::Ok;
}

Status ParaInt_FacetBody(bool metric, const std::string &name, double tolerance, KernelTag body, Owned<Mesh> &mesh) {
  ListenForCancel();
  // Units for each metre: 1000 for millimetres, 1000 / 25.4 = 39.37 for inches. Dividing takes the
  // tolerance into metres, so 0.01 mm becomes 0.00001, and multiplying brings the points back.
  const double perMetre = metric ? kMillimetresPerMetre : kMillimetresPerMetre / kMillimetresPerInch;
  const PkFacetOptions options = OptionsFor(tolerance / perMetre);
  FacetTables tables;
  QX_TRY(StatusOf(PK_TOPOL_facet(body, &options, &tables)));
  // A body without facets is no failure; the mesh is left as it was given.
  if (tables.facetCount == 0) return Status::Ok;
  ElemArray<Vec3> points;
  for (int i = 0; i < tables.pointCount; ++i) {
    const double *point = tables.points + 3 * i;
    array_Append(Vec3{point[0], point[1], point[2]} * perMetre, points);
  }
  VertexNumbers triples;
  for (int i = 0; i < 3 * tables.facetCount; ++i) {
    // A corner is found in three steps: from the facet's fin to its vertex, and from there to its
    // point. Facet 2 takes entries 6 to 8, so the numbers come out in triples.
    array_Append(tables.vertexPoint[tables.finVertex[tables.facetFins[i]]], triples);
  }
  return MESHFaceSet_CreateMeshFromPoints(text_Utf8ToCp1252(name), points, triples, mesh);
}

Status ParaInt_DeleteParts() {
  std::vector<KernelTag> parts;
  QX_TRY(AskTags(PK_SESSION_ask_parts, parts));
  return StatusOf(PK_ENTITY_delete(static_cast<std::int32_t>(parts.size()), parts.data()));
}

// Holds for the kernel's latest error only, so it should be asked before further kernel work. If
// the question itself fails, the answer is empty.
std::string ParaInt_Reason() {
  PkError last{};
  return PK_ERROR_ask_last(&last) == 0 ? last.reason : "";
}
