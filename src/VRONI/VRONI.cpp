/*
 * Reads tool paths and the medial axis out of a finished Voronoi diagram. For the axis, AxisWalk
 * keeps the edges that part two distinct walls on the wanted side, lists them by the vertex they
 * leave, and joins them into polylines, while AxisEdge supplies points and clearances along an
 * edge. Offsets take the loops found at one distance, sorted by side with the same point test as
 * the axis. The diagram is only read, and must be built first.
 */
#include "VRONI/VRONI.h"

#include "VRONI/VorDiagram.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"

namespace {

// Less comes from the chords of arcs, and from curves that were drawn as short lines.
constexpr double kLeastWallAngle = 0.35;
// Bounds the recursion of Append: one edge becomes at most 2^12 = 4096 pieces.
constexpr int kMostHalvings = 12;

bool IsOn(CurveSide side, const VorDiagram &diagram, const Vec3 &point) {
  return vor_ClassifyPoint(diagram, point).inFirst == (side == CurveSide::Inside);
}

// A half-edge with both its vertices. Its points have their clearance as z.
class AxisEdge {
 public:
  AxisEdge(const VorDiagram &of, int halfEdge)
      : diagram(of), own(of.halfEdges[halfEdge]), twin(of.halfEdges[vor_Twin(halfEdge)]) {}

  Vec3 Start() const { return PointOf(own.from); }
  Vec3 End() const { return PointOf(twin.from); }

  // The point of the edge halfway between two others.
  Vec3 Between(const Vec3 &a, const Vec3 &b) const {
    const Vec3 middle = InXY(Midpoint(a, b));
    // Sites of one kind have a straight bisector, so the middle lies on the edge. The clearance is
    // measured afresh, since between two points it doesn't grow evenly.
    if (own.site.IsPoint() == twin.site.IsPoint())
      return middle + kAxisZ * DistanceXY(middle, diagram.FootOn(own.site, middle));
    const Vec3 focus = diagram.FootOn(own.site.IsPoint() ? own.site : twin.site, middle);
    const Vec3 foot = diagram.FootOn(own.site.IsPoint() ? twin.site : own.site, middle);
    const Vec3 normal = UnitOrZero(middle - foot);
    const double rise = Dot(focus - foot, normal);
    if (rise <= diagram.step) return Midpoint(a, b);
    // The point at height h over the foot is h away from the focus too when |focus - foot|^2 = 2 *
    // h * rise. With the focus 3 along and 4 up, h = 25 / 8 = 3.125.
    const double clearance = Square(DistanceXY(focus, foot)) / (2 * rise);
    return foot + (normal + kAxisZ) * clearance;
  }

  // Compares the directions from the edge's middle to its two feet. Parallel walls give pi and a
  // square corner pi / 2, but a corner of 170 degrees gives only 10 degrees, about 0.17, and is
  // dropped.
  bool PartsTwoWalls() const {
    const Vec3 middle = InXY(Between(Start(), End()));
    const Vec3 a = diagram.FootOn(own.site, middle) - middle, b = diagram.FootOn(twin.site, middle) - middle;
    return std::atan2(std::abs(CrossXY(a, b)), DotXY(a, b)) >= kLeastWallAngle;
  }

  // Appends the way from `a` to `b`, without `a`. Between two corners the edge is straight, but its clearance is not.
  void Append(const Vec3 &a, const Vec3 &b, double tolerance, int halvings, Trace &trace) const {
    const Vec3 middle = Between(a, b);
    if (halvings == 0 || Distance(middle, Midpoint(a, b)) <= tolerance / 2) {
      trace_AppendPoint(trace, b);
      return;
    }
    Append(a, middle, tolerance, halvings - 1, trace);
    Append(middle, b, tolerance, halvings - 1, trace);
  }

 private:
  Vec3 PointOf(int vertex) const {
    return diagram.vertices[vertex].Position() + kAxisZ * diagram.vertices[vertex].distance;
  }

  const VorDiagram &diagram;
  const VorHalfEdge &own, &twin;
};

class AxisWalk {
 public:
  AxisWalk(const VorDiagram &of, double within, CurveSide side)
      : diagram(of), tolerance(within), leaving(of.vertices.size()), walked(of.lowest.size()) {
    for (int edge = 0; edge < std::ssize(diagram.lowest); ++edge) {
      if (!IsOnAxis(2 * edge, side)) continue;
      for (const int half : {2 * edge, 2 * edge + 1}) leaving[diagram.halfEdges[half].from].push_back(half);
    }
  }

