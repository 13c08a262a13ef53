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

  // Leaves only the picked piece of the curve, which then runs away from the corner. A closed curve stays whole, and
  // runs the shorter way to the pick.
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

// On which side of `leg` the other leg leaves the corner. If they have no corner, or touch there, the other's pick
// tells.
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

// Halves of a flat curve that meet at its corner.
struct Corner {
  Owned<Trace> before, after;
};

// A side of a curve may bend as the steps do that stand for a round one. In radians.
constexpr double kLeastTurn = 1e-3, kMostWithinSide = 0.35;

// Calls visit(where it turns, by how much) for every joint that does, until that gives false.
template <class Visit>
void ForEachTurn(const Trace &flat, Visit &&visit) {
  std::optional<Vec3> arriving;
  for (const TraceElement &element : trace_Elements(flat)) {
    const FittedCurveXY curve = trace_FitElementXY(element);
    if (curve.Length() <= kPointTolerance) continue;
    const Vec3 leaving = curve.Evaluate(0).tangent;
    const double turn = arriving ? std::atan2(std::abs(CrossXY(*arriving, leaving)), Dot(*arriving, leaving)) : 0;
    if (turn > kLeastTurn && !visit(TraceLocation{&flat, element.startNode, element.Start(), 0, element.index}, turn))
      return;
    arriving = curve.Evaluate(1).tangent;
  }
}

struct Corners {
  int count = 0;       // between sides
  bool bends = false;  // within a side
  double length = 0;
  std::optional<Vec3> sharpest;
};

Corners CornersOf(const Trace &piece) {
  Corners corners{.length = trace_GetLength(piece)};
  double most = 0, next = 0;
  ForEachTurn(piece, [&](const TraceLocation &place, double turn) {
    if (turn > kMostWithinSide) {
      ++corners.count;
    } else {
      corners.bends = true;
    }
    if (turn > most) corners.sharpest = place.point;
    next = std::max(next, std::min(turn, most));
    most = std::max(most, turn);
    return true;
  });
  if (corners.count == 0 && most < 2 * next) corners.sharpest.reset();  // one of many steps
  return corners;
}

// The corner where the two picked sides of the curve meet. Round a closed curve two ways lead from one place to the
// other. The corner is on the way with fewer corners or, if they have equally many, on the way whose sides are
// straight. If one way has no corner, both places are on one side, unless the curve has just one corner.
std::optional<Vec3> CornerBetween(const Trace &flat, TraceLocation a, TraceLocation b) {
  if (trace_CompareLocations(a, b) > 0) std::swap(a, b);
  Corners corners = CornersOf(*trace_ExtractBetween(WalkDirection::Forward, flat, a, b));
  if (trace_IsClosed(flat)) {
    Corners others = CornersOf(*trace_ExtractBetween(WalkDirection::Forward, flat, b, a));
    const auto rank = [](const Corners &way) { return std::tie(way.count, way.bends, way.length); };
    if (rank(others) < rank(corners)) std::swap(corners, others);
    if (corners.count == 0 && others.count == 1) corners = others;
  }
  return corners.sharpest;
}

// The joint that is nearest to halfway round.
TraceLocation MiddleJoint(const Trace &flat) {
  const double half = trace_GetLength(flat) / 2;
  TraceLocation middle;
  double length = 0, least = DBL_MAX;
  for (const TraceElement &element : trace_Elements(flat)) {
    if (length > 0 && std::abs(length - half) < least) {
      least = std::abs(length - half);
      middle = {&flat, element.startNode, element.Start(), 0, element.index};
    }
    length += trace_ElementLength(element);
  }
  return middle;
}

Status CutAtCorner(const Vec3 &place, Owned<Trace> flat, Corner &corner) {
  TraceLocation cut = trace_LocationOfFoot(trace_FindClosestPoint(place, *flat), *flat);
  const bool closed = trace_IsClosed(*flat);
  if (closed) {
    trace_SetStartAtLocation(cut, *flat);
    trace_RemoveDegenerateElements(flat);
    cut = MiddleJoint(*flat);
    if (!cut.node) return Status::BadArgument;
  }
  TraceList halves;
  trace_SplitAtLocation(*flat, cut, halves);
  if (bslist_Count(halves) != 2) return Status::BadArgument;
  corner = {std::move(halves.head->trace), std::move(halves.head->next->trace)};
  if (closed) std::swap(corner.before, corner.after);
  return Status::Ok;
}

