/*
 * Finds the point the mouse should snap to, among points of curves, crossings of curves and
 * vertices of surfaces. SnapFinder keeps the points of the visible curves between calls, and
 * Follow renews them when the list's stamp has changed. FindSnapPoint offers the candidates to a
 * Nearest, whose reach shrinks with each point taken, so later candidates are dismissed sooner.
 * Curves go first, then their crossings, then the surfaces, and that order settles ties.
 */
#include "objects/Snapping.h"

#include <algorithm>
#include <unordered_map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CADTracePlane.h"
#include "cfiles/curves/cvX.h"
#include "cfiles/trace/TraceMeasure.h"
#include "objects/Picking.h"

namespace {

constexpr double kSamePixel = 1e-6;
// Curves that pass one another at a greater distance only seem to cross.
constexpr double kMeeting = 1e-4;
// Where more elements than these pass by the mouse, nobody can tell their crossings apart.
constexpr std::size_t kMostCrossers = 100;

class Nearest {
 public:
  Nearest(const PixelRuler &pixelRuler, double within, const SnapFinder::IsCovered &covered)
      : ruler(pixelRuler), reach(within), isCovered(covered) {}

  bool WouldTake(const Vec3 &point) const {
    const ScreenPoint at = ruler.Project(point);
    // A cheap test that spares most points the square root.
    if (std::abs(at.x) > reach + kSamePixel || std::abs(at.y) > reach + kSamePixel) return false;
    const double pixels = ruler.To(point);
    // A point wins if it is clearly nearer on the screen, or as near and in front of the best one.
    // As the depth starts at HUGE_VAL, the first point has to be truly within the reach.
    return pixels < reach - kSamePixel || (pixels < reach + kSamePixel && at.depth > depth + kPointTolerance);
  }

  void Offer(const Vec3 &point, int kind) {
    // Whether the point is covered is asked last, as that may be costly. A covered point leaves
    // the reach and the best as they were.
    if (!WouldTake(point) || (isCovered && isCovered(point))) return;
    reach = ruler.To(point);
    depth = ruler.Project(point).depth;
    best = {point, kind, reach};
  }

  // What comes now must be nearer on the screen.
  void CloseRank() { depth = HUGE_VAL; }

  const PixelRuler &ruler;
  double reach;
  std::optional<SnapHit> best;

 private:
  const SnapFinder::IsCovered &isCovered;
  double depth = HUGE_VAL;
};

void OfferVertices(const MGraphic &surface, Nearest &nearest) {
  // The caller hands in all surfaces, the deleted ones too, so they are sorted out here.
  if (surface.IsDeleted() || !surface.IsPickable()) return;
  if (!nearest.ruler.MayReach(SphereAround(surface.GetBoundingBox()), nearest.reach + kSamePixel)) return;
  for (const MeshVertex &vertex : surface.GetMesh()->vertices) {
    if (nearest.WouldTake(vertex.position) && mesh_IsVertexUsed(vertex)) nearest.Offer(vertex.position, kSnapEnd);
  }
}

// An element that passes by the mouse.
struct Crosser {
  double pixels = 0;
  const MGraphic *curve = nullptr;
  TraceElement element;
};

FittedCurveXY SeenIn(const Matrix3 &axes, const TraceElement &element) {
  const auto local = [&](const Vec3 &point) { return ToLocal(axes, point); };
  if (!element.IsCurved()) return {local(element.Start()), local(element.End())};
  return {element.Span(), local(element.Position(0)), local(element.Position(1)), local(element.Position(2))};
}

// Offers the points where two elements cross in the plane of the arc, or of the two lines.
void OfferCrossings(const TraceElement &a, const TraceElement &b, Nearest &nearest) {
  // Puts the arc first, because the plane is taken from the first element.
  if (b.IsCurved() && !a.IsCurved()) return OfferCrossings(b, a, nearest);
  const FittedCurve first = trace_FitElement(a), second = trace_FitElement(b);
  Vec3 normal = first.straight ? Cross(a.End() - a.Start(), b.End() - b.Start()) : first.frame.axes.z;
  Matrix3 axes;
  // Parallel lines, or a line without length, have a cross product of 0 and no plane, so they
  // offer nothing.
  if (bs_Normalize(normal) != Status::Ok || bs_FrameFromNormal(normal, axes) != Status::Ok) return;
  for (const Crossing &crossing : cvX_IntersectCurves(SeenIn(axes, a), SeenIn(axes, b))) {
    const Vec3 point = first.PointAt(crossing.s);
    // In this plane two lines seem to cross even if one passes high above the other. The point on
    // the first element therefore has to lie on the second one in space as well.
    if (Distance(second.ClosestPoint(point).point, point) < kMeeting) nearest.Offer(point, kSnapIntersection);
  }
}

std::vector<Crosser> FindCrossers(const std::vector<const MGraphic *> &curves, const PixelRuler &ruler, double reach) {
  std::vector<Crosser> crossers;
  for (const MGraphic *curve : curves) {
    for (const TraceElement &element : trace_Elements(*curve->GetTrace())) {
      const double pixels = ruler.To(element, reach);
      if (pixels < reach && element.kind != ElementKind::Point) crossers.push_back({pixels, curve, element});
    }
  }
  std::ranges::stable_sort(crossers, {}, &Crosser::pixels);
  // After sorting, the cut keeps the elements nearest to the mouse. With 100 of them there are at
  // most 4950 pairs to intersect.
  crossers.resize(std::min(crossers.size(), kMostCrossers));
  return crossers;
}

void OfferCrossings(const std::vector<const MGraphic *> &curves, Nearest &nearest) {
  // Worked out afresh each time, as every crossing taken shrinks the reach. The extra allows for
  // arcs being measured along their chords.
  const auto reach = [&] { return nearest.reach + PixelRuler::kArcPixels; };
  const std::vector<Crosser> crossers = FindCrossers(curves, nearest.ruler, reach());
  // A crossing is no nearer than either of its elements.
  for (std::size_t i = 1; i < crossers.size() && crossers[i].pixels < reach(); ++i) {
    // Pairing each element only with nearer ones handles each pair once. The sorting also lets the
    // outer loop stop at the first element out of reach.
    for (const Crosser &other : std::span(crossers).first(i)) {
      if (other.curve != crossers[i].curve) OfferCrossings(other.element, crossers[i].element, nearest);
    }
  }
}

}  // namespace

