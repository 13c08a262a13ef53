/*
 * Leads a CLSStepper through the toolpaths of a selection, one operation after another. `started`
 * steers sim_Step: while it is false, the call looks for an operation with moves, and after that
 * it advances within it. sim_Start must come first, since the other steps read the selection it
 * stores. sim_NextOp moves only `node` and relies on the end of the operation having cleared
 * `started`.
 */
#include "cfiles/machining/sim.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

const RingNode<MopRecord *> *sim_FindOpWithMoves(const ClStepper &stepper) {
  for (const auto *node = stepper.node; node; node = bslist_Next(node, stepper.operations->used)) {
    if (node->data->toolpath && CLSStepper_HasMoves(*node->data->toolpath)) return node;
  }
  return nullptr;
}

Status Advance(ClStepper &stepper, bool &finished) {
  stepper.started = CLSStepper_Step(stepper);
  // A step that returns false is taken for the end only if the status shows no failure.
  QX_TRY(stepper.status);
  finished = !stepper.started;
  return Status::Ok;
}

}  // namespace

void sim_Free(ClStepper *&stepper) { delete std::exchange(stepper, nullptr); }

void sim_Start(const OperationSelection &operations, int stepsPerMove, Owned<ClStepper> &stepper) {
  if (!stepper) stepper = MakeOwned<ClStepper>();
  sim_Reset(*stepper);
  stepper->operations = &operations;
  stepper->node = operations.used.head;
  stepper->stepsPerMove = std::max(stepsPerMove, 1);
}

void sim_Reset(ClStepper &stepper) {
  // Assigns the base part alone, so `source` is cleared while the selection, `node` and the
  // simulation's fields survive.
  static_cast<CLSStepper &>(stepper) = {};
  stepper.started = false;
}

Status sim_FirstStep(ClStepper &stepper, bool &finished) {
  sim_Reset(stepper);
  if (const auto *node = sim_FindOpWithMoves(stepper)) {
    stepper.node = node;
    stepper.source = node->data->toolpath.get();
  }
  return Advance(stepper, finished);
}

Status sim_Step(ClStepper &stepper, bool &finished) {
  return stepper.started ? Advance(stepper, finished) : sim_FirstStep(stepper, finished);
}

bool sim_NextOp(ClStepper &stepper) {
  if (!stepper.node) return false;
  stepper.node = stepper.node->next;
  return stepper.node != stepper.operations->used.head;
}

double sim_ClashRadius(double shankRadius, const MopRecord &op) {
  if (!op.strategy || !op.tool || !op.tool->mill) return shankRadius;
  const double flutes = MTOOL_LargestRadius(*op.tool->mill);
  if (shankRadius > flutes + kPointTolerance) return shankRadius;
  const MopCutParams &cut = op.strategy->cut;
  // With intol 0.02, outtol 0.04, no arc fitting, and flutes and shank of radius 5, the tolerance
  // is 0.03 and the result 4.97. The clamp below lets it take off at most half the flutes' radius.
  const double tolerance = (cut.intol + cut.outtol) / 2 + (cut.arcFitFlags ? cut.arcFitTolerance : 0);
  return std::min(shankRadius, flutes - std::clamp(tolerance, 0.0, flutes / 2));
}
