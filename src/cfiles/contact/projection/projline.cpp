/*
 * Lays a line onto the part in stages that must follow one another. Setting it flattens the ends
 * and discards what was found for the line before; preparing it gathers the offsets near it into
 * tip segments and an index; drops, cut searches and bisections then read that index. The walk
 * gets these functions as rules and chooses the points itself. A shank has a nested projector on
 * the same line, and its result is merged into each drop.
 */
#include "cfiles/contact/projection/projline.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/drop/TPOSCut.h"

namespace {

constexpr double kStandInLength = 0.001;  // of the line that is prepared for a single point
constexpr int kMaxHalvings = 64;          // beyond them no double lies between the ends

// The rules hold the projector by reference, so they may be used only while it lives.
WalkRules RulesFor(LineProjector &projector) {
  const auto drop = [&projector](ToolPosition &position) {
    proj_DropAtPoint(projector, position);
    return Status::Ok;
  };
  const auto findCut = [&projector](const ToolPosition &from, const ToolPosition &to) {
    return proj_FindCut(projector, from, to, projector.projection->tolerances.Mean());
  };
  return {.tolerance = projector.projection->tolerances.Mean(),
          .step = MTOOL_ProjectionStep(*projector.projection->tool),
          .drop = drop,
          .refinement = proj_LineRefineTest,
          .isChange = proj_IsContactChange,
          .findMissed = findCut};
}

// The shank.

Status PrepareShank(LineProjector &projector) {
  const ShankProjection *shank = projector.projection->shank.get();
  if (!shank) projector.shank.reset();
  if (!shank) return Status::Ok;
  if (!projector.shank) projector.shank = MakeOwned<LineProjector>();
  // Set anew at each preparation, because a rebuild of the projection may have replaced its shank.
  projector.shank->projection = shank->projection.get();
  // A projector made just now has no line yet, so the line is set here too, although proj_SetLine
  // passes it on to an existing one.
  proj_SetLine(projector.start, projector.end, *projector.shank);
  return proj_PrepareLine(*projector.shank);
}

// The position of the shank while the tool is at this one.
ToolPosition OfShank(ToolPosition position, const LineProjector &projector) {
  position.tip.z += projector.projection->shank->height;
  return position;
}

// Lets the shank decide where it stops the tool higher than the flutes do. With a height of 20 and
// the shank resting at 25, the tip can't go below 5; if the flutes alone would let it down to 3,
// it ends at 5 and is held up by 2.
void HoldUpByShank(LineProjector &projector, ToolPosition &position) {
  const ToolPosition shank = proj_PositionAt(*projector.shank, position.query);
  const auto &[part, projection, height, lowestTip] = *projector.projection->shank;
  const double tip = shank.tip.z - height;
  // Where the flutes touch nothing, the shank counts only above lowestTip, since farther down its
  // copy of the part may be incomplete.
  if (!shank.valid || tip <= (position.valid ? position.tip.z : lowestTip) + kPointTolerance) return;
  // Must come before the next two lines, which overwrite the validity and the tip that it reads.
  position.heldUp = position.valid ? tip - position.tip.z : DBL_MAX;
  position.valid = true;
  position.tip = {shank.tip.x, shank.tip.y, tip};
  position.contact = shank.contact;
  position.normal = shank.normal;
  // The shank was dropped onto its own copy of the part, so no element is given for the contact.
  position.element = {};
}

ToolPosition PositionBetween(const ToolPosition &a, const ToolPosition &b, LineProjector &projector) {
  return proj_PositionAt(projector, Midpoint(a.query, b.query));
}

}  // namespace

void proj_FreeLineProjector(LineProjector *&projector) { delete std::exchange(projector, nullptr); }

// The owner gets the new projector only after the refresh has succeeded; until then it keeps the
// one it had.
Status proj_CreateLineProjector(Projection &projection, PositionSink append, std::function<void()> reset,
                                Owned<LineProjector> &projector) {
  if (projection.mode != ProjectionMode::Grid) return Status::BadArgument;
  QX_TRY(proj_Refresh(projection));
  projector.reset(new LineProjector{&projection, std::move(append), std::move(reset)});
  return Status::Ok;
}

Status proj_CreateLineProjector(Projection &projection, ElemArray<ToolPosition> &positions,
                                Owned<LineProjector> &projector) {
  // Called by proj_SetLine, so the array starts empty for each line, while several stretches of
  // one line add up in it.
  const auto clear = [&positions] { array_Clear(positions); };
  return proj_CreateLineProjector(projection, proj_AppendTo(positions), clear, projector);
}

PositionSink proj_AppendTo(ElemArray<ToolPosition> &positions) {
  return [&positions](const ToolPosition &position) {
    array_Append(position, positions);
    return Status::Ok;
  };
}