SnapFinder::CurvePoints SnapFinder::PointsOf(const MGraphic &curve) {
  const Trace &trace = *curve.GetTrace();
  // Each element adds its start, so the end of the last one has to be put in separately.
  std::vector<SnapHit> points{{trace_LastPosition(trace), kSnapEnd}};
  for (const TraceElement &element : trace_Elements(trace)) {
    points.push_back({element.Start(), kSnapEnd});
    points.push_back({trace_ElementMidpoint(element), kSnapMid});
    const FittedCurve arc = trace_FitElement(element);
    if (arc.straight) continue;
    for (const Vec3 &point : trace_ElementQuadrantPoints(element)) points.push_back({point, kSnapQuadrant});
    points.push_back({arc.Centre(), kSnapCentre});
  }
  if (Vec3 centroid; trace_IsClosed(trace) && CADTrace_GetPlanarCentroid(trace, centroid) == Status::Ok) {
    points.push_back({centroid, kSnapCentre});
  }
  BoundingBox box = curve.GetBoundingBox();
  // The centre of an arc can lie far outside the curve's box. Without widening the box,
  // FindSnapPoint would pass over the curve when the mouse is at that centre.
  for (const SnapHit &snap : points) box = bbox_Union(box, {snap.point, snap.point});
  return {SphereAround(box), &curve, curve.GetShapeStamp(), std::move(points)};
}

void SnapFinder::Follow(const MObjectList &list) {
  if (stamp == list.GetStamp()) return;
  std::vector<CurvePoints> former = std::exchange(curves, {});
  std::unordered_map<ObjectId, CurvePoints *> kept(former.size());
  // Points are worked out again only for new or changed shapes; the others are moved over by their
  // shape stamp. The map points into the former list, which must stay alive until the loop is
  // done.
  for (CurvePoints &points : former) kept.emplace(points.shapeStamp, &points);
  for (const MGraphic *curve : list.GetVisible()) {
    const auto same = kept.find(curve->GetShapeStamp());
    curves.push_back(same == kept.end() ? PointsOf(*curve) : std::move(*same->second));
  }
  stamp = list.GetStamp();
}

std::optional<SnapHit> SnapFinder::FindSnapPoint(const MDataBase &database, const CViewport &camera, WindowPoint pixel,
                                                 int kinds, double reach, const IsCovered &isCovered) {
  if (kinds == 0) return std::nullopt;
  Follow(database.GetCurves());
  const PixelRuler ruler(camera, pixel);
  Nearest nearest(ruler, reach, isCovered);
  std::vector<const MGraphic *> near;
  for (const CurvePoints &entry : curves) {
    // The reach has shrunk to the best point so far, so curves that can't compete are passed over.
    // The curves that remain are also the ones searched for crossings.
    if (!ruler.MayReach(entry.sphere, nearest.reach + kSamePixel) || !entry.curve->IsPickable()) continue;
    near.push_back(entry.curve);
    for (const SnapHit &snap : entry.points) {
      if (snap.kind & kinds) nearest.Offer(snap.point, snap.kind);
    }
  }
  if (kinds & kSnapIntersection && near.size() > 1) OfferCrossings(near, nearest);
  // Without a test for covering, a vertex at the same pixel as a curve's point mustn't win by its
  // depth; it has to be nearer on the screen.
  if (!isCovered) nearest.CloseRank();
  if (kinds & kSnapEnd) {
    for (const Owned<MGraphic> &surface : database.GetSurfaces().GetAll()) OfferVertices(*surface, nearest);
  }
  return nearest.best;
}
