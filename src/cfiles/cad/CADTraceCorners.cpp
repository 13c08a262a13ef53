// Fillets and chamfers.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CADTrace.h"
#include "cfiles/cad/CADTracePlane.h"
#include "cfiles/cad/CheckCoplanarity.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

Status CommonPlane(const Trace &a, const Trace &b, CoordFrame &plane) {
  for (const Trace *curve : {&a, &b}) {
    const PlanarKind kind = CheckCoplanarity_PlanarKind(*curve).kind;
    if (kind == PlanarKind::NotPlanar) return Status::NotPlanar;
    if (kind == PlanarKind::Point) return Status::AlgorithmFailed;
  }
  const Status status = CheckCoplanarity(a, b, plane);
  if (status == Status::Ok) return status;
  return status == Status::Collinear ? Status::Degenerate : Status::AlgorithmFailed;
}

// A picked curve in the coordinates of the plane.
struct Leg {
  Leg(const PickedCurve &picked, const CoordFrame &plane)
      : curve(trace_CopyInFrame(plane, picked.curve)), pick(Nearest(ToLocal(plane, picked.pick))) {}

  Vec3 Nearest(const Vec3 &point) const { return trace_FindClosestPoint(point, *curve).point; }

  Owned<Trace> curve;
  Vec3 pick;
};

Status OffsetTowards(const Leg &leg, const Leg &other, double distance, TraceList &offsets) {
  const int side = trace_SideOfPoint(other.pick, *leg.curve);
  if (side == 0) return Status::BadArgument;
  const double tolerance = bs_GetTolerance(Tolerance::General);
  QX_TRY(traceoffset_OffsetTrace(side > 0 ? OffsetSide::Left : OffsetSide::Right, distance, tolerance, {}, *leg.curve,
                                 offsets));
  return offsets.empty() ? Status::AlgorithmFailed : Status::Ok;
}

Status NearestCrossing(const Traces &some, const Traces &others, const Vec3 &near, Vec3 &point) {
  ElemArray<TraceIntersection> crossings;
  const CrossingIndex index(others);
  for (const Trace *trace : some) index.FindIntersections(*trace, crossings);
  if (crossings.size() == 0) return Status::BadArgument;
  point = std::ranges::min(crossings, {}, [&](const TraceIntersection &one) {
            return DistanceXY(one.a.point, near);
          }).a.point;
  return Status::Ok;
}

// The piece of the curve that leaves the place in about that direction.
Owned<Trace> PieceLeaving(const Trace &flat, const Vec3 &place, const Vec3 &direction) {
  const TraceLocation location = trace_LocationOfFoot(trace_FindClosestPoint(place, flat), flat);
  ElemArray<TraceIntersection> cut;
  trace_AddIntersection(location, location, cut);
  TraceList pieces;
  trace_SplitAtIntersections(cut, flat, pieces);
  for (TraceListNode &piece : pieces) {
    for (const TraceEnd end : {TraceEnd::Start, TraceEnd::End}) {
      const auto [point, tangent] = trace_GetEndPointAndTangent(end, *piece.trace);
      const Vec3 leaving = end == TraceEnd::Start ? tangent : -tangent;
      if (DistanceXY(point, place) <= kPointTolerance && Dot(leaving, direction) > 0) return std::move(piece.trace);
    }
  }
  return nullptr;
}

}  // namespace

Status CADTrace_Fillet(const PickedCurve &a, const PickedCurve &b, double radius, Owned<Trace> &arc) {
  if (!(radius > 0)) return Status::BadArgument;
  CoordFrame plane;
  QX_TRY(CommonPlane(a.curve, b.curve, plane));
  const Leg first(a, plane), second(b, plane);
  TraceList besideFirst, besideSecond;
  QX_TRY(OffsetTowards(first, second, radius, besideFirst));
  QX_TRY(OffsetTowards(second, first, radius, besideSecond));
  Vec3 centre;
  QX_TRY(NearestCrossing(trace_TracesOf(besideFirst), trace_TracesOf(besideSecond), first.pick, centre));
  Vec3 start = first.Nearest(centre), end = second.Nearest(centre);
  if (CrossXY(start - centre, end - centre) <= 0) std::swap(start, end);
  return trace_MakeArcFromCentre(ToWorld(plane, centre), ToWorld(plane, start), ToWorld(plane, end), arc);
}

Status CADTrace_Chamfer(const PickedCurve &a, const PickedCurve &b, double length, Owned<Trace> &line) {
  const auto isStraight = [](const Trace &curve) {
    return CheckCoplanarity_PlanarKind(curve).kind == PlanarKind::Straight;
  };
  if (!isStraight(a.curve) || !isStraight(b.curve)) return Status::AlgorithmFailed;
  CoordFrame plane;
  QX_TRY(CommonPlane(a.curve, b.curve, plane));
  const Leg first(a, plane), second(b, plane);
  Vec3 corner;
  QX_TRY(NearestCrossing({first.curve.get()}, {second.curve.get()}, first.pick, corner));
  const Vec3 u = UnitOrZero(first.pick - corner, kPointTolerance),
             v = UnitOrZero(second.pick - corner, kPointTolerance);
  if (!(length > 0) || u == Vec3{} || v == Vec3{}) return Status::BadArgument;
  const Vec3 start = corner + u * (length / Distance(u, v)), end = corner + v * (length / Distance(u, v));
  if (Distance(start, first.Nearest(start)) + Distance(end, second.Nearest(end)) > kPointTolerance)
    return Status::BadArgument;
  line = CADTrace_FromPlane(trace_MakePolyline({{start, end}}), plane);
  return Status::Ok;
}

Status CADTrace_TrimToJoin(const Trace &a, const Trace &b, const Trace &joint, Owned<Trace> &before,
                           Owned<Trace> &after) {
  CoordFrame plane;
  QX_TRY(CommonPlane(a, b, plane));
  const Owned<Trace> flat = trace_CopyInFrame(plane, joint);
  const CurvePoint start = trace_GetEndPointAndTangent(TraceEnd::Start, *flat),
                   end = trace_GetEndPointAndTangent(TraceEnd::End, *flat);
  Owned<Trace> first = trace_CopyInFrame(plane, a), second = trace_CopyInFrame(plane, b);
  if (trace_FindClosestPoint(start.point, *second).distance <= trace_FindClosestPoint(start.point, *first).distance)
    std::swap(first, second);
  before = CADTrace_FromPlane(PieceLeaving(*first, start.point, -start.tangent), plane);
  after = CADTrace_FromPlane(PieceLeaving(*second, end.point, end.tangent), plane);
  return Status::Ok;
}
