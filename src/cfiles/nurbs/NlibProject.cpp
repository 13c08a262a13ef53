/*
 * Turns curves in space into polylines of the parameter plane by looking up, point by point, the
 * nearest place on the surface. The facets must be built first: they pair triangles in space with
 * triangles of parameters, and so give a start that is then polished on the surface itself. Spans
 * between neighbouring points are halved where the surface strays from the chord, and the result
 * is cut wherever it jumps across a seam. Lookups write to the shared FaceFacets as they go, so
 * two threads must not use one at the same time.
 */
#include "cfiles/nurbs/NlibProject.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/nurbs/NLIBQuadtree.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/splines/NLIBStroke.h"
#include "kits/nlib/sampling.h"

namespace {

constexpr int kPolishingSteps = 6;
// Also the share of the period within which a point counts as lying on a seam.
constexpr double kDifferenceShare = 1e-6;  // of the range, for slopes
constexpr double kFarFromChord = 10;       // tolerances

// A place in the parameter plane, with the surface's own point there rather than the facet's.
struct Mapped {
  Vec3 place, point;
};

// The a and b for which a * first + b * second comes nearest to `offset`; zero where the two span no plane.
Vec3 SharesAlong(const Vec3 &first, const Vec3 &second, const Vec3 &offset) {
  // With sides (2, 0, 0) and (0, 1, 0) and offset (4, 3, 5), the normal is (0, 0, 2) and the
  // shares are 8 / 4 = 2 and 12 / 4 = 3; the 5 off the plane drops out. Parallel sides divide by
  // zero, which the finite check turns into zero shares.
  const Vec3 normal = Cross(first, second);
  const Vec3 shares = Vec3{Dot(Cross(offset, second), normal), Dot(Cross(first, offset), normal)} / Dot(normal, normal);
  return IsFinite(shares) ? shares : Vec3{};
}

NearestPoint NearestOn(const Triangle &triangle, const Vec3 &point) {
  Vec3 normal;
  // The first corner stands for a triangle without a normal, which agrees with the zero shares
  // that SharesAlong gives when its sides are parallel.
  if (!tri_Normal(triangle[0], triangle[1], triangle[2], normal)) return {triangle[0], Distance(triangle[0], point)};
  return tri_ClosestPointTo(triangle, normal, point);
}

// Needs at least one triangle. Beginning with the last one found mostly gives a small distance at
// once, and isNear sees each improvement because it holds `best` by reference. Its distance leaves
// out z, so it never exceeds the true one and no nearer triangle is ruled out.
Vec3 PlaceOnFacets(const Vec3 &point, FaceFacets &facets) {
  NearestPoint best = NearestOn(facets.inSpace[facets.lastFound], point);
  const auto isNear = [&](const BoxIndex::Rect &box) {
    return DistanceXY(point, {std::clamp(point.x, box.minX, box.maxX), std::clamp(point.y, box.minY, box.maxY)}) <=
           best.distance;
  };
  facets.index.Search(isNear, [&](int i) {
    const NearestPoint found = NearestOn(facets.inSpace[i], point);
    if (found.distance >= best.distance) return;
    best = found;
    facets.lastFound = i;
  });
  const Triangle &corners = facets.inSpace[facets.lastFound], &places = facets.inParameters[facets.lastFound];
  // The same shares of the sides apply in both triangles. Shares of 0.5 and 0.25 in a parameter
  // triangle (0, 0), (4, 0), (0, 8) give the place (2, 2).
  const Vec3 shares = SharesAlong(corners[1] - corners[0], corners[2] - corners[0], best.point - corners[0]);
  return places[0] + (places[1] - places[0]) * shares.x + (places[2] - places[0]) * shares.y;
}

Vec3 Clamped(const Vec3 &place, const BoundingBox &range) {
  return {std::clamp(place.x, range.min.x, range.max.x), std::clamp(place.y, range.min.y, range.max.y)};
}

// A place on the surface that is nearer to the point, if one step of Newton's method finds it. A flat facet need not
// have even parameters, so its answer is only a start.
Vec3 Improved(const Vec3 &place, const Vec3 &point, const NlibSurface &surface) {
  const BoundingBox range = U_surpar(surface);
  const Vec3 here = nlib_PointAt(surface, place);
  Vec3 slopes[2];
  for (const int axis : kSurfaceDirections) {
    // Stepping towards the centre keeps the second sample inside the range, even from a place on
    // its side. The step keeps its sign in the division below, so the slope's direction is right
    // either way.
    const double step =
        std::copysign(bbox_Size(range)[axis] * kDifferenceShare, bbox_Centre(range)[axis] - place[axis]);
    Vec3 beside = place;
    beside[axis] += step;
    slopes[axis] = (nlib_PointAt(surface, beside) - here) / step;
  }
  const Vec3 next = Clamped(place + SharesAlong(slopes[0], slopes[1], point - here), range);
  // A step that overshoots is dropped, so repeated calls never move away from the point.
  return Distance(nlib_PointAt(surface, next), point) < Distance(here, point) ? next : place;
}

Mapped Map(const Vec3 &point, FaceFacets &facets) {
  const Vec3 place = NlibInterface_ProjectPointToFace(point, facets);
  return {place, nlib_PointAt(*facets.surface, place)};
}

// The short way round, where the surface is closed.
Vec3 MiddleOf(const Vec3 &a, const Vec3 &b, const FaceFacets &facets) {
  const BoundingBox range = U_surpar(*facets.surface);
  Vec3 middle = Midpoint(a, b);
  for (const int axis : kSurfaceDirections) {
    const double half = bbox_Size(range)[axis] / 2;
    // In a closed range of 0 to 360, the places 350 and 20 have the midpoint 185, on the far side.
    // Moving it by 180 towards the centre gives 5, halfway along the short way and still in range.
    if (facets.closed.at(axis) && std::abs(b[axis] - a[axis]) > half) {
      middle[axis] += std::copysign(half, bbox_Centre(range)[axis] - middle[axis]);
    }
  }
  return middle;
}

// Appends places between the two until the lines between them, once on the surface, follow the chord. A span that runs
// far from the surface stays as it is.
void NlibInterface_RefineProjectedSpan(double tolerance, const Mapped &a, const Mapped &b, FaceFacets &facets,
                                       Trace &places, int depth = 0) {
  if (depth == kMaxHalvings || Distance(a.point, b.point) < tolerance) return;
  // Tests the surface where a straight line in the parameter plane would pass, since that line is
  // what the caller gets if nothing is added.
  const Vec3 reached = nlib_PointAt(*facets.surface, MiddleOf(a.place, b.place, facets));
  if (cv_ClosestPointOnSegment(reached, a.point, b.point).distance < tolerance / 2) return;
  const Mapped middle = Map(Midpoint(a.point, b.point), facets);
  if (cv_ClosestPointOnSegment(middle.point, a.point, b.point).distance > kFarFromChord * tolerance) return;
  // Appends in the order of travel, and only places strictly between the ends; the caller adds the
  // ends themselves.
  NlibInterface_RefineProjectedSpan(tolerance, a, middle, facets, places, depth + 1);
  trace_AppendPoint(places, middle.place);
  NlibInterface_RefineProjectedSpan(tolerance, middle, b, facets, places, depth + 1);
}

// A step over more than half the range is one across the seam. A point on the seam stays on the side that it came from.
void NlibInterface_SplitAtSeams(int axis, double low, double high, TraceList &pieces) {
  const double period = high - low;
  TraceList split;
  for (const TraceListNode &node : pieces) {
    Trace *piece = trace_AppendToList(ring_Create<TracePoint>(), split)->trace.get();
    for (const TracePoint &point : *node.trace) {
      const Vec3 from = piece->empty() ? point.position : trace_LastPosition(*piece);
      if (std::abs(point.position[axis] - from[axis]) > period / 2) {
        // Going from 350 to 20 in a range of 0 to 360 leaves at 360 and enters at 0. With 10
        // before the seam and 20 after it, the crossing lies a third of the way along, which sets
        // the other coordinate.
        const bool upwards = from[axis] > point.position[axis];
        const double left = upwards ? high : low, entered = upwards ? low : high;
        const double before = std::abs(left - from[axis]), after = std::abs(point.position[axis] - entered);
        const bool endsOnSeam = after <= period * kDifferenceShare;
        Vec3 onSeam = endsOnSeam ? point.position : Lerp(from, point.position, before / (before + after));
        onSeam[axis] = left;
        trace_AppendPoint(*piece, onSeam);
        // No new piece yet: the next point is compared with this side, and splits there if the
        // curve really goes across.
        if (endsOnSeam) continue;
        onSeam[axis] = entered;
        piece = trace_AppendToList(trace_MakePolyline({{onSeam}}), split)->trace.get();
      }
      trace_AppendPoint(*piece, point.position);
    }
  }
  // A curve that starts on the seam, but on the side opposite to its next point, leaves a piece
  // without length there.
  trace_RemoveShortTraces(period * kDifferenceShare, split);
  pieces = std::move(split);
}

}  // namespace

