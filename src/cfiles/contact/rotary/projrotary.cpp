/*
 * Projects a segment onto the part by dropping the tool radially at places along it. The walk of
 * proj_DropAlongLine calls one of two drops: through the whole collision model, or through a grid
 * of cells filled once for a segment whose radial direction stays the same. Between neighbouring
 * positions it also looks for a cut by the machine's move and drops once more there. A segment has
 * to be set before it is projected, and each projection refreshes the collision data first.
 */
#include "cfiles/contact/rotary/projrotary.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/rotary/TPOSRadial.h"
#include "cfiles/contact/rotary/TPOSRadialCut.h"
#include "cfiles/contact/rotary/projcrossing.h"
#include "cfiles/mesh/Grid4Ax.h"

namespace {

constexpr double kAlikeDirectionCosine = 0.8;
constexpr double kShortestCheckedShare = 0.1;  // of the tolerance
constexpr double kCellsPerToolRadius = 2;

// How far the tool reaches from its axis: a little more than its radius, so that rounding loses nothing at the rim.
double ReachOf(const RotaryLineProjector &projector) {
  return MTOOL_LargestRadius(*projector.projection->tool) + 2 * kPointTolerance;
}

// The farthest corner of the part's box, so nothing of the part lies farther from the axis than
// this.
double PartRadiusOf(const RotaryLineProjector &projector) {
  return projector.axis.RadiusOf(projector.projection->geom->box);
}

// The drops and the cut search read the collision cache, so a projection in another mode is turned
// down before they start.
Status Refresh(Projection &projection) {
  return projection.mode == ProjectionMode::Collision ? proj_Refresh(projection) : Status::BadArgument;
}

// What the tool can meet on its way from outside the part to the axis, on a radial line and up to `aside` along the
// axis from it.
const PtrDArray<MeshTriangle> &TrianglesUnder(const RadialLine &line, double aside, RotaryLineProjector &projector) {
  const double reach = ReachOf(projector), height = PartRadiusOf(projector);
  const Matrix3 axes = projector.axis.AxesFacing(line.direction);
  const Vec3 size{2 * (reach + aside), 2 * reach, height + 2 * projector.projection->tolerances.Mean()};
  // The box is centred at half the height and exceeds it by the tolerance at both ends: with
  // height 10 and tolerance 0.01 it runs from -0.01 to 10.01 along the line.
  boxtree_SetBox(axes.x, axes.y, line.foot + line.direction * (height / 2), size, *projector.toolBox);
  CollisionCache &cache = *projector.projection->collisionCache;
  boxtree_CollideToLists(*cache.model, *projector.toolBox, &cache.hits, nullptr);
  // This is the cache's own list, not a copy, so it must be used up before another search fills
  // it.
  return cache.hits;
}

// Dropping.

RadialLine BeginDrop(const RotaryAxis &axis, ToolPosition &position) {
  const RadialLine line = axis.LineThrough(position.query);
  // The drops themselves write neither direction nor class, and the validity is cleared here
  // because DropThroughModel may return without dropping.
  position.direction = line.direction;
  position.contactClass = ContactClass::Ordinary;
  position.valid = false;
  return line;
}

Status DropThroughModel(RotaryLineProjector &projector, ToolPosition &position) {
  const Projection &projection = *projector.projection;
  const RadialLine line = BeginDrop(projector.axis, position);
  Vec3 centre;
  double radius = 0;
  geom_GetCentreAndRadius(*projection.geom, centre, radius);
  if (proj_LineSphereIntersection(line.query, line.direction, centre, radius + ReachOf(projector)).count == 0) {
    return Status::Ok;
  }
  return TPOS_DropAlongModel(line, *projection.tool, *projection.geom, *projection.collisionCache->model, position);
}

Status DropThroughGrid(RotaryLineProjector &projector, ToolPosition &position) {
  const Projection &projection = *projector.projection;
  const RadialLine line = BeginDrop(projector.axis, position);
  // The ring is reused from drop to drop, and cells left from the last query have no place in this
  // one.
  ring_Clear(projector.cells);
  Grid4Ax_CollectCellsNearPoint(line.query, ReachOf(projector), projector.segmentFrame, *projector.cellGrid,
                                projector.cells);
  return TPOS_DropAlong(line, *projection.tool, *projection.geom, *projector.cellGrid, projector.cells, position);
}

bool KeepsDirection(const RotaryLineProjector &projector) {
  // The frame's Z is the radial direction at the start. Its difference from that at the end, times
  // the part's radius, is the shift at the part's outside: 0.001 at radius 50 gives 0.05. The grid
  // serves only where this shift is negligible.
  const Vec3 turn = projector.axis.LineThrough(projector.end).direction - projector.segmentFrame.axes.z;
  return Length(turn) * PartRadiusOf(projector) <= kPointTolerance;
}

Status FillCellGrid(RotaryLineProjector &projector) {
  const CoordFrame &frame = projector.segmentFrame;
  const double reach = ReachOf(projector), along = Dot(projector.end - projector.start, frame.axes.x);
  const RadialLine middle = projector.axis.LineThrough(Midpoint(projector.start, projector.end));
  // One search at the segment's middle, widened by half its length to either side, gathers the
  // triangles for all its drops.
  const PtrDArray<MeshTriangle> &hits = TrianglesUnder(middle, std::abs(along) / 2, projector);
  // The length is taken without its sign, as the segment may run against the axis. A segment 10
  // long with reach 3 gives a corner 8 along the axis and 3 across it.
  const Vec3 toCorner = ToWorld(frame.axes, {std::abs(along) / 2 + reach, reach, 0});
  QX_TRY(Grid4Ax_UpdateForSegment(frame, hits, middle.query - toCorner, middle.query + toCorner,
                                  reach / kCellsPerToolRadius, projector.cellGrid));
  Grid4Ax_AddTriangles(frame, hits, *projector.cellGrid);
  return Status::Ok;
}

// Walking.

Refinement RotaryRefineTest(const RotaryAxis &axis, const ToolPosition &before, const ToolPosition &middle,
                            const ToolPosition &after, double tolerance) {
  // Has to come first: it settles the halves too short to matter and the positions that touch
  // nothing, whose tips would tell nothing below.
  if (const auto verdict = proj_RefinementByValidity(before, middle, after, tolerance)) return *verdict;
  const auto turnsFrom = [&](const ToolPosition &end) {
    return std::abs(Dot(middle.direction, end.direction)) < kAlikeDirectionCosine;
  };
  // Tips are compared by their distance from the axis, so a path that merely turns about it shows
  // no bend. Ends at 20 and 22 with a middle at 21.5 give 0.5.
  const double bend = axis.RadiusOf(middle.tip) - (axis.RadiusOf(before.tip) + axis.RadiusOf(after.tip)) / 2;
  const bool refine = turnsFrom(before) || turnsFrom(after) || std::abs(bend) > tolerance ||
                      proj_ContactStrays(before, middle, after, tolerance);
  return refine ? Refinement::Refine : Refinement::Discard;
}

// Where the segment is to be split because the move between two neighbours cuts.
std::optional<Vec3> QueryAtCut(const RotaryLineProjector &projector, const ToolPosition &from, const ToolPosition &to) {
  const double shortest = kShortestCheckedShare * projector.projection->tolerances.Mean();
  // Two invalid positions are still checked, as resting on the axis, but a pair of which only one
  // is valid is not. Nor is a pair within a tenth of the tolerance, such as 0.002 at tolerance
  // 0.02.
  if (from.valid != to.valid || Distance(from.query, to.query) <= shortest) return std::nullopt;
  const std::optional<double> share = TPOS_FindRadialCut(*projector.projection, projector.axis, from, to);
  return share ? std::optional(Lerp(from.query, to.query, *share)) : std::nullopt;
}

Status Walk(Status (*drop)(RotaryLineProjector &, ToolPosition &),
            bool (*isChange)(const ToolPosition &, const ToolPosition &), RotaryLineProjector &projector) {
  // The callback for missed positions can't return a status, so a failed drop is kept here. It
  // stops further cut searches and is handed up after the walk, unless the walk itself fails
  // first.
  Status lastDrop = Status::Ok;
  const auto findMissed = [&](const ToolPosition &from, const ToolPosition &to) -> std::optional<ToolPosition> {
    const std::optional<Vec3> query = lastDrop == Status::Ok ? QueryAtCut(projector, from, to) : std::nullopt;
    if (!query) return std::nullopt;
    ToolPosition position{.query = *query};
    lastDrop = drop(projector, position);
    return position;
  };
  const WalkRules rules{.tolerance = projector.projection->tolerances.Mean(),
                        .step = MTOOL_ProjectionStep(*projector.projection->tool),
                        .drop = std::bind_front(drop, std::ref(projector)),
                        .refinement = std::bind_front(RotaryRefineTest, projector.axis),
                        .isChange = isChange,
                        .findMissed = findMissed};
  QX_TRY(proj_DropAlongLine(projector.start, projector.end, rules, projector.work, projector.append));
  return lastDrop;
}

}  // namespace

