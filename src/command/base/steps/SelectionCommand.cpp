/*
 * Runs a command on the current selection, and puts a step that asks for objects before the
 * command's own steps only when nothing is selected.
 */
#include "command/base/steps/SelectionCommand.h"

#include "CmdTargets/part/PartModel.h"

void SelectionCommand::Begin() {
  std::vector<CommandInputStep> wanted = FurtherSteps();
  asksForObjects = !part.database.HasSelection();
  if (asksForObjects) wanted.insert(wanted.begin(), SelectObjectsStep());
  if (wanted.empty()) return Advance();
  SetSteps(std::move(wanted));
}

void SelectionCommand::OnRButtonDown(const ViewEvent &event) {
  // Once something is selected, the right button completes the object step; otherwise it keeps its
  // usual meaning.
  if (asksForObjects && GetCurrentStep() == 0 && part.database.HasSelection()) return Advance();
  InteractiveCommand::OnRButtonDown(event);
}
