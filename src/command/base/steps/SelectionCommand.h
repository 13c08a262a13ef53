// SelectionCommand: a command on the selected objects. With nothing selected it asks for them first.
//
//   class FlattenCmd : public SelectionCommand {
//     bool Execute() override { ... part.database.GetObjects(kSelectedObjects) ... }
//   };
#pragma once

#include "command/base/steps/InteractiveCommand.h"

class SelectionCommand : public InteractiveCommand {
 protected:
  void Begin() override;
  // What else it asks for.
  virtual std::vector<CommandInputStep> FurtherSteps() { return {}; }
  // Whatever is selected counts, also by the menu or in a tree.
  void OnRButtonDown(const ViewEvent &event) override;

 private:
  bool asksForObjects = false;
};
