#include "cfiles/strategies/planar/curves/StackedCurves.h"

#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/levels/Ground.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/strategies/planar/part/PartWithinReach.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

double TopOf(const Trace &curve) { return trace_GetTightBox(curve).max.z; }

bool IsHigher(const Trace &curve, const Trace &other) {
  return TopOf(curve) > TopOf(other) + bs_GetTolerance(Tolerance::General);
}

bool RunTheSameWayRound(const Trace &a, const Trace &b) {
  return trace_IsClosedXY(a) && trace_IsClosedXY(b) && trace_GetOrientation(a) == trace_GetOrientation(b);
}

// Walls.

// From each element of the lower curve straight to the upper one.
struct WayUp {
  Vec3 from, to;
  double Width() const { return DistanceXY(from, to); }
};

// The ways from the lower curve to the nearest places on the upper one. Empty unless one curve runs round the other,
// and no way is wider than it is high. At a chamfer of 45 degrees, the ways are just as wide as high.
std::vector<WayUp> WaysUp(const Trace &lower, const Trace &upper) {
  const bool isInside = trace_ClassifyPoint(trace_FirstPosition(lower), upper) == Containment::Inside;
  if (!isInside && trace_ClassifyPoint(trace_FirstPosition(upper), lower) != Containment::Inside) return {};
  const double widest = TopOf(upper) - TopOf(lower) + bs_GetTolerance(Tolerance::General);
  const CurveIndex index(std::vector<const Trace *>{&upper});
  std::vector<WayUp> ways;
  for (const TraceElement &element : trace_Elements(lower)) {
    const Vec3 from = trace_ElementMidpoint(element);
    ways.push_back({from, index.NearestTo(from).foot.point});
    if (ways.back().Width() > widest) return {};
  }
  return ways;
}

// The part where it is looked at: a large one has many triangles, and few between two curves.
class PartBetween {
 public:
  explicit PartBetween(const PlanarRun &planarRun) : run(planarRun) {}

  // The triangles of the part that may lie under these ways. Null if there are none.
  Owned<Geom> Under(const std::vector<WayUp> &ways) {
    if (triangles.empty()) Prepare();
    std::set<int> found;
    for (const WayUp &way : ways) {
      BoundingBox box = bbox_Union({way.from, way.from}, {way.to, way.to});
      bbox_ExpandBy(box, way.Width());
      index.ForEachOverlap(box, [&](int i) { found.insert(i); });
    }
    std::vector<Triangle> corners;
    for (const int i : found) corners.push_back(mesh_GetTriangleCorners(*triangles[i]));
    return path25_GeomOf(corners, run);
  }

 private:
  void Prepare() {
    std::vector<BoundingBox> boxes;
    for (const Owned<Mesh> &mesh : run.job.part->meshes) {
      for (const MeshTriangle &triangle : mesh->triangles) {
        if (!triangle.IsLive()) continue;
        triangles.push_back(&triangle);
        boxes.push_back(tri_Box(mesh_GetTriangleCorners(triangle)));
      }
    }
    index = BoxIndex(boxes);
  }

  const PlanarRun &run;
  std::vector<const MeshTriangle *> triangles;
  BoxIndex index;
};

// Whether the part slopes all the way from one curve up to the other: on a step it would be level in the middle.
Status HasWallBetween(const Trace &lower, const Trace &upper, const PlanarRun &run, PartBetween &between,
                      bool &hasWall) {
  constexpr double kProbeShare = 1.0 / 16;
  hasWall = false;
  if (!IsHigher(upper, lower)) return Status::Ok;
  const std::vector<WayUp> ways = WaysUp(lower, upper);
  const double width = ways.empty() ? 0 : std::ranges::min(ways, {}, &WayUp::Width).Width();
  if (width * kProbeShare < kPointTolerance) return Status::Ok;
  const Owned<Geom> part = between.Under(ways);
  if (!part) return Status::Ok;
  Owned<Projection> projection;
  Owned<LineProjector> probe;
  QX_TRY(path25_MakeThinProbe(width * kProbeShare, run, *part, projection));
  QX_TRY(passlink_CreateProjector(*projection, probe));
  for (const WayUp &way : ways) {
    proj_SetLine(way.from, way.to, *probe);
    QX_TRY(proj_PrepareLine(*probe));
    const ToolPosition middle = proj_PositionAt(*probe, InXY((way.from + way.to) / 2));
    const double tolerance = bs_GetTolerance(Tolerance::General);
    if (!middle.valid || middle.tip.z < TopOf(lower) + tolerance || middle.tip.z > TopOf(upper) - tolerance) {
      return Status::Ok;
    }
  }
  hasWall = true;
  return Status::Ok;
}

