/*
 * Gives a job another unit, place and direction while it still describes the same work. PlaceOddly
 * settles the placement first, and the steps after it take scale and frame from there. Meshes are
 * built anew from moved corners, curves are moved where they stand, tools are rebuilt from scaled
 * sizes, and operations have their lengths scaled and their angles turned.
 */
#include "cfiles/strategies/job/placing.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/fields.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/strategies/job/Words.h"
#include "cfiles/trace/figures.h"

namespace {

void Check(Status status) {
  if (status != Status::Ok) Words::Fail("the job can't be placed");
}

Owned<Geom> PlacedCopy(const Geom &geom, const MillJob &job) {
  Owned<Geom> copy = geom_Create(job.metric, geom.source);
  for (const Owned<Mesh> &mesh : geom.meshes) {
    Soup soup = SoupOf(*mesh);
    for (Triangle &corners : soup) {
      for (Vec3 &corner : corners) corner = job.placement.Apply(corner);
    }
    geom_AddMesh(MeshOf(soup), *copy);
  }
  return copy;
}

// Relies on the part having been placed already, as a stock without a mesh takes its box from
// there. The old record is moved out first because the new one goes into the same field.
void PlaceStock(MillJob &job) {
  const Owned<StockRecord> old = std::move(job.stock);
  Owned<Geom> mesh = old->mesh ? PlacedCopy(*old->mesh, job) : nullptr;
  const BoundingBox box = mesh ? mesh->box : job.part->box;
  const StockKind kind = mesh ? StockKind::Import : old->kind;  // a box that is turned is no longer its own box
  Check(stock_Create(job.metric, kind, box, {}, old->offset * job.placement.scale, std::move(mesh), {}, {},
                     kStockWithoutFile, job.stock));
}

void Scale(double factor, MillToolRecord &tool) {
  MillToolSpec spec = MTOOL_SpecOf(tool);
  for (double *length : {&spec.diameter, &spec.cornerRadius, &spec.fluteLength, &spec.totalLength, &spec.shankDiameter,
                         &spec.threadPitch, &spec.insertWidth}) {
    *length *= factor;
  }
  Check(MTOOL_Rebuild(spec, tool));
}

void Scale(double factor, DrillToolRecord &tool) {
  DrillToolSpec spec = DTool_SpecOf(tool);
  for (double *length : {&spec.diameter, &spec.fluteLength, &spec.totalLength, &spec.shankDiameter}) *length *= factor;
  // A pitch of zero or below is kept as it is.
  if (spec.threadPitch > 0) spec.threadPitch *= factor;
  Check(DTool_Rebuild(spec, tool));
}

void Place(const Placement &placement, MopRecord &op) {
  const double degrees = bs_VectorAngle2D(kAxisX, placement.frame.axes.x).degrees;
  ScaleLengths(placement.scale, op.type, op);
  if (op.hole) op.hole->sortAngle += degrees;
  if (op.strategy && op.type != MopType::PencilTracing) op.strategy->cut.cutAngle += degrees;
  if (op.type == MopType::ThreadMilling) op.strategy->cut.threadStartAngle += degrees;
  if (!op.cutLevels) return;
  for (double &level : *op.cutLevels) level *= placement.scale;
}

// A rotary axis has to stay along X or Y: it changes from one to the other.
CoordFrame FrameFor(const MachineRecord &machine) {
  if (machine.kind != MachineKind::FourAxis) return OddFrame();
  // The axis keeps its sense: X becomes Y, and with x along -Y the frame's y is X, so Y becomes X.
  const Vec3 x = machine.primaryAxis == kAxisX ? kAxisY : -kAxisY;
  return {OddFrame().origin, {x, Cross(kAxisZ, x), kAxisZ}};
}

void Place(const Placement &placement, MachineRecord &machine) {
  machine.primaryCentre = placement.Apply(machine.primaryCentre);
  machine.primaryAxis = ToWorld(placement.frame.axes, machine.primaryAxis);
}

void Place(const Placement &placement, JobOperation &operation) {
  Place(placement, *operation.record);
  Place(placement, operation.machine);
  if (operation.record->type != MopType::FourthAxisFinishing) return;
  // These are stations along the axis, so they also shift by where the old origin lands on it.
  // That shift is in the new unit already and needs the turned axis, so it comes after both calls
  // above.
  MopCutParams &cut = operation.record->strategy->cut;
  for (double *station : {&cut.finishDepth, &cut.roughDepth})
    *station += Dot(placement.Apply({}), operation.machine.primaryAxis);
}

}  // namespace

void PlaceOddly(MillJob &job) {
  // Has to read the unit before the next line flips it: from millimetres the factor is 1 / 25.4,
  // so 50.8 becomes 2.
  job.placement = {FrameFor(job.machine), job.metric ? 1 / kMillimetresPerInch : kMillimetresPerInch};
  job.metric = !job.metric;
  bs_SetUnitTolerances(job.metric);
  // The part comes before the stock, which may need its new box.
  if (job.part) job.part = PlacedCopy(*job.part, job);
  if (job.stock) PlaceStock(job);
  for (TraceListNode &node : job.curves) {
    for (TracePoint &point : *node.trace) point.position = job.placement.Apply(point.position);
  }
  for (ToolEntry &tool : job.tools) {
    if (tool.mill) Scale(job.placement.scale, *tool.mill);
    if (tool.drill) Scale(job.placement.scale, *tool.drill);
  }
  for (JobOperation &operation : job.operations) Place(job.placement, operation);
  Place(job.placement, job.machine);
}
