#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cv.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/strategies/field/AreaBorder.h"
#include "cfiles/strategies/finishing/Contours.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/strategies/laying/FillArea.h"
#include "cfiles/strategies/laying/MaterialEntry.h"
#include "cfiles/strategies/laying/PassLayer.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"

namespace {

// In step-overs. A contour is exact to the tolerance, but the passes beside it only share out the ground: followed that
// closely they would be all short blocks.
constexpr double kPassSlack = 0.02;
// A corner of 90 degrees needs no spur of its own, for which the tool would have to be lifted.
constexpr double kReach = 0.71;

// The distance up to which the tool stays down between two passes. Over ground that is cut already, this takes no
// longer than a lift with its leads, which go at the engage feed.
double WorthALift() { return bs_IsMetric() ? 50 : 2; }

// The ground between two levels.
struct Band {
  double low, high;
};

// Finds the lower edge of the band between a place in the band and a place below it.
Status FindLowerEdge(const Band &band, Vec3 in, Vec3 out, PathRun &run, std::optional<BorderPoint> &found) {
  QX_TRY(path_PrepareLine(in, out, run.projector));
  while (DistanceXY(in, out) >= run.tolerance / 16) {
    const Vec3 middle = Midpoint(in, out);
    (path_IsFree(run, band.low, proj_PositionAt(run.projector, InXY(middle))) ? out : in) = middle;
  }
  found = BorderPoint{in};
  return Status::Ok;
}

// Finds the edges of a band. The upper edge is traced as a wall, so that no pass near it gets onto the top of a wall.
BorderFinder EdgeFinder(const Band &band, const HeightMap &field, PathRun &run) {
  return [band, &field, &run](MapNode inside, MapNode outside, std::optional<BorderPoint> &found) {
    const Vec3 in = path_PlaceOf(inside, band.high, field), out = path_PlaceOf(outside, band.high, field);
    if (field.Height(outside) > path_FreeLimit(run, band.high)) return path_BisectFree(run, band.high, in, out, found);
    return FindLowerEdge(band, in, out, run, found);
  };
}

// The edges of an area between two levels. The contours have cut there already, so lines of passes that lie on an edge
// are left out.
class Borders {
 public:
  Borders(const TraceList &loops, double within) : tolerance(within) {
    std::vector<BoundingBox> boxes;
    for (const TraceListNode &loop : loops) {
      for (const TraceElement &line : trace_Elements(*loop.trace)) {
        lines.emplace_back(line.Start(), line.End());
        bbox_ExpandBy(boxes.emplace_back(cv_BoxOfTwoPoints(line.Start(), line.End())), tolerance);
      }
    }
    index = BoxIndex(boxes);
  }

  bool Hold(const Vec3 &point) const {
    bool found = false;
    index.ForEachOverlap({point, point}, [&](int i) {
      found = found || cv_ClosestPointOnSegment2D(point, lines[i].first, lines[i].second).distance <= tolerance;
    });
    return found;
  }
  bool Hold(const TraceElement &line) const {
    return Hold(line.Start()) && Hold(line.End()) && Hold(Midpoint(line.Start(), line.End()));
  }

