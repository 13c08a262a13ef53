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

  // These belong to the simulation.
  ObjectId id = 0;
  CutSimModel *model = nullptr;
  int stepsPerMove = 1;
};

// Makes a stepper, or takes the one that is there, and puts it before the first operation.
void sim_Start(const OperationSelection &operations, int stepsPerMove, Owned<ClStepper> &stepper);
// Goes back to the start of the operation at `node`.
void sim_Reset(ClStepper &stepper);

// Enters the first operation that has moves, from `node` on; `finished` when there is none.
Status sim_FirstStep(ClStepper &stepper, bool &finished);
// Makes the next move of the operation. At its end there is no move, and `finished` is set. Before an operation has
// been entered, this is sim_FirstStep.
Status sim_Step(ClStepper &stepper, bool &finished);

// Goes on to the next operation. After the last one it returns false, and `node` is the first again.
bool sim_NextOp(ClStepper &stepper);

// The radius within which a shank must not meet material. A shank that is wider than the flutes counts in full. Any
// other follows the flutes through what they have cut, and the levels of a cut differ by up to the operation's
// tolerance: by that much the shank may touch.
double sim_ClashRadius(double shankRadius, const MopRecord &op);

// Whether a Z level begins before the next move.
inline bool sim_CheckZLevelStop(ClStepper &stepper) { return CLSStepper_PassZLevel(stepper); }
