/*
 * Turns patches into meshes and meshes into new surface objects, which are collected in newObjects
 * while a subclass's Build runs.
 */
#include "command/cad/surfaces/SurfaceCommand.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/nurbs/NlibFacet.h"

Status SurfaceCommand::AddPatch(NurbsSurfaceRecord patch, KindFlags kind) {
  NurbsFace face;
  face.untrimmed = true;
  face.surface = std::move(patch);
  Owned<Mesh> mesh;
  QX_TRY(NlibInterface_FacetFace(bs_GetTolerance(Tolerance::General), face, mesh));
  return AddMesh(std::move(mesh), kind);
}

Status SurfaceCommand::AddMesh(Owned<Mesh> mesh, KindFlags kind) {
  newObjects.push_back(part.database.CreateSurface(std::move(mesh)));
  newObjects.back()->AddKindFlags(kind);
  return Status::Ok;
}

// A normal at right angles to the plane's Z axis is returned unchanged.
Vec3 SurfaceCommand::Upwards(const Vec3 &normal) const {
  return Dot(normal, part.GetConstructionPlane().axes.z) < 0 ? -normal : normal;
}

bool SurfaceCommand::Execute() {
  const CWaitCursorGuard wait;
  if (Build() == Status::Ok) return true;
  // Drops surfaces added before the failure, so that a repeated Build doesn't leave them in twice.
  newObjects.clear();
  return false;
}
