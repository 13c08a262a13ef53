#include "cfiles/strategies/planar/part/PartInTheWay.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/strategies/planar/part/PartWithinReach.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// Whether the tool can be compared with the part, which is done from above. A tool that undercuts is meant to go under
// lips of the part, but from above it would meet them all. So its passes just keep to their curves.
bool CanBeJudged(const MillToolRecord &tool) {
  double radius = 0;
  return !MTOOL_Undercuts(tool.shape) && MTOOL_CutRadiusAtHeight(tool, 0, radius) == Status::Ok;
}

// The allowance with which the tool is dropped onto the part. It is smaller by the tolerance than what is to be left: a
// pass along a wall must not count as touching the wall, though the part may have fewer chords than the curve.
double AllowanceOf(const PlanarRun &run) { return run.stock - run.tolerance; }

// Copies of the outlines of the ground that a region may reach.
TraceList OutlinesAt(const TraceList &region, const TraceList &ground) {
  const BoundingBox box = trace_GetListBoundingBox(region);
  TraceList near;
  for (const TraceListNode &outline : ground) {
    if (bbox_Overlaps2D(trace_GetTightBox(*outline.trace), box)) trace_AppendToList(trace_Copy(*outline.trace), near);
  }
  return near;
}

// The same place with the whole part around it, not only what is within reach of its curve: round what is in its way,
// the tool may have to go farther.
ToolPlace Whole(ToolPlace place) {
  place.curve = nullptr;
  return place;
}

// The lower end comes first.
using UpOrDown = std::pair<Vec3, Vec3>;

// Whether the tool's head goes under lips that its own cuts leave. On a line, a level that is deeper than the head is
// high leaves lips beside the narrower neck. Elsewhere, levels that are no deeper than the flutes clear the head's way.
bool GoesUnderOwnLips(const PlanarRun &run) {
  const double widestAt = MTOOL_HeadHeight(run.job.tool);
  const double deepest = run.runsOnCurves ? widestAt : std::max(widestAt, run.job.tool.fluteLength);
  return run.depths.deepestLevel > deepest + kPointTolerance;
}

// Whether the head may meet the block on its way up or down. Over the part, the part's shape tells what the head gets
// through: a pocket may have been cut elsewhere.
bool MayMeetBlock(const UpOrDown &way, const PlanarRun &run) {
  const auto &[lower, upper] = way;
  const JobBoxes &boxes = run.job.boxes;
  BoundingBox near = boxes.stock;
  bbox_ExpandBy(near, run.radius);
  return bbox_IsValid(boxes.stock) && upper.z - lower.z > kPointTolerance && lower.z < boxes.stock.max.z &&
         bbox_ContainsPoint2D(lower, near) &&
         (run.job.part ? !bbox_ContainsPoint2D(lower, boxes.part) : GoesUnderOwnLips(run));
}

// Whether the tool's head may go under lips. The head of a face mill with a thinner shank does so only if one level is
// deeper than the head is high: else the levels above have cleared its way.
bool GoesUnderLips(const PlanarRun &run) {
  const MillToolRecord &tool = run.job.tool;
  return MTOOL_Undercuts(tool.shape) || run.depths.deepestLevel > MTOOL_HeadHeight(tool) + kPointTolerance;
}

// Finds out whether any of the ways leads through the block as it still stands: earlier operations may have cleared the
// place.
Status FindWayInBlock(const std::vector<UpOrDown> &ways, const PlanarRun &run, bool &isInBlock) {
  const StandingStock *standing = nullptr;
  if (!ways.empty() && run.job.findStanding) QX_TRY(run.job.findStanding(standing));
  if (!standing || !standing->IsKnown()) return Status::Ok;
  const double leeway = standing->map.cellSize;
  isInBlock = std::ranges::any_of(ways, [&](const UpOrDown &way) {
    const double top = standing_TopUnder(*standing, run.radius, way.first) - leeway;
    return top > way.first.z && top <= way.second.z;
  });
  return Status::Ok;
}

}  // namespace