Status NlibInterface_BuildFaceFacets(double tolerance, const NlibSurface &surface, FaceFacets &facets) {
  Owned<QuadCell> root;
  QuadCells leaves;
  QX_TRY(NLIBStroke_BuildQuadtree(tolerance, surface, root));
  QX_TRY(QTREE_GetLeaves(*root, leaves));
  FaceFacets made{&surface, {U_issurc(surface, kAlongU), U_issurc(surface, kAlongV)}};
  std::vector<BoundingBox> boxes;
  for (const QuadCell *leaf : leaves) {
    if (appsup_CheckAbort()) return Status::Aborted;
    Vec3 places[4], points[4];
    for (int corner = 0; corner < 4; ++corner) {
      places[corner] = QTREE_GetCorner(corner, *leaf);
      QX_TRY(NlibInterface_EvaluateClamped(surface, places[corner], points[corner]));
    }
    for (const int first : {0, 2}) {
      // Corners 0, 1, 2 and then 2, 3, 0 share a diagonal. All three vectors grow together,
      // because the index's numbers must fit both lists of triangles.
      made.inParameters.push_back({places[first], places[first + 1], places[2 - first]});
      made.inSpace.push_back({points[first], points[first + 1], points[2 - first]});
      boxes.push_back(tri_Box(made.inSpace.back()));
    }
  }
  made.index = BoxIndex(boxes);
  // The caller's facets change only on success. They keep a pointer to the surface, which must
  // outlive them.
  facets = std::move(made);
  return Status::Ok;
}

