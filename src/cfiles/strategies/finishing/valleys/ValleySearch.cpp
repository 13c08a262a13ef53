#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/grid/SBuff.h"
#include "cfiles/curves/cv.h"
#include "cfiles/strategies/field/Field.h"
#include "cfiles/strategies/finishing/valleys/ValleyChains.h"
#include "cfiles/strategies/laying/Drops.h"

namespace {

constexpr double kWidestAngle = 170;
constexpr double kSharpEdgeCosine = 0.82, kParallelSine = 0.25;
constexpr int kDeepestHalving = 4, kCornerHalvings = 8;

bool IsSharp(const MeshEdge &edge) {
  const auto [a, b] = edge.triangles;
  return edge.IsLive() && a && b && a->IsLive() && b->IsLive() &&
         std::abs(Dot(a->normal, b->normal)) < kSharpEdgeCosine;
}

// The sharp edge that the tool touches. Null where the contact is on a face, or on a surface that only its facets make
// edgy.
const MeshEdge *RimTouched(const ToolPosition &position) {
  const MeshElement &element = position.element;
  if (element.kind == MeshElementKind::Edge) return IsSharp(*element.edge) ? element.edge : nullptr;
  if (element.kind != MeshElementKind::Vertex) return nullptr;
  const MeshEdge *rim = nullptr;
  const auto lean = [&](const MeshEdge &edge) { return std::abs(UnitOrZero(edge.End() - edge.Start()).z); };
  for (const MeshEdge *edge : element.vertex->Edges()) {
    if (IsSharp(*edge) && (!rim || lean(*edge) < lean(*rim))) rim = edge;
  }
  return rim;
}

// Whether the tool touches two sharp edges that meet. The rims of a groove that is too narrow for the tool don't: they
// run side by side.
bool AreOnMeetingRims(const ToolPosition &p, const ToolPosition &q) {
  const MeshEdge *a = RimTouched(p), *b = RimTouched(q);
  return a && b && Length(Cross(UnitOrZero(a->End() - a->Start()), UnitOrZero(b->End() - b->Start()))) > kParallelSine;
}

class Search {
 public:
  Search(PathRun &of, double widestAngle)
      : run(of), widestCosine(std::cos((180 - std::min(widestAngle, kWidestAngle)) * kRadiansPerDegree)) {}

  // Appends the places among the positions of a line at which the tool touches two faces. The line must still be the
  // projector's.
  void AppendCrossings(std::span<const ToolPosition> positions, LineProjector &line,
                       std::vector<ValleyPoint> &points) const {
    for (std::size_t i = 1; i < positions.size(); ++i) {
      ToolPosition p = positions[i - 1], q = positions[i];
      if (p.contactClass != ContactClass::BeforeChange || q.contactClass != ContactClass::AfterChange) continue;
      if (!p.valid || !q.valid || !Narrow(line, p, q)) continue;
      if (p.heldUp > 0 || q.heldUp > 0) continue;  // in a corner the flutes touch both sides
      if (Dot(p.normal, q.normal) > widestCosine || Distance(p.contact, q.contact) < 2 * run.tolerance) continue;
      points.push_back({p.tip.z < q.tip.z ? p.tip : q.tip, p.normal, q.normal, AreOnMeetingRims(p, q)});
    }
  }

  // Moves the corners of a line out of the part, and adds points where the line bends.
  Status Refine(ValleyLine &line) const {
    for (std::size_t i = 1; i + 2 < line.size(); ++i) {
      if (line[i].tip != line[i + 1].tip) continue;
      QX_TRY(FreeCorner(Midpoint(line[i - 1].tip, line[i + 2].tip), line[i].tip));
      line[i + 1].tip = line[i].tip;
    }
    ValleyLine refined{line.front()};
    for (const ValleyPoint &point : std::span(line).subspan(1)) QX_TRY(GoOnTo(point, kDeepestHalving, refined));
    line = std::move(refined);
    return Status::Ok;
  }

 private:
  bool Narrow(LineProjector &line, ToolPosition &p, ToolPosition &q) const {
    while (DistanceXY(p.query, q.query) > run.tolerance / 16) {
      const ToolPosition middle = proj_PositionAt(line, Midpoint(p.query, q.query));
      if (!middle.valid) return false;
      (Distance(middle.contact, p.contact) < Distance(middle.contact, q.contact) ? p : q) = middle;
    }
    return true;
  }

