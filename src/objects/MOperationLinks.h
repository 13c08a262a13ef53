// MOperationLinks: the machining operations as the database knows them. A curve is "used" when it is a region of an
// operation; a surface never is.
//
// A command asks first and acts after:
//
//   if (links.ConfirmModifyList(objects) == ModifyAnswer::Refused) return;
//   ... replaces or deletes the objects ...
//   links.ReplaceCurvesInOperations(objects, successors);  // or RemoveCurvesFromOperations
//
// An operation whose regions change is out of date afterwards. Each call walks the regions once, so hand in lists.
#pragma once

#include "cfiles/machining/mop.h"
#include "objects/MGraphic.h"

enum class ModifyAnswer { NotUsed = 0, Refused = 1, Allowed = 2 };

class MOperationLinks {
 public:
  virtual ~MOperationLinks() = default;

  bool IsCurveUsed(const Trace *trace) const;
  bool IsObjectUsed(const MGraphic &object) const { return IsCurveUsed(object.GetTrace()); }
  ObjectList WithoutUsed(ObjectList objects) const;

  // Asks the user, once, when an object is used or marked `inUse`.
  ModifyAnswer ConfirmModifyList(const ObjectList &objects) const;

  // Each says whether an operation has changed, and then the views were told.

  // Pair by pair, until one list ends. A curve that is replaced by itself counts as changed.
  bool ReplaceCurvesInOperations(const ObjectList &before, const ObjectList &after);
  // Takes the curves out of all operations. They are no longer `inUse` either.
  bool RemoveCurvesFromOperations(const ObjectList &objects);

  // The database calls this when surfaces were added, deleted or moved.
  virtual void OnSurfacesChanged() = 0;
  // And this before an object is added.
  virtual void OnObjectComing() {}

 private:
  virtual const OperationRing &GetOperations() const = 0;
  virtual void OnRegionsChanged() = 0;

  template <class Change>
  bool ChangeRegions(Change &&change);
};
