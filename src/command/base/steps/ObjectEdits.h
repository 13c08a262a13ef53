// Adding, deleting and moving objects, and changing the stock, so that it can be undone. Cut, Copy and Paste are
// declared beside these.
//
//   Start<AddObjectsCmd>(part.database.CreateCurves(std::move(traces)));
//   Start<DeleteObjectsCmd>(part.database.GetObjects(kAllCurves));
//   Start<MoveObjectsCmd>(part.database.GetObjects(kAllObjects), MoveBy{way});
//
// All is done when Start returns. Curves that operations use are deleted only when the user agrees.
#pragma once

#include "CmdTargets/part/StockZeros.h"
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

// Whatever changes the stock by the user's wish is one of these two: then Undo, which brings back the geometry that a
// stock was made for, never leaves that with another. Zeros that lie on the stock go along if the user agrees.
class StockCmd : public InteractiveCommand {
  void Begin() override;
  bool HasChanges() const override { return true; }
  bool MovesGround() const override { return true; }
  bool UndoChanges() override;
  bool RedoChanges() override;
  virtual void Change() = 0;
  virtual void TakeBack() = 0;

  std::vector<ZeroMove> movedZeros;
};

// Null for none.
class ReplaceStockCmd : public StockCmd {
 public:
  explicit ReplaceStockCmd(Owned<StockRecord> made) : other(std::move(made)) {}

 private:
  void Change() override;
  void TakeBack() override { Change(); }

  Owned<StockRecord> other;  // the one that isn't the part's
};

class MoveStockCmd : public StockCmd {
 public:
  explicit MoveStockCmd(const Vec3 &vector) : way(vector) {}

 private:
  void Change() override;
  void TakeBack() override;

  const Vec3 way;
};
