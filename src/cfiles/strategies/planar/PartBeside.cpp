/*
 * Tries leads and carved lines against the part's own triangles. path25_ForEachTriangleAbove clips
 * those near the curves at a height, GeomOf makes a Geom of them, and ProjectOnto lays a
 * projection and a projector over it. PartBeside does this once, at its first question, and judges
 * single leads. PartOverLines keeps one ground per height and cuts the touching stretches out of
 * lines. Both borrow the run, and PartOverLines also sets flags in it that path25_Run turns into
 * remarks.
 */
#include "cfiles/strategies/planar/PartBeside.h"

#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

Owned<Geom> GeomOf(FaceSet faces, bool metric) {
  Owned<Mesh> mesh;
  if (MESHFaceSet_CreateMesh("Part", std::move(faces), mesh) != Status::Ok) return nullptr;
  Owned<Geom> geom = geom_Create(metric, GeomSource::Built);
  geom_AddMesh(std::move(mesh), *geom);
  return geom;
}

// Along a wall a pass must not count as touching it: the part may have fewer chords than the curve.
MachiningTolerances TolerancesOf(const PlanarRun &run) {
  // With a tolerance of 0.08 and a stock of 0.5 the part is sampled to 0.01 and grown by 0.42
  // only, so a pass that follows the wall at 0.5 stays clear of it.
  return {run.tolerance / 8, run.tolerance / 8, run.stock - run.tolerance};
}

Status ProjectOnto(double lowestTip, const PlanarRun &run, PartGround &ground) {
  QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, TolerancesOf(run), run.job.tool, *ground.part, ground.projection,
                             lowestTip));
  return passlink_CreateProjector(*ground.projection, ground.projector);
}

bool Enters(const Trace &lead, LineProjector &projector) {
  bool enters = false;
  return passlink_TraceCollidesAwayFromEnd(TraceEnd::Start, lead, projector, enters) == Status::Ok && enters;
}

// The pass may be meant to go into the part.
bool EntersMoreThanPass(const Trace &lead, const Vec3 &onPass, LineProjector &projector) {
  // Drops the tool where the lead meets its pass. If the pass is at -5 and the tool would rest at
  // -2, the pass is 3 deep in the part, so the lead is tried 3 higher and only what it enters
  // beyond that counts. A drop that fails counts as no entry.
  proj_SetLine(onPass, onPass, projector);
  if (proj_PrepareLine(projector) != Status::Ok) return false;
  const ToolPosition rest = proj_PositionAt(projector, InXY(onPass));
  const Owned<Trace> raised = trace_Copy(lead);
  if (rest.valid && rest.tip.z > onPass.z) trace_OffsetZ(rest.tip.z - onPass.z, *raised);
  return Enters(*raised, projector);
}

}  // namespace

// Leads go one after the other, and the tool is as wide on either side.
double path25_ReachOf(const PlanarRun &run) {
  const MopEntryExitParams &leads = run.job.entryExit;
  const double in = std::max(leads.engageArcRadius, leads.engageRampLength) + leads.approachLineLength;
  const double out = std::max(leads.retractArcRadius, leads.retractRampLength) + leads.departureLineLength;
  const double hole = std::max(run.cut.holeDiameter, run.cut.threadDiameter()) / 2;
  // The widths are alternatives, so the largest counts, while lead, width, tool and stock add up
  // below. A tool radius of 5 under a shank of 6 gives 18 for the tool's share.
  const double sideways = std::max({run.cut.totalCutWidth, run.cut.roughWidth + run.cut.finishWidth, hole});
  return std::max({in, out, leads.extension, 0.0}) + std::max(sideways, 0.0) +
         3 * std::max(run.radius, MTOOL_ShankRadius(run.job.tool)) + std::max(run.cut.stock, 0.0);
}

BoundingBox path25_AreaInReach(const PlanarRun &run) {
  BoundingBox area = trace_GetListBoundingBox(run.curves);
  bbox_ExpandBy(area, path25_ReachOf(run));
  return area;
}

double path25_LowestLevel(const PlanarRun &run) {
  if (run.cut.limitToPart) return -DBL_MAX;
  return run.TopOf(trace_GetListBoundingBox(run.curves).min.z) - run.cut.roughDepth - run.cut.finishDepth;
}

void path25_ForEachTriangleAbove(double height, const PlanarRun &run,
                                 const std::function<void(const Triangle &)> &visit) {
  // Part, mesh and triangle are each tested by their box first, so that only triangles that reach
  // above the height and into the area are clipped.
  if (!run.job.part || !(run.job.part->box.max.z > height)) return;
  const BoundingBox area = path25_AreaInReach(run);
  for (const Owned<Mesh> &mesh : run.job.part->meshes) {
    if (!(mesh->box.max.z > height) || !bbox_Overlaps2D(mesh->box, area)) continue;
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      const BoundingBox box = tri_Box(corners);
      if (!(box.max.z > height) || !bbox_Overlaps2D(box, area)) continue;
      const std::vector<Vec3> above = tri_Above(height, corners);
      // The clipped shape is split as a fan from its first corner: four corners give 0-1-2 and
      // 0-2-3, and fewer than three give nothing.
      for (std::size_t i = 2; i < above.size(); ++i) visit({above[0], above[i - 1], above[i]});
    }
  }
}

