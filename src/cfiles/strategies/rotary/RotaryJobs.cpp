/*
 * Prepares what the drivers need from a job: the axis in the machining frame and, where the part
 * is to be touched, an up-to-date projection. That projection is kept in the workpiece, so it must
 * be made before a driver is given it.
 */
#include "cfiles/strategies/rotary/RotaryJobs.h"

#include <cstdlib>

#include "cfiles/base/host/remarks.h"
#include "cfiles/strategies/rotary/DeepCurves.h"
#include "cfiles/strategies/rotary/Path4.h"

namespace {

// Anything but exactly 1 counts as a turn about Y.
bool TurnsAboutX(const MachineRecord &machine) { return machine.primaryAxis.x == 1; }

RotaryJob RotaryJobOf(const Job &job) {
  const MachineRecord &machine = job.workpiece.machine;
  const Vec3 direction = TurnsAboutX(machine) ? kAxisX : kAxisY;
  const Vec3 centre = ToLocal(job.workpiece.frame, machine.primaryCentre);
  // Taking out the share along the axis puts station 0 at the frame's origin: about X, a centre of
  // (5, 7, 9) becomes (0, 7, 9).
  const RotaryAxis axis{centre - direction * Dot(centre, direction), direction};
  return {axis, job.Boxes(), job.Cut(), job.EntryExit(), job.Clearance()};
}

Status ProjectPart(const MillToolRecord &tool, Job &job) {
  const MopCutParams &cut = job.Cut();
  if (!job.workpiece.part) return Status::BadArgument;
  QX_TRY(path_CheckTolerances(cut));
  return proj_CreateOrUpdate(ProjectionMode::Collision, {cut.intol, cut.outtol, cut.stock}, tool, *job.workpiece.part,
                             job.workpiece.partProjection);
}

}  // namespace

Status job_RotateTable(Job &job) {
  const MachineRecord &machine = job.workpiece.machine;
  // Only the first character counts; unset, the table turns without a retract.
  const char *retract = std::getenv("QRX_DORETRACT_TABLEROTATE");
  path_RotateTable(retract && retract[0] == '1' ? std::optional(machine.toolChangePoint) : std::nullopt,
                   TurnsAboutX(machine) ? ClsTableAxis::A : ClsTableAxis::B, machine.primaryCentre,
                   *job.operation.rotation, job.toolpath);
  return Status::Ok;
}

Status job_FinishRotary(Job &job) {
  QX_TRY(ProjectPart(job.MillTool(), job));
  return Path4_ParallelFinishing(RotaryJobOf(job), job.workpiece.partProjection, job.toolpath);
}

Status job_EngraveRotary(const MillToolRecord &tool, Job &job) {
  const bool projects = job.Cut().projectToPart();
  if (projects && !job.workpiece.part) {
    remarks_Add({0, "\"Project Curve(s) to Model\" needs a 3D part."});
    return Status::NoToolpath;
  }
  if (projects) QX_TRY(ProjectPart(tool, job));
  // Null means that the curves are engraved where they lie.
  Projection *projection = projects ? job.workpiece.partProjection.get() : nullptr;
  const RotaryJob rotary = RotaryJobOf(job);
  const TraceList curves = job.CopyRegions();
  QX_TRY(Path4_Engraving(rotary, curves, projection, MTOOL_LargestRadius(tool), job.toolpath));
  // Comes last, so an engraving that failed asks nothing.
  job_DoubtDeepCurves(rotary.axis, curves, job);
  return Status::Ok;
}
