/*
 * Copies geometry, stock and regions into a frame. A stock's mesh goes through the geometry
 * overload, and `copy` is set only at the end, so it keeps its old value when a step fails.
 */
#include "cfiles/strategies/InFrame.h"

#include "cfiles/trace/TraceEdit.h"

Status job_CopyIntoFrame(const Geom &geom, const CoordFrame &frame, Owned<Geom> &copy) {
  Owned<Geom> made = geom_Create(geom.metric, geom.source);
  for (const Owned<Mesh> &mesh : geom.meshes) {
    Owned<Mesh> one;
    QX_TRY(mesh_Copy(*mesh, one));
    geom_AddMesh(std::move(one), *made);
  }
  geom_Transform(FrameMapping::ToLocal, *made, frame);
  copy = std::move(made);
  return Status::Ok;
}

Status job_CopyIntoFrame(const StockRecord &stock, const CoordFrame &frame, Owned<StockRecord> &copy) {
  Owned<StockRecord> made = MakeOwned<StockRecord>(StockRecord{.kind = stock.kind,
                                                               .metric = stock.metric,
                                                               .box = stock.box,
                                                               .offset = stock.offset,
                                                               .id = stock.id,
                                                               .current = true});
  if (stock.mesh) {
    QX_TRY(job_CopyIntoFrame(*stock.mesh, frame, made->mesh));
    // The box is taken anew from the turned mesh. A stock without a mesh keeps its box unturned.
    made->box = made->mesh->box;
  }
  copy = std::move(made);
  return Status::Ok;
}

RegionsInFrame::RegionsInFrame(const CoordFrame &frame, MopRecord &lent) : record(lent), own(lent.regions) {
  // For the default frame the record keeps its regions, and the destructor puts back an equal
  // list.
  if (!own || frame == CoordFrame{}) return;
  for (const Trace *region : own->traces) trace_AppendToList(trace_Copy(*region), copies);
  trace_TransformTraceList(FrameMapping::ToLocal, frame, copies);
  // These traces belong to `copies`, which must live as long as the record uses them.
  record.regions->traces = mop_RegionsOf(copies);
}
