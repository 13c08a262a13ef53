// CommandHistory: owns the commands, from their start until they have ended and stand in neither of its two lists.
// Undo and Redo move whole commands between these; one that the user refuses moves nothing.
#pragma once

#include <any>
#include <memory>
#include <typeindex>
#include <unordered_map>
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

  // What a kind of command remembers from one run to the next, until the program ends. A number that is 0 begins anew.
  template <class Cmd, class Value>
  Value &Remember(const Value &first) {
    std::any &place = remembered[typeid(Cmd)];
    if (!place.has_value()) place = first;
    Value &value = std::any_cast<Value &>(place);
    if constexpr (std::is_arithmetic_v<Value>) {
      if (value == 0) value = first;
    }
    return value;
  }

 private:
  int GetRecallCommand() const;
  void FlushDeletionQueue();

  std::vector<std::unique_ptr<InteractiveCommand>> commands;  // oldest first
  std::vector<InteractiveCommand *> undoList, redoList;       // the next is the last
  int lastMeasure = 0;
  std::unordered_map<std::type_index, std::any> remembered;
};
