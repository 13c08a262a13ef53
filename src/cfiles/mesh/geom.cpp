/*
 * Builds up a geometry from meshes and NURBS surfaces, moves or copies its meshes, and keeps its
 * box, silhouette flags and id in step with them. The functions for selected meshes go through
 * MoveInPlace or MoveOrCopy, which take the kind of movement as a callable with a multiplier.
 * Those for the whole geometry loop over its meshes themselves, except mirroring, which selects
 * them all. Copies enter by geom_AddMesh like any new mesh, so the bookkeeping for them is done
 * there.
 */
#include "cfiles/mesh/geom.h"

#include <limits>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/mesh/meshtransform.h"

namespace {

void NoteChange(Geom &geom) {
  geom_RecomputeBBox(geom);
  geom.id = NextObjectId();
}

// Seen from above, a turned part ends along other edges, and so may one that gains a neighbour.
void ForgetSilhouette(Geom &geom) { geom.flags &= ~(Geom::kSilhouetteMarked | Geom::kSilhouetteDerived); }

// `move(mesh, times)` moves a mesh so many times as far.
template <class Move>
void MoveInPlace(Geom &geom, const MeshSelection &meshes, Move &&move) {
  // Nothing moves, so the id stays and what was derived from the geometry remains current.
  if (geom.meshes.empty() || meshes.empty()) return;
  for (Mesh *mesh : meshes) move(*mesh, 1);
  ForgetSilhouette(geom);
  NoteChange(geom);
}

// Each copy is made from the original and moved the whole way at once: three copies by 10 land at
// 10, 20 and 30, without adding up rounding. The selection is a ring of its own, so the loop does
// not run into the copies that it appends to the geometry.
template <class Move>
Status MoveOrCopy(int copyCount, Geom &geom, const MeshSelection &meshes, Move &&move) {
  if (copyCount < 0) return Status::BadArgument;
  if (copyCount == 0) MoveInPlace(geom, meshes, move);
  for (int times = 1; times <= copyCount; ++times) {
    for (const Mesh *mesh : meshes) {
      Owned<Mesh> copy;
      QX_TRY(mesh_Copy(*mesh, copy));
      move(*copy, times);
      geom_AddMesh(std::move(copy), geom);
    }
  }
  return Status::Ok;
}

auto Translation(const Vec3 &vector) {
  // Captures a copy of the vector, since the callable outlives this function's parameters.
  return [vector](Mesh &mesh, int times) { mesh_Translate(mesh, vector * times); };
}

auto Rotation(const Vec3 &point, const Vec3 &axis, double angle) {
  return [=](Mesh &mesh, int times) { mesh_Rotate(mesh, point, axis, angle * times); };
}

}  // namespace

Owned<Geom> geom_Create(bool metric, GeomSource source) {
  return Owned<Geom>(new Geom{.source = source, .metric = metric, .id = NextObjectId()});
}

void geom_Free(Geom *&geom) { delete std::exchange(geom, nullptr); }

void geom_AddMesh(Owned<Mesh> mesh, Geom &geom) {
  if (!mesh) return;
  mesh_MarkAll(*mesh);  // it may carry marks of another geometry's searches
  // The box is read before the mesh is moved away in the next step.
  geom.box = bbox_Union(geom.box, mesh->box);
  ring_Append(geom.meshes, std::move(mesh));
  ForgetSilhouette(geom);
  geom.id = NextObjectId();
}

int geom_CountMeshes(const Geom &geom) { return ring_Count(geom.meshes); }

void geom_AddSurfaces(Ring<Owned<NurbsBrep>> surfaces, Geom &geom) {
  for (const Owned<NurbsBrep> &body : surfaces) {
    // `faces` only borrows. The pointers stay good when the bodies change rings below, because
    // only their ownership moves.
    for (const Owned<NurbsFace> &face : body->faces) ring_Append(geom.faces, face.get());
  }
  ring_MoveInto(surfaces, geom.surfaces);
  geom.id = NextObjectId();
}

void geom_AddFace(Owned<NurbsFace> face, Geom &geom) {
  // The inner append takes ownership first, and the plain pointer is then read from the new node,
  // as `face` has been moved from.
  ring_Append(geom.faces, ring_Append(geom.looseFaces, std::move(face))->data.get());
  geom.id = NextObjectId();
}

