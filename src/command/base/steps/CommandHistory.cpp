/*
 * Keeps interactive commands alive while they run or can be undone or redone, and declares the
 * commands Undo, Redo, Recall and Undo Input. Adopt takes a command over and AddCommand lists it
 * for undo; from then on bare pointers move between the two lists, while the owning vector stays
 * as it is. What has finished and stands in neither list is retired by FlushDeletionQueue. Undo
 * goes first to a running command that has input, and otherwise to the lists.
 */
#include "command/base/steps/CommandHistory.h"

#include <unordered_set>

#include "command/base/steps/InteractiveCommand.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"

namespace {

CommandHistory &TheHistory() { return Interaction::Get().history; }

bool Can(bool (CommandHistory::*question)() const) { return Interaction::Exists() && (TheHistory().*question)(); }

// Null unless it has had input.
InteractiveCommand *CommandUnderWay() {
  InteractiveCommand *running = Interaction::Exists() ? TheHistory().GetRunningCommand() : nullptr;
  return running && running->HasInput() ? running : nullptr;
}

void OnUndo() {
  if (InteractiveCommand *running = CommandUnderWay()) return running->UndoLastInput();
  TheHistory().Undo();
}

const Command kUndo{{.id = 33163,
                     .name = "Undo",
                     .prompt = "Take back the last change of the geometry or the stock",
                     .key = "Ctrl+Z",
                     .enabled = [] { return Can(&CommandHistory::CanUndo) || CommandUnderWay(); },
                     .run = OnUndo}};

const Command kRedo{{.id = 33183,
                     .name = "Redo",
                     .prompt = "Do again what was taken back",
                     .key = "Ctrl+Y",
                     .enabled = [] { return Can(&CommandHistory::CanRedo); },
                     .run = [] { TheHistory().Redo(); }}};

const Command kRecall{{.id = 33258,
                       .name = "Recall",
                       .prompt = "Start the last command again",
                       .enabled = [] { return Can(&CommandHistory::CanRecall); },
                       .run = [] { TheHistory().Recall(); }}};

const Command kUndoInput{{.id = 33137,
                          .name = "Undo Input",
                          .prompt = "Take back the last input of the running command",
                          .enabled = [] { return CommandUnderWay() != nullptr; },
                          .run = OnUndo}};

// Whether the user means the last command. Whoever wants to take back a slip with an operation would lose the stock or
// the zero instead, and see nothing of that.
bool IsMeant(const InteractiveCommand &last) {
  // No question for a command that doesn't move ground, or whose stamp still equals the
  // document's.
  if (!last.MovesGround() || last.operationStamp == Doc().GetOperationStamp()) return true;
  return appsup_Ask(
      {0, "Changes to operations can't be undone.  Undo the last change to the part or the stock instead?"},
      Preselected::No);
}

}  // namespace

CommandHistory::CommandHistory() = default;
CommandHistory::~CommandHistory() = default;

InteractiveCommand &CommandHistory::Adopt(std::unique_ptr<InteractiveCommand> command) {
  FlushDeletionQueue();
  // A command that is no measurement sets this to 0, so that Recall goes by the undo list again.
  lastMeasure = command->IsMeasurement() ? command->commandId : 0;
  return *commands.emplace_back(std::move(command));
}

InteractiveCommand *CommandHistory::GetRunningCommand() const {
  return commands.empty() || commands.back()->IsFinished() ? nullptr : commands.back().get();
}

void CommandHistory::AddCommand(InteractiveCommand &command) {
  // The stamp sits in the command, so for one added several times the latest counts for all its
  // entries.
  command.operationStamp = Doc().GetOperationStamp();
  undoList.push_back(&command);
  redoList.clear();
}

bool CommandHistory::Undo() {
  // The order matters: back() needs a list that isn't empty, and the question comes before
  // anything is changed. A No or a failure leaves both lists as they were.
  if (!CanUndo() || !IsMeant(*undoList.back()) || !undoList.back()->UndoChanges()) return false;
  redoList.push_back(undoList.back());
  undoList.pop_back();
  return true;
}

bool CommandHistory::Redo() {
  if (!CanRedo() || !redoList.back()->RedoChanges()) return false;
  // A later Undo then compares with the moment of the redo, not with that of the first run.
  redoList.back()->operationStamp = Doc().GetOperationStamp();
  undoList.push_back(redoList.back());
  redoList.pop_back();
  return true;
}

void CommandHistory::Clear() {
  // The lists go first, since the flush spares what they hold. A command still running survives
  // this.
  undoList.clear();
  redoList.clear();
  FlushDeletionQueue();
}

void CommandHistory::FlushDeletionQueue() {
  std::unordered_set<const InteractiveCommand *> listed(undoList.begin(), undoList.end());
  listed.insert(redoList.begin(), redoList.end());
  for (std::unique_ptr<InteractiveCommand> &command : commands) {
    if (command->IsFinished() && !listed.contains(command.get())) CMainFrame::Get().Retire(std::move(command));
  }
  // The slots emptied above go only now, as erasing inside the loop would invalidate its iterator.
  std::erase(commands, nullptr);
}

int CommandHistory::GetRecallCommand() const {
  if (lastMeasure != 0) return lastMeasure;
  // The newest entry with an id counts: for the ids 12, 40 and 0, oldest first, it is 40.
  const auto last = std::ranges::find_if(undoList.rbegin(), undoList.rend(), [](auto *one) { return one->commandId; });
  return last == undoList.rend() ? 0 : (*last)->commandId;
}

bool CommandHistory::CanRecall() const {
  const CommandDeclaration *command = Command::Find(GetRecallCommand());
  return command && (!command->enabled || command->enabled());
}

bool CommandHistory::Recall() {
  if (!CanRecall()) return false;
  // Not through the router, where a pane might take the id for something else.
  Command::Find(GetRecallCommand())->run();
  return true;
}
