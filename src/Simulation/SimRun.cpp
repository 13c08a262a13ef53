/*
 * Runs operations on the stock's model by joining the stepper, which supplies the moves, with the
 * CutSim calls that cut them. Entering an operation brings the model to the state before it and
 * readies its tool; stepping then cuts one move at a time until an outcome other than Moved ends
 * the loop.
 */
#include "Simulation/SimRun.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"

namespace {

constexpr int kStepsBetweenPolls = 10;

bool HasToolAxes(const ClsToolpath &toolpath) {
  for (const ClsRecord &record : toolpath.records) {
    if (record.kind == ClsKind::GotoAxis) return true;
  }
  return false;
}

}  // namespace

// Tool axes are looked for first, because they decide even when the operation's z axis is upright.
CutSimCheck simrun_Check(const MopRecord &op) {
  if (mop_IsFourthAxis(op) || HasToolAxes(*op.toolpath)) return CutSimCheck::FourthAxis;
  const bool upright = bs_PointsEqualTol(op.toolpath->msys.axes.z, kAxisZ, kPointTolerance);
  return upright ? CutSimCheck::Upright : CutSimCheck::Rotated;
}

// Each match replaces the one before, so the last before `op` wins. Setup operations are passed
// over.
StockStateFile &simrun_StateBefore(const SimJob &job, const MopRecord &op) {
  StockStateFile *state = job.stock.stateFile.get();
  for (const Owned<MopRecord> &earlier : job.ring) {
    if (earlier.get() == &op) break;
    if (mop_GetCategory(*earlier) != MopCategory::Setup && mop_HasStockState(*earlier))
      state = earlier->stockState.get();
  }
  return *state;
}

Status simrun_Enter(const SimJob &job, ClStepper &stepper, SimOutcome &outcome) {
  bool finished = false;
  QX_TRY(sim_FirstStep(stepper, finished));
  if (!finished) {
    const MopRecord &op = simrun_CurrentOperation(stepper);
    // The order matters: attaching gives the stepper the model whose mode is set next, and the
    // tool is made last, for that mode and on the restored stock.
    QX_TRY(CutSim_AttachModel(job.stock, stepper));
    CutSim_SetModeFromCheck(simrun_Check(op), stepper);
    QX_TRY(CutSim_RestoreModel(simrun_StateBefore(job, op), job.stock));
    QX_TRY(CutSim_PrepareOperation(job.quality, job.stock, stepper));
  }
  outcome = finished ? SimOutcome::NoMoves : SimOutcome::Moved;
  return Status::Ok;
}

Status simrun_Step(ClStepper &stepper, SimOutcome &outcome) {
  bool finished = false;
  QX_TRY(sim_Step(stepper, finished));
  outcome = finished ? SimOutcome::Finished : CutSim_CutMove(stepper) ? SimOutcome::Moved : SimOutcome::NotShown;
  return Status::Ok;
}

Status simrun_Continue(const SimWatcher &watch, ClStepper &stepper, SimOutcome &outcome) {
  SimOutcome last = SimOutcome::Moved;
  while (last == SimOutcome::Moved) {
    QX_TRY(simrun_Step(stepper, last));
    if (last != SimOutcome::Moved) break;
    // The user's cancel is polled at every tenth step only, and then the watcher isn't asked.
    const bool cancelled = stepper.stepCount % kStepsBetweenPolls == 0 && appsup_CheckAbort();
    if (cancelled || (watch && !watch(stepper))) last = SimOutcome::Stopped;
  }
  // Also runs after a stop, so that the moves cut so far have their clash marks.
  CutSim_FinishCuts(stepper);
  outcome = last;
  return Status::Ok;
}

Status simrun_Operation(const SimJob &job, MopRecord &op, SimOutcome &outcome) {
  OperationSelection only;
  ring_Append(only, &op);
  Owned<ClStepper> stepper;
  sim_Start(only, 1, stepper);
  QX_TRY(simrun_Enter(job, *stepper, outcome));
  return outcome == SimOutcome::Moved ? simrun_Continue({}, *stepper, outcome) : Status::Ok;
}
