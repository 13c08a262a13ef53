/*
 * Holds the part's surfaces and curves in two lists, with the clipboard and the layers beside
 * them. Changes to the lists must be followed by the Note methods, which keep three things in
 * step: the bounding box, the geometry lent to the engine, and the operations that use the
 * objects. Deleting only marks objects, so they can be restored; RemoveObjects takes them out for
 * good. The Create methods make objects that don't belong to the database until one of the Add
 * methods takes them.
 */
#include "objects/MDataBase.h"

#include <functional>
#include <unordered_map>
#include <unordered_set>

#include "cfiles/base/text/text.h"
#include "objects/UniqueName.h"

namespace {

ObjectList Joined(ObjectList first, const ObjectList &second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

bool HasSurface(const ObjectList &list) {
  return std::ranges::any_of(list, [](const MGraphic *object) { return object->GetMesh(); });
}

void PutOnKnownLayers(const ObjectList &list, const CLayerMan &layers) {
  std::unordered_set<const CLayer *> known;
  // Layers are compared by address alone. An object whose layer the manager doesn't hold goes to
  // the current layer.
  for (const Owned<CLayer> &layer : layers.GetLayers()) known.insert(layer.get());
  for (MGraphic *object : list) {
    if (!known.contains(object->layer)) object->layer = &layers.GetCurrentLayer();
  }
}

}  // namespace

// Looking.

MGraphic *MDataBase::GetCurveAt(int index) const {
  return index >= 0 && index < std::ssize(curves.GetAll()) ? curves.GetAll()[index].get() : nullptr;
}

ObjectList MDataBase::GetWithDeleted(ObjectScope scope) const {
  const auto of = [&](const MObjectList &list) {
    if (!(scope.kinds & list.kind)) return ObjectList{};
    return scope.selectedOnly ? list.GetSelected() : objects_Borrow(list.GetAll());
  };
  // Surfaces come before curves, whatever the scope.
  return Joined(of(surfaces), of(curves));
}

ObjectList MDataBase::GetObjects(ObjectScope scope) const {
  ObjectList objects = GetWithDeleted(scope);
  std::erase_if(objects, std::mem_fn(&MGraphic::IsDeleted));
  return objects;
}

ObjectList MDataBase::GetObjectsOnLayer(const CLayer &layer) const {
  ObjectList objects = GetObjects(kAllObjects);
  std::erase_if(objects, [&](const MGraphic *object) { return object->layer != &layer; });
  return objects;
}

ObjectList MDataBase::GetDisplayedCurves() const {
  ObjectList objects = GetObjects(kAllCurves);
  std::erase_if(objects, std::mem_fn(&MGraphic::IsHidden));
  return objects;
}

ObjectList MDataBase::FindCurvesByTraces(const MopRegions &traces) const {
  if (traces.empty()) return {};
  std::unordered_map<const Trace *, MGraphic *> curveOf;
  // Entering the wanted traces first lets one pass over the curves find them all. The result
  // follows the order of `traces`, not that of the database, and traces without a visible curve
  // drop out.
  for (const Trace *trace : traces) curveOf[trace] = nullptr;
  for (MGraphic *curve : curves.GetVisible()) {
    if (const auto wanted = curveOf.find(curve->GetTrace()); wanted != curveOf.end()) wanted->second = curve;
  }
  ObjectList found;
  for (const Trace *trace : traces) found.push_back(curveOf[trace]);
  std::erase(found, nullptr);
  return found;
}

BoundingBox MDataBase::ComputeBoundingBox(ObjectScope scope, const CoordFrame *frame) const {
  return objects_GetBoundingBox(GetWithDeleted(scope), frame);
}

int MDataBase::GetTriangleCount() const {
  std::size_t count = 0;
  for (const MGraphic *surface : surfaces.GetVisible()) {
    count += std::ranges::count_if(surface->GetMesh()->triangles, &MeshTriangle::IsLive);
  }
  return static_cast<int>(count);
}

Geom &MDataBase::GetPartGeometry() {
  // Filled on the first request after a change, so several changes in a row cost one filling.
  if (partGeometryStale) partGeometry.Fill(surfaces.GetVisible());
  partGeometryStale = false;
  return partGeometry.Get();
}

// Making and adding.

Owned<MGraphic> MDataBase::CreateCurve(Owned<Trace> trace) const {
  // A missing or empty trace gives null, which AddObjects passes over but AddObject and Insert
  // don't accept.
  return Owned<MGraphic>(trace && !trace->empty() ? new MCurve(std::move(trace), GetCurrentLayer()) : nullptr);
}

Owned<MGraphic> MDataBase::CreateSurface(Owned<Mesh> mesh) const {
  return Owned<MGraphic>(mesh ? new MSurface(std::move(mesh), GetCurrentLayer()) : nullptr);
}

OwnedObjects MDataBase::CreateCurves(TraceList traces) const {
  OwnedObjects objects;
  // Nulls are kept in the list, so that each object stays at the position of its import
  // attributes.
  for (TraceListNode &node : traces) objects.push_back(CreateCurve(std::move(node.trace)));
  return objects;
}

OwnedObjects MDataBase::CreateSurfaces(Ring<Owned<Mesh>> meshes) const {
  OwnedObjects objects;
  for (Owned<Mesh> &mesh : meshes) objects.push_back(CreateSurface(std::move(mesh)));
  return objects;
}

// Adds one object without telling of changed surfaces; the callers do that, AddObjects once for
// the whole batch.
MGraphic &MDataBase::Insert(Owned<MGraphic> object) {
  links.OnObjectComing();
  // Chosen before the object is moved away at the end.
  MObjectList &list = object->GetMesh() ? surfaces : curves;
  if (object->name.empty()) {
    // The number is the count before adding: with 3 visible curves, the next unnamed one ends in
    // 3.
    object->name = text_Utf8ToCp1252(objects_KindName(object->GetKindFlags())) + std::to_string(list.GetVisibleCount());
  }
  box = bbox_Union(box, object->GetBoundingBox());
  return list.Add(std::move(object));
}

MGraphic &MDataBase::AddObject(Owned<MGraphic> object) {
  MGraphic &added = Insert(std::move(object));
  if (added.GetMesh()) NoteSurfacesChanged();
  return added;
}

ObjectList MDataBase::AddObjects(OwnedObjects objects) {
  ObjectList added;
  for (Owned<MGraphic> &object : objects) {
    if (object) added.push_back(&Insert(std::move(object)));
  }
  if (HasSurface(added)) NoteSurfacesChanged();
  return added;
}

ObjectList MDataBase::AddImported(OwnedObjects objects, const ImportAttributes &attributes) {
  std::unordered_map<std::string_view, CLayer *> layerNamed;
  // Objects beyond the end of the attributes keep the layer and the look they were created with.
  for (std::size_t i = 0; i < std::min(objects.size(), attributes.size()); ++i) {
    if (!objects[i]) continue;
    const RhinoObjectInfo &info = attributes[i];
    // Each layer name is looked up once, even when it isn't found. The keys are views into
    // `attributes`, which outlives the map.
    const auto [layer, isNew] = layerNamed.try_emplace(info.layerName);
    if (isNew) layer->second = layers.FindLayerByName(info.layerName);
    // An unknown layer name leaves the object on the layer that was current when it was created.
    if (layer->second) objects[i]->layer = layer->second;
    objects[i]->name = info.name;
    objects[i]->color = info.color;
    objects[i]->useLayerColor = info.colorByLayer;
  }
  return AddObjects(std::move(objects));
}

ObjectList MDataBase::AddTraces(TraceList traces, const ImportAttributes &attributes) {
  return AddImported(CreateCurves(std::move(traces)), attributes);
}

ObjectList MDataBase::AddMeshes(Ring<Owned<Mesh>> meshes, const ImportAttributes &attributes) {
  return AddImported(CreateSurfaces(std::move(meshes)), attributes);
}

// Changing.

// The part geometry lets go of its meshes at once, for they may be about to be freed.
void MDataBase::NoteSurfacesChanged() {
  partGeometry.Fill({});
  partGeometryStale = true;
  links.OnSurfacesChanged();
}

void MDataBase::NoteChanged(const ObjectList &list) {
  if (list.empty()) return;
  // Computed afresh, since deleting or moving can shrink the box, while the union in Insert only
  // lets it grow.
  box = ComputeBoundingBox(kAllObjects);
  if (HasSurface(list)) NoteSurfacesChanged();
}

void MDataBase::TransformObjects(ObjectScope scope, const Movement &movement) {
  // Deleted objects in the scope move too, so that one restored later fits the rest.
  TransformList(GetWithDeleted(scope), movement);
}

void MDataBase::TransformList(const ObjectList &list, const Movement &movement) {
  const bool mirrors = movement_MirrorsFromAbove(movement);
  for (MGraphic *object : list) {
    object->Transform(movement);
    // Mirroring turns a counterclockwise trace into a clockwise one; reversing the order of its
    // points gives it back its sense.
    if (mirrors && object->GetTrace()) ring_Reverse(*object->GetTrace());
  }
  NoteShapesChanged(list);
}

// For objects whose shape was altered in place. They are still the same objects, so the operations
// get one list as both the old and the new curves.
void MDataBase::NoteShapesChanged(const ObjectList &list) {
  for (MGraphic *object : list) {
    object->NoteShapeChanged();
    (object->GetMesh() ? surfaces : curves).Touch();
  }
  NoteChanged(list);
  links.ReplaceCurvesInOperations(list, list);
}

// Deleting.

ObjectList MDataBase::Allowed(const ObjectList &list, Force force) const {
  return force == Force::Yes ? list : links.WithoutUsed(list);
}

ObjectList MDataBase::DeleteObjects(const ObjectList &list, Force force) {
  const ObjectList allowed = Allowed(list, force);
  // Both lists are given all the objects, of either kind. What comes back can be handed to
  // RestoreObjects.
  const ObjectList deleted = Joined(surfaces.Delete(allowed), curves.Delete(allowed));
  NoteChanged(deleted);
  return deleted;
}

void MDataBase::RestoreObjects(const ObjectList &list) {
  const ObjectList restored = Joined(surfaces.Restore(list), curves.Restore(list));
  // Their layers may have been removed while they were deleted.
  PutOnKnownLayers(restored, layers);
  NoteChanged(restored);
}

void MDataBase::EnsureLayers() {
  // Clipboard copies point to layers as well. The layers about to be freed must already be out of
  // the manager, or they would count as known.
  PutOnKnownLayers(Joined(GetWithDeleted(kAllObjects), objects_Borrow(clipboard)), layers);
}

void MDataBase::RemoveObjects(ObjectScope scope, Force force) {
  clipboard.clear();
  const ObjectList doomed = Allowed(GetWithDeleted(scope), force);
  // Keeps the objects alive until the function returns, because `doomed` still points to them in
  // the two calls below, and the part geometry must let go of their meshes before these are freed.
  const OwnedObjects freedAtTheEnd[] = {surfaces.TakeOut(doomed), curves.TakeOut(doomed)};
  NoteChanged(doomed);
  links.RemoveCurvesFromOperations(doomed);
}

// The clipboard.

void MDataBase::CopyToClipboard() { clipboard = objects_Copy(GetObjects(kSelectedObjects)); }

// Only copies; the caller has to delete the objects that are returned.
ObjectList MDataBase::CutToClipboard(Force force) {
  const ObjectList cut = Allowed(GetObjects(kSelectedObjects), force);
  clipboard = objects_Copy(cut);
  return cut;
}

OwnedObjects MDataBase::PasteFromClipboard() const {
  // Copies the copies, so the clipboard can be pasted again.
  OwnedObjects copies = objects_Copy(objects_Borrow(clipboard));
  for (Owned<MGraphic> &copy : copies) copy->layer = &GetCurrentLayer();
  return copies;
}
