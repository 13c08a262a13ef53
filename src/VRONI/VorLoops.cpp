#include <algorithm>
#include <optional>

#include "VRONI/VorDiagram.h"

namespace {

// The line or parabola of a half-edge that has a point on at least one side. The distance is least at its apex, and
// grows both ways from there.
struct Valley {
  Vec3 base;       // the apex of a line; for a parabola the foot of the point on the segment's line
  Vec3 direction;  // of the half-edge at the apex
  Vec3 up;         // of a parabola: from the foot to the point
  double least = 0;

  double Along(const Vec3 &point) const { return DotXY(point - base, direction); }
  // How far before or behind the apex the distance is d.
  double HalfWidthAt(double d) const {
    return std::sqrt(std::max(0.0, up == Vec3{} ? (d - least) * (d + least) : 4 * least * (d - least)));
  }
};

Valley BetweenPoints(const Vec3 &left, const Vec3 &right) {
  return {Midpoint(left, right), UnitOrZero(LeftOf(right - left)), {}, Distance(left, right) / 2};
}

// The valley between a point and a segment, with the point on its left.
Valley BesideSegment(const Vec3 &point, const Vec3 &start, const Vec3 &end) {
  const Vec3 along = UnitOrZero(end - start);
  if (point == start) return {point, LeftOf(along)};
  if (point == end) return {point, RightOf(along)};
  const double height = CrossXY(along, point - start);
  const double side = height < 0 ? -1 : 1;
  return {point - LeftOf(along) * height, along * side, LeftOf(along) * side, std::abs(height) / 2};
}

std::optional<Valley> ValleyOf(const VorDiagram &diagram, int halfEdge) {
  const VorSite &left = diagram.halfEdges[halfEdge].site, &right = diagram.halfEdges[vor_Twin(halfEdge)].site;
  if (!left.IsPoint() && !right.IsPoint()) return std::nullopt;
  const auto pointOf = [&](const VorSite &site) { return diagram.Position(diagram.PointOf(site)); };
  if (left.IsPoint() && right.IsPoint()) return BetweenPoints(pointOf(left), pointOf(right));
  const VorSegment &segment = diagram.segments[(left.IsPoint() ? right : left).segment];
  Valley valley = BesideSegment(pointOf(left.IsPoint() ? left : right), diagram.Position(segment.start),
                                diagram.Position(segment.end));
  if (!left.IsPoint()) valley.direction = -valley.direction;
  return valley;
}

const VorVertex &StartOf(const VorDiagram &diagram, int halfEdge) {
  return diagram.vertices[diagram.halfEdges[halfEdge].from];
}

double LowestOn(const VorDiagram &diagram, int halfEdge) {
  for (const VorHalfEdge &half : {diagram.halfEdges[halfEdge], diagram.halfEdges[vor_Twin(halfEdge)]}) {
    if (half.from < 0 || diagram.segments[half.site.segment].IsFrame()) return DBL_MAX;
  }
  const VorVertex &from = StartOf(diagram, halfEdge), &to = StartOf(diagram, vor_Twin(halfEdge));
  const double atEnds = std::min(from.distance, to.distance);
  const std::optional<Valley> valley = ValleyOf(diagram, halfEdge);
  if (!valley || valley->Along(from.Position()) >= 0 || valley->Along(to.Position()) <= 0) return atEnds;
  return std::min(atEnds, valley->least);
}

// Where the distance falls below d. Rounding can't carry the place off the edge.
Vec3 PlaceOn(const VorDiagram &diagram, int halfEdge, double d) {
  const VorVertex &from = StartOf(diagram, halfEdge), &to = StartOf(diagram, vor_Twin(halfEdge));
  const std::optional<Valley> valley = ValleyOf(diagram, halfEdge);
  if (!valley) return Lerp(from.Position(), to.Position(), (from.distance - d) / (from.distance - to.distance));
  const double along = -valley->HalfWidthAt(d);
  if (along <= valley->Along(from.Position())) return from.Position();
  if (along >= valley->Along(to.Position())) return to.Position();
  return valley->base + valley->up * d + valley->direction * along;
}

// Whether the distance falls is decided from numbers that an edge shares with its twin and its neighbours, so the loops
// close whatever rounding has done to them.
class LoopWalker {
 public:
  LoopWalker(const VorDiagram &walked, double d) : diagram(walked), distance(d), used(walked.halfEdges.size()) {}

  bool StartsLoop(int halfEdge) const { return Falls(halfEdge) && !used[halfEdge]; }

  Status Walk(int first, VorLoop &loop) {
    loop.distance = distance;
    int edge = first;
    do {
      if (used[edge]) return Status::AlgorithmFailed;
      used[edge] = true;
      loop.pieces.push_back({diagram.halfEdges[edge].site, PlaceOn(diagram, edge, distance)});
      edge = vor_Twin(RiseBefore(edge));
      if (!Falls(edge)) return Status::AlgorithmFailed;
    } while (edge != first);
    return Status::Ok;
  }

 private:
  bool Falls(int halfEdge) const {
    return diagram.lowest[halfEdge / 2] < distance && StartOf(diagram, halfEdge).distance >= distance;
  }

  // The last half-edge before this one along which the distance rises. Goes backwards round the cell, at most once.
  int RiseBefore(int halfEdge) const {
    int edge = halfEdge;
    do {
      edge = diagram.halfEdges[edge].previous;
    } while (edge != halfEdge && !Falls(vor_Twin(edge)));
    return edge;
  }

  const VorDiagram &diagram;
  double distance;
  std::vector<bool> used;
};

}  // namespace

void vor_MeasureEdges(VorDiagram &diagram) {
  diagram.lowest.reserve(diagram.halfEdges.size() / 2);
  for (int i = 0; i < std::ssize(diagram.halfEdges); i += 2) diagram.lowest.push_back(LowestOn(diagram, i));
}

Status vor_FindLoops(const VorDiagram &diagram, double distance, VorLoops &loops) {
  if (!(distance > 0 && distance <= diagram.reach)) return Status::BadArgument;
  VorLoops found;
  LoopWalker walker(diagram, distance);
  for (int i = 0; i < std::ssize(diagram.halfEdges); ++i) {
    if (walker.StartsLoop(i)) QX_TRY(walker.Walk(i, found.emplace_back()));
  }
  loops = std::move(found);
  return Status::Ok;
}
