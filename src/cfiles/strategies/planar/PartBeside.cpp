#include "cfiles/strategies/planar/PartBeside.h"

#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

void AddAbove(double height, const Triangle &corners, FaceSet &faces) {
  std::vector<Vec3> kept;
  for (int i = 0; i < 3; ++i) {
    const Vec3 &a = corners[i], &b = corners[(i + 1) % 3];
    if (a.z >= height) kept.push_back(a);
    if ((a.z >= height) != (b.z >= height)) kept.push_back(Lerp(a, b, (height - a.z) / (b.z - a.z)));
  }
  for (std::size_t i = 2; i < kept.size(); ++i) MESHFaceSet_AddCorners({kept[0], kept[i - 1], kept[i]}, faces);
}

// Leads go one after the other, and the tool is as wide on either side.
double ReachOf(const PlanarRun &run) {
  const MopEntryExitParams &leads = run.job.entryExit;
  const double in = std::max(leads.engageArcRadius, leads.engageRampLength) + leads.approachLineLength;
  const double out = std::max(leads.retractArcRadius, leads.retractRampLength) + leads.departureLineLength;
  const double hole = std::max(run.cut.holeDiameter, run.cut.threadDiameter()) / 2;
  const double sideways = std::max({run.cut.totalCutWidth, run.cut.roughWidth + run.cut.finishWidth, hole});
  return std::max({in, out, leads.extension, 0.0}) + std::max(sideways, 0.0) +
         3 * std::max(run.radius, MTOOL_ShankRadius(run.job.tool)) + std::max(run.cut.stock, 0.0);
}

// Along a wall a pass must not count as touching it: the part may have fewer chords than the curve.
MachiningTolerances TolerancesOf(const PlanarRun &run) {
  return {run.tolerance / 8, run.tolerance / 8, run.cut.stock - run.tolerance};
}

Status ProjectOnto(Geom &part, double lowestTip, const PlanarRun &run, Owned<Projection> &projection,
                   Owned<LineProjector> &projector) {
  QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, TolerancesOf(run), run.job.tool, part, projection, lowestTip));
  return passlink_CreateProjector(*projection, projector);
}

}  // namespace

Owned<Geom> path25_PartAbove(double height, const PlanarRun &run) {
  if (!run.job.part || !(run.job.part->box.max.z > height)) return nullptr;
  BoundingBox area = trace_GetListBoundingBox(run.curves);
  bbox_ExpandBy(area, ReachOf(run));
  FaceSet faces;
  for (const Owned<Mesh> &mesh : run.job.part->meshes) {
    if (!(mesh->box.max.z > height) || !bbox_Overlaps2D(mesh->box, area)) continue;
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      const BoundingBox box = tri_Box(corners);
      if (box.max.z > height && bbox_Overlaps2D(box, area)) AddAbove(height, corners, faces);
    }
  }
  Owned<Mesh> mesh;
  if (MESHFaceSet_CreateMesh("Part", std::move(faces), mesh) != Status::Ok) return nullptr;
  Owned<Geom> above = geom_Create(run.job.part->metric, GeomSource::Built);
  geom_AddMesh(std::move(mesh), *above);
  return above;
}

void path25_AddPartAbove(const PlanarRun &run, Geom &floor) {
  const Owned<Geom> above = path25_PartAbove(std::min(run.top, run.partFrom) + run.tolerance, run);
  if (!above) return;
  for (Owned<Mesh> &mesh : above->meshes) geom_AddMesh(std::move(mesh), floor);
  ring_Clear(above->meshes);
}

void PartBeside::Prepare() {
  if (std::exchange(isPrepared, true)) return;
  const MopCutParams &cut = run.cut;
  const double depth = cut.limitToPart ? DBL_MAX : cut.roughDepth + cut.finishDepth;
  const double lowest = run.TopOf(trace_GetListBoundingBox(run.curves).min.z) - depth;
  part = path25_PartAbove(lowest + run.tolerance, run);
  if (!part || ProjectOnto(*part, lowest, run, projection, projector) != Status::Ok) projector.reset();
}

bool PartBeside::IsEnteredBy(const Trace &lead, const Vec3 &onPass) {
  Prepare();
  if (!projector) return false;
  proj_SetLine(onPass, onPass, *projector);
  if (proj_PrepareLine(*projector) != Status::Ok) return false;
  const ToolPosition rest = proj_PositionAt(*projector, InXY(onPass));
  const Owned<Trace> raised = trace_Copy(lead);
  if (rest.valid && rest.tip.z > onPass.z) trace_OffsetZ(rest.tip.z - onPass.z, *raised);
  bool enters = false;
  return passlink_TraceCollidesAwayFromEnd(TraceEnd::Start, *raised, *projector, enters) == Status::Ok && enters;
}

Status PartOverLines::Prepare(double top, Ground &ground) const {
  const MopCutParams &cut = run.cut;
  ground.part = path25_PartAbove(top + run.tolerance, run);
  if (!ground.part) return Status::Ok;
  const double lowest = std::min(top, run.TopOf(top)) - cut.roughDepth - cut.finishDepth;
  return ProjectOnto(*ground.part, lowest, run, ground.projection, ground.projector);
}

Status PartOverLines::AppendFree(const Trace &line, LineProjector &projector, TraceList &kept) {
  bool touches = false;
  QX_TRY(passlink_TraceCollides(line, projector, touches));
  if (!touches) {
    trace_AppendToList(trace_Copy(line), kept);
    return Status::Ok;
  }
  Trace *open = nullptr;
  const Owned<Trace> chords = trace_StrokeArcs(run.tolerance / 4, line);
  for (const TraceElement &element : trace_Elements(*chords)) {
    const double pieces = std::ceil(std::max(DistanceXY(element.Start(), element.End()) / (run.radius / 4), 1.0));
    if (!(pieces <= kMaxSteps)) return Status::BadArgument;
    for (int i = 0; i < pieces; ++i) {
      const Vec3 way[] = {Lerp(element.Start(), element.End(), i / pieces),
                          Lerp(element.Start(), element.End(), (i + 1) / pieces)};
      QX_TRY(passlink_ShapeCollides(false, way, projector, touches));
      if (touches) {
        open = nullptr;
        const bool byShank = proj_PositionAt(projector, InXY(way[1])).heldUp > 0;
        run.heldOffByShank |= byShank;
        run.endsLinesEarly |= !byShank;
      } else if (open) {
        trace_AppendPoint(*open, way[1]);
      } else {
        open = trace_AppendToList(trace_MakePolyline(way), kept)->trace.get();
      }
    }
  }
  return Status::Ok;
}

Status PartOverLines::KeepOff(double top, TraceList &lines) {
  const auto [found, isNew] = grounds.try_emplace(top);
  if (isNew) QX_TRY(Prepare(top, found->second));
  if (!found->second.projector) return Status::Ok;
  TraceList kept;
  for (const TraceListNode &line : lines) {
    TraceList free;
    QX_TRY(AppendFree(*line.trace, *found->second.projector, free));
    for (TraceListNode &piece : free) piece.motionCode = line.motionCode;
    bslist_AppendList(std::move(free), kept);
  }
  lines = std::move(kept);
  return Status::Ok;
}
