// UndoRecord: how a command changes the database, and takes that back. It fills the three lists and commits them:
//
//   newObjects.push_back(part.database.CreateCurve(std::move(trimmed)));
//   removedObjects.push_back(&original);
//   CommitChanges(Relink::Yes);
//
// Added and removed objects are undone here. Who modifies objects in place, or changes anything else, overrides
// UndoChanges and RedoChanges.
#pragma once

#include "objects/MDataBase.h"

class PartModel;

// The objects are the database's, deleted or not.
struct UndoEntry {
  ObjectList added, removed, modified;
};

// What becomes of operations that use a removed curve: they get the new one at its place in the list, or only lose it.
enum class Relink { No, Yes };

class UndoRecord {
 public:
  explicit UndoRecord(PartModel &model) : part(model) {}
  virtual ~UndoRecord() = default;

  // All entries. False, and nothing has changed, when the user will not give up a curve that an operation uses.
  virtual bool UndoChanges();
  virtual bool RedoChanges();

 protected:
  // Makes an entry of the lists, which are empty afterwards, and tells operations and views. False when they hold
  // nothing.
  bool CommitChanges(Relink relink = Relink::No);
  bool HasEntries() const { return !entries.empty(); }
  // Asks the user when operations use some of them: all after Yes, the others after No.
  ObjectList ConfirmRemoval(const ObjectList &objects) const;

  PartModel &part;
  OwnedObjects newObjects;
  ObjectList removedObjects, modifiedObjects;

 private:
  bool Replay(const std::vector<UndoEntry> &changes);
  void Announce(const UndoEntry &change);

  std::vector<UndoEntry> entries;
};
