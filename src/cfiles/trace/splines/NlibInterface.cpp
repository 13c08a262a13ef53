/*
 * Ties faces to their meshes, flattens composite curves and evaluates surfaces. A tolerance
 * derived from a surface's size, point counts and knots decides when a parameter counts as lying
 * on an edge. Clamping uses it, and evaluation falls back on clamping when the kit refuses a
 * place.
 */
#include "cfiles/trace/splines/NlibInterface.h"

namespace {

constexpr double kEmptySpan = 1e-12;

void AppendPieces(const NurbsCurveRecord &record, std::vector<const NurbsCurveRecord *> &pieces) {
  // A record with a curve of its own stands for itself; its subCurves are not visited.
  if (!record.curve.empty()) return pieces.push_back(&record);
  for (const NurbsCurveRecord &piece : record.subCurves) AppendPieces(piece, pieces);
}

}  // namespace

void NurbsFace::Link(Mesh &shown, NurbsFace *&linkOfMesh) {
  Unlink();
  // The mesh's former face must let go too, or its destructor would later clear the link made
  // here.
  if (linkOfMesh) linkOfMesh->Unlink();
  mesh = &shown;
  linkBack = &linkOfMesh;
  linkOfMesh = this;
}

void NurbsFace::Unlink() {
  if (linkBack) *linkBack = nullptr;
  mesh = nullptr;
  linkBack = nullptr;
}

std::vector<const NurbsCurveRecord *> NlibInterface_PiecesOf(const NurbsCurveRecord &record) {
  std::vector<const NurbsCurveRecord *> pieces;
  AppendPieces(record, pieces);
  return pieces;
}

double NlibInterface_ParameterTolerance(const NlibSurface &surface) {
  constexpr double kFloor = NlibInterface_GetParameterFloor();
  const Vec3 size = bbox_Size(N_surbox(surface));
  const double extent = std::max({size.x, size.y, size.z});
  if (!(extent > 0)) return kFloor;
  const int meanCount = (surface.u.PointCount() + surface.v.PointCount()) / 2;
  // With 6 and 4 points and an extent of 0.5 this gives 5 * 1e-7 / 0.5 = 1e-6. A knot span of 5e-7
  // then lowers it to 5e-8, and the floor lifts the result to 1e-7.
  double tolerance = meanCount * kFloor / extent;
  for (const int direction : kSurfaceDirections) {
    const std::vector<double> &knots = U_surknt(surface, direction).values;
    for (std::size_t i = 1; i < knots.size(); ++i) {
      const double span = knots[i] - knots[i - 1];
      // Repeated knots have a span of zero and must not pull the tolerance down.
      if (span < tolerance && span > kEmptySpan) tolerance = span / 10;
    }
  }
  return std::max(tolerance, kFloor);
}

double NlibInterface_ParameterDiagonal(const NlibSurface &surface) { return Length(bbox_Size(U_surpar(surface))); }

void NlibInterface_ClampParameters(const NlibSurface &surface, Vec3 &place) {
  const double tolerance = NlibInterface_ParameterTolerance(surface);
  const auto [low, high] = U_surpar(surface);
  for (const int direction : kSurfaceDirections) {
    if (place[direction] - low[direction] < tolerance) place[direction] = low[direction];
    if (place[direction] - high[direction] > -tolerance) place[direction] = high[direction];
  }
}

Status NlibInterface_EvaluateClamped(const NlibSurface &surface, Vec3 place, Vec3 &point) {
  Vec3 found;
  if (N_surevn(surface, place, found) != Status::Ok) {
    // Only after a refusal, since clamping also shifts places just inside an edge. The caller's
    // place stays as it was.
    NlibInterface_ClampParameters(surface, place);
    QX_TRY(N_surevn(surface, place, found));
  }
  if (!IsFinite(found)) return Status::NurbsFailed;
  point = found;
  return Status::Ok;
}