struct JoinedWalls {
  std::map<const Trace *, double> tops;  // by the lower end
  std::set<const Trace *> upperEnds;
};

// Finds which curves are the two ends of a wall. A wall may have several slopes above each other.
Status FindJoinedWalls(const std::vector<const Trace *> &ends, const PlanarRun &run, JoinedWalls &walls) {
  std::vector<BoundingBox> boxes;
  for (const Trace *end : ends) boxes.push_back(trace_GetTightBox(*end));
  const BoxIndex index(boxes);
  std::vector<int> around;
  PartBetween between(run);
  for (std::size_t low = 0; low < ends.size(); ++low) {
    index.FindOverlaps(boxes[low], around);
    for (const int high : around) {
      if (walls.upperEnds.contains(ends[low]) || walls.upperEnds.contains(ends[high])) continue;
      bool hasWall = false;
      QX_TRY(HasWallBetween(*ends[low], *ends[high], run, between, hasWall));
      if (!hasWall) continue;
      const auto joined = walls.tops.find(ends[high]);
      double &top = walls.tops.try_emplace(ends[low], -DBL_MAX).first->second;
      top = std::max(top, joined == walls.tops.end() ? boxes[high].max.z : joined->second);
      walls.upperEnds.insert(ends[high]);
    }
  }
  return Status::Ok;
}

// Islands.

// Makes the tree of some curves what the part says that it is.
class Settler {
 public:
  explicit Settler(PlanarRun &planarRun) : run(planarRun) {}

  // The outermost curves bound areas, unless they are the outline of the part's underside.
  Status SettleAll(NestTree &tree) {
    NestTree open = std::move(tree);
    while (Owned<NestNode> area = bslist_PopHead(open)) {
      if (!area->children.empty() && IsAtBottom(*area->boundary)) {
        Dissolve(*area, open);
      } else {
        QX_TRY(Settle(*area, true));
        bslist_Append(std::move(area), tree);
      }
    }
    return Status::Ok;
  }

  std::set<const Trace *> gone;

 private:
  // Judges the curves inside an area or an island. An area's children are islands, and their children are areas again.
  Status Settle(NestNode &around, bool isArea) {
    const double rim = run.DrawnAt(*around.boundary), top = tracenest_GetNodeBoundingBox(around).max.z;
    NestTree open = std::move(around.children);
    while (Owned<NestNode> node = bslist_PopHead(open)) {
      bool stays = true;
      if (isArea) QX_TRY(JudgeIsland(*around.boundary, top, *node->boundary, stays));
      if (!isArea) QX_TRY(JudgeArea(rim, *node->boundary, stays));
      if (stays) {
        QX_TRY(Settle(*node, !isArea));
        bslist_Append(std::move(node), around.children);
      } else {
        if (!isArea) NoteDrawn(TopOf(*node->boundary), *around.boundary);
        Dissolve(*node, open);
      }
    }
    return Status::Ok;
  }

  // Notes the height of a curve that was drawn on a boss: the highest one tells where the boss's levels begin.
  void NoteDrawn(double top, const Trace &island) {
    std::optional<double> &drawnAt = run.facts[&island].drawnAt;
    if (drawnAt) drawnAt = std::max(*drawnAt, top);
  }

  void Dissolve(NestNode &node, NestTree &siblings) {
    gone.insert(node.boundary);
    bslist_AppendList(std::move(node.children), siblings);
  }

