#include "cfiles/strategies/roughing/RoughEntries.h"

#include <ranges>

#include "cfiles/curves/cv.h"
#include "cfiles/machining/RapidBend.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/strategies/laying/MaterialEntry.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr double kLongestWayIn = 1.5;  // step-overs, sideways through the material
constexpr int kLandingsToTry = 4;

Owned<TraceListNode> Line(MotionCode code, const Vec3 &from, const Vec3 &to) {
  return pass_Make(code, trace_MakePolyline(std::array{from, to}));
}

Vec3 At(double height, const Vec3 &place) { return {place.x, place.y, height}; }

// Whether a way is clear of material at the height of `to`.
bool IsClear(const RoughWork &work, const Vec3 &from, const Vec3 &to) {
  const double doubt = std::max(work.run.tolerance, work.skin);
  return path_HighestNear(from, to, work.material.cellSize, work.material) <= to.z + doubt;
}

// The open sides where they are clear of material. Rest material that is too thin to be cut goes on beyond the open
// sides; along a wall, it may be too thin for the field to show.
TraceList AirSidesOf(const RoughWork &work, const RoughBorder &border) {
  if (work.skin == 0) return trace_CopyTraceList(border.openSides);
  const CurveIndex walls(border.walls);
  const double step = work.part.cellSize;
  TraceList sides;
  for (const MeasuredElement &side : trace_MeasureElements(trace_TracesOf(border.openSides))) {
    const double count = std::ceil(2 * side.length / step);
    for (int i = 0; i < count; ++i) {
      const Vec3 from = Lerp(side.Start(), side.End(), i / count), to = Lerp(side.Start(), side.End(), (i + 1) / count);
      Owned<TraceListNode> piece = trace_MakeLineNode(from, to);
      if (IsClear(work, from, to) && !walls.IsNearer(*piece->trace, step)) bslist_Append(std::move(piece), sides);
    }
  }
  return sides;
}

// Whether the tool may go straight over at the higher end, with nothing above `top` in the way.
bool Joins(const PathRun &run, const Vec3 &from, const Vec3 &to, double top) {
  return run.entryExit.linkMode == LinkMode::Skim && DistanceXY(from, to) <= 2 * run.radius &&
         top <= std::max(from.z, to.z) + run.tolerance;
}

// Finds the height of what stands between two places. The field may miss a peak between its nodes, and doesn't reach as
// far as an extension may, so the tool is dropped onto the part as well.
Status FindSkimTop(RoughWork &work, const Vec3 &from, const Vec3 &to, double &top) {
  double onPart = 0;
  QX_TRY(passlink_MaxHeightAlongLine(from, to, work.run.projector, onPart));
  top = std::max({from.z, to.z, onPart, path_StandingTop(work, from, to)});
  return Status::Ok;
}

// Raises `top` to what stands under a rapid move, which the machine may bend.
Status RaiseOverBend(RoughWork &work, const Vec3 &from, const Vec3 &to, double &top) {
  const std::optional<Vec3> bend = rapid_FindBend(from, to);
  if (!bend) return Status::Ok;
  top = std::max({top, path_StandingTop(work, from, *bend), path_StandingTop(work, *bend, to)});
  return passlink_RaiseOverBend(from, to, work.run.projector, top);
}

void WriteJoin(const Vec3 &from, const Vec3 &to, ClsToolpath &toolpath) {
  if (to.z > from.z) cls_AddLinkGoto(FeedClass::Transfer, At(to.z, from), toolpath);
  cls_AddMotionType(kPassConnection, toolpath);
  cls_AddGoto(At(std::max(from.z, to.z), to), toolpath);
  if (to.z < from.z) cls_AddLinkGoto(FeedClass::Plunge, to, toolpath);
}

void WriteTransfer(const Vec3 &from, const Vec3 &to, double height, RoughWork &work) {
  ClsToolpath &toolpath = work.run.toolpath;
  cls_AddLinkGoto(FeedClass::Transfer, At(height, from), toolpath);
  cls_AddLinkGoto(FeedClass::Transfer, At(height, to), toolpath);
  const double safe = std::max(to.z, path_StandingTop(work, to, to) + work.run.linkClearance);
  if (safe < height) cls_AddLinkGoto(FeedClass::Transfer, At(safe, to), toolpath);
  if (std::min(safe, height) > to.z) cls_AddLinkGoto(FeedClass::Plunge, to, toolpath);
}

}  // namespace

RoughEntries::RoughEntries(RoughWork &roughWork, const RoughBorder &border, double materialTop)
    : work(roughWork),
      run(roughWork.run),
      region(*border.Region()),
      height(trace_FirstPosition(*region.boundary).z),
      top(materialTop),
      guard(region),
      airSides(AirSidesOf(work, border)),
      air(airSides) {
  std::vector<const Trace *> traces = trace_TracesOf(airSides);
  for (const TraceListHolder &list : region.passLists) {
    std::ranges::copy(trace_TracesOf(list.traces), std::back_inserter(traces));
  }
  elements = trace_MeasureElements(traces);
  std::vector<BoundingBox> boxes;
  for (const MeasuredElement &element : elements) boxes.push_back(element.box);
  elementBoxes = BoxIndex(boxes);
  NoteCut(airSides);
}

