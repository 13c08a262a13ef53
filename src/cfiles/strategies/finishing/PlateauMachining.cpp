#include <climits>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/strategies/field/AreaBorder.h"
#include "cfiles/strategies/finishing/Finishing.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/strategies/laying/FillArea.h"
#include "cfiles/strategies/laying/LiftOverPart.h"
#include "cfiles/strategies/laying/PassLayer.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr double kLeastSeedAngle = 0.1, kLeastSlopeAngle = 1, kSteepestAngle = 89;  // degrees

// Finding them.

// The least z that the normal of a flat face has.
double LeastUp(const MopCutParams &cut) {
  return std::cos(std::max(cut.flatAngle, kLeastSeedAngle) * kRadiansPerDegree) - kZeroTolerance;
}

bool TouchesFlatFace(const ToolPosition &position, double leastUp) {
  const auto isFlat = [&](const MeshTriangle *face) {
    return face && face->IsLive() && std::abs(face->normal.z) >= leastUp;
  };
  if (position.element.kind == MeshElementKind::Facet) return isFlat(position.element.triangle);
  return std::ranges::any_of(path_EdgesAtContact(position),
                             [&](const MeshEdge *edge) { return std::ranges::any_of(edge->triangles, isFlat); });
}

// For each node of a plateau, how far the tip may rise or fall to the next one there; 0 for the others.
using Rises = std::vector<float>;

// How far a plateau may rise from each node to the next; 0 where the substitute tool doesn't rest as on a flat face. A
// plateau goes on as that face slopes, or twice so steeply, for the face may be curved: a level floor ends where a
// fillet begins.
Rises RisesOnFlats(const HeightMap &field, double leastUp, double levelRise) {
  Rises rises(field.heights.size());
  for (std::size_t node = 0; node < rises.size(); ++node) {
    const Vec3 &up = field.normals[node];
    if (!(field.cellFlags[node] & kCellValid) || up.z < leastUp) continue;
    rises[node] = static_cast<float>(levelRise + 2 * field.cellSize * LengthXY(up) / up.z);
  }
  return rises;
}

// The same rises, but only for nodes from which a plateau may spread. Beside the part, the tool still rests on the
// part's outline. No plateau begins there, unless the tool finds nothing else to rest on: the floor of a counterbore
// may be only a rim round its through hole.
Rises SeedsOf(const HeightMap &field, double leastUp, double levelRise) {
  Rises rises = RisesOnFlats(field, leastUp, levelRise);
  const FieldMask mask = path_MaskOf(field, [&](std::size_t node) { return rises[node] > 0; });
  const auto together = [&](std::size_t a, std::size_t b) {
    return std::abs(field.heights[a] - field.heights[b]) <= std::max(rises[a], rises[b]);
  };
  for (const FieldArea &area : path_FindAreas(mask, field, {.together = together})) {
    std::vector<std::size_t> onOutline;
    area.ForEachNode([&](MapNode node) {
      if (field.cellFlags[field.IndexOf(node)] & kCellOnSilhouette) onOutline.push_back(field.IndexOf(node));
    });
    if (std::ssize(onOutline) == area.nodeCount) continue;
    for (const std::size_t node : onOutline) rises[node] = 0;
  }
  return rises;
}

// Spreads the plateaus to neighbouring nodes, in so many rounds. Each step may go as far up or down as the node where
// the plateau began allows, and no farther than `largestRise`.
void Spread(int rounds, double largestRise, const HeightMap &field, Rises &rises) {
  struct Reached {
    MapNode node;
    float rise;
  };
  std::vector<Reached> front, next;
  const auto reach = [&](MapNode from) {
    const float rise = rises[field.IndexOf(from)];
    for (const MapNode to :
         {MapNode{from.i - 1, from.j}, {from.i + 1, from.j}, {from.i, from.j - 1}, {from.i, from.j + 1}}) {
      if (to.i < 0 || to.j < 0 || to.i >= field.nx || to.j >= field.ny || rises[field.IndexOf(to)] > 0) continue;
      if (std::abs(field.Height(to) - field.Height(from)) <= std::min<double>(rise, largestRise))
        next.push_back({to, rise});
    }
  };
  for (int i = 0; i < field.nx; ++i) {
    for (int j = 0; j < field.ny; ++j) {
      if (rises[field.IndexOf({i, j})] > 0) reach({i, j});
    }
  }
  for (int round = 0; round < rounds && !next.empty(); ++round) {
    front.clear();
    for (const Reached &reached : std::exchange(next, {})) {
      if (std::exchange(rises[field.IndexOf(reached.node)], reached.rise) == 0) front.push_back(reached);
    }
    for (const Reached &reached : front) reach(reached.node);
  }
}

class Plateaus {
 public:
  explicit Plateaus(PathRun &pathRun)
      : run(pathRun),
        step(path_ChooseFieldStep(run, run.job.samplingStep, run.projection().geom->box)),
        slopeRise(step * std::tan(std::clamp(run.cut.flatAngle, kLeastSlopeAngle, kSteepestAngle) * kRadiansPerDegree)),
        largestRise(slopeRise + run.tolerance) {}

  Status Cut() {
    FieldAreas areas;
    QX_TRY(Find(areas));
    const std::vector<FieldArea *> ordered = path_OrderAreas(false, areas);
    double nodeCount = 0, nodesDone = 0;
    for (const FieldArea *area : ordered) nodeCount += area->nodeCount;
    for (FieldArea *area : ordered) {
      nodesDone += area->nodeCount;
      path_BeginPhase(nodesDone / nodeCount, run);
      QX_TRY(CutArea(*area));
    }
    return Status::Ok;
  }