  // Moves a corner back towards `inner` until it is clear of the part: the legs' tangents overshoot into a wall that is
  // hollow.
  Status FreeCorner(const Vec3 &inner, Vec3 &corner) const {
    QX_TRY(path_PrepareLine(inner, corner, run.projector));
    const auto isFree = [&](const Vec3 &tip) {
      return !path_RestsAbove(tip.z + run.tolerance / 2, proj_PositionAt(run.projector, InXY(tip)));
    };
    if (isFree(corner)) return Status::Ok;
    Vec3 free = inner;
    for (int i = 0; i < kCornerHalvings; ++i) {
      const Vec3 middle = Midpoint(free, corner);
      (isFree(middle) ? free : corner) = middle;
    }
    corner = free;
    return Status::Ok;
  }

  Status GoOnTo(const ValleyPoint &to, int halvings, ValleyLine &line) const {
    const ValleyPoint from = line.back();
    const Vec3 chord = to.tip - from.tip, way = UnitOrZero(chord);
    const double sagitta = (Length(Cross(from.Direction(), chord)) + Length(Cross(to.Direction(), chord))) / 8;
    std::optional<ValleyPoint> middle;
    if (halvings > 0 && sagitta > run.tolerance / 4 && LengthXY(chord) > 2 * run.tolerance)
      QX_TRY(FindBetween(from, to, way, middle));
    if (!middle) {
      line.push_back(to);
      return Status::Ok;
    }
    QX_TRY(GoOnTo(*middle, halvings - 1, line));
    return GoOnTo(to, halvings - 1, line);
  }

  // Finds the valley between two of its points, on a short line across the middle of their chord.
  Status FindBetween(const ValleyPoint &from, const ValleyPoint &to, const Vec3 &way,
                     std::optional<ValleyPoint> &found) const {
    const Vec3 middle = Midpoint(from.tip, to.tip), across = LeftOf(to.tip - from.tip) / 2;
    std::vector<ToolPosition> positions;
    QX_TRY(path_ProjectLine(middle - across, middle + across, run.projector, positions));
    std::vector<ValleyPoint> crossings;
    AppendCrossings(positions, run.projector, crossings);
    double least = Distance(from.tip, middle);
    for (const ValleyPoint &crossing : crossings) {
      const ValleyPoint point = Dot(crossing.Direction(), way) < 0 ? crossing.Reversed() : crossing;
      if (Distance(point.tip, middle) > least || !(valley_AreAlike(point, from) || valley_AreAlike(point, to)))
        continue;
      least = Distance(point.tip, middle);
      found = point;
    }
    return Status::Ok;
  }

  PathRun &run;
  const double widestCosine;  // of the angle between the normals
};

Status CrossAllValleys(PathRun &run, const Search &search, double step, std::vector<ValleyPoint> &points) {
  ToolHeightGrid grid;
  QX_TRY(SBuff_Init(0, run.projection(), step, path_BoxWithinReach(run.projection(), 0), grid));
  ElemArray<ToolPosition> positions;
  Owned<LineProjector> projector;
  QX_TRY(proj_CreateLineProjector(run.projection(), positions, projector));
  ElemArray<TracePoint> unused;
  double linesDone = 0;
  return SBuff_CollectCrossings(*projector, unused, grid, [&](ElemArray<TracePoint> &) {
    search.AppendCrossings(positions, *projector, points);
    return path_Poll(++linesDone / (grid.rows + grid.columns), run);
  });
}

bool HasWallOnLeft(const ValleyLine &line) {
  double steeperLeft = 0;
  for (std::size_t i = 1; i < line.size(); ++i)
    steeperLeft += (line[i].right.z - line[i].left.z) * Distance(line[i - 1].tip, line[i].tip);
  return steeperLeft > 0;
}

}  // namespace

Status path_FindValleys(PathRun &run, double step, double widestAngle, std::vector<ValleyLine> &lines) {
  const Search search(run, widestAngle);
  std::vector<ValleyPoint> points;
  QX_TRY(CrossAllValleys(run, search, step, points));
  QX_TRY(valley_Chain(std::move(points), step, run.tolerance, lines));
  for (ValleyLine &line : lines) {
    QX_TRY(search.Refine(line));
    if (HasWallOnLeft(line)) valley_Reverse(line);
    QX_TRY(path_Poll(1, run));
  }
  return Status::Ok;
}
