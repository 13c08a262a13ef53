#include "cfiles/passes/patterns/traceorder.h"

#include <algorithm>

#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

constexpr double kLeastAgreement = 0.5;  // the cosine between the directions of two cuts that are joined smoothly

bool SwitchesCompensation(const TraceList &list) {
  return std::ranges::any_of(list, [](const TraceListNode &pass) { return pass_GetCutcom(pass) != Cutcom::Unchanged; });
}

void JoinListsThatMeet(List<TraceListHolder> &lists) {
  TraceListHolder *open = nullptr;
  bslist_RemoveIf(
      [&](TraceListHolder &list) {
        if (list.traces.empty()) return true;
        // The way out of a compensated pass is made when its list ends.
        const bool mayGoOn = !SwitchesCompensation(list.traces);
        const bool meets =
            open && Distance(pattern_EndOf(*open), trace_FirstPosition(*list.traces.head->trace)) <= kPointTolerance;
        if (meets) bslist_AppendList(std::move(list.traces), open->traces);
        if (!meets) open = &list;
        if (!mayGoOn) open = nullptr;
        return meets;
      },
      lists);
}

bool IsClosedCut(const TraceListNode *pass) {
  return pass && (pass->motionCode == kPassCut || pass->motionCode == kPassWall) && trace_IsClosedXY(*pass->trace);
}

CurvePoint StartOf(const Trace &trace) { return trace_GetEndPointAndTangent(TraceEnd::Start, trace); }

Vec3 PointAlong(const Trace &trace, double distance) {
  for (const TraceElement &element : trace_Elements(trace)) {
    const FittedCurve curve = trace_FitElement(element);
    if (distance < curve.Length()) return curve.PointAt(distance / curve.Length());
    distance -= curve.Length();
  }
  return trace_LastPosition(trace);
}

Owned<Trace> StartedNear(const Vec3 &point, const Trace &cut) {
  Owned<Trace> copy = trace_Copy(cut);
  trace_SetMotionCode(trace_GetMotionCode(cut), *copy);
  trace_StartNear(point, copy);
  return copy;
}

// The middle of the arc that leaves `from` along the unit tangent and ends at `to`.
Vec3 MiddleOfArc(const Vec3 &from, const Vec3 &tangent, const Vec3 &to) {
  const Vec3 chord = to - from;
  const double halfSweep = std::atan2(CrossXY(chord, tangent), DotXY(chord, tangent));
  return Midpoint(from, to) + LeftOf(chord) * (std::tan(halfSweep / 2) / 2);
}

// Two arcs that lead smoothly from one place to the other; null if there are none. The tangents at the ends of an arc
// meet in a corner, and up to there those of both arcs are all equally long.
Owned<Trace> TwoArcs(const CurvePoint &from, const CurvePoint &to) {
  const Vec3 v = to.point - from.point;
  const double a = 2 * (1 - Dot(from.tangent, to.tangent)), b = Dot(v, from.tangent + to.tangent), c = Dot(v, v);
  const double divisor = b + std::sqrt(b * b + a * c);
  if (!(divisor > kPointTolerance)) return nullptr;
  const double arm = c / divisor;
  const Vec3 joint = Midpoint(from.point + from.tangent * arm, to.point - to.tangent * arm);
  Owned<Trace> arcs = trace_MakeArc3Points(from.point, MiddleOfArc(from.point, from.tangent, joint), joint);
  trace_AppendArc(*arcs, MiddleOfArc(to.point, -to.tangent, joint), to.point);
  return arcs;
}

// Whether the arcs cross the cut elsewhere than where they touch it. Round a corner of the cut they would take a short
// cut, through the wall behind it.
bool CrossesAwayFrom(const Vec3 &touch, const Trace &arcs, const Trace &cut) {
  ElemArray<TraceIntersection> crossings;
  trace_FindIntersections(arcs, cut, crossings);
  const double near = trace_GetLength(arcs) / 100;
  return std::ranges::any_of(crossings,
                             [&](const TraceIntersection &x) { return DistanceXY(x.a.point, touch) > near; });
}

// Bends the connections of a node's lists. Every change is made on copies, and taken only when all of it fits.
class Smoother {
 public:
  Smoother(PassKind kind, const NestNode &node) : curve(node.boundary) {
    if (kind == PassKind::Area) guard.emplace(node);
  }

