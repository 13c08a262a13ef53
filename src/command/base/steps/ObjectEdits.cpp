/*
 * Makes plain object and stock changes into commands, so that they enter the history like drawing
 * does. Each command does its work in Begin or Execute, leaves the outcome in the lists of
 * UndoRecord or, for the stock, in its own members, and ends through Finish. Object changes are
 * undone from those lists. Stock changes are undone by the pair Change and TakeBack, with the
 * zeros moved after either.
 */
#include "command/base/steps/ObjectEdits.h"

#include "command/base/steps/SelectionCommand.h"
#include "cppfiles/frame/handlers.h"

AddObjectsCmd::AddObjectsCmd(OwnedObjects toAdd, ObjectList toRemove) {
  newObjects = std::move(toAdd);
  removedObjects = std::move(toRemove);
}

void AddObjectsCmd::Begin() {
  // After No this keeps only the curves that no operation uses. The list may then be empty, and
  // with nothing to add either there is nothing to commit.
  removedObjects = ConfirmRemoval(removedObjects);
  Finish();
}

void StockCmd::Begin() {
  // The places must be noted while the old stock is still there; zeros_FollowStock runs when the
  // new one is in place.
  zeros_NotePlaces(part);
  Change();
  movedZeros = zeros_FollowStock(part);
  Finish();
}

bool StockCmd::UndoChanges() {
  TakeBack();
  // Undo and redo work from the list made in Begin and don't call zeros_FollowStock again.
  zeros_Move(movedZeros, part);
  return true;
}

bool StockCmd::RedoChanges() {
  Change();
  zeros_Move(movedZeros, part);
  return true;
}

void ReplaceStockCmd::Change() {
  // The units may have changed since the stock was replaced.
  if (other) other->metric = part.IsMetric();
  // An exchange: the part gets `other`, and its former stock is kept here. With A in the part and
  // B here, one call leaves B in the part and A here, and the next reverses that, so TakeBack can
  // be Change itself. Null takes part like any stock.
  other = part.simulation.SetStock(std::move(other));
}

void MoveStockCmd::Change() { part.simulation.MoveStock(way); }
void MoveStockCmd::TakeBack() { part.simulation.MoveStock(-way); }

namespace {

enum class Originals { Stay, Go };

class CopyToClipboardCmd : public SelectionCommand {
 public:
  explicit CopyToClipboardCmd(Originals fate) : originals(fate) {}

 private:
  bool Execute() override {
    if (originals == Originals::Stay) {
      part.database.CopyToClipboard();
      return true;
    }
    const ObjectList selected = part.database.GetObjects(kSelectedObjects), allowed = ConfirmRemoval(selected);
    // Force::Yes goes only with the unreduced selection. If 2 of 5 objects are in use and the user
    // says No, the other 3 are cut with Force::No; if none is left, the clipboard stays as it was.
    if (!allowed.empty()) removedObjects = part.database.CutToClipboard(allowed == selected ? Force::Yes : Force::No);
    return true;
  }

  const Originals originals;
};

class PasteFromClipboardCmd : public InteractiveCommand {
  void Begin() override {
    Interaction::Get().selectionMan.SelectNone();
    newObjects = part.database.PasteFromClipboard();
    Finish();
  }
};

// Objects are enough, selected or not, because SelectionCommand asks for them when nothing is
// selected.
bool HasObjects() { return Doc().GetObjectCount() > 0; }

const Command kCut = Declare<CopyToClipboardCmd>({.id = 33022,
                                                  .name = "Cut",
                                                  .prompt = "Move the selection to the clipboard",
                                                  .key = "Ctrl+X",
                                                  .enabled = HasObjects},
                                                 Originals::Go);

const Command kCopy = Declare<CopyToClipboardCmd>({.id = 107,
                                                   .name = "Copy",
                                                   .prompt = "Copy the selection to the clipboard",
                                                   .key = "Ctrl+C",
                                                   .enabled = HasObjects},
                                                  Originals::Stay);

const Command kPaste = Declare<PasteFromClipboardCmd>({.id = 33023,
                                                       .name = "Paste",
                                                       .prompt = "Insert the clipboard on the current layer",
                                                       .key = "Ctrl+V",
                                                       .enabled = [] { return !Doc().database.IsClipboardEmpty(); }});

}  // namespace
