/*
 * Judges edges, vertices and whole meshes by reading positions, normals and live flags, and
 * changes nothing. Edge tests compare the two faces beside the edge, while vertex tests go through
 * the edges that the vertex lists, so both need the shared edges that mesh_Finish builds. Lengths
 * too small to give a direction are caught by tolerances and lead to a fixed answer. The frame
 * functions turn each point into local coordinates before they measure.
 */
#include "cfiles/mesh/meshquery.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

constexpr double kCreaseCosine = 0.75;
// About 37 degrees, a little stricter than the crease limit: faces 39 degrees apart are shaded
// separately, though their edge is no feature.
constexpr double kSmoothCosine = 0.8;
constexpr double kLeastTellingLength = 1e-5;  // a direction over less is too much a matter of rounding
// Ten neighbours make at most 120 triples.
constexpr int kMostNeighboursTried = 10;      // every three of them are

// Whether each normal leans towards the other face; `across` is the unit direction from the first to the second.
bool LeanTogether(const Vec3 &first, const Vec3 &second, const Vec3 &across) {
  return Dot(first, across) > kPointTolerance && Dot(second, across) < -kPointTolerance;
}

bool IsExposedBetween(const MeshEdge &edge, const MeshTriangle &first, const MeshTriangle &second) {
  const Vec3 a = mesh_TriangleCentroid(first), b = mesh_TriangleCentroid(second), left = mesh_LeftOfEdge(edge);
  // The products are signed distances from the edge in plan. A positive product puts both faces on
  // the same side, one above the other. An upright edge has a zero left and never counts as
  // folded.
  const bool folded = DotXY(a - edge.Start(), left) * DotXY(b - edge.Start(), left) > kZeroTolerance;
  if (folded) return true;
  const Vec3 across = UnitOrZero(b - a, kLeastTellingLength);
  // Two faces with one centroid are the two sides of a sheet, whose rim nothing else would guard.
  if (across == Vec3{}) return true;
  const Vec3 upA = mesh_UpwardNormal(first), upB = mesh_UpwardNormal(second);
  // A valley must show both in space and in plan. With faces rising at 45 degrees to either side,
  // the upward normals give about 0.7 and -0.7 along across, so they lean together. Coplanar faces
  // give 0 and stay exposed.
  return !LeanTogether(upA, upB, across) || !LeanTogether(upA, upB, UnitOrZero(InXY(across), kZeroTolerance)) ||
         mesh_BordersOnNeedle(edge);
}

// Whether the triangle has a point straight above the origin. However rounding spoils the weights, the point that is
// judged lies on the triangle.
bool PassesOverOrigin(const Vec3 &a, const Vec3 &b, const Vec3 &c) {
  // Each weight is twice the plan area of the triangle that the origin forms with the opposite
  // side. For an origin outside, the absolute values still give a point on the triangle, but not
  // one above the origin.
  const double onA = std::abs(CrossXY(b, c)), onB = std::abs(CrossXY(c, a)), onC = std::abs(CrossXY(a, b));
  const Vec3 weighted = a * onA + b * onB + c * onC;
  const double whole = onA + onB + onC;
  // The weights are not divided by their sum, so the limits are multiplied by it instead. A
  // triangle upright over the origin has a sum of 0 and fails the first test.
  return weighted.z > kLeastTellingLength * whole && LengthXY(weighted) < kTouchTolerance * whole;
}

}  // namespace

bool mesh_IsFeatureEdge(const MeshEdge &edge) {
  const auto [first, second] = edge.triangles;
  if (!edge.IsLive()) return false;
  if (!first || !second) return first || second;
  // The absolute value keeps a neighbour that is merely turned over, with a cosine near -1, from
  // counting as a crease.
  return std::abs(Dot(first->normal, second->normal)) <= kCreaseCosine;
}

bool mesh_IsFeatureVertex(const MeshVertex &vertex) {
  return std::ranges::any_of(vertex.Edges(), [](const MeshEdge *edge) { return mesh_IsFeatureEdge(*edge); });
}

