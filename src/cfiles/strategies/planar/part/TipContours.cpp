/*
 * Finds where the tool can't stand at a level by dropping it onto the part over a grid and tracing
 * borders through the map of tip heights. The first question makes the projection and the map, and
 * later levels reuse them. The borders of a level are traced, led round corners and turned so that
 * the ground is on their left, then kept under the exact height. Callers get copies, drawn in by
 * their own inset.
 */
#include "cfiles/strategies/planar/part/TipContours.h"

#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/strategies/planar/part/PartWithinReach.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

// Draws a border in by a hair: its corners move, and nothing else is looked at.
Owned<Trace> DrawnIn(const Trace &border, double inset) {
  constexpr double kLeastCosine = 0.5;
  Owned<Trace> drawn = trace_Copy(border);
  // The corners are copied first, because the loop moves the points and must still measure from
  // unmoved neighbours.
  std::vector<Vec3> corners;
  for (const TracePoint &point : border) corners.push_back(point.position);
  // The border must be closed by a repeated point. Through the modulo that point moves just as the
  // first does, so the border stays closed.
  const std::size_t count = corners.size() - 1;  // the last is the first
  std::size_t i = 0;
  for (TracePoint &point : *drawn) {
    const Vec3 &corner = corners[i % count];
    const Vec3 in = UnitOrZero(LeftOf(corner - corners[(i + count - 1) % count])),
               out = UnitOrZero(LeftOf(corners[(i + 1) % count] - corner)), way = UnitOrZero(in + out);
    // Dividing by the cosine of half the turn moves both sides by the full inset: at a right angle
    // an inset of 0.1 moves the corner by 0.1 / 0.707 = 0.141. The least cosine limits a sharp
    // corner to twice the inset.
    point.position += way * (inset / std::max(Dot(way, in), kLeastCosine));
    ++i;
  }
  return drawn;
}

}  // namespace

TipContours::TipContours(const BoundingBox &lookedAt, const std::vector<Triangle> &triangles,
                         const PlanarRun &planarRun)
    : within(lookedAt),
      run(planarRun),
      part(path25_GeomOf(triangles, planarRun)),
      probe{.tolerance = run.tolerance, .radius = run.radius} {}

Status TipContours::Prepare() {
  if (!tips.heights.empty()) return Status::Ok;  // a cancelled search begins anew
  if (!part) return Status::BadArgument;
  const MachiningTolerances tolerances{run.tolerance / 8, run.tolerance / 8};
  const double lowest = std::min(path25_LowestLevel(run), part->box.min.z);
  QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, run.job.tool, *part, projection, lowest));
  probe.projector.projection = projection.get();
  BoundingBox box = path_BoxWithinReach(*projection, 0);
  // Without an overlap the clipping would turn the box inside out: 0 to 10 clipped to 20 to 30
  // would run from 20 to 10.
  if (bbox_Overlaps2D(box, within)) {
    for (double Vec3::*axis : {&Vec3::x, &Vec3::y}) {
      box.min.*axis = std::max(box.min.*axis, within.min.*axis);
      box.max.*axis = std::min(box.max.*axis, within.max.*axis);
    }
  }
  const double step = path_ChooseFieldStep(probe, run.job.samplingStep, box);
  bbox_Expand(box, {2 * step, 2 * step, 0});
  // The flutes come before the tips, because filled tips tell the next call that everything is
  // ready.
  if (projection->shank) QX_TRY(path_SampleFieldOfFlutes(kMapHeights, *projection, box, step, tipsOfFlutes));
  return path_SampleField(kMapHeights, *projection, box, step, tips);
}

// Leads a contour round the corners of the part that it cuts short. The contour comes lifted over them, as finishing
// needs it.
Status TipContours::GoRoundCorners(double levelZ, Trace &contour) {
  constexpr int kDoublings = 4;
  std::vector<Vec3> points;
  for (const TracePoint &point : contour) points.push_back(point.position);
  std::size_t i = 0;
  for (TracePoint &point : contour) {
    const Vec3 &before = points[i > 0 ? i - 1 : i], &after = points[std::min(i + 1, points.size() - 1)],
               &lifted = points[i];
    ++i;
    // Only points that were lifted clearly above the level are moved; the others already lie on
    // the border.
    if (lifted.z <= levelZ + run.tolerance / 10) continue;
    const Vec3 toTool = Cross(kAxisZ, UnitOrZero(InXY(after - before)));
    std::optional<BorderPoint> wall;
    // The search goes to the tool's side in doubling steps: with cells of 0.5 it tries 0.5, 1, 2
    // and 4. If no wall turns up, the point stays where it is in XY and is only brought down to
    // the level below.
    for (int k = 0; k < kDoublings && !wall; ++k) {
      QX_TRY(path_BisectFree(probe, levelZ, lifted, lifted + toTool * (tips.cellSize * (1 << k)), wall));
    }
    if (wall) point.position = wall->point;
  }
  trace_SetZ(levelZ, contour);
  trace_Simplify(run.tolerance / 4, contour);
  return Status::Ok;
}

Status TipContours::TraceBorders(double levelZ, Level &level) {
  QX_TRY(Prepare());
  LevelWalls walls(probe, tips, {&levelZ, 1});
  LevelBorders found;
  QX_TRY(path_TraceLevel(walls, 0, found));
  for (auto &[area, contour] : found.contours) {
    QX_TRY(GoRoundCorners(levelZ, *contour));
    // This must follow the corners, which look for the tool on the left. Afterwards the ground is
    // on the left, the side to which DrawnIn moves the border.
    ring_Reverse(*contour);  // it has the tool on its left
    trace_AppendToList(std::move(contour), level.borders);
  }
  for (std::size_t node = 0; node < tipsOfFlutes.heights.size(); ++node) {
    // At level -5, a node where the whole tool rests at -3 and the flutes alone at -6 is blocked
    // by the shank. Both maps share box and step, so the nodes match. Without a wider shank the
    // second map is empty and the flag stays false.
    level.byShank = level.byShank || (tips.heights[node] > levelZ && tipsOfFlutes.heights[node] <= levelZ);
  }
  return Status::Ok;
}

Status TipContours::At(double levelZ, double inset, TraceList &outlines, bool &byShank) {
  if (!levels.contains(levelZ)) {
    Level traced;
    QX_TRY(TraceBorders(levelZ, traced));
    // A level is stored only once it is fully traced, so a failed search leaves no half-made entry
    // behind.
    levels[levelZ] = std::move(traced);
  }
  const Level &level = levels.at(levelZ);
  byShank = level.byShank;
  for (const Trace *border : trace_TracesOf(level.borders)) trace_AppendToList(DrawnIn(*border, inset), outlines);
  return Status::Ok;
}
