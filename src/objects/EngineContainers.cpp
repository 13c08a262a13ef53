#include "objects/EngineContainers.h"

#include <tuple>

// Each node is made first and given its pointer last, so that nothing is owned twice when memory runs out.

void LentGeom::Fill(const ObjectList &objects) {
  GiveBack();
  for (const MGraphic *object : objects) {
    if (Mesh *mesh = object->GetMesh()) ring_Append(geom->meshes, nullptr)->data.reset(mesh);
  }
  geom_RecomputeBBox(*geom);
  geom->stamp = 0;  // the next search resets the marks that other geometries have left in the meshes
  geom->flags = 0;
  geom->id = NextObjectId();
}

void LentGeom::GiveBack() {
  for (Owned<Mesh> &mesh : geom->meshes) std::ignore = mesh.release();
  ring_Clear(geom->meshes);
}

LentCurves::LentCurves(const ObjectList &objects) {
  const ObjectList curves = objects_OfKind(kKindCurve, objects);
  for (std::size_t i = 0; i < curves.size(); ++i) bslist_Append(MakeOwned<TraceListNode>(), set->traces);
  auto curve = curves.begin();
  for (TraceListNode &node : set->traces) node.trace.reset((*curve++)->GetTrace());
  set->box = objects_GetBoundingBox(curves);
}

LentCurves::~LentCurves() {
  for (TraceListNode &node : set->traces) std::ignore = node.trace.release();
}