MeshMark geom_NextMark(Geom &geom) {
  // A stamp of 0 means that no marks have been set up yet; at the maximum, one more would wrap
  // round to values that elements may still carry. Either way all elements are reset and counting
  // resumes just above kResetMark.
  if (geom.stamp == 0 || geom.stamp == std::numeric_limits<MeshMark>::max()) geom_MarkAllMeshes(geom);
  return ++geom.stamp;
}

void geom_MarkAllMeshes(Geom &geom) {
  for (Owned<Mesh> &mesh : geom.meshes) mesh_MarkAll(*mesh);
  geom.stamp = kResetMark;
}

// Relies on the box of each mesh being current. It starts afresh because a union alone could never
// shrink.
void geom_RecomputeBBox(Geom &geom) {
  bbox_Init(geom.box);
  for (const Owned<Mesh> &mesh : geom.meshes) geom.box = bbox_Union(geom.box, mesh->box);
}

BoundingBox geom_BBoxInFrame(const CoordFrame &frame, const Geom &geom) {
  BoundingBox box;
  for (const Owned<Mesh> &mesh : geom.meshes) box = bbox_Union(box, mesh_BBoxInFrame(frame, *mesh));
  return box;
}

void geom_GetCentreAndRadius(const Geom &geom, Vec3 &centre, double &radius) {
  centre = bbox_Centre(geom.box);
  // Half the diagonal: a box of 6 x 8 x 0 gives 5. Without the test, an invalid box would yield a
  // meaningless length.
  radius = bbox_IsValid(geom.box) ? Length(bbox_Size(geom.box)) / 2 : 0;
}

// The silhouette flags survive a shift, and likewise a scaling, as the same edges stay outermost
// seen from above.
void geom_Translate(Geom &geom, const Vec3 &vector) {
  for (Owned<Mesh> &mesh : geom.meshes) mesh_Translate(*mesh, vector);
  NoteChange(geom);
}

void geom_Scale(Geom &geom, double factor) {
  // A factor that equals 1 within the tolerance changes neither the meshes nor the id.
  if (bs_IsEqual(factor, 1)) return;
  for (Owned<Mesh> &mesh : geom.meshes) mesh_Scale(*mesh, factor);
  NoteChange(geom);
}

void geom_Transform(FrameMapping direction, Geom &geom, const CoordFrame &frame) {
  for (Owned<Mesh> &mesh : geom.meshes) mesh_TransformByFrame(direction, *mesh, frame);
  ForgetSilhouette(geom);
  NoteChange(geom);
}

Status geom_Mirror(bool copy, Geom &geom, MirrorPlane plane, const Vec3 &point) {
  return geom_MirrorMeshes(copy, geom, plane, point, geom_SelectAllMeshes(geom));
}

// The selection borrows the meshes and must not be used after the geometry has freed them.
MeshSelection geom_SelectAllMeshes(Geom &geom) {
  MeshSelection all;
  for (Owned<Mesh> &mesh : geom.meshes) ring_Append(all, mesh.get());
  return all;
}

Status geom_TranslateMeshes(int copyCount, Geom &geom, const Vec3 &vector, const MeshSelection &meshes) {
  return MoveOrCopy(copyCount, geom, meshes, Translation(vector));
}

Status geom_RotateMeshes(int copyCount, Geom &geom, const Vec3 &point, const Vec3 &axis, double angle,
                         const MeshSelection &meshes) {
  return MoveOrCopy(copyCount, geom, meshes, Rotation(point, axis, angle));
}

Status geom_MirrorMeshes(bool copy, Geom &geom, MirrorPlane plane, const Vec3 &point, const MeshSelection &meshes) {
  // A mirroring has no multiple, so the count is ignored; at most one copy is made.
  return MoveOrCopy(copy ? 1 : 0, geom, meshes, [&](Mesh &mesh, int) { mesh_Mirror(mesh, plane, point); });
}

void geom_TranslateMeshesInPlace(Geom &geom, const Vec3 &vector, const MeshSelection &meshes) {
  MoveInPlace(geom, meshes, Translation(vector));
}

void geom_RotateMeshesInPlace(Geom &geom, const Vec3 &point, const Vec3 &axis, double angle,
                              const MeshSelection &meshes) {
  MoveInPlace(geom, meshes, Rotation(point, axis, angle));
}