PartInTheWay::Grounds &PartInTheWay::GroundsFor(const ToolPlace &place) {
  const auto found = grounds.find(place.curve);
  if (found != grounds.end()) return found->second;
  constexpr Vec3 kFarthest{DBL_MAX, DBL_MAX, DBL_MAX};
  BoundingBox area{-kFarthest, kFarthest};
  if (place.curve) {
    area = trace_GetTightBox(*place.curve);
    bbox_ExpandBy(area, path25_ReachOf(run));
  }
  Grounds &made = grounds.try_emplace(place.curve, ClosedGround(area, run), ClosedGround(area, run)).first->second;
  if (!CanBeJudged(run.job.tool)) return made;
  if (!higher) higher = path25_TrianglesAbove(std::min(run.lowestCurve, countsFrom), run);
  for (const Triangle &corners : *higher) made.all.Add(corners);
  for (const Triangle &corners : partApart) made.apart.Add(corners);
  return made;
}

void PartInTheWay::AppendApart(ToolPlace place, std::vector<GroundBorder> &borders) {
  ClosedGround &apart = GroundsFor(place).apart;
  place.partFrom = apart.Box().min.z - 2 * run.tolerance;
  place.hair = 0;
  apart.AppendBorders(place, borders);
}

const std::vector<GroundBorder> &PartInTheWay::BordersAt(const ToolPlace &place) {
  const auto [found, isNew] = bordersByPlace.try_emplace(place);
  if (!isNew) return found->second;
  GroundsFor(place).all.AppendBorders(place, found->second);
  AppendApart(place, found->second);
  return found->second;
}

Status PartInTheWay::Grow(const GroundBorder &border, const TraceList *&ground) {
  ground = border.core;
  if (border.margin <= kPointTolerance) return Status::Ok;
  const auto [found, isNew] = grown.try_emplace({border.core, border.margin});
  ground = &found->second;
  if (!isNew) return Status::Ok;
  TraceList made;
  QX_TRY(traceoffset_OffsetRegion(-border.margin, run.tolerance / 2, trace_TracesOf(*border.core), {}, made));
  traceoffset_SetClass(kPointClass1, made);
  found->second = std::move(made);
  return Status::Ok;
}

BoundingBox PartInTheWay::Box() {
  const Grounds &whole = GroundsFor({});
  return bbox_Union(whole.all.Box(), whole.apart.Box());
}

bool PartInTheWay::MayGrow(const ToolPlace &place) {
  const Grounds &near = GroundsFor(place);
  return !near.apart.IsEmpty() || !underLines.empty() || near.all.MayGrow(place);
}

bool PartInTheWay::IsInTheWay(const ToolPlace &place, const TraceList &traces) {
  return std::ranges::any_of(BordersAt(place), [&](const GroundBorder &border) { return border.IsNear(traces); });
}

bool PartInTheWay::IsInTheWay(const ToolPlace &place, const Trace &trace) {
  TraceList traces;
  trace_AppendToList(trace_Copy(trace), traces);
  return IsInTheWay(place, traces);
}

bool PartInTheWay::IsApartOnWay(const ToolPlace &place, const TraceList &passes) {
  std::vector<GroundBorder> borders;
  AppendApart(place, borders);
  return std::ranges::any_of(borders, [&](const GroundBorder &border) { return border.IsOnWay(passes); });
}

Status PartInTheWay::KeepOff(const ToolPlace &place, TraceList &region, bool &byShank) {
  if (!IsInTheWay(place, region)) return Status::Ok;
  for (const GroundBorder &border : BordersAt(Whole(place))) {
    if (region.empty() || !border.IsNear(region)) continue;
    const TraceList *ground = nullptr;
    TraceList kept;
    QX_TRY(Grow(border, ground));
    QX_TRY(traceoffset_SubtractKeepingSlots(run.tolerance / 2, region, OutlinesAt(region, *ground), kept));
    region = std::move(kept);
    byShank = byShank || border.byShank;
  }
  return Status::Ok;
}