bool mesh_IsExposedEdge(const MeshEdge &edge) {
  const auto [first, second] = edge.triangles;
  if (!edge.IsLive()) return false;
  switch (mesh_CountLiveTriangles(edge)) {
    // An edge that never had triangles stands alone and can be touched; one whose triangles were
    // all deleted is ignored.
    case 0: return !first && !second;
    case 1: return true;
    default: return IsExposedBetween(edge, *first, *second);
  }
}

bool mesh_IsSunkenVertex(const MeshVertex &vertex) {
  std::array<Vec3, kMostNeighboursTried> ways;
  int count = 0;
  for (const MeshEdge *edge : vertex.Edges()) {
    if (count < kMostNeighboursTried && edge->IsLive() && mesh_CountLiveTriangles(*edge) > 0) {
      ways[count++] = edge->OtherVertex(vertex)->position - vertex.position;
    }
  }
  // With i > j > k each triple comes up once, and fewer than three neighbours give false.
  for (int i = 2; i < count; ++i) {
    for (int j = 1; j < i; ++j) {
      for (int k = 0; k < j; ++k) {
        if (PassesOverOrigin(ways[i], ways[j], ways[k])) return true;
      }
    }
  }
  return false;
}

bool mesh_BordersOnNeedle(const MeshEdge &edge) {
  const Vec3 way = edge.End() - edge.Start();
  return std::ranges::any_of(edge.triangles, [&](const MeshTriangle *face) {
    if (!mesh_IsLiveTriangle(face)) return false;
    // The comparison serves as an index: 1 if the first edge is this one, else 0, so other is
    // always a different side of the face.
    const MeshEdge &other = *face->edges[face->edges[0] == &edge];
    const Vec3 twiceArea = Cross(way, other.End() - other.Start());
    // The cross product is as long as the edge times the height of the face above it. Comparing
    // squares thus tests the height against the limit without a root or a division.
    return Dot(twiceArea, twiceArea) < Square(kLeastTellingLength) * Dot(way, way);
  });
}

Vec3 mesh_LeftOfEdge(const MeshEdge &edge) {
  const Vec3 along = edge.End() - edge.Start();
  return UnitOrZero({-along.y, along.x, 0}, kZeroTolerance);
}

Vec3 mesh_SmoothVertexNormal(const MeshVertex &vertex, const MeshTriangle &triangle) {
  Vec3 sum = triangle.normal;
  for (const MeshEdge *edge : vertex.Edges()) {
    for (const MeshTriangle *other : edge->triangles) {
      if (other == &triangle || !mesh_IsLiveTriangle(other)) continue;
      // Normals that oppose the triangle's own are left out, so the sum can't cancel out.
      if (Dot(other->normal, triangle.normal) >= kSmoothCosine) sum += other->normal;
    }
  }
  const double length = Length(sum);
  return length > kZeroTolerance ? sum / length : triangle.normal;
}

TriangleCounts mesh_CountTriangles(const Mesh &mesh) {
  TriangleCounts counts{.total = mesh.triangles.size()};
  for (const MeshTriangle &triangle : mesh.triangles) {
    counts.deleted += !triangle.IsLive();
    counts.facingDown += triangle.IsLive() && triangle.normal.z < 0;
  }
  return counts;
}

BoundingBox mesh_BBoxInFrame(const CoordFrame &frame, const Mesh &mesh) {
  BoundingBox box;
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    // Corners are converted one by one, as a converted world box would be too large in a turned
    // frame.
    for (const Vec3 &corner : mesh_GetTriangleCorners(triangle)) bbox_AddPoint(box, ToLocal(frame, corner));
  }
  return box;
}

bool mesh_IsInsideTrace(const CoordFrame &frame, const Trace &boundary, const Mesh &mesh) {
  const Owned<Trace> local = trace_CopyInFrame(frame, boundary);
  const TraceClassifier classifier(*local);
  // Points on the boundary pass, vertices without edges are ignored, and a mesh with no others
  // gives true.
  return std::ranges::none_of(mesh.vertices, [&](const MeshVertex &vertex) {
    return vertex.IsLive() && vertex.edgeCount > 0 &&
           classifier.Classify(ToLocal(frame, vertex.position)) == Containment::Outside;
  });
}