 private:
  const double tolerance;
  std::vector<std::pair<Vec3, Vec3>> lines;
  BoxIndex index;
};

TraceList WithoutBorders(const Borders &borders, const TraceList &polylines) {
  TraceList kept;
  for (const TraceListNode &pass : polylines) {
    Trace *stretch = nullptr;
    for (const TraceElement &line : trace_Elements(*pass.trace)) {
      if (borders.Hold(line)) {
        stretch = nullptr;
      } else if (stretch) {
        trace_AppendPoint(*stretch, line.End());
      } else {
        stretch = bslist_Append(trace_MakeLineNode(line.Start(), line.End()), kept)->trace.get();
      }
    }
  }
  return kept;
}

struct Piece {
  const NestNode *region;
  Owned<TraceListNode> pass;
};

// Takes the piece that begins nearest to the tool. If cuts may run both ways, a piece whose end is nearer is turned
// round. If the tool must be lifted, takes the first piece as it was made: a ramp finds more room outside than at the
// inner end.
Piece TakeNext(const PathRun &run, std::vector<Piece> &pieces) {
  const std::optional<Vec3> tool = path_LastPosition(run);
  const bool turns = run.cut.cutDirection == CutDirection::Mixed;
  const auto distanceTo = [&](const Vec3 &end) { return tool ? Distance(*tool, end) : DBL_MAX; };
  const auto distance = [&](const Piece &piece) {
    const Trace &pass = *piece.pass->trace;
    const double toStart = distanceTo(trace_FirstPosition(pass));
    return turns ? std::min(toStart, distanceTo(trace_LastPosition(pass))) : toStart;
  };
  auto next = std::ranges::min_element(pieces, {}, distance);
  const bool isNear = distance(*next) <= WorthALift();
  if (!isNear) next = pieces.begin();
  Piece taken = std::move(*next);
  pieces.erase(next);
  Trace &pass = *taken.pass->trace;
  if (isNear && distanceTo(trace_LastPosition(pass)) < distanceTo(trace_FirstPosition(pass)) && turns) {
    ring_Reverse(pass);
  }
  return taken;
}

// Writes a piece, with a ramp if the tool has to come down.
Status WriteWithEntry(Piece piece, PathRun &run) {
  const Trace &pass = *piece.pass->trace;
  bool isJoined = false;
  QX_TRY(path_CanJoin(run, trace_FirstPosition(pass), WorthALift(), isJoined));
  std::optional<TraceList> entry;
  if (!isJoined) QX_TRY(path_MakeMaterialEntry(run, *piece.region, pass, trace_GetBoundingBox(pass).max.z, entry));
  TraceList passes = std::move(entry).value_or(TraceList());
  bslist_Append(std::move(piece.pass), passes);
  return path_WritePieces(run, std::move(passes), WorthALift());
}

Status FillArea(const Band &band, const FieldArea &area, const HeightMap &field, PathRun &run) {
  TraceList loops;
  QX_TRY(path_TraceArea(run, area, field, {EdgeFinder(band, field, run)}, loops));
  trace_SimplifyTraceList(kPassSlack * run.stepover, loops);
  AreaRegion region = path_RegionOf(loops, band.high);
  QX_TRY(path_FillArea(CutPattern::Offset, kReach * run.stepover + run.tolerance, run, region.tree));
  const Borders borders(loops, run.tolerance);
  std::vector<Piece> pieces;
  for (const NestNode &node : region.tree) {
    for (const TraceListHolder &list : node.passLists) {
      TraceList joined = path_JoinPasses(run, list.traces);
      trace_SimplifyTraceList(kPassSlack * run.stepover, joined);
      TraceList passes = WithoutBorders(borders, joined), laid;
      path_ClipToRegions(run, passes);
      QX_TRY(path_LayPass({run, band.low}, passes, laid));
      while (Owned<TraceListNode> pass = bslist_PopHead(laid)) pieces.push_back({&node, std::move(pass)});
    }
  }
  while (!pieces.empty()) QX_TRY(WriteWithEntry(TakeNext(run, pieces), run));
  return Status::Ok;
}

// Whether an area in a band may be wider than a step-over. Beside a steep wall most areas aren't: there the nodes lie
// in specks and strings, between contours that are close together.
bool MayBeWiderThanAStep(const FieldArea &area, const HeightMap &field, const PathRun &run) {
  const int across = std::min(area.high.i - area.low.i, area.high.j - area.low.j) + 2;
  return across * field.cellSize > run.stepover;
}

}  // namespace

Status path_FillBetweenLevels(PathRun &run, const HeightMap &field, std::span<const double> heights) {
  for (std::size_t level = 0; level < heights.size(); ++level) {
    const double above = run.cut.useGivenZ ? std::min(run.cut.givenZ, field.box.zMax) : field.box.zMax;
    const Band band{heights[level], level == 0 ? above : heights[level - 1]};
    const double low = path_FreeLimit(run, band.low), high = path_FreeLimit(run, band.high);
    const auto isInBand = [&](std::size_t node) { return field.heights[node] > low && field.heights[node] <= high; };
    FieldAreas areas = path_FindAreas(path_MaskOf(field, isInBand), field, {.height = band.high});
    bslist_RemoveIf([&](const FieldArea &area) { return !MayBeWiderThanAStep(area, field, run); }, areas);
    for (const FieldArea *area : path_OrderAreas(false, areas)) {
      QX_TRY(path_Poll(double(level) / heights.size(), run));
      QX_TRY(FillArea(band, *area, field, run));
    }
    QX_TRY(path_Poll((level + 1.0) / heights.size(), run));
  }
  return Status::Ok;
}