 private:
  Status Find(FieldAreas &areas) {
    const BoundingBox box = path_BoxWithinReach(run.projection(), 0);
    const double substituteRadius = run.projection().tool->radius;
    QX_TRY(path_SampleField(kMapHeights | kMapNormals, run.projection(), box, step, field));
    Rises rises = SeedsOf(field, LeastUp(run.cut), path_FreeLimit(run, 0));
    QX_TRY(path_SwitchProjection(run));
    QX_TRY(path_SampleField(kMapHeights, run.projection(), box, step, field));
    for (std::size_t node = 0; node < rises.size(); ++node) {
      if (field.heights[node] == kNoTip) rises[node] = 0;
    }

    // The tool is thinner than its substitute: it gets nearer to the walls, and farther into gaps.
    const double thinner = std::max(substituteRadius - run.projection().tool->radius, 0.0);
    Spread(INT_MAX, run.tolerance / 100, field, rises);
    Spread(static_cast<int>(std::ceil(thinner / step + 1)), DBL_MAX, field, rises);
    FieldMask mask = path_MaskOf(field, [&](std::size_t node) { return rises[node] > 0; });
    path_MarkRegionNodes(run, field, mask);
    const auto together = [&](std::size_t a, std::size_t b) {
      return std::abs(field.heights[a] - field.heights[b]) <= largestRise;
    };
    areas = path_FindAreas(mask, field, {.together = together});
    return Status::Ok;
  }

  // Finds the edge of a plateau. On sloping ground the wall is looked for as high as the next node might lie.
  BorderFinder EdgeFinder(bool isLevel) {
    return [this, isLevel](MapNode inside, MapNode outside, std::optional<BorderPoint> &found) {
      const double height = field.Height(inside) + (isLevel ? 0 : slopeRise);
      if (field.Height(outside) > path_FreeLimit(run, height)) {
        QX_TRY(path_BisectFree(run, height, field.Point(inside), field.Point(outside), found));
      }
      if (!found) found = BorderPoint{.point = field.Point(inside), .onNode = true};
      return Status::Ok;
    };
  }

  // Looks for a place in the area where the tool touches a flat face: a flat end rests level on a peak or a ridge, too.
  Status LookForFlatFace(const FieldArea &area, bool &found) {
    for (const FieldSpan &span : area.spans) {
      QX_TRY(path_Poll(0, run));
      QX_TRY(path_PrepareLine(field.Point({span.column, span.firstRow}), field.Point({span.column, span.lastRow}),
                              run.projector));
      for (int row = span.firstRow; row <= span.lastRow && !found; ++row) {
        const ToolPosition rest = proj_PositionAt(run.projector, path_PlaceOf({span.column, row}, 0, field));
        found = rest.valid && TouchesFlatFace(path_WithNearestContact(rest, run.projector), LeastUp(run.cut));
      }
      if (found) break;
    }
    return Status::Ok;
  }

  Status CutArea(const FieldArea &area) {
    QX_TRY(path_Poll(0, run));
    bool hasFace = false;
    QX_TRY(LookForFlatFace(area, hasFace));
    if (!hasFace) return Status::Ok;
    BoundingBox tips;
    area.ForEachNode([&](MapNode node) { bbox_AddPoint(tips, field.Point(node)); });
    const bool isLevel = bbox_Size(tips).z <= run.tolerance / 5;
    TraceList loops;
    QX_TRY(path_TraceArea(run, area, field, {EdgeFinder(isLevel)}, loops));
    const Vec3 size = bbox_Size(trace_GetBoundingBox(*loops.head->trace));
    // What the tool cuts there is wider by its flat end: also a nook in which it hardly moves may be worth it.
    if (std::max(size.x, size.y) + 2 * TPOS_EndOf(*run.tool).flatRadius < run.stepover) return Status::Ok;
    AreaRegion region = path_RegionOf(loops, tips.min.z);
    QX_TRY(path_FillArea(run.cut.pattern, path_FinishingReach(run), run, region.tree));
    if (region.tree.empty()) return Status::Ok;
    const List<TraceListHolder> &lists = region.tree.head->passLists;
    const double count = bslist_Count(lists);
    int done = 0;
    for (const TraceListHolder &list : lists) {
      QX_TRY(CutPasses(list.traces, tips.min.z, isLevel));
      QX_TRY(path_Poll(++done / count, run));
    }
    return Status::Ok;
  }

  Status CutPasses(const TraceList &passes, double floor, bool isLevel) {
    TraceList pieces;
    if (isLevel) {
      pieces = path_JoinPasses(run, passes);
      for (TraceListNode &piece : pieces) QX_TRY(path_LiftOverPart(run.projector, 2 * run.tolerance, *piece.trace));
    } else {
      QX_TRY(path_LayOnFloor(run, floor, passes, pieces));
    }
    path_ClipToRegions(run, pieces);
    return path_WritePieces(run, std::move(pieces));
  }

  PathRun &run;
  const double step;
  const double slopeRise, largestRise;  // from one node of a plateau to the next
  HeightMap field;
};

}  // namespace

Status path_PlateauMachining(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Plateau Machining", job, RegionNeed::Optional, toolpath, [](PathRun &run) {
    QX_TRY(path_SetStepover(run));
    QX_TRY(Plateaus(run).Cut());
    return path_LinkRun(true, run);
  });
}
