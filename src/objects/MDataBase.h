// MDataBase: the curves and surfaces of the part. It owns them from the moment they are added until they are removed;
// a deleted object is only marked, so that undo can restore it. "Visible" here means not deleted, whatever its layer.
//
//   database.AddObject(database.CreateCurve(std::move(trace)));
//   part.UpdateAllViews(HintCurveSelection, database.SelectCurves(picked));
//   database.TransformObjects(kSelectedObjects, MoveBy{{0, 0, 5}});
//
// The database tells no view of anything: that is the caller's. It does tell the operations (MOperationLinks.h), so
// that no toolpath passes for good after its geometry has changed. A list may mix curves and surfaces.
//
// MGraphic.h has the objects and routines on lists of them, LayerMan.h the layers, ObjectChunks.h their form in the
// part file, ConstructionGrid.h the plane that is drawn on.
#pragma once

#include "objects/EngineContainers.h"
#include "objects/MObjectList.h"
#include "objects/MOperationLinks.h"

// Which objects a routine works on.
struct ObjectScope {
  KindFlags kinds = 0;
  bool selectedOnly = false;
};
inline constexpr ObjectScope kAllCurves{kKindCurve}, kAllSurfaces{kKindSurface}, kAllObjects{kKindCurve | kKindSurface};
inline constexpr ObjectScope kSelectedCurves{kKindCurve, true}, kSelectedSurfaces{kKindSurface, true},
    kSelectedObjects{kAllObjects.kinds, true};

// Whether curves that operations use are taken too, or passed over.
enum class Force { No, Yes };

class MDataBase {
 public:
  MDataBase(CLayerMan &layerMan, MOperationLinks &operationLinks) : layers(layerMan), links(operationLinks) {}

  CLayer &GetCurrentLayer() const { return layers.GetCurrentLayer(); }
  MOperationLinks &GetOperationLinks() const { return links; }

  // Looking. These take constant time, so a command's state may ask them.

  int GetCurveCount() const { return curves.GetVisibleCount(); }
  int GetSurfaceCount() const { return surfaces.GetVisibleCount(); }
  int GetObjectCount() const { return GetCurveCount() + GetSurfaceCount(); }
  const MObjectList &GetCurves() const { return curves; }
  const MObjectList &GetSurfaces() const { return surfaces; }
  bool HasSelection() const { return !curves.GetSelected().empty() || !surfaces.GetSelected().empty(); }
  // The box of the visible objects; empty without any.
  const BoundingBox &GetBoundingBox() const { return box; }
  // Counting the deleted ones too; null beyond the ends.
  MGraphic *GetCurveAt(int index) const;
  // New whenever an object was added, deleted, restored, removed or moved; not for selecting.
  ObjectId GetChangeStamp() const { return std::max(curves.GetStamp(), surfaces.GetStamp()); }

  // Looking, by a walk over the objects. Only visible ones count; surfaces come before curves.

  ObjectList GetObjects(ObjectScope scope) const;
  ObjectList GetObjectsOnLayer(const CLayer &layer) const;
  // On visible layers.
  ObjectList GetDisplayedCurves() const;
  // The curve of each trace that has one, in the order of the traces.
  ObjectList FindCurvesByTraces(const MopRegions &traces) const;
  BoundingBox ComputeBoundingBox(ObjectScope scope, const CoordFrame *frame = nullptr) const;
  int GetTriangleCount() const;

  // The visible surfaces as the engine takes them. It is always the same record, and gets a new id only when they have
  // changed, so a projection on it lasts. For curves, or other surfaces, see EngineContainers.h.
  Geom &GetPartGeometry();

  // Making loose objects, on the current layer. A null trace or mesh gives a null object.

  Owned<MGraphic> CreateCurve(Owned<Trace> trace) const;
  Owned<MGraphic> CreateSurface(Owned<Mesh> mesh) const;
  OwnedObjects CreateCurves(TraceList traces) const;
  OwnedObjects CreateSurfaces(Ring<Owned<Mesh>> meshes) const;

  // Adding. An object without a name is called by its kind and the number of such objects so far: "Line0", "Arc1".

  MGraphic &AddObject(Owned<MGraphic> object);
  // Null entries are passed over.
  ObjectList AddObjects(OwnedObjects objects);
  // These add the objects of an imported file: the n-th object gets name, colour and layer from the n-th record, where
  // there is one.
  ObjectList AddTraces(TraceList traces, const ImportAttributes &attributes = {});
  ObjectList AddMeshes(Ring<Owned<Mesh>> meshes, const ImportAttributes &attributes = {});

  // Selecting, as MObjectList.h says. Each gives what the views are to be told; an empty list selects nothing.

  ChangeTriple SelectCurves(const ObjectList &list) { return curves.Select(list); }
  ChangeTriple SelectSurfaces(const ObjectList &list) { return surfaces.Select(list); }
  ChangeTriple ToggleCurves(const ObjectList &list) { return curves.Toggle(list); }
  ChangeTriple ToggleSurfaces(const ObjectList &list) { return surfaces.Toggle(list); }
  ChangeTriple DeselectCurves(const ObjectList &list) { return curves.Deselect(list); }
  ChangeTriple DeselectSurfaces(const ObjectList &list) { return surfaces.Deselect(list); }
  ChangeTriple DeselectAllCurves() { return curves.Select({}); }
  ChangeTriple DeselectAllSurfaces() { return surfaces.Select({}); }

  // Changing shapes. Operations that use a changed curve are out of date afterwards, and all are when a surface
  // changes.

  // Without `selectedOnly` the deleted objects move too, since they may come back.
  // Curves that a movement mirrors as seen from above run the other way then, so that a tool stays on their side.
  void TransformObjects(ObjectScope scope, const Movement &movement);
  void TransformList(const ObjectList &list, const Movement &movement);
  // After their traces or meshes were edited in place.
  void NoteShapesChanged(const ObjectList &list);

  // Deleting and restoring. Deleted curves stay in their operations until the caller has replaced or removed them
  // there.

  // Gives those that were deleted now.
  ObjectList DeleteObjects(const ObjectList &list, Force force);
  // The objects come back unselected, and on the current layer when theirs is gone.
  void RestoreObjects(const ObjectList &list);
  // Puts every object whose layer has left the layer manager on the current one.
  void EnsureLayers();

  // For good, the deleted ones too: they leave their operations and are freed, and the clipboard is emptied. Nobody
  // may point to them any more, so the history goes first.
  void RemoveObjects(ObjectScope scope, Force force);

  // The clipboard holds copies.

  void CopyToClipboard();
  // Copies the selection and gives the objects that the caller is to delete.
  ObjectList CutToClipboard(Force force);
  // Loose copies on the current layer.
  OwnedObjects PasteFromClipboard() const;
  bool IsClipboardEmpty() const { return clipboard.empty(); }

 private:
  ObjectList GetWithDeleted(ObjectScope scope) const;
  ObjectList Allowed(const ObjectList &list, Force force) const;
  MGraphic &Insert(Owned<MGraphic> object);
  ObjectList AddImported(OwnedObjects objects, const ImportAttributes &attributes);
  void NoteSurfacesChanged();
  void NoteChanged(const ObjectList &list);

  CLayerMan &layers;
  MOperationLinks &links;
  MObjectList curves{kKindCurve}, surfaces{kKindSurface};
  OwnedObjects clipboard;
  BoundingBox box;
  LentGeom partGeometry;
  bool partGeometryStale = false;
};