Vec3 NlibInterface_ProjectPointToFace(const Vec3 &point, FaceFacets &facets) {
  Vec3 place = Clamped(PlaceOnFacets(point, facets), U_surpar(*facets.surface));
  // The facets pick the region and these steps refine within it, so a start on the wrong part of
  // the surface is not put right here.
  for (int step = 0; step < kPolishingSteps; ++step) place = Improved(place, point, *facets.surface);
  return place;
}

Status NlibInterface_ProjectTraceToFace(double tolerance, const Trace &polyline, FaceFacets &facets,
                                        TraceList &pieces) {
  Owned<Trace> places = ring_Create<TracePoint>();
  Mapped last;
  for (const TracePoint &point : polyline) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const Mapped next = Map(point.position, facets);
    if (!places->empty()) NlibInterface_RefineProjectedSpan(tolerance, last, next, facets, *places);
    trace_AppendPoint(*places, next.place);
    last = next;
  }
  TraceList made;
  trace_AppendToList(std::move(places), made);
  const auto [low, high] = U_surpar(*facets.surface);
  // The second direction splits the pieces left by the first, so a surface closed both ways is cut
  // at both seams.
  for (const int axis : kSurfaceDirections) {
    if (facets.closed.at(axis)) NlibInterface_SplitAtSeams(axis, low[axis], high[axis], made);
  }
  // Handed over last, so that a cancelled run leaves the caller's list as it was.
  bslist_AppendList(std::move(made), pieces);
  return Status::Ok;
}

// The chords take half the tolerance, as those of any trim curve do.
Status NlibInterface_MapModelTrim(double tolerance, FaceFacets &facets, const TrimEdge &edge, TraceList &pieces) {
  if (edge.inParameterPlane) return Status::NullReference;
  Owned<Trace> stroked;
  QX_TRY(NlibInterface_StrokeCurveRecord(tolerance / 2, edge.curve, stroked));
  // Arcs must become chords first, as the projection reads nothing but the positions of the
  // points.
  return NlibInterface_ProjectTraceToFace(tolerance, *trace_StrokeArcs(tolerance / 2, *stroked), facets, pieces);
}
