/*
 * Answers which curves the operations use and edits the operations' region lists when curves are
 * replaced or removed. Curves and regions are matched by the address of the trace, not by shape.
 * Both edits run through ChangeRegions, which renews the id of each list that changed and reports
 * once at the end.
 */
#include "objects/MOperationLinks.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "cfiles/base/host/usermessage.h"

namespace {

// Collected once, so that a long list of objects can be checked without walking the operations for
// each.
std::unordered_set<const Trace *> RegionsOf(const OperationRing &operations) {
  std::unordered_set<const Trace *> regions;
  for (const Owned<MopRecord> &op : operations) {
    if (op->regions) regions.insert(op->regions->traces.begin(), op->regions->traces.end());
  }
  return regions;
}

}  // namespace

bool MOperationLinks::IsCurveUsed(const Trace *trace) const {
  return std::ranges::any_of(GetOperations(), [&](const Owned<MopRecord> &op) {
    return op->regions && std::ranges::count(op->regions->traces, trace) > 0;
  });
}

ObjectList MOperationLinks::WithoutUsed(ObjectList objects) const {
  const auto regions = RegionsOf(GetOperations());
  std::erase_if(objects, [&](const MGraphic *object) { return regions.contains(object->GetTrace()); });
  return objects;
}

ModifyAnswer MOperationLinks::ConfirmModifyList(const ObjectList &objects) const {
  const bool anyLocked = std::ranges::any_of(objects, &MGraphic::inUse);
  // The flag is checked first because it is cheap. After that a shorter list means use: of 3
  // objects with one used, 2 remain, and the user is asked.
  if (!anyLocked && WithoutUsed(objects).size() == objects.size()) return ModifyAnswer::NotUsed;
  const bool allowed = appsup_Ask(
      {62077, "Object(s) are used in Machining Operation(s)!  Continuing might invalidate them. Continue anyway?"});
  return allowed ? ModifyAnswer::Allowed : ModifyAnswer::Refused;
}

// `change` edits the list of one operation and says whether it did.
template <class Change>
bool MOperationLinks::ChangeRegions(Change &&change) {
  bool anyChanged = false;
  for (const Owned<MopRecord> &op : GetOperations()) {
    // Every operation with regions is visited, since several may use the same curve.
    if (!op->regions || !change(*op->regions)) continue;
    op->regions->id = NextObjectId();
    anyChanged = true;
  }
  // Called after the loop, so that all lists are finished by then.
  if (anyChanged) OnRegionsChanged();
  return anyChanged;
}

bool MOperationLinks::ReplaceCurvesInOperations(const ObjectList &before, const ObjectList &after) {
  std::unordered_map<const Trace *, Trace *> successors;
  // Objects are paired by position. With 3 before and 2 after, the third has no successor and its
  // region stays.
  for (std::size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
    if (after[i]->GetTrace()) successors.emplace(before[i]->GetTrace(), after[i]->GetTrace());
  }
  return ChangeRegions([&](MopRegionList &regions) {
    bool changed = false;
    // Each region is looked up once in the finished map, so swaps work: with A to B and B to A,
    // the regions A, B become B, A.
    for (Trace *&region : regions.traces) {
      const auto successor = successors.find(region);
      if (successor == successors.end()) continue;
      region = successor->second;
      changed = true;
    }
    return changed;
  });
}

bool MOperationLinks::RemoveCurvesFromOperations(const ObjectList &objects) {
  std::unordered_set<const Trace *> leaving;
  // Surfaces are left out, as they have no trace to look for.
  for (MGraphic *curve : objects_OfKind(kKindCurve, objects)) {
    leaving.insert(curve->GetTrace());
    curve->inUse = false;
  }
  return ChangeRegions([&](MopRegionList &regions) {
    const auto lost = std::erase_if(regions.traces, [&](const Trace *region) { return leaving.contains(region); });
    // Adds up over calls: a list that loses 2 regions and later 1 has its count raised by 3.
    regions.lost += static_cast<int>(lost);
    return lost > 0;
  });
}
