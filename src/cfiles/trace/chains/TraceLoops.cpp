#include "cfiles/trace/chains/TraceLoops.h"

#include <algorithm>

#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/tracegraph.h"

namespace {

// Degrees. Wide enough for the rounding in the tangents of turned and moved pieces.
constexpr double kSameTurn = 1e-4;

// Follows a trace from its start, seen from above. Elements shorter than kPointTolerance have no direction to speak of
// and are left out.
class Follower {
 public:
  explicit Follower(const Trace &trace) : elements(trace_Elements(trace)) { Load(); }

  bool AtEnd() const { return elements == TraceElements::End{}; }
  double Remaining() const { return length - walked; }
  Vec3 Tangent() const { return AtEnd() ? Vec3{} : curve.Evaluate(walked / length).tangent; }
  // Positive to the left.
  double Curvature() const { return curve.straight ? 0 : (curve.arc.clockwise ? -1 : 1) / curve.arc.radius; }

  // No further than to the end of the element.
  void Advance(double distance) {
    walked += distance;
    if (Remaining() >= kPointTolerance) return;
    ++elements;
    Load();
  }

 private:
  void Load() {
    for (walked = 0; !AtEnd(); ++elements) {
      curve = trace_FitElementXY(*elements);
      length = curve.Length();
      if (length >= kPointTolerance) return;
    }
  }

  TraceElements elements;
  FittedCurveXY curve;
  double length = 0, walked = 0;
};

Vec3 EndTangent(const Trace &trace) {
  const TraceElement last = trace_FindLastElement(kPointTolerance, trace);
  return last.kind == ElementKind::None ? Vec3{} : trace_FitElementXY(last).Evaluate(1).tangent;
}

// Degrees to the left, above -180 and up to 180.
double tracegraph_TurnAngle(const Vec3 &arriving, const TraceGraphEdge &next) {
  const double degrees = bs_VectorAngle2D(arriving, Follower(next.trace()).Tangent()).degrees;
  if (degrees <= kSameTurn || degrees >= 360 - kSameTurn) return 0;
  if (bs_IsEqualTol(degrees, 180, kSameTurn)) return 180;
  return degrees > 180 ? degrees - 360 : degrees;
}

// Of two pieces that set out together: above 0 when `b` is the one that leaves to the left, 0 when they never part.
double PartingSide(const Trace &a, const Trace &b) {
  for (Follower first(a), second(b); !first.AtEnd() && !second.AtEnd();) {
    const double sine = CrossXY(first.Tangent(), second.Tangent());
    if (std::abs(sine) > kPointTolerance) return sine;
    const double bend = second.Curvature() - first.Curvature();
    if (std::abs(bend) > kPointTolerance) return bend;
    const double step = std::min(first.Remaining(), second.Remaining());
    first.Advance(step);
    second.Advance(step);
  }
  return 0;
}

// How much the rule likes a turn to the left.
double Liking(TurnRule rule, double leftTurn) { return rule == TurnRule::Leftmost ? leftTurn : -leftTurn; }

TraceGraphEdge *tracegraph_BreakTurnTie(TurnRule rule, TraceGraphEdge *candidate, TraceGraphEdge *chosen) {
  return Liking(rule, PartingSide(chosen->trace(), candidate->trace())) > 0 ? candidate : chosen;
}

// The pieces of the path being walked are not yet marked as visited, so they compete too. Null at a dead end.
TraceGraphEdge *tracegraph_ChooseNextEdge(TurnRule rule, const TraceGraphEdge &current) {
  const std::vector<TraceGraphEdge *> &leaving = current.end->outgoing;
  if (leaving.size() <= 1) return tracegraph_FirstUnvisited(leaving);

  const Vec3 arriving = EndTangent(current.trace());
  TraceGraphEdge *chosen = nullptr;
  double best = 0;
  for (TraceGraphEdge *candidate : leaving) {
    if (candidate->visited) continue;
    const double liking = Liking(rule, tracegraph_TurnAngle(arriving, *candidate));
    if (!chosen || liking > best + kSameTurn) {
      chosen = candidate;
      best = liking;
    } else if (liking >= best - kSameTurn) {
      chosen = tracegraph_BreakTurnTie(rule, candidate, chosen);
    }
  }
  return chosen;
}

struct LoopStarts {
  StartSearch freeEnds, plainJoints, anywhere;
};

// Open runs come first, from their free ends, so that none is cut in two.
TraceGraphEdge *tracegraph_FindLoopStart(LoopStarts &starts) {
  const auto onlyWayOn = [](std::size_t arriving) {
    return [=](const TraceGraphVertex &v) {
      return v.outgoing.size() == 1 && v.incoming.size() == arriving ? tracegraph_FirstUnvisited(v.outgoing) : nullptr;
    };
  };
  if (TraceGraphEdge *edge = starts.freeEnds.Next(onlyWayOn(0))) return edge;
  if (TraceGraphEdge *edge = starts.plainJoints.Next(onlyWayOn(1))) return edge;
  return starts.anywhere.Next([](const TraceGraphVertex &v) { return tracegraph_FirstUnvisited(v.outgoing); });
}

// Takes the edges from index `first` on off the path, for good.
TraceGraphPath CutOff(int first, TraceGraphPath &path) {
  TraceGraphPath tail(path.begin() + first, path.end());
  path.resize(first);
  for (TraceGraphEdge *edge : tail) edge->visited = true;
  return tail;
}

void Extend(TraceGraphEdge &edge, TraceGraphPath &path) {
  edge.pathIndex = static_cast<int>(path.size());
  path.push_back(&edge);
}

// A loop that closes is cut off, and the walk goes on from where that loop began.
void WalkFrom(TraceGraphEdge &start, TurnRule rule, std::vector<TraceGraphPath> &paths) {
  TraceGraphPath path;
  for (Extend(start, path); !path.empty();) {
    TraceGraphEdge &last = *path.back();
    TraceGraphEdge *next = last.start == last.end ? &last : tracegraph_ChooseNextEdge(rule, last);
    if (next && next->pathIndex == kNotInPath) {
      Extend(*next, path);
    } else {
      paths.push_back(CutOff(next ? next->pathIndex : 0, path));
    }
  }
}

std::vector<TraceGraphPath> tracegraph_WalkLoops(TurnRule rule, TraceGraph &graph) {
  std::vector<TraceGraphPath> paths;
  LoopStarts starts{StartSearch(graph), StartSearch(graph), StartSearch(graph)};
  while (TraceGraphEdge *start = tracegraph_FindLoopStart(starts)) WalkFrom(*start, rule, paths);
  return paths;
}

}  // namespace

void tracegraph_ResolveLoops(double tolerance, TurnRule rule, TraceList &pieces) {
  TraceGraph graph;
  tracegraph_BuildGraph(pieces, graph);
  tracegraph_MergeVertices(std::max(tolerance, kTouchTolerance), graph);
  tracegraph_PathsToTraces(tracegraph_WalkLoops(rule, graph), pieces);
}
