/*
 * Keeps four things in agreement: the state in each object, the ordered list of selected ones, the
 * count of visible ones and the stamp. Lists from callers first pass through Members, and each
 * routine then picks the states it can act on. Selection changes all end in SetSelection and leave
 * the stamp alone, while adding, deleting and restoring renew it.
 */
#include "objects/MObjectList.h"

#include <unordered_set>

namespace {

using ObjectSet = std::unordered_set<const MGraphic *>;

template <class Predicate>
ObjectList Those(ObjectList objects, Predicate &&holds) {
  std::erase_if(objects, [&](const MGraphic *object) { return !holds(*object); });
  return objects;
}

ObjectList Without(const ObjectList &objects, const ObjectList &unwanted) {
  const ObjectSet set(unwanted.begin(), unwanted.end());
  return Those(objects, [&](const MGraphic &object) { return !set.contains(&object); });
}

bool IsSelected(const MGraphic &object) { return object.IsSelected(); }
bool IsNormal(const MGraphic &object) { return object.GetState() == ObjectState::Normal; }
bool IsDeleted(const MGraphic &object) { return object.IsDeleted(); }
bool IsVisible(const MGraphic &object) { return !object.IsDeleted(); }

}  // namespace

ObjectList MObjectList::GetVisible() const { return Those(objects_Borrow(objects), IsVisible); }

ChangeTriple MObjectList::Select(const ObjectList &list) {
  // Deleted members are neither selected nor normal, so they drop out. With A and B selected,
  // selecting C and B removes A, keeps B and adds C.
  const ObjectList members = Members(list);
  return SetSelection(Those(members, IsSelected), Those(members, IsNormal));
}

ChangeTriple MObjectList::Toggle(const ObjectList &list) {
  // With A and B selected, toggling B and C keeps A, removes B and adds C.
  return SetSelection(Without(selected, list), Those(Members(list), IsNormal));
}

ChangeTriple MObjectList::Deselect(const ObjectList &list) {
  return {.removed = SetSelection(Without(selected, list), {}).removed};
}

ChangeTriple MObjectList::SetSelection(ObjectList kept, ObjectList added) {
  // All are set to normal first and the new selection is marked afterwards, so those of the old
  // selection that are still normal at the end are the ones that left it. `kept` and `added` must
  // not overlap, or an object would be listed twice.
  for (MGraphic *object : selected) object->state = ObjectState::Normal;
  ObjectList before = std::exchange(selected, kept);
  selected.insert(selected.end(), added.begin(), added.end());
  for (MGraphic *object : selected) object->state = ObjectState::Selected;
  return {Those(std::move(before), IsNormal), std::move(kept), std::move(added)};
}

MGraphic &MObjectList::Add(Owned<MGraphic> object) {
  MGraphic &added = *objects.emplace_back(std::move(object));
  added.state = ObjectState::Normal;
  ++visibleCount;
  Touch();
  return added;
}

ObjectList MObjectList::Delete(const ObjectList &list) {
  const ObjectList deleted = Those(Members(list), IsVisible);
  // Returning early keeps the stamp, so nothing looks changed when nothing was deleted.
  if (deleted.empty()) return deleted;
  for (MGraphic *object : deleted) object->state = ObjectState::Deleted;
  // Works by state, so it must follow the loop that marks the objects deleted.
  selected = Those(std::move(selected), IsSelected);
  visibleCount -= static_cast<int>(deleted.size());
  Touch();
  return deleted;
}

ObjectList MObjectList::Restore(const ObjectList &list) {
  const ObjectList restored = Those(Members(list), IsDeleted);
  if (restored.empty()) return restored;
  for (MGraphic *object : restored) object->state = ObjectState::Normal;
  visibleCount += static_cast<int>(restored.size());
  Touch();
  return restored;
}

OwnedObjects MObjectList::TakeOut(const ObjectList &list) {
  // Takes visible objects out of the selection and the count first. Objects deleted earlier are
  // not counted again, but leave with the rest below.
  Delete(list);
  // Add never leaves an object loose, so this state can mark those that go.
  for (MGraphic *object : Members(list)) object->state = ObjectState::Loose;
  OwnedObjects taken;
  for (Owned<MGraphic> &object : objects) {
    if (object->state == ObjectState::Loose) taken.push_back(std::move(object));
  }
  std::erase(objects, nullptr);
  return taken;
}

ObjectList MObjectList::Members(const ObjectList &list) const {
  ObjectSet seen(list.size());
  ObjectList members;
  for (MGraphic *object : list) {
    // Deleted objects pass, since Restore and TakeOut need them. The pointers are followed, so
    // they must be live and not null. Of duplicates the first counts, which keeps the visible
    // count right.
    const bool isMember = object->GetKindFlags() & kind && object->state != ObjectState::Loose;
    if (isMember && seen.insert(object).second) members.push_back(object);
  }
  return members;
}
