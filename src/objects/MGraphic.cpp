/*
 * Keeps what is derived from a curve's trace, its kind bits, box and shape stamp, in step with the
 * trace, while a surface reads its box straight from its mesh. The curve's constructor and
 * Transform both end in NoteShapeChanged, which derives all of it anew. Copying goes through Copy,
 * which has CopyShape duplicate the geometry and then lays the shared attributes over it. The list
 * routines build on these calls and keep the order of their input.
 */
#include "objects/MGraphic.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CADTracePlane.h"
#include "cfiles/mesh/meshcurves.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr KindFlags kShapeBits = kKindPoint | kKindLine | kKindPolyline | kKindArc | kKindCircle;

// A ring whose head follows itself holds a single point, which is returned as it is. Anything
// longer has its arcs stroked to the tolerance first.
StrokedPiece Stroke(double tolerance, const Trace &trace) {
  if (trace.used.head == trace.used.head->next) return {trace_FirstPosition(trace)};
  StrokedPiece points;
  const Owned<Trace> stroked = trace_StrokeArcs(tolerance, trace);
  for (const TracePoint &point : *stroked) points.push_back(point.position);
  return points;
}

KindFlags ShapeOf(ElementKind kind) {
  switch (kind) {
    case ElementKind::Point: return kKindPoint;
    case ElementKind::Line: return kKindLine;
    case ElementKind::Arc: return kKindArc;
    case ElementKind::Circle: return kKindCircle;
    case ElementKind::None: break;
  }
  return 0;
}

}  // namespace

MGraphic::MGraphic(KindFlags kind, CLayer &onLayer)
    : MObject(kind), GraphicAttributes{&onLayer, onLayer.record->color} {}

Owned<MGraphic> MGraphic::Copy() const {
  Owned<MGraphic> copy = CopyShape();
  if (!copy) return nullptr;
  // Assigns only the attribute part, so layer, colours and stored attribute come over, while name,
  // id, inUse and state keep their fresh values.
  static_cast<GraphicAttributes &>(*copy) = *this;
  // Brings over bits that the constructor does not set, such as kKindPlane.
  copy->SetKindFlags(GetKindFlags());
  return copy;
}

// Lists.

ObjectList objects_Borrow(const OwnedObjects &objects) {
  ObjectList borrowed;
  for (const Owned<MGraphic> &object : objects) {
    if (object) borrowed.push_back(object.get());
  }
  return borrowed;
}

ObjectList objects_OfKind(KindFlags mask, const ObjectList &objects) {
  ObjectList found;
  for (MGraphic *object : objects) {
    // One common bit is enough: a mask of line and arc takes both lines and arcs.
    if (object->GetKindFlags() & mask) found.push_back(object);
  }
  return found;
}

BoundingBox objects_GetBoundingBox(const ObjectList &objects, const CoordFrame *frame) {
  BoundingBox box;
  for (const MGraphic *object : objects) {
    if (object->IsDeleted()) continue;
    box = bbox_Union(box, frame ? object->GetBoundingBoxInFrame(*frame) : object->GetBoundingBox());
  }
  return box;
}

OwnedObjects objects_Copy(const ObjectList &objects) {
  OwnedObjects copies;
  for (const MGraphic *object : objects) {
    // An object that cannot be copied is left out, so the result may be shorter than the input and
    // positions need not match.
    if (Owned<MGraphic> copy = object->Copy()) copies.push_back(std::move(copy));
  }
  return copies;
}

OwnedObjects objects_CopyTransformed(const ObjectList &objects, const Movement &step, int times) {
  OwnedObjects copies = objects_Copy(objects);
  const Movement movement = movement_Repeat(step, times);
  // Turning over twice cancels out, so only an odd count matters: 3 mirrorings leave a curve
  // mirrored, 2 do not.
  const bool turnsOver = movement_TurnsOver(step) && times % 2 == 1, mirrors = std::holds_alternative<MirrorAt>(step);
  for (Owned<MGraphic> &copy : copies) {
    // The heights must be taken before the transform, which changes the box.
    const auto [low, high] = copy->GetBoundingBox();
    copy->Transform(movement);
    // A level curve at z = 5 turned half round an axis at z = 5 stays there and is reversed; round
    // an axis at z = 0 it lands at -5 and keeps its direction. A mirrored curve needs neither
    // test.
    const bool isLevel = high.z - low.z <= bs_GetTolerance(Tolerance::General),
               staysThere = std::abs(copy->GetBoundingBox().max.z - high.z) <= kPointTolerance;
    if (turnsOver && (mirrors || (isLevel && staysThere)) && copy->GetTrace()) ring_Reverse(*copy->GetTrace());
  }
  return copies;
}