  // Decides whether a curve in an area stays as an island. It always does in the plane of the rim, or if it is as high
  // as the levels begin: at `top` or, if that is higher, at "Top (T)".
  Status JudgeIsland(const Trace &boundary, double top, Trace &curve, bool &stays) {
    if (TopOf(curve) >= std::max(top, run.TopOf(top)) - tolerance) return Status::Ok;
    Step step{};
    double beside = 0;
    QX_TRY(LookFromOutside(curve, step, beside));
    const bool isInRim = TopOf(curve) >= run.DrawnAt(boundary) - tolerance;
    if (!isInRim && step != Step::Up && !WaysUp(curve, boundary).empty()) run.facts[&boundary].wallFoot = TopOf(curve);
    stays = isInRim || step == Step::Up || (step == Step::None && !IsAtBottom(curve));
    if (!stays) return Status::Ok;
    QX_TRY(Raise(beside, curve));
    CurveFacts &facts = run.facts[&curve];
    facts.isIslandOfPart = facts.isIslandOfPart || step == Step::Up || facts.drawnAt;
    return Status::Ok;
  }

  // Decides whether a curve on an island stays as the boundary of an area. Above the foot of a boss, where the part
  // steps up, a curve is only a step of the boss.
  Status JudgeArea(double islandTop, const Trace &curve, bool &stays) {
    if (TopOf(curve) <= islandTop + tolerance) return Status::Ok;
    Step step{};
    double beside = 0;
    QX_TRY(LookFromOutside(curve, step, beside));
    stays = step != Step::Up;
    return Status::Ok;
  }

  enum class Step { Down, None, Up };

  Status LookFromOutside(const Trace &curve, Step &step, double &lowestBeside) {
    if (!probe) {
      QX_TRY(path25_MakePartProbe(run));
      QX_TRY(passlink_CreateProjector(*run.partProbe, probe));
    }
    GroundAcross across;
    QX_TRY(ground_LookAcross(curve, run.job.samplingStep, *probe, across));
    const bool leftIsInside = trace_GetOrientation(curve) != Orientation::Clockwise;
    const GroundStep up = leftIsInside ? GroundStep::UpToTheLeft : GroundStep::UpToTheRight;
    step = across.step == up ? Step::Up : across.isClear ? Step::Down : Step::None;
    lowestBeside = across.lowest;
    return Status::Ok;
  }

  bool IsAtBottom(const Trace &curve) const { return TopOf(curve) <= run.job.part->box.min.z + tolerance; }

  // Raises a curve to the top of what stands inside it. The curve may also be drawn loosely round what stands on the
  // floor.
  Status Raise(double groundBeside, Trace &curve) {
    NestNode inside;
    inside.boundary = &curve;
    double top = 0;
    QX_TRY(ground_HighestInside(inside, 0, *run.partProbe, top));
    if (top <= std::max(groundBeside, TopOf(curve)) + tolerance) return Status::Ok;
    run.facts[&curve].drawnAt = TopOf(curve);
    trace_SetZ(top, curve);
    return Status::Ok;
  }

  PlanarRun &run;
  const double tolerance = bs_GetTolerance(Tolerance::General);
  Owned<LineProjector> probe;
};

}  // namespace

void path25_KeepHighest(double tolerance, TraceList &curves) {
  const auto isReplaced = [](const Trace &curve, const Trace &twin, bool isTwinLater) {
    return IsHigher(twin, curve) || (isTwinLater && !IsHigher(curve, twin) && RunTheSameWayRound(curve, twin));
  };
  trace_DropTwins(tolerance, isReplaced, curves);
}

Status path25_JoinWallEnds(PlanarRun &run, TraceList &curves) {
  std::vector<const Trace *> closed = trace_TracesOf(curves);
  std::erase_if(closed, [](const Trace *curve) { return !trace_IsClosedXY(*curve); });
  JoinedWalls walls;
  QX_TRY(FindJoinedWalls(closed, run, walls));
  bslist_RemoveIf([&](const TraceListNode &node) { return walls.upperEnds.contains(node.trace.get()); }, curves);
  for (TraceListNode &node : curves) {
    const auto top = walls.tops.find(node.trace.get());
    if (top == walls.tops.end()) continue;
    run.facts[node.trace.get()].wallFoot = TopOf(*node.trace);
    trace_SetZ(top->second, *node.trace);
  }
  return Status::Ok;
}

Status path25_SettleIslands(PlanarRun &run, TraceList &curves) {
  Settler settler(run);
  NestTree tree = tah_NestOf(curves);
  QX_TRY(settler.SettleAll(tree));
  trace_FreeNestTree(tree);
  bslist_RemoveIf([&](const TraceListNode &node) { return settler.gone.contains(node.trace.get()); }, curves);
  return Status::Ok;
}