void proj_SetLine(const Vec3 &start, const Vec3 &end, LineProjector &projector) {
  const Vec3 from = InXY(start), to = InXY(end);  // the arguments may be the projector's own
  projector.start = from;
  projector.end = to;
  projector.length = Distance(from, to);
  projector.direction = UnitOrZero(to - from, kZeroTolerance);
  // Emptied here and not only when the next line is prepared, so that nothing found for the old
  // line is taken for the new one.
  TPOS_ClearTipSegmentIndex(projector.index);
  array_Clear(projector.tipSegments);
  if (projector.shank) proj_SetLine(from, to, *projector.shank);
  if (projector.reset) projector.reset();
}

Status proj_PrepareLine(LineProjector &projector) {
  Projection &projection = *projector.projection;
  if (projection.mode != ProjectionMode::Grid || !std::isfinite(projector.length)) return Status::BadArgument;
  // The part is newer than the projection if its id is not below the one taken at the last build:
  // 9 against 7 refreshes, 5 against 7 doesn't. This must come before the grid and the tool are
  // used, as a rebuild may replace them.
  if (projection.geom->id >= projection.id) QX_TRY(proj_Refresh(projection));
  const Vec3 &start = projector.start;
  // A single point gets a short line along X, so that the search has a direction; the drops still
  // take place at the point itself.
  const Vec3 end = projector.length < kPointTolerance ? start + kAxisX * kStandInLength : projector.end;
  array_Clear(projector.hits);
  GRID_CollectNearSegment(GridLists::Offsets, start, end, *projection.grid, projector.hits);
  TPOS_BuildTipSegments(start, end, *projection.tool, projector.hits, projector.tipSegments);
  TPOS_FillTipSegmentIndex(start, end, projector.tipSegments, projector.index);
  // Comes last because the refresh above may have added, replaced or removed the shank.
  return PrepareShank(projector);
}

Status proj_ProjectLine(LineProjector &projector) {
  QX_TRY(proj_PrepareLine(projector));
  return proj_ProjectStretch(projector.start, projector.end, projector);
}

Status proj_ProjectStretch(const Vec3 &from, const Vec3 &to, LineProjector &projector) {
  return proj_DropAlongLine(InXY(from), InXY(to), RulesFor(projector), projector.work, projector.append);
}

void proj_DropAtPoint(LineProjector &projector, ToolPosition &position) {
  const Projection &projection = *projector.projection;
  // The walk and the callers may pass a position that was used before, so its class and heldUp are
  // reset before the drop.
  position.contactClass = ContactClass::Ordinary;
  position.heldUp = 0;
  TPOS_DropTool(*projection.tool, position.query, *projection.geom, projector.index, position);
  if (projector.shank) HoldUpByShank(projector, position);
}

ToolPosition proj_PositionAt(LineProjector &projector, const Vec3 &query) {
  ToolPosition position{.query = query};
  proj_DropAtPoint(projector, position);
  return position;
}

// The shank is asked only if the flutes cut nowhere, with both positions lifted to its own height.
std::optional<ToolPosition> proj_FindCut(LineProjector &projector, const ToolPosition &from, const ToolPosition &to,
                                         double tolerance) {
  const Projection &projection = *projector.projection;
  std::optional<ToolPosition> cut =
      TPOS_FindDeepestCut(*projection.tool, from, to, tolerance, *projection.geom, projector.index);
  if (!projector.shank) return cut;
  if (!cut) cut = proj_FindCut(*projector.shank, OfShank(from, projector), OfShank(to, projector), tolerance);
  // A cut found for the flutes or the shank alone has the tip of that figure alone, so the tool is
  // dropped there again with both.
  if (cut) cut = proj_PositionAt(projector, cut->query);
  return cut;
}

bool proj_BisectLine(double distance, LineProjector &projector, const PositionTest &differ, ToolPosition &a,
                     ToolPosition &b) {
  // With ends 1 apart and a distance of 0.01, seven halvings are enough: 1/128 is below it, 1/64
  // is not.
  for (int i = 0; i < kMaxHalvings && DistanceXY(a.query, b.query) >= distance; ++i) {
    const ToolPosition middle = PositionBetween(a, b, projector);
    if (!middle.valid) return false;
    // The half next to `a` is tested first, so of several changes the one nearer to `a` is
    // followed.
    if (differ(a, middle)) {
      b = middle;
    } else if (differ(b, middle)) {
      a = middle;
    } else {
      return false;
    }
  }
  return true;
}

std::optional<ToolPosition> proj_FindPartBoundary(LineEnd which, double distance, LineProjector &projector,
                                                  const ToolPosition &valid) {
  ToolPosition on = valid, off = proj_PositionAt(projector, which == LineEnd::Start ? projector.start : projector.end);
  if (off.valid || DistanceXY(on.query, off.query) <= distance) return std::nullopt;
  // `on` stays valid and `off` invalid throughout, so the edge of the part lies between them and
  // the result is on the part's side.
  for (int i = 0; i < kMaxHalvings && DistanceXY(on.query, off.query) >= distance; ++i) {
    const ToolPosition middle = PositionBetween(on, off, projector);
    (middle.valid ? on : off) = middle;
  }
  return on;
}
