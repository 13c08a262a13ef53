// MObjectList: the database's objects of one kind, its curves or its surfaces. It owns them, keeps their states and
// knows the order in which they were selected. No routine takes longer than one pass over the objects.
#pragma once

#include "objects/MGraphic.h"

// What became of objects, as the views are told.
struct ChangeTriple {
  ObjectList removed;  // left the selection; of a command: deleted
  ObjectList kept;     // were selected before and still are; of a command: modified
  ObjectList added;    // joined the selection; of a command: new
};

class MObjectList {
 public:
  // Deleted ones too, oldest first.
  const OwnedObjects &GetAll() const { return objects; }
  ObjectList GetVisible() const;
  const ObjectList &GetSelected() const { return selected; }
  int GetVisibleCount() const { return visibleCount; }

  // The selection. Of a list only those objects count that are visible here, each once. Those that stay selected come
  // before those that join.
  ChangeTriple Select(const ObjectList &list);
  ChangeTriple Toggle(const ObjectList &list);
  ChangeTriple Deselect(const ObjectList &list);

  // New when an object was added, deleted, restored, removed or moved.
  ObjectId GetStamp() const { return stamp; }

 private:
  friend class MDataBase;
  explicit MObjectList(KindFlags ofKind) : kind(ofKind) {}

  MGraphic &Add(Owned<MGraphic> object);
  // Each gives the objects whose state has changed.
  ObjectList Delete(const ObjectList &list);
  ObjectList Restore(const ObjectList &list);
  OwnedObjects TakeOut(const ObjectList &list);
  void Touch() { stamp = NextObjectId(); }

  ObjectList Members(const ObjectList &list) const;
  ChangeTriple SetSelection(ObjectList kept, ObjectList added);

  KindFlags kind;
  OwnedObjects objects;
  ObjectList selected;
  int visibleCount = 0;
  ObjectId stamp = NextObjectId();
};
