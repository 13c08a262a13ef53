// Fillets and chamfers.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CADTrace.h"
#include "cfiles/cad/CADTracePlane.h"
#include "cfiles/cad/CheckCoplanarity.h"
#include "cfiles/trace/TraceEdit.h"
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
  TraceLocation Location(const Vec3 &point) const {
    return trace_LocationOfFoot(trace_FindClosestPoint(point, *curve), *curve);
  }

  // Leaves only the picked piece, which then runs away from the corner. A closed curve stays whole, and runs the
  // shorter way to the pick.
  void RunFrom(const Vec3 &corner) {
    if (trace_IsClosed(*curve)) {
      trace_SetStartNearestPoint(corner, *curve);
      const Owned<Trace> there = trace_ExtractBetween(WalkDirection::Forward, *curve, Location(corner), Location(pick));
      if (2 * trace_GetLength(*there) > trace_GetLength(*curve)) ring_Reverse(*curve);
    } else {
      TraceList pieces;
      trace_SplitAtLocation(*curve, Location(corner), pieces);
      const auto fromPick = [&](const TraceListNode &piece) {
        return trace_FindClosestPoint(pick, *piece.trace).distance;
      };
      curve = std::move(std::ranges::min_element(pieces, {}, fromPick)->trace);
      if (DistanceXY(trace_LastPosition(*curve), corner) < DistanceXY(trace_FirstPosition(*curve), corner))
        ring_Reverse(*curve);
    }
    way = trace_GetEndPointAndTangent(TraceEnd::Start, *curve).tangent;
  }

  Owned<Trace> curve;
  Vec3 pick;
  Vec3 way;  // out of the corner, once it runs from there
};

// The side on which the other leaves the corner. Its pick tells where they have none, or touch there.
int SideTowards(const Leg &leg, const Leg &other) {
  constexpr double kLeastSine = 1e-3;
  const double sine = CrossXY(leg.way, other.way);
  if (std::abs(sine) < kLeastSine) return trace_SideOfPoint(other.pick, *leg.curve);
  return sine > 0 ? 1 : -1;
}

Status OffsetTowards(const Leg &leg, const Leg &other, double distance, TraceList &offsets) {
  const int side = SideTowards(leg, other);
  if (side == 0) return Status::BadArgument;
  const double tolerance = bs_GetTolerance(Tolerance::General);
  QX_TRY(traceoffset_OffsetTrace(side > 0 ? OffsetSide::Left : OffsetSide::Right, distance, tolerance, {}, *leg.curve,
                                 offsets));
  return offsets.empty() ? Status::AlgorithmFailed : Status::Ok;
}

// To all of the given points together.
std::optional<Vec3> NearestCrossing(const Traces &some, const Traces &others, std::initializer_list<Vec3> near) {
  ElemArray<TraceIntersection> crossings;
  const CrossingIndex index(others);
  for (const Trace *trace : some) index.FindIntersections(*trace, crossings);
  const auto distance = [&](const TraceIntersection &one) {
    double sum = 0;
    for (const Vec3 &point : near) sum += DistanceXY(one.a.point, point);
    return sum;
  };
  if (crossings.size() == 0) return {};
  return std::ranges::min(crossings, {}, distance).a.point;
}

// Where the curves cross next to the picks; none for curves that don't reach each other.
std::optional<Vec3> CornerOf(const Leg &first, const Leg &second) {
  return NearestCrossing({first.curve.get()}, {second.curve.get()}, {first.pick, second.pick});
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
  Leg first(a, plane), second(b, plane);
  const std::optional<Vec3> corner = CornerOf(first, second);
  if (corner) {
    first.RunFrom(*corner);
    second.RunFrom(*corner);
  }
  TraceList besideFirst, besideSecond;
  QX_TRY(OffsetTowards(first, second, radius, besideFirst));
  QX_TRY(OffsetTowards(second, first, radius, besideSecond));
  const std::optional<Vec3> centre =
      NearestCrossing(trace_TracesOf(besideFirst), trace_TracesOf(besideSecond), {corner.value_or(first.pick)});
  if (!centre) return Status::BadArgument;
  Vec3 start = first.Nearest(*centre), end = second.Nearest(*centre);
  if (CrossXY(start - *centre, end - *centre) <= 0) std::swap(start, end);
  return trace_MakeArcFromCentre(ToWorld(plane, *centre), ToWorld(plane, start), ToWorld(plane, end), arc);
}

Status CADTrace_Chamfer(const PickedCurve &a, const PickedCurve &b, double length, Owned<Trace> &line) {
  const auto isStraight = [](const Trace &curve) {
    return CheckCoplanarity_PlanarKind(curve).kind == PlanarKind::Straight;
  };
  if (!isStraight(a.curve) || !isStraight(b.curve)) return Status::AlgorithmFailed;
  CoordFrame plane;
  QX_TRY(CommonPlane(a.curve, b.curve, plane));
  const Leg first(a, plane), second(b, plane);
  const std::optional<Vec3> corner = CornerOf(first, second);
  if (!corner) return Status::BadArgument;
  const Vec3 u = UnitOrZero(first.pick - *corner, kPointTolerance),
             v = UnitOrZero(second.pick - *corner, kPointTolerance);
  if (!(length > 0) || u == Vec3{} || v == Vec3{}) return Status::BadArgument;
  const Vec3 start = *corner + u * (length / Distance(u, v)), end = *corner + v * (length / Distance(u, v));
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