Owned<Geom> path25_GeomOf(const std::vector<Triangle> &triangles, const PlanarRun &run) {
  FaceSet faces;
  for (const Triangle &corners : triangles) MESHFaceSet_AddCorners(corners, faces);
  return GeomOf(std::move(faces), run.job.part && run.job.part->metric);
}

Owned<Geom> path25_PartAbove(double height, const PlanarRun &run) {
  FaceSet faces;
  path25_ForEachTriangleAbove(height, run, [&](const Triangle &corners) { MESHFaceSet_AddCorners(corners, faces); });
  return GeomOf(std::move(faces), run.job.part && run.job.part->metric);
}

void path25_AddPartAbove(const PlanarRun &run, Geom &floor) {
  Owned<Geom> parts[] = {path25_PartAbove(std::min(run.top, run.partFrom) + run.tolerance, run),
                         path25_GeomOf(run.apart, run)};
  for (Owned<Geom> &part : parts) {
    if (!part) continue;
    for (Owned<Mesh> &mesh : part->meshes) geom_AddMesh(std::move(mesh), floor);
    // The meshes have been moved out, so the list is emptied of what is left before its Geom goes.
    ring_Clear(part->meshes);
  }
}

void PartBeside::Prepare() {
  if (std::exchange(isPrepared, true)) return;
  const double lowest = path25_LowestLevel(run);
  all.part = path25_PartAbove(lowest + run.tolerance, run);
  apart.part = path25_GeomOf(run.apart, run);
  for (PartGround *ground : {&all, &apart}) {
    // Without a projector this ground is left out of IsEnteredBy, and the other one still answers.
    if (ground->part && ProjectOnto(lowest, run, *ground) != Status::Ok) ground->projector.reset();
  }
}

bool PartBeside::IsEnteredBy(const Trace &lead, const Vec3 &onPass) {
  Prepare();
  // No pass is meant to enter what stands apart, so there the lead is tried at its own height.
  // Against the rest it is first raised by as much as its pass is in the part.
  return (apart.projector && Enters(lead, *apart.projector)) ||
         (all.projector && EntersMoreThanPass(lead, onPass, *all.projector));
}

Status PartOverLines::Prepare(double top, PartGround &ground) const {
  const MopCutParams &cut = run.cut;
  ground.part = path25_PartAbove(top + run.tolerance, run);
  if (!ground.part) return Status::Ok;
  const double lowest = std::min(top, run.TopOf(top)) - cut.roughDepth - cut.finishDepth;
  return ProjectOnto(lowest, run, ground);
}

Status PartOverLines::AppendFree(const Trace &line, LineProjector &projector, TraceList &kept) {
  bool touches = false;
  QX_TRY(passlink_TraceCollides(line, projector, touches));
  // A line that touches nowhere is copied whole and keeps its arcs. Only the others are broken
  // into chords and short pieces.
  if (!touches) {
    trace_AppendToList(trace_Copy(line), kept);
    return Status::Ok;
  }
  Trace *open = nullptr;
  const Owned<Trace> chords = trace_StrokeArcs(run.tolerance / 4, line);
  for (const TraceElement &element : trace_Elements(*chords)) {
    const Vec3 start = element.Start(), end = element.End();
    // Pieces are at most a quarter of the radius long: with a radius of 2, a chord of 3 gives 6
    // pieces of 0.5. A line thus ends less than one piece before the place where it touches.
    const double pieces = std::ceil(std::max(DistanceXY(start, end) / (run.radius / 4), 1.0));
    // Written so that NaN fails too, as a chord without length gives with a radius of 0.
    if (!(pieces <= kMaxSteps)) return Status::BadArgument;
    for (int i = 0; i < pieces; ++i) {
      QX_TRY(AppendPiece({Lerp(start, end, i / pieces), Lerp(start, end, (i + 1) / pieces)}, projector, open, kept));
    }
  }
  return Status::Ok;
}

Status PartOverLines::AppendPiece(const std::array<Vec3, 2> &way, LineProjector &projector, Trace *&open,
                                  TraceList &kept) {
  bool touches = false;
  QX_TRY(passlink_ShapeCollides(false, way, projector, touches));
  if (touches) {
    // Closes the current line, so the next free piece starts a new one instead of bridging the
    // gap.
    open = nullptr;
    // The flags tell the two causes apart, as path25_Run has a different remark for each.
    const bool byShank = proj_PositionAt(projector, InXY(way[1])).heldUp > 0;
    run.heldOffByShank |= byShank;
    run.endsLinesEarly |= !byShank;
  } else if (open) {
    trace_AppendPoint(*open, way[1]);
  } else {
    open = trace_AppendToList(trace_MakePolyline(way), kept)->trace.get();
  }
  return Status::Ok;
}

Status PartOverLines::KeepOff(double top, TraceList &lines) {
  // Lines drawn at the same height share one ground, so the costly projection is made once for
  // them.
  const auto [found, isNew] = grounds.try_emplace(top);
  if (isNew) QX_TRY(Prepare(top, found->second));
  if (!found->second.projector) return Status::Ok;
  TraceList kept;
  for (const TraceListNode &line : lines) {
    TraceList free;
    QX_TRY(AppendFree(*line.trace, *found->second.projector, free));
    // The pieces are new traces, so each takes over the motion code of the line it came from.
    for (TraceListNode &piece : free) piece.motionCode = line.motionCode;
    bslist_AppendList(std::move(free), kept);
  }
  // Replaced only when all lines are done: after a failure the caller still has its lines as they
  // were.
  lines = std::move(kept);
  return Status::Ok;
}
