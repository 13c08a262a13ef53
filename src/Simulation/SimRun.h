// Takes operations through the model of their stock. Each starts from the state that the one before has left.
//
// A whole operation:
//
//   const SimJob job{stock, ring, quality};
//   QX_TRY(simrun_Operation(job, op, outcome));
//   if (outcome == SimOutcome::Finished) QX_TRY(CutSim_SaveState(stock, freshFileName, *op.stockState));
//
// By hand, over a selection of operations:
//
//   sim_Start(selection, 1, stepper);
//   QX_TRY(simrun_Enter(job, *stepper, outcome));
//   while (outcome == SimOutcome::Moved) QX_TRY(simrun_Step(*stepper, outcome));
//   CutSim_FinishCuts(*stepper);
//   ... save the state of simrun_CurrentOperation(*stepper), and after sim_NextOp enter again
#pragma once

#include <functional>

#include "Simulation/CutSim.h"

struct SimJob {
  StockRecord &stock;         // with a model
  const OperationRing &ring;  // all operations of the part: where the earlier states are looked for
  int quality = 1;
};

enum class SimOutcome {
  Moved,     // a move was cut
  Finished,  // the operation has no more moves
  NoMoves,   // there was nothing to enter; the model is untouched
  NotShown,  // the model can't show this operation: save no state
  Stopped,   // by the watcher or the user
};

// FourthAxis also for any other operation whose moves have tool axes. The operation has a toolpath.
CutSimCheck simrun_Check(const MopRecord &op);

// The state after the nearest earlier machining operation that has one, else the stock's initial state.
StockStateFile &simrun_StateBefore(const SimJob &job, const MopRecord &op);

inline MopRecord &simrun_CurrentOperation(const ClStepper &stepper) { return *stepper.node->data; }

// Enters the first operation with moves from the stepper's node on: attaches the model, loads the state before the
// operation, and puts its tool at the start, without cutting. Moved or NoMoves.
Status simrun_Enter(const SimJob &job, ClStepper &stepper, SimOutcome &outcome);
// Steps and cuts one move. Moved, Finished or NotShown.
Status simrun_Step(ClStepper &stepper, SimOutcome &outcome);

// Called after every move; false stops the run. May be empty.
using SimWatcher = std::function<bool(const ClStepper &)>;

// Steps on to the end of the entered operation, and polls for a cancel. Finished, NotShown or Stopped; after Stopped it
// may be called again.
Status simrun_Continue(const SimWatcher &watch, ClStepper &stepper, SimOutcome &outcome);

// Enters one operation and cuts it to its end, with a stepper of its own that nobody watches.
Status simrun_Operation(const SimJob &job, MopRecord &op, SimOutcome &outcome);