  // Rings, which have neither fork nor end, come last.
  TraceList Traces() {
    TraceList traces;
    // Starting at ends and forks first uses up the open polylines whole. What is still unwalked
    // then has two half-edges at each vertex, so a ring may start anywhere.
    for (const bool rings : {false, true}) {
      for (const std::vector<int> &halves : leaving) {
        if ((halves.size() == 2) != rings) continue;
        for (const int half : halves) trace_AppendToList(Follow(half), traces);
      }
    }
    return traces;
  }

 private:
  bool IsOnAxis(int half, CurveSide side) const {
    // This test comes first, as an endless edge lacks a vertex that Start or End would look up.
    if (diagram.lowest[half / 2] == DBL_MAX || !diagram.IsPrimary(half)) return false;
    const AxisEdge edge(diagram, half);
    return edge.PartsTwoWalls() && IsOn(side, diagram, InXY(edge.Between(edge.Start(), edge.End())));
  }

  Owned<Trace> Follow(int half) {
    if (walked[half / 2]) return nullptr;
    Owned<Trace> trace = ring_Create<TracePoint>();
    trace_AppendPoint(*trace, AxisEdge(diagram, half).Start());
    while (!walked[half / 2]) {
      walked[half / 2] = true;
      const AxisEdge edge(diagram, half);
      edge.Append(edge.Start(), edge.End(), tolerance, kMostHalvings, *trace);
      const std::vector<int> &next = leaving[diagram.halfEdges[vor_Twin(half)].from];
      // One of the two is the way back. At an end or a fork `half` stays as it is, so the loop
      // finds it walked and stops; a ring stops on coming back to its first edge.
      if (next.size() == 2) half = next[0] == vor_Twin(half) ? next[1] : next[0];
    }
    return trace;
  }

  const VorDiagram &diagram;
  double tolerance;
  std::vector<std::vector<int>> leaving;  // for each vertex its half-edges on the axis
  std::vector<bool> walked;
};

}  // namespace

Status VRONI_BuildDiagram(double tolerance, double radius, const TraceList &curves, const VorDiagram *&diagram) {
  // A point enclosed by the curves is no farther from them than the box is wide or high, so this
  // reach covers the axis too.
  const Vec3 size = bbox_Size(trace_GetListBoundingBox(curves));
  return vor_GetDiagram(tolerance, std::max({size.x, size.y, radius}), trace_TracesOf(curves), {}, diagram);
}

TraceList VRONI_MedialAxis(const VorDiagram &diagram, double tolerance, CurveSide side) {
  return AxisWalk(diagram, tolerance, side).Traces();
}

Status VRONI_OffsetAtDepth(const VorDiagram &diagram, double tolerance, double radius, double z, CurveSide side,
                           TraceList &loops) {
  if (radius <= kPointTolerance) return Status::Ok;
  VorLoops all;
  QX_TRY(vor_FindLoops(diagram, radius, all));
  TraceList found;
  for (const VorLoop &loop : all) {
    // A loop keeps its distance from the curves and so can't cross one: its first point decides
    // for all of it.
    if (IsOn(side, diagram, loop.pieces.front().start))
      vor_LoopToTraces(diagram, loop, radius, VorSide::Both, z, found);
  }
  trace_SimplifyTraceList(tolerance / 10, found);
  trace_RemoveDegenerateElementsInList(found);
  bslist_AppendList(std::move(found), loops);
  return Status::Ok;
}

bool VRONI_IsNearCurves(const VorDiagram &diagram, const Vec3 &point, double distance) {
  const Vec3 onGrid = InXY(point - diagram.origin) / diagram.step;
  BoundingBox window{onGrid, onGrid};
  bbox_ExpandBy(window, distance / diagram.step);
  bool near = false;
  diagram.strokedBoxes.ForEachOverlap(window, [&](int index) {
    const VorSegment &segment = diagram.stroked[index];
    const Vec3 start = diagram.Position(segment.start), way = diagram.Position(segment.end) - start;
    // A chord may have shrunk to a single grid point; it gets share 0 instead of 0 / 0.
    const double share = way == Vec3{} ? 0 : std::clamp(DotXY(point - start, way) / DotXY(way, way), 0.0, 1.0);
    near = DistanceXY(point, start + way * share) < distance;
    return !near;
  });
  return near;
}
