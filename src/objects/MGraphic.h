// The objects that the user sees, picks and machines: MCurve around one trace, MSurface around one mesh.
//
// An object belongs to whoever made it until the database (MDataBase.h) takes it. It owns its trace or mesh, which
// stays at one address for the object's life: operations name their regions by that address.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "objects/LayerMan.h"
#include "objects/Movement.h"

// A deleted object stays in the database for undo, but counts, boxes, queries and files pass over it.
enum class ObjectState { Loose = 0, Selected = 1, Normal = 2, Deleted = 4 };

// All of an object that a copy takes over besides its shape.
struct GraphicAttributes {
  CLayer *layer = nullptr;  // never null; the layer manager's
  RgbColor color;
  bool useLayerColor = true;
  std::int32_t storedAttribute = 1;  // only carried through the part file
};

using StrokedPiece = std::vector<Vec3>;

class MCurve;
class MSurface;

class MGraphic : public MObject, public GraphicAttributes {
 public:
  std::string name;    // code page 1252; the database names an object that comes without one
  bool inUse = false;  // changing or removing it asks first, as for a curve that an operation uses

  ObjectState GetState() const { return state; }
  bool IsSelected() const { return state == ObjectState::Selected; }
  bool IsDeleted() const { return state == ObjectState::Deleted; }

  // The object's layer tells whether it shows.
  bool IsHidden() const { return !layer->record->visible; }
  bool IsPickable() const { return !IsHidden() && layer->record->selectable; }
  RgbColor GetDisplayColor() const { return useLayerColor ? layer->record->color : color; }

  // Null for an object of the other kind.
  virtual Trace *GetTrace() const { return nullptr; }
  virtual Mesh *GetMesh() const { return nullptr; }
  MCurve *AsCurve();

  // New whenever the shape changes: by it a view knows that what it keeps of the object is stale.
  ObjectId GetShapeStamp() const { return shapeStamp; }
  virtual BoundingBox GetBoundingBox() const = 0;
  // In the frame's own coordinates.
  virtual BoundingBox GetBoundingBoxInFrame(const CoordFrame &frame) const = 0;
  // A curve as one piece; of a surface each loop of its boundary, so none of a closed body.
  virtual std::vector<StrokedPiece> StrokePieces(double tolerance) const = 0;

  // Loose, without name and id. Null for a mesh without triangles.
  Owned<MGraphic> Copy() const;

  // For a loose object. One of the database is changed through the database, so that everyone learns of it.
  virtual void Transform(const Movement &movement) = 0;
  // After its trace or mesh was edited in place.
  virtual void NoteShapeChanged() { shapeStamp = NextObjectId(); }

 protected:
  MGraphic(KindFlags kind, CLayer &onLayer);

 private:
  friend class MObjectList;
  virtual Owned<MGraphic> CopyShape() const = 0;

  ObjectState state = ObjectState::Loose;
  ObjectId shapeStamp = NextObjectId();
};

// Borrowed objects, and owned ones.
using ObjectList = std::vector<MGraphic *>;
using OwnedObjects = std::vector<Owned<MGraphic>>;

ObjectList objects_Borrow(const OwnedObjects &objects);
// The objects with a bit of the mask, in their order.
ObjectList objects_OfKind(KindFlags mask, const ObjectList &objects);
// The box of the objects that are not deleted; in the frame's coordinates when there is one.
BoundingBox objects_GetBoundingBox(const ObjectList &objects, const CoordFrame *frame = nullptr);
OwnedObjects objects_Copy(const ObjectList &objects);
// Returns copies that are moved by `step`, `times` times over. Curves that end up mirrored as seen from above are
// reversed, so that a tool stays on their side: those mirrored at an upright plane, and level ones that half a turn
// turns over at their own height. All other turned curves are cut from their new side, and keep their direction.
OwnedObjects objects_CopyTransformed(const ObjectList &objects, const Movement &step, int times = 1);

struct CentreAndRadius {
  Vec3 centre;
  double radius = 0;
};

class MCurve final : public MGraphic {
 public:
  // In the layer's colour. The trace has at least one point.
  MCurve(Owned<Trace> shape, CLayer &onLayer);

  // kKindPoint, kKindLine, kKindPolyline, kKindArc or kKindCircle; 0 for any other mixture.
  KindFlags ClassifyShape() const;
  // The centre and radius of an arc or circle. For any other closed planar curve, its centroid and the distance from
  // there to its start.
  std::optional<CentreAndRadius> GetRadiusOrCentreDistance() const;

  Trace *GetTrace() const override { return trace.get(); }
  BoundingBox GetBoundingBox() const override { return box; }
  BoundingBox GetBoundingBoxInFrame(const CoordFrame &frame) const override;
  std::vector<StrokedPiece> StrokePieces(double tolerance) const override;
  void Transform(const Movement &movement) override;
  void NoteShapeChanged() override;

 private:
  Owned<MGraphic> CopyShape() const override;

  Owned<Trace> trace;
  BoundingBox box;
};

class MSurface final : public MGraphic {
 public:
  // In the layer's colour. The mesh is a finished one.
  MSurface(Owned<Mesh> shape, CLayer &onLayer);

  Mesh *GetMesh() const override { return mesh.get(); }
  BoundingBox GetBoundingBox() const override { return mesh->box; }
  BoundingBox GetBoundingBoxInFrame(const CoordFrame &frame) const override;
  std::vector<StrokedPiece> StrokePieces(double tolerance) const override;
  void Transform(const Movement &movement) override;

 private:
  Owned<MGraphic> CopyShape() const override;

  Owned<Mesh> mesh;
};

inline MCurve *MGraphic::AsCurve() { return dynamic_cast<MCurve *>(this); }
