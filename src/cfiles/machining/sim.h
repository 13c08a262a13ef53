// Steps the toolpaths of several operations for the cutting simulation, one straight move at a time (CLSStepper.h).
//
//   sim_Start(operations, 1, stepper);  // then the simulation attaches its model
//   do {
//     for (bool finished = false;;) {
//       QX_TRY(sim_Step(*stepper, finished));
//       if (finished) break;
//       Cut(stepper->previous, stepper->current);
//     }
//   } while (sim_NextOp(*stepper));
#pragma once

#include "cfiles/machining/CLSStepper.h"
#include "cfiles/machining/mop.h"

struct ClStepper;
struct CutSimModel;
void sim_Free(ClStepper *&stepper);

struct ClStepper : CLSStepper {
  static constexpr auto kFree = &sim_Free;

  const OperationSelection *operations = nullptr;  // borrowed
  const RingNode<MopRecord *> *node = nullptr;     // the one that is being stepped; null when there are none
  bool started = false;                            // within that operation

  // The simulation's.
  ObjectId id = 0;
  CutSimModel *model = nullptr;
  int stepsPerMove = 1;
};

// Makes a stepper, or takes the one that is there, and puts it before the first operation.
void sim_Start(const OperationSelection &operations, int stepsPerMove, Owned<ClStepper> &stepper);
// Back to before the operation at the node.
void sim_Reset(ClStepper &stepper);

// Enters the first operation from the node on that has moves; finished when there is none.
Status sim_FirstStep(ClStepper &stepper, bool &finished);
// Finished, and no move, at the end of the operation. When none has been entered, this is the first step.
Status sim_Step(ClStepper &stepper, bool &finished);

// False when that was the last, and the node is the first again.
bool sim_NextOp(ClStepper &stepper);

// How wide a shank counts when it meets material. One that is no wider than the flutes follows them through what they
// have cut, which the levels of an operation do within its tolerance: so far it may touch.
double sim_ClashRadius(double shankRadius, const MopRecord &op);

// Whether a Z level begins before the next move.
inline bool sim_CheckZLevelStop(ClStepper &stepper) { return CLSStepper_PassZLevel(stepper); }