// The piece from the start to the first joint that turns by more than `mostTurn`.
Owned<Trace> FirstSide(double mostTurn, const Trace &half) {
  TraceList pieces;
  ForEachTurn(half, [&](const TraceLocation &place, double turn) {
    if (turn <= mostTurn) return true;
    trace_SplitAtLocation(half, place, pieces);
    return false;
  });
  return pieces.empty() ? trace_Copy(half) : std::move(pieces.head->trace);
}

// Picks a side that begins at the corner, so near to its start that no other place counts as the corner.
PickedCurve PickedAtStart(const Trace &side) {
  TraceElement first;
  const bool isLong = trace_FirstElementAtLeast(kPointTolerance, side, first) == Status::Ok;
  return {side, isLong ? trace_FitElement(first).PointAt(0.1) : trace_FirstPosition(side)};
}

// Makes the arc that rounds the corner. It runs as the curve does. Only the two sides at the corner count, for the
// curve may come near in other places.
Status FilletSides(double mostTurn, const Corner &corner, double radius, Owned<Trace> &arc) {
  const Owned<Trace> back = trace_Copy(*corner.before);
  ring_Reverse(*back);
  const Owned<Trace> arriving = FirstSide(mostTurn, *back), leaving = FirstSide(mostTurn, *corner.after);
  QX_TRY(CADTrace_Fillet(PickedAtStart(*arriving), PickedAtStart(*leaving), radius, arc));
  const auto distance = [&](const Trace &side) {
    return trace_FindClosestPoint(trace_FirstPosition(*arc), side).distance;
  };
  if (distance(*leaving) < distance(*arriving)) ring_Reverse(*arc);
  return Status::Ok;
}

// Puts the arc between the two halves of the curve, and joins all three.
Owned<Trace> Joined(Corner corner, Owned<Trace> arc, bool closed) {
  arc->front().position = trace_LastPosition(*corner.before);
  arc->back().position = trace_FirstPosition(*corner.after);
  Owned<Trace> joined = std::move(closed ? corner.after : corner.before);
  trace_Join(std::move(closed ? corner.before : arc), joined);
  trace_Join(std::move(closed ? arc : corner.after), joined);
  return joined;
}

// Lets the closed curve begin at this place, if it still has a joint there.
void BeginAt(const Vec3 &place, Owned<Trace> &curve) {
  TraceLocation start;
  for (const TraceElement &element : trace_Elements(*curve)) {
    if (Distance(element.Start(), place) <= kPointTolerance) start = {curve.get(), element.startNode, place, 0, 0};
  }
  if (start.node) trace_SetStartAtLocation(start, *curve);
  trace_RemoveDegenerateElements(curve);
}

}  // namespace

Status CADTrace_FilletCorner(const PickedCurve &picked, const Vec3 &secondPick, double radius, Owned<Trace> &rounded) {
  CoordFrame plane;
  QX_TRY(CommonPlane(picked.curve, picked.curve, plane));
  Owned<Trace> flat = trace_CopyInFrame(plane, picked.curve);
  const auto locate = [&](const Vec3 &pick) {
    return trace_LocationOfFoot(trace_FindClosestPoint(ToLocal(plane, pick), *flat), *flat);
  };
  const std::optional<Vec3> place = CornerBetween(*flat, locate(picked.pick), locate(secondPick));
  if (!place) return Status::BadArgument;
  const Vec3 start = trace_FirstPosition(*flat);
  const bool closed = trace_IsClosed(*flat);
  Corner corner, left;
  QX_TRY(CutAtCorner(*place, std::move(flat), corner));
  Owned<Trace> arc;
  if (FilletSides(kLeastTurn, corner, radius, arc) != Status::Ok)
    QX_TRY(FilletSides(kMostWithinSide, corner, radius, arc));
  QX_TRY(CADTrace_TrimToJoin(*corner.before, *corner.after, *arc, left.before, left.after));
  if (!left.before || !left.after) return Status::BadArgument;
  Owned<Trace> joined = Joined(std::move(left), std::move(arc), closed);
  if (closed) {
    joined->back() = joined->front();
    BeginAt(start, joined);
  }
  trace_SetPointFlags(0, *joined);
  rounded = CADTrace_FromPlane(std::move(joined), plane);
  return Status::Ok;
}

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
