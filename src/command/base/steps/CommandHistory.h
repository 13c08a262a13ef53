// CommandHistory: owns the commands, from their start until they have ended and stand in neither of its two lists.
// Undo and Redo move whole commands between these; one that the user refuses moves nothing.
#pragma once

#include <memory>
#include <vector>

class InteractiveCommand;

class CommandHistory {
 public:
  CommandHistory();
  ~CommandHistory();

  // The one before has ended.
  InteractiveCommand &Adopt(std::unique_ptr<InteractiveCommand> command);
  InteractiveCommand *GetRunningCommand() const;

  // Empties the redo list. A command may be added several times, and is then undone as often.
  void AddCommand(InteractiveCommand &command);
  bool CanUndo() const { return !undoList.empty(); }
  bool CanRedo() const { return !redoList.empty(); }
  // Whether it was done.
  bool Undo();
  bool Redo();
  void Clear();

  // Starts again the last command if that was a measurement, else the last that can be undone, by its id.
  bool CanRecall() const;
  bool Recall();

 private:
  int GetRecallCommand() const;
  void FlushDeletionQueue();

  std::vector<std::unique_ptr<InteractiveCommand>> commands;  // oldest first
  std::vector<InteractiveCommand *> undoList, redoList;       // the next is the last
  int lastMeasure = 0;
};
