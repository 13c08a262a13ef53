// The commands of the cutting simulation.
#include "CmdTargets/part/refusals.h"
#include "cppfiles/frame/handlers.h"

namespace {

// The first operation that is no set-up nearly always has one, so this walk is short.
bool HasToolpath() {
  const auto anyIn = [](const auto &operations) {
    for (const auto &op : operations) {
      if (op->toolpath) return true;
    }
    return false;
  };
  const OperationSelection &selected = Doc().GetSelectedOperations();
  // A selection narrows the search: if none of the selected operations has a toolpath the answer
  // is false, even when others in the ring have one.
  return selected.empty() ? anyIn(Doc().GetOperationRing()) : anyIn(selected);
}

// Wraps a cutting action so that the commands built here share one order: refuse without stock,
// have the views show the stock, then cut. The stock is tested on running and not in the enabled
// test, so its absence gives the user a message instead of a greyed entry.
CommandDeclaration Cutting(int id, const char *name, const char *prompt, Action cut,
                           std::function<bool()> enabled = HasToolpath) {
  return {.id = id, .name = name, .prompt = prompt, .enabled = std::move(enabled), .run = [cut] {
            if (!Doc().GetStock()) return Reported(Refuse(kNoStock));
            Doc().UpdateAllViews(HintShowStock);
            cut();
          }};
}

Action Until(SimulateUntil end) {
  return [end] { Doc().simulation.Simulate(end); };
}

void OnSimulateToEnd() { Doc().mopMan.SimulateOperations(Doc().GetSelectedOrAllOperations()); }

void OnSimulateUntil() {
  // The current operation is dereferenced unchecked; the enabled test of the command below rules
  // out null.
  const Status status = Doc().simulation.SimulateUpTo(*Doc().GetCurrentOperation());
  Reported(status);
  // Both updates go out whatever the status, as a run that failed may have cut part of the way.
  // Clashes are told only after a complete run.
  Doc().UpdateAllViews(HintRepaint);
  Doc().UpdateAllViews(HintSimulationState);
  if (status == Status::Ok) Doc().simulation.TellClashes();
}

void OnPause() {
  appsup_RequestAbort();
  appsup_Beep();
}

const Command kSimulate{
    Cutting(62021, "Simulate", "Cut the stock from the current move to the end", Until(SimulateUntil::End))};
const Command kStep{Cutting(61463, "Step", "Cut the next move", Until(SimulateUntil::NextMove))};
const Command kStepZLevels{
    Cutting(33013, "Step Z Levels", "Cut up to the next Z level", Until(SimulateUntil::NextZLevel))};
const Command kToEnd{
    Cutting(61465, "Simulate To End", "Cut the selected operations, or all, to their end", OnSimulateToEnd)};
// Passing an enabled test replaces the default one, so this one has to call HasToolpath itself.
const Command kUntil{Cutting(33073, "Simulate Until", "Cut all operations up to the selected one", OnSimulateUntil,
                             [] { return Doc().GetCurrentOperation() && HasToolpath(); })};

const Command kPause{{.id = 61464,
                      .name = "Pause",
                      .prompt = "Pause the simulation",
                      .enabled = appsup_IsBusy,
                      .whileBusy = true,
                      .run = OnPause}};

const Command kRewind{
    {.id = 61466, .name = "Rewind", .prompt = "End the simulation and show the uncut stock", .run = [] {
       Doc().simulation.Rewind();
     }}};

}  // namespace