// The caller's pointer is null afterwards, so a second call does nothing.
void proj_FreeRotaryLineProjector(RotaryLineProjector *&projector) { delete std::exchange(projector, nullptr); }

Status proj_CreateRotaryLineProjector(const RotaryAxis &axis, Projection &projection, PositionSink append,
                                      Owned<RotaryLineProjector> &projector) {
  RotaryAxis unitAxis = axis;
  // Stations and feet are right only for a unit direction: with length 2, a place 3 along the axis
  // would get station 6 and a foot at 12.
  QX_TRY(bs_Normalize(unitAxis.direction));
  QX_TRY(Refresh(projection));
  // Only a pointer to the projection is kept, so it must outlive the projector. The box has no
  // size until TrianglesUnder sets it.
  projector.reset(new RotaryLineProjector{.axis = unitAxis,
                                          .projection = &projection,
                                          .append = std::move(append),
                                          .toolBox = boxtree_CreateBoxModel(kAxisX, kAxisY, {}, {})});
  return Status::Ok;
}

void proj_SetRotarySegment(const Vec3 &start, const Vec3 &end, RotaryLineProjector &projector) {
  std::tie(projector.start, projector.end) = std::pair(start, end);  // the arguments may be the projector's own
}

Status proj_ProjectRotarySegment(RotaryLineProjector &projector) {
  QX_TRY(Refresh(*projector.projection));
  // Each drop searches the model afresh, so the segment may turn about the axis as it likes.
  return Walk(DropThroughModel, proj_IsConcaveChange, projector);
}