  void Smooth(TraceListNode &connection, const TraceList &list) {
    changes.clear();
    if (!PlanArcs(connection, list) || !PlanWhatFollows(*connection.next, list)) return;
    for (auto &[pass, trace] : changes) pass->trace = std::move(trace);
  }

 private:
  static bool IsPlainLine(const TraceListNode &pass) {
    return pass.motionCode == kPassConnection && ring_Count(*pass.trace) == 2;
  }

  bool Fits(const Trace &trace) const {
    return guard ? guard->Holds(trace) : !curve || !trace_Intersects(trace, *curve);
  }

  bool PlanArcs(TraceListNode &connection, const TraceList &list) {
    TraceListNode *a = bslist_Prev(&connection, list), *b = bslist_Next(&connection, list);
    // The way in to a compensated pass must stay straight.
    if (!IsPlainLine(connection) || pass_GetCutcom(connection) != Cutcom::Unchanged) return false;
    if (!IsClosedCut(a) || !IsClosedCut(b)) return false;
    if (trace_GetMotionCode(*a->trace) == kBoundaryPass) return false;  // the compensation may end on this line
    const CurvePoint from = trace_GetEndPointAndTangent(TraceEnd::End, *a->trace);
    if (Dot(from.tangent, StartOf(*b->trace).tangent) < kLeastAgreement) return false;
    const double ahead = std::min(2 * trace_GetLength(*connection.trace), trace_GetLength(*b->trace) / 4);
    Owned<Trace> cut = StartedNear(PointAlong(*b->trace, ahead), *b->trace);
    Owned<Trace> arcs = TwoArcs(from, StartOf(*cut));
    if (!arcs || !Fits(*arcs) || CrossesAwayFrom(trace_FirstPosition(*cut), *arcs, *cut)) return false;
    changes.emplace_back(&connection, std::move(arcs));
    changes.emplace_back(b, std::move(cut));
    return true;
  }

  // The last change is the cut's.
  bool PlanWhatFollows(TraceListNode &cut, const TraceList &list) {
    for (TraceListNode *last = &cut, *pass = nullptr; (pass = bslist_Next(last, list)); last = pass->next) {
      if (!IsPlainLine(*pass)) return PlanRigidMove(*last, list);
      if (!IsClosedCut(bslist_Next(pass, list))) return false;
      const Vec3 from = trace_LastPosition(*changes.back().second);
      Owned<Trace> next = StartedNear(from, *pass->next->trace);
      Owned<Trace> line = std::move(pattern_Connection(from, trace_FirstPosition(*next))->trace);
      if (trace_GetLength(*line) > 1.5 * trace_GetLength(*pass->trace) || !Fits(*line)) return false;
      changes.emplace_back(pass, std::move(line));
      changes.emplace_back(pass->next, std::move(next));
    }
    return true;
  }

  // The exit and departure go with the end of the cut.
  bool PlanRigidMove(TraceListNode &cut, const TraceList &list) {
    const CurvePoint old = trace_GetEndPointAndTangent(TraceEnd::End, *cut.trace);
    const CurvePoint now = trace_GetEndPointAndTangent(TraceEnd::End, *changes.back().second);
    const double turn = std::atan2(CrossXY(old.tangent, now.tangent), DotXY(old.tangent, now.tangent));
    for (TraceListNode *pass = &cut; (pass = bslist_Next(pass, list));) {
      if (pass->motionCode == kPassCut || pass->motionCode == kPassWall) return false;
      Owned<Trace> moved = trace_Copy(*pass->trace);
      trace_Rotate(*moved, old.point, kAxisZ, turn);
      trace_Translate(*moved, now.point - old.point);
      if (!Fits(*moved)) return false;
      changes.emplace_back(pass, std::move(moved));
    }
    return true;
  }

  const Trace *curve;
  std::optional<RegionGuard> guard;
  std::vector<std::pair<TraceListNode *, Owned<Trace>>> changes;
};

}  // namespace

void traceorder_CollectPasses(PassKind kind, NestNode &node) {
  JoinListsThatMeet(node.passLists);
  Smoother smoother(kind, node);
  for (TraceListHolder &list : node.passLists) {
    for (TraceListNode &pass : list.traces) smoother.Smooth(pass, list.traces);
  }
}