// Curves.

MCurve::MCurve(Owned<Trace> shape, CLayer &onLayer) : MGraphic(kKindCurve, onLayer), trace(std::move(shape)) {
  // The base constructor sets only the curve bit, so the shape bits and the box are filled in
  // here, once the trace is in place.
  NoteShapeChanged();
}

KindFlags MCurve::ClassifyShape() const {
  KindFlags shape = 0;
  for (const TraceElement &element : trace_Elements(*trace)) {
    // Lines may follow lines: three of them go from line to polyline and stay polyline. Any other
    // second element, such as an arc after a line or a second arc, ends the walk with 0.
    const bool linesGoOn = element.kind == ElementKind::Line && shape & (kKindLine | kKindPolyline);
    if (shape && !linesGoOn) return 0;
    shape = linesGoOn ? kKindPolyline : ShapeOf(element.kind);
  }
  return shape;
}

std::optional<CentreAndRadius> MCurve::GetRadiusOrCentreDistance() const {
  Vec3 centre;
  if (GetKindFlags() & (kKindArc | kKindCircle)) {
    // The kind bits promise a single element, so the first one is the whole curve.
    const FittedCurve arc = trace_FitElement(*trace_Elements(*trace));
    // A fit that came out straight has no centre to give.
    if (arc.straight) return std::nullopt;
    centre = arc.Centre();
  } else if (!trace_IsClosed(*trace) || CADTrace_GetPlanarCentroid(*trace, centre) != Status::Ok) {
    return std::nullopt;
  }
  // The start of an arc or circle lies on it, so this distance is its radius.
  return CentreAndRadius{centre, Distance(centre, trace_FirstPosition(*trace))};
}

BoundingBox MCurve::GetBoundingBoxInFrame(const CoordFrame &frame) const {
  return trace_GetBoundingBoxInFrame(&frame, *trace);
}

std::vector<StrokedPiece> MCurve::StrokePieces(double tolerance) const { return {Stroke(tolerance, *trace)}; }

void MCurve::Transform(const Movement &movement) {
  movement_Apply(movement, *trace);
  NoteShapeChanged();
}

void MCurve::NoteShapeChanged() {
  MGraphic::NoteShapeChanged();
  // Only the shape bits are exchanged: a curve with line, 0x48, is cleared to 0x8 and becomes
  // 0x108 as an arc. Other bits survive.
  SetKindFlags((GetKindFlags() & ~kShapeBits) | ClassifyShape());
  box = trace_GetTightBox(*trace);
}

Owned<MGraphic> MCurve::CopyShape() const { return Owned<MGraphic>(new MCurve(trace_Copy(*trace), *layer)); }

// Surfaces.

MSurface::MSurface(Owned<Mesh> shape, CLayer &onLayer) : MGraphic(kKindSurface, onLayer), mesh(std::move(shape)) {}

BoundingBox MSurface::GetBoundingBoxInFrame(const CoordFrame &frame) const { return mesh_BBoxInFrame(frame, *mesh); }

std::vector<StrokedPiece> MSurface::StrokePieces(double tolerance) const {
  TraceList loops;
  // Only boundary edges are asked for, so a mesh without open edges gives no pieces.
  mesh_ExtractEdgeCurves(EdgeCurves::Boundary, *mesh, loops);
  std::vector<StrokedPiece> pieces;
  for (const TraceListNode &loop : loops) pieces.push_back(Stroke(tolerance, *loop.trace));
  return pieces;
}

void MSurface::Transform(const Movement &movement) {
  movement_Apply(movement, *mesh);
  NoteShapeChanged();
}

Owned<MGraphic> MSurface::CopyShape() const {
  Owned<Mesh> copy;
  // A failed mesh copy gives null, which Copy passes on and objects_Copy skips.
  if (mesh_Copy(*mesh, copy) != Status::Ok) return nullptr;
  return Owned<MGraphic>(new MSurface(std::move(copy), *layer));
}