void proj_SetRotaryGridSegment(const Vec3 &start, const Vec3 &end, RotaryLineProjector &projector) {
  const RotaryAxis &axis = projector.axis;
  // Must precede the call below, which may overwrite what the arguments refer to. The grid
  // projection relies on this frame, and proj_SetRotarySegment alone would leave that of an
  // earlier segment.
  projector.segmentFrame = {axis.point, axis.AxesFacing(axis.LineThrough(start).direction)};
  proj_SetRotarySegment(start, end, projector);
}

Status proj_ProjectRotaryGridSegment(RotaryLineProjector &projector) {
  QX_TRY(Refresh(*projector.projection));
  // A grid is laid out for one radial direction, so a turning segment goes through the model
  // instead, with the same test for changes of contact.
  if (!KeepsDirection(projector)) return Walk(DropThroughModel, proj_IsContactChange, projector);
  QX_TRY(FillCellGrid(projector));
  return Walk(DropThroughGrid, proj_IsContactChange, projector);
}

// Needs no segment and leaves a set one as it is; only the query of the position has to be filled
// in.
Status proj_DropRadially(RotaryLineProjector &projector, ToolPosition &position) {
  if (!IsFinite(position.query)) return Status::BadArgument;
  QX_TRY(Refresh(*projector.projection));
  return DropThroughModel(projector, position);
}
