#include "cfiles/strategies/finishing/SurfaceOffsets.h"

#include "cfiles/passes/PassCodes.h"
#include "cfiles/strategies/field/AreaBorder.h"
#include "cfiles/strategies/finishing/guided/GuidedPasses.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/strategies/laying/LiftOverPart.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"

namespace {

constexpr double kWallRise = 2;  // field steps, from one node to the next
constexpr int kSmoothings = 2;

// An area is what lies farther from the border than its `height`, and its loops are passes. Those of level 0 stand for
// the border itself.
class SurfaceOffsets {
 public:
  SurfaceOffsets(const PassLayer &passLayer, const NestNode &bounded)
      : layer(passLayer), run(layer.run), region(bounded) {}

  Status Cut() {
    QX_TRY(Sample());
    QX_TRY(path_SurfaceDistance(field, region, distances));
    for (int i = 0; i < kSmoothings; ++i) Smooth();
    FieldAreas areas;
    QX_TRY(FindAreas(areas));
    std::vector<FieldArea *> ordered = path_OrderAreas(true, areas);
    const bool inward = run.cut.cutSide == CutSide::Outside;
    if (inward) QX_TRY(CutBorder());
    if (!inward) std::ranges::reverse(ordered);
    for (std::size_t i = 0; i < ordered.size(); ++i) {
      QX_TRY(path_Poll(double(i) / ordered.size(), run));
      if (ordered[i]->level > 0) QX_TRY(CutLoops(*ordered[i]));
    }
    return inward ? Status::Ok : CutBorder();
  }

 private:
  // Off the part, and where the tool would slide down beside it, the ground is at the height of the region.
  double Ground(double tip) const { return tip >= lowestTip ? tip : std::max(tip, *layer.missHeight); }

  Status Sample() {
    const BoundingBox box = tracenest_GetNodeBoundingBox(region);
    const double step = std::max(std::min(run.job.samplingStep, run.stepover / 3), path_FinestFieldStep(run, box));
    QX_TRY(path_SampleField(kMapHeights, run.projection(), box, step, field));
    for (float &tip : field.heights) tip = static_cast<float>(Ground(tip));
    return Status::Ok;
  }

  // Smooths the distances. The shortest ways go from node to node, so that near a crease their lengths waver, and every
  // loop with them.
  void Smooth() {
    std::vector<float> smooth = distances;
    for (int i = 1; i + 1 < field.nx; ++i) {
      for (int j = 1; j + 1 < field.ny; ++j) smooth[field.IndexOf({i, j})] = MeanAround({i, j});
    }
    distances = std::move(smooth);
  }

  // The mean distance at a node and its neighbours; beside a wall or the border only the node's own.
  float MeanAround(MapNode node) const {
    const std::size_t middle = field.IndexOf(node);
    double sum = 0;
    for (const int across : {-1, 0, 1}) {
      for (const int along : {-1, 0, 1}) {
        const std::size_t at = field.IndexOf({node.i + across, node.j + along});
        const bool isBeside = distances[at] >= 0 && distances[at] < FLT_MAX &&
                              std::abs(field.heights[at] - field.heights[middle]) <= kWallRise * field.cellSize;
        if (!isBeside) return distances[middle];
        sum += distances[at] * (2 - std::abs(across)) * (2 - std::abs(along)) / 16;
      }
    }
    return static_cast<float>(sum);
  }

  Status FindAreas(FieldAreas &areas) const {
    const auto beyond = [&](double distance) {
      return path_MaskOf(field,
                         [&](std::size_t node) { return distances[node] > distance && distances[node] < FLT_MAX; });
    };
    FieldAreas outer = path_FindAreas(beyond(kOutsideRegion), field);
    for (int level = 1; !outer.empty(); ++level) {
      QX_TRY(path_Poll(0, run));
      FieldAreas inner =
          path_FindAreas(beyond(level * run.stepover), field, {.level = level, .height = level * run.stepover});
      path_RelateAreas(outer, inner);
      bslist_AppendList(FindMiddles(level, outer), areas);
      bslist_AppendList(std::exchange(outer, std::move(inner)), areas);
    }
    return Status::Ok;
  }

  // The areas half a step inside those loops that have no other loop within them.
  FieldAreas FindMiddles(int level, FieldAreas &outer) const {
    const double distance = (level - 0.5) * run.stepover;
    FieldMask mask(distances.size());
    for (const FieldArea &area : outer) {
      if (!area.below.empty()) continue;
      area.ForEachNode([&](MapNode node) { mask[field.IndexOf(node)] = distances[field.IndexOf(node)] > distance; });
    }
    FieldAreas middles = path_FindAreas(mask, field, {.level = level, .height = distance});
    path_RelateAreas(outer, middles);
    return middles;
  }

  // Finds the place at a distance from the border, on the tool's way between the nodes of an edge. That way may lead
  // over a crease or up a wall.
  Status FindPoint(const BorderEdge &edge, double distance, Vec3 &point) const {
    const Vec3 near = field.Point(edge.outside), far = field.Point(edge.inside);
    const double from = std::max(distances[field.IndexOf(edge.outside)], 0.0f),
                 to = distances[field.IndexOf(edge.inside)];
    std::vector<ToolPosition> positions;
    QX_TRY(path_ProjectLine(near, far, run.projector, positions));
    std::vector<Vec3> way{near};
    for (const ToolPosition &position : positions) {
      if (position.valid) way.push_back(InXY(position.tip) + kAxisZ * Ground(position.tip.z));
    }
    way.push_back(far);
    point = Ruler(*trace_MakePolyline(way)).At((distance - from) / (to - from));
    return Status::Ok;
  }

  Status CutLoops(const FieldArea &area) const {
    for (const EdgeLoop &edges : path_OutlineArea(area)) {
      Owned<Trace> loop = ring_Create<TracePoint>();
      for (const BorderEdge &edge : edges) {
        QX_TRY(path_Poll(0, run));
        QX_TRY(FindPoint(edge, area.height, trace_AppendPoint(*loop, {})->data.position));
      }
      ring_Append(*loop, loop->front());
      trace_Simplify(run.tolerance / 4, *loop);
      if (trace_GetLength(*loop) <= 2 * run.tolerance) continue;
      Turn(area.level, *loop);
      QX_TRY(path_LiftOverPart(run.projector, field.cellSize, *loop));
      TraceList pieces;
      bslist_Append(pass_Make(kPassCut, std::move(loop)), pieces);
      QX_TRY(path_WritePieces(run, std::move(pieces)));
    }
    return Status::Ok;
  }

  Status CutBorder() const {
    for (const Trace *boundary : tracenest_RegionBoundaries(region, region.children)) {
      const Owned<Trace> loop = trace_Copy(*boundary);
      Turn(0, *loop);
      TraceList pieces;
      QX_TRY(path_LayPass(layer, *loop, pieces));
      QX_TRY(path_WritePieces(run, std::move(pieces)));
    }
    return Status::Ok;
  }

  void Turn(int level, Trace &loop) const {
    if (path_RunsBackward(run.cut.cutDirection, level)) ring_Reverse(loop);
    path_StartNearTool(run, loop);
  }

  const PassLayer &layer;
  PathRun &run;
  const NestNode &region;
  const double lowestTip = path_LowestTip(run);
  HeightMap field;
  std::vector<float> distances;
};

}  // namespace

Status path_CutSurfaceOffsets(const PassLayer &layer, const NestNode &region) {
  return SurfaceOffsets(layer, region).Cut();
}
