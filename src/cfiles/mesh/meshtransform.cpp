/*
 * Changes the vertices of a mesh in place. Rotating, mirroring, scaling and changing frames go
 * through MapVertices, which moves each vertex, then has normals and box computed anew and sets a
 * new id. mesh_Translate does without it, as it needs less work.
 */
#include "cfiles/mesh/meshtransform.h"

#include "cfiles/base/geometry/bs.h"

namespace {

template <class Map>
void MapVertices(Mesh &mesh, Map &&map) {
  for (MeshVertex &vertex : mesh.vertices) vertex.position = map(vertex.position);
  mesh_UpdateNormalsAndBox(mesh);
  mesh.id = NextObjectId();
}

void ScaleAbout(Mesh &mesh, const Vec3 &centre, const Vec3 &factors) {
  const Matrix3 scale{kAxisX * factors.x, kAxisY * factors.y, kAxisZ * factors.z};
  MapVertices(mesh, [&](const Vec3 &p) { return centre + scale * (p - centre); });
}

}  // namespace

void mesh_Translate(Mesh &mesh, const Vec3 &vector) {
  if (vector == Vec3{}) return;
  // A shift leaves the normals as they are and moves the box along, so neither is computed anew.
  for (MeshVertex &vertex : mesh.vertices) vertex.position += vector;
  mesh.box = {mesh.box.min + vector, mesh.box.max + vector};
  mesh.id = NextObjectId();
}

void mesh_Rotate(Mesh &mesh, const Vec3 &point, const Vec3 &axis, double angle) {
  if (angle == 0) return;
  const Matrix3 rotation = bs_AxisAngleMatrix(std::cos(angle), std::sin(angle), axis);
  MapVertices(mesh, [&](const Vec3 &p) { return point + rotation * (p - point); });
}

void mesh_Mirror(Mesh &mesh, MirrorPlane plane, const Vec3 &point) {
  const auto sign = [&](MirrorPlane flipping) { return plane == flipping ? -1.0 : 1.0; };
  // Mirroring is scaling by -1 across the plane: in the YZ plane through x = 10, a vertex at x =
  // 12 goes to 10 - 2 = 8.
  ScaleAbout(mesh, point, {sign(MirrorPlane::YZ), sign(MirrorPlane::XZ), sign(MirrorPlane::XY)});
}

void mesh_Scale(Mesh &mesh, double factor) { mesh_ScaleXYZ(mesh, factor, factor, factor); }

void mesh_ScaleXYZ(Mesh &mesh, double fx, double fy, double fz) {
  // The factors (2, 0, -3) become (2, 1, 1).
  const Vec3 factors{fx > 0 ? fx : 1, fy > 0 ? fy : 1, fz > 0 ? fz : 1};
  if (factors != Vec3{1, 1, 1}) ScaleAbout(mesh, {}, factors);
}

void mesh_TransformByFrame(FrameMapping direction, Mesh &mesh, const CoordFrame &frame) {
  const bool toLocal = direction == FrameMapping::ToLocal;
  MapVertices(mesh, [&](const Vec3 &p) { return toLocal ? ToLocal(frame, p) : ToWorld(frame, p); });
}