Status PartInTheWay::KeepPassesOff(const ToolPlace &place, TraceList &passes, bool &byShank) {
  if (!IsInTheWay(place, passes)) return Status::Ok;
  for (const GroundBorder &border : BordersAt(Whole(place))) {
    if (passes.empty() || !border.IsNear(passes)) continue;
    const TraceList *ground = nullptr;
    QX_TRY(Grow(border, ground));
    const auto isFree = [&](const Vec3 &middle) { return !path25_IsInRegion(middle, *ground); };
    TraceProfile_KeepPieces(*ground, isFree, passes);
    byShank = byShank || border.byShank;
  }
  return Status::Ok;
}

double PartInTheWay::RoomAround(const Vec3 &axis, double cleared, const ToolPlace &place, double wanted,
                                bool &byShank) {
  double room = wanted;
  for (const GroundBorder &border : BordersAt(place)) {
    const CoveredArea &area = *border.area;
    const double nearest = path25_IsInRegion(axis, area.outlines) ? 0 : area.index.NearestTo(axis).distance;
    const double free = std::max(nearest, cleared) - border.distance;
    if (free >= room) continue;
    room = free;
    byShank = byShank || border.byShank;
  }
  return room;
}

bool PartInTheWay::IsEnteredBy(const Trace &lead, const Vec3 &onPass, const ToolPlace &place) {
  if (!run.job.part) return false;
  if (IsInTheWay(place, lead)) return true;
  if (!underLeads) {
    const double lowest = path25_LowestLevel(run);
    // Where that fails the curves alone tell.
    const std::vector<Triangle> above = path25_TrianglesOnWaysAbove(lowest + run.tolerance, run);
    (void)underLeads.emplace().Prepare(above, lowest, AllowanceOf(run), run);
  }
  return underLeads->EntersMoreOnLead(lead, onPass);
}

Status PartInTheWay::KeepLinesOff(double partFrom, TraceList &lines, HeldOff &heldOff) {
  const auto [found, isNew] = underLines.try_emplace(partFrom);
  const double lowest = std::min(partFrom, run.TopOf(partFrom)) - run.cut.roughDepth - run.cut.finishDepth;
  if (isNew) QX_TRY(found->second.Prepare(ApartOrAbove(partFrom), lowest, AllowanceOf(run), run));
  return found->second.KeepLinesOff(lines, heldOff);
}

Status PartInTheWay::FindWayThrough(const ClsToolpath &toolpath, WayThrough &through) const {
  through = WayThrough::Air;
  if (!GoesUnderLips(run)) return Status::Ok;
  ToolOnPart head;
  QX_TRY(head.Prepare(path25_TrianglesOnWaysAbove(-DBL_MAX, run), -DBL_MAX, -run.tolerance, run));
  std::vector<UpOrDown> inBlock;
  CLSStepper stepper = CLSStepper_Create(toolpath);
  while (CLSStepper_Step(stepper)) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const Vec3 &from = stepper.previous.position, &to = stepper.current.position;
    if (head.GoesThrough(from, to)) {
      through = WayThrough::Part;
      return Status::Ok;
    }
    const UpOrDown way = std::minmax(from, to, [](const Vec3 &a, const Vec3 &b) { return a.z < b.z; });
    if (MayMeetBlock(way, run)) inBlock.push_back(way);
  }
  QX_TRY(stepper.status);
  bool isInBlock = false;
  QX_TRY(FindWayInBlock(inBlock, run, isInBlock));
  if (isInBlock) through = WayThrough::Block;
  return Status::Ok;
}

Owned<Geom> PartInTheWay::UnderLinks() const { return path25_GeomOf(ApartOrAbove(countsFrom), run); }

std::vector<Triangle> PartInTheWay::ApartOrAbove(double height) const {
  std::vector<Triangle> triangles = path25_TrianglesOnWaysAbove(height + run.tolerance, run);
  triangles.insert(triangles.end(), partApart.begin(), partApart.end());
  return triangles;
}