Status RoughEntries::path_AddRoughEntry(const TraceList &passes, std::optional<TraceList> &entry) const {
  const Trace &pass = *passes.head->trace;
  const Vec3 &start = trace_FirstPosition(pass);
  const std::optional<Vec3> tool = path_LastPosition(run);
  entry.reset();
  if (tool && Distance(*tool, start) <= kPointTolerance) entry.emplace();
  if (!entry && air.NearestTo(start).distance <= run.tolerance) QX_TRY(FromAir(pass, entry));
  if (!entry && !run.entryExit.ownStarts) QX_TRY(FromCutGround(start, entry));
  return entry ? Status::Ok : path_MakeMaterialEntry(run, region, pass, top, entry);
}

void RoughEntries::NoteCut(const TraceList &passes) {
  for (const TraceListNode &pass : passes) clear.insert(pass.trace.get());
}

Status RoughEntries::FromAir(const Trace &pass, std::optional<TraceList> &entry) const {
  const CurvePoint start = trace_GetEndPointAndTangent(TraceEnd::Start, pass);
  const Vec3 outside = start.point - InXY(start.tangent) * run.entryExit.extension;
  entry = VerticalApproach(start.point);
  if (run.entryExit.inAirType != AirEntry::Extension || !IsInAir(outside, start.point)) return Status::Ok;
  Owned<TraceListNode> extension = Line(kPassExtension, outside, start.point);
  bool collides = false;
  QX_TRY(passlink_TraceCollides(*extension->trace, run.projector, collides));
  if (!collides) bslist_Append(std::move(extension), entry.emplace());
  return Status::Ok;
}

// Whether a way comes in through the air: from outside the area, within the run's regions, and not through the material
// of another area.
bool RoughEntries::IsInAir(const Vec3 &from, const Vec3 &to) const {
  if (tracenest_ClassifyPointInRegion(from, region, region.children) != Containment::Outside) return false;
  if (!run.regions.empty() && tracenest_ClassifyPointInTree(from, run.regions) == Containment::Outside) return false;
  return IsClear(work, from, to);
}

Status RoughEntries::FromCutGround(const Vec3 &start, std::optional<TraceList> &entry) const {
  const std::vector<Vec3> landings = LandingsNear(start, kLongestWayIn * run.stepover);
  for (const Vec3 &landing : landings | std::views::take(kLandingsToTry)) {
    if (Distance(landing, start) <= kPointTolerance) {
      entry = VerticalApproach(start);
      return Status::Ok;
    }
    Owned<TraceListNode> way = Line(kPassConnection, landing, start);
    bool blocked = !guard.Holds(*way->trace);
    if (!blocked) QX_TRY(passlink_TraceCollides(*way->trace, run.projector, blocked));
    if (blocked) continue;
    entry = VerticalApproach(landing);
    bslist_Append(std::move(way), *entry);
    return Status::Ok;
  }
  return Status::Ok;
}

// The places near `start` at which the tool may come down, the nearest first.
std::vector<Vec3> RoughEntries::LandingsNear(const Vec3 &start, double reach) const {
  BoundingBox window{start, start};
  bbox_ExpandBy(window, reach);
  std::vector<int> found;
  elementBoxes.FindOverlaps(window, found);
  std::vector<Vec3> landings;
  for (const int i : found) {
    const MeasuredElement &element = elements[i];
    const bool isLifted = std::max(element.Start().z, element.End().z) > height + kPointTolerance;
    if (isLifted || !clear.contains(element.trace)) continue;
    const Vec3 foot = At(start.z, element.curve.ClosestPoint(start).point);
    if (DistanceXY(foot, start) < reach) landings.push_back(foot);
  }
  std::ranges::stable_sort(landings, {}, [&](const Vec3 &landing) { return DistanceXY(landing, start); });
  return landings;
}

// Whether the tool is so near to a point that a hop isn't worth it.
bool RoughEntries::IsWithinStep(const Vec3 &point) const {
  const std::optional<Vec3> tool = path_LastPosition(run);
  if (!tool || std::abs(tool->z - point.z) > kPointTolerance) return false;
  return DistanceXY(*tool, point) <= kPointTolerance || Joins(run, *tool, point, path_StandingTop(work, *tool, point));
}

TraceList RoughEntries::VerticalApproach(const Vec3 &point) const {
  const Vec3 above = At(std::min(point.z + run.entryExit.inAirApproachDistance, run.transferHeight), point);
  TraceList approach;
  if (above.z > point.z + kPointTolerance && !IsWithinStep(point)) {
    bslist_Append(Line(kPassVerticalEntry, above, point), approach);
  }
  return approach;
}

Status path_LinkRough(RoughWork &work, const Vec3 &target) {
  PathRun &run = work.run;
  const std::optional<Vec3> last = path_LastPosition(run);
  if (!last || Distance(*last, target) <= kPointTolerance) return Status::Ok;
  const double higherEnd = std::max(last->z, target.z);
  double height = run.transferHeight;
  if (run.entryExit.linkMode == LinkMode::Skim) {
    double top = 0;
    QX_TRY(FindSkimTop(work, *last, target, top));
    if (Joins(run, *last, target, top)) {
      WriteJoin(*last, target, run.toolpath);
      return Status::Ok;
    }
    QX_TRY(RaiseOverBend(work, *last, target, top));
    height = std::min(top + run.linkClearance, height);
  }
  WriteTransfer(*last, target, std::max(height, higherEnd), work);
  return Status::Ok;
}
