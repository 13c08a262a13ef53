/*
 * Sorts loose loops by how they nest and makes a trimmed face of each region. Nodes, tree, regions
 * and senses are settled in that order before a hole that touches its outer loop is merged into
 * it; the holes that remain become loops of their own. Faces are appended one at a time, so those
 * made before a failure stay in the list.
 */
#include "cfiles/nurbs/NlibFaces.h"

#include "cfiles/nurbs/TrimCell.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/near/pointhash.h"
#include "cfiles/trace/splines/NlibConstruct.h"

namespace {

// From one corner round to the same corner, both cut back by `gap`, so that two such runs leave a slit between them.
void AppendOpenedAt(std::size_t corner, TrimPolygon polygon, double gap, std::vector<Vec3> &points) {
  std::rotate(polygon.begin(), polygon.begin() + corner, polygon.end());
  const Vec3 shared = polygon.front();
  const auto towards = [&](const Vec3 &next) {
    // At most half the side is cut off, so that cuts from both of its ends cannot pass each other:
    // a gap of 0.01 takes 0.01 from a side of 1, but only 0.002 from one of 0.004.
    return Lerp(shared, next, std::min(gap / Distance(shared, next), 0.5));
  };
  const auto differs = [&](const Vec3 &point) { return Distance(point, shared) > kZeroTolerance; };
  // Repeats of the shared corner are skipped at both ends, as they give no direction to cut along.
  // If no other corner exists, nothing is appended, and `end[-1]` is not reached.
  const auto first = std::ranges::find_if(polygon, differs);
  const auto end = std::find_if(polygon.rbegin(), polygon.rend(), differs).base();
  if (first == polygon.end()) return;
  points.push_back(towards(*first));
  points.insert(points.end(), first, end);
  points.push_back(towards(end[-1]));
}

PointHash CornersOf(const Trace &loop) {
  PointHash corners(kZeroTolerance, PointMatch::EachAxis);
  // MergeHole uses the numbers as indices into the polygon, so each corner is added in order.
  for (const Vec3 &corner : trim_PolygonOf(loop)) corners.Add(corner);
  return corners;
}

// Takes the hole into the outer loop at a corner that they share, with a slit there. False when they share none.
bool MergeHole(const Trace &hole, const PointHash &outerCorners, double slit, Trace &outer) {
  const TrimPolygon inner = trim_PolygonOf(hole);
  for (std::size_t i = 0; i < inner.size(); ++i) {
    const int shared = outerCorners.Find(inner[i]);
    if (shared == PointHash::kNone) continue;
    std::vector<Vec3> points;
    // Joined end to start, the two runs form one loop that goes round the outer polygon and then
    // round the hole. The links between them are the sides of the slit.
    AppendOpenedAt(shared, trim_PolygonOf(outer), slit / 2, points);
    AppendOpenedAt(i, inner, slit / 2, points);
    if (points.empty()) return false;
    points.push_back(points.front());
    outer = std::move(*trace_MakePolyline(points));
    return true;
  }
  return false;
}

void NlibInterface_MergeTouchingHoles(NestNode &region, double slit) {
  if (region.children.empty()) return;
  PointHash corners = CornersOf(*region.boundary);
  const auto merge = [&](const NestNode &hole) {
    const bool merged = MergeHole(*hole.boundary, corners, slit, *region.boundary);
    // A merge changes the outer loop, and the old numbers would no longer match its corners. The
    // new ones also let a later hole join at a corner of this one.
    if (merged) corners = CornersOf(*region.boundary);
    return merged;
  };
  // A merged hole is now part of the boundary and must not be cut out a second time.
  bslist_RemoveIf(merge, region.children);
}

}  // namespace

Status NlibInterface_BuildFacesFromLoops(double parameterTolerance, TraceList &loops, const NurbsFace &model,
                                         NurbsFaces &faces) {
  NestTree nest;
  tracenest_MakeNodes(loops, nest);
  tracenest_BuildTree(nest);
  tracenest_SplitIntoRegions(nest);
  tracenest_OrientTree(nest);
  for (NestNode &region : nest) {
    NlibInterface_MergeTouchingHoles(region, parameterTolerance);
    QX_TRY(NlibInterface_BuildFace(tracenest_RegionBoundaries(region, region.children), model, faces));
  }
  return Status::Ok;
}

Status NlibInterface_BuildFace(const std::vector<const Trace *> &loops, const NurbsFace &model, NurbsFaces &faces) {
  Owned<NurbsFace> face = NlibInterface_CreateFace();
  face->surface = model.surface;
  face->material = model.material;
  for (const Trace *loop : loops) {
    QX_TRY(NlibInterface_TraceToCurve(*loop, face->loops.emplace_back().edges.emplace_back().curve.curve));
  }
  ring_Append(faces, std::move(face));
  return Status::Ok;
}
