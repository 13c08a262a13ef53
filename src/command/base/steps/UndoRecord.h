// UndoRecord: how a command changes the database, and takes that back. It fills the lists and commits them:
//
//   newObjects.push_back(part.database.CreateCurve(std::move(trimmed)));
//   removedObjects.push_back(&original);
//   CommitChanges(Relink::Yes);
//
// Added, removed and moved objects are undone here. Who changes anything else overrides UndoChanges, RedoChanges and
// perhaps HasChanges.
#pragma once

#include "objects/MDataBase.h"

class PartModel;

// What becomes of operations that use a removed curve: they get the new one at its place in the list, or only lose it.
// Undo gives them back the old one.
enum class Relink { No, Yes };

// The regions of an operation before it lost some, and what was left.
struct RegionLoss {
  MopRecord *operation;
  ObjectId birth;
  MopRegions before, left;
};

// The objects are the database's, deleted or not.
struct UndoEntry {
  ObjectList added, removed, modified;
  std::optional<Movement> movement;  // of the modified ones
  Relink relink = Relink::No;
  bool movesAll = false;
  std::vector<RegionLoss> losses;  // when it was last done or undone, whichever was later
};

class UndoRecord {
 public:
  explicit UndoRecord(PartModel &model) : part(model) {}
  virtual ~UndoRecord() = default;

  // All entries. False, and nothing has changed, when the user will not give up a curve that an operation uses.
  virtual bool UndoChanges();
  virtual bool RedoChanges();
  // Whether it has moved the whole part, or changed the stock: what every operation relies on.
  virtual bool MovesGround() const;

 protected:
  // Makes an entry of the lists, which are empty afterwards, and tells operations and views. False when they hold
  // nothing.
  bool CommitChanges(Relink relink = Relink::No);
  // Whether there is something to undo.
  virtual bool HasChanges() const { return !entries.empty(); }
  // Asks the user when operations use some of them: all after Yes, the others after No.
  ObjectList ConfirmRemoval(const ObjectList &objects) const;

  PartModel &part;
  OwnedObjects newObjects;
  ObjectList addedObjects;  // that the database has already
  ObjectList removedObjects, modifiedObjects;
  std::optional<Movement> movement;  // the commit moves the modified objects so; their operations stay with them

 private:
  bool Replay(std::vector<UndoEntry> &changes);
  void Announce(UndoEntry &change);
  void GiveBackRegions(const UndoEntry &change) const;

  std::vector<UndoEntry> entries;
};
