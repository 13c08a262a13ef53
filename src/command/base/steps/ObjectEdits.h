// Adding, deleting and moving objects, so that it can be undone. Cut, Copy and Paste are declared beside these.
//
//   Start<AddObjectsCmd>(part.database.CreateCurves(std::move(traces)));
//   Start<DeleteObjectsCmd>(part.database.GetObjects(kAllCurves));
//   Start<MoveObjectsCmd>(part.database.GetObjects(kAllObjects), MoveBy{way});
//
// All is done when Start returns. Curves that operations use are deleted only when the user agrees.
#pragma once

#include "command/base/steps/InteractiveCommand.h"

class AddObjectsCmd : public InteractiveCommand {
 public:
  explicit AddObjectsCmd(OwnedObjects toAdd, ObjectList toRemove = {});

 private:
  void Begin() override;
};

struct DeleteObjectsCmd : AddObjectsCmd {
  explicit DeleteObjectsCmd(ObjectList objects) : AddObjectsCmd({}, std::move(objects)) {}
};

class MoveObjectsCmd : public InteractiveCommand {
 public:
  MoveObjectsCmd(ObjectList objects, const Movement &by) {
    modifiedObjects = std::move(objects);
    movement = by;
  }

 private:
  void Begin() override { Finish(); }
};
