// Moving and turning over what has been read, and what it weighs.
#include <algorithm>

#include "kits/opennurbs/shapes.h"

namespace {

void Move(const Affine &xform, std::vector<NlibPoint> &points) {
  // Points are stored multiplied by their weight, so the shift must be multiplied too: (2, 0, 0)
  // of weight 0.5 is held as (1, 0, 0), and a shift by 10 gives 1 + 5 = 6, which is 12 after
  // dividing by 0.5.
  for (NlibPoint &point : points) point.weighted = xform.Turned(point.weighted) + xform.origin * point.weight;
}

void Move(const Affine &xform, ON_Point &point) { point.point = xform(point.point); }

void Move(const Affine &xform, ON_Curve &curve) {
  for (NlibCurve &segment : curve.segments) Move(xform, segment.points);
}

void Move(const Affine &xform, ON_Brep &brep) {
  for (ON_BrepFace &face : brep.faces) {
    Move(xform, face.surface.net);
    // Mirroring flips the surface's normal against the face, and turning over makes up for it.
    if (xform.Mirrors()) TurnOver(face);
  }
}

void Move(const Affine &xform, ON_Mesh &mesh) {
  for (Vec3 &vertex : mesh.vertices) vertex = xform(vertex);
  if (!xform.Mirrors()) return;
  for (auto &[a, b, c, d] : mesh.faces) {
    // A triangle repeats its third corner and must go on doing so: 1, 2, 3, 3 becomes 2, 1, 3, 3,
    // while the quad 1, 2, 3, 4 becomes 3, 2, 1, 4.
    std::swap(a, c == d ? b : c);
  }
}

std::int64_t Weight(const ON_Point &) { return 0; }
std::int64_t Weight(const ON_Curve &curve) { return BytesOf(curve); }
std::int64_t Weight(const ON_Mesh &mesh) {
  return mesh.vertices.size() * sizeof(Vec3) + mesh.faces.size() * sizeof mesh.faces[0];
}

std::int64_t Weight(const ON_Brep &brep) {
  std::int64_t bytes = 0;
  for (const ON_BrepFace &face : brep.faces) bytes += BytesOf(face);
  return bytes;
}

}  // namespace

void ON_Transform(const Affine &xform, ON_Geometry &geometry) {
  std::visit([&](auto &shape) { Move(xform, shape); }, geometry);
}

void TurnOver(ON_BrepFace &face) {
  NlibSurface &surface = face.surface;
  // The loops lie in the surface's parameters, so they must be mirrored in u too: with u from 2 to
  // 5, 2 goes to 5 and 3 to 4.
  const Affine mirror{.x = -kAxisX, .origin = {surface.u.Low() + surface.u.High(), 0, 0}};
  Reverse(surface.u);
  std::ranges::reverse(surface.net);
  const int columns = surface.v.PointCount();
  // Reversing the whole net turned both directions round; reversing each row again leaves only u
  // reversed. With two columns, a b c d becomes d c b a and then c d a b.
  for (auto row = surface.net.begin(); row != surface.net.end(); row += columns) std::reverse(row, row + columns);
  for (ON_Curve &loop : face.loops) {
    Move(mirror, loop);
    // Mirroring alone would leave the loop running the other way round.
    Reverse(loop);
  }
}

std::int64_t BytesOf(const ON_BrepFace &face) {
  std::int64_t bytes = sizeof face + face.surface.net.size() * (sizeof(NlibPoint) + sizeof(double));
  for (const ON_Curve &loop : face.loops) bytes += BytesOf(loop);
  return bytes;
}

std::int64_t BytesOf(const ON_Geometry &geometry) {
  return std::visit([](const auto &shape) { return Weight(shape); }, geometry);
}
