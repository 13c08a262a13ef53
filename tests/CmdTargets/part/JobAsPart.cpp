/*
 * Rebuilds a milling job inside a part out of copies. Units, machine, surfaces, stock, curves and
 * tools go in first and the operations last, because these point at curves and tools. Two maps
 * lead from the job's curves and tools to their copies, and the copied operations are redirected
 * through them before the ring is handed over. A failed mesh or stock copy throws.
 */
#include "CmdTargets/part/JobAsPart.h"

#include <unordered_map>

#include "cfiles/contact/stock/StockArchive.h"
#include "cfiles/trace/TraceEdit.h"

namespace {

void Require(Status status) {
  if (status != Status::Ok)
    throw std::runtime_error("the job makes no part: " + std::string(status_Message(status).text));
}

void CopySurfaces(const Geom &geom, MDataBase &database) {
  for (const Owned<Mesh> &mesh : geom.meshes) {
    Owned<Mesh> copy;
    Require(mesh_Copy(*mesh, copy));
    database.AddObject(database.CreateSurface(std::move(copy)));
  }
}

// Writes the record to memory and reads it back, so both calls need the same version.
Owned<StockRecord> CopyOf(const StockRecord &stock) {
  constexpr double kVersion = 5;
  OutputFile out;
  Require(StockArchive_WriteStock(kVersion, out, &stock));
  InputFile in(out.Bytes());
  Owned<StockRecord> copy;
  Require(StockArchive_ReadStock(kVersion, in, copy));
  stock_SetFile(*copy, kStockWithoutFile);
  return copy;
}

}  // namespace

void CopyJobIntoPart(const MillJob &job, PartModel &part) {
  part.SetUnitMode(UnitModeOf(job.metric));
  if (job.machine.kind != MachineKind::ThreeAxis) part.machine = job.machine;
  if (job.part) CopySurfaces(*job.part, part.database);
  if (job.stock) part.simulation.SetStock(CopyOf(*job.stock));
  std::unordered_map<const Trace *, Trace *> curveOf;
  for (const TraceListNode &node : job.curves) {
    curveOf[node.trace.get()] = part.database.AddObject(part.database.CreateCurve(trace_Copy(*node.trace))).GetTrace();
  }
  std::unordered_map<const ToolEntry *, ToolEntry *> toolOf;
  for (const ToolEntry &tool : job.tools) toolOf[&tool] = bslist_Append(Tool_Copy(tool), part.tools);
  OperationRing operations;
  for (const JobOperation &operation : job.operations) {
    MopRecord &op = *ring_Append(operations, mop_CopyOp(*operation.record))->data;
    // A tool that is not among the job's becomes null here, whereas an unknown region makes at()
    // throw.
    op.tool = toolOf[op.tool];
    if (op.regions) {
      for (Trace *&region : op.regions->traces) region = curveOf.at(region);
    }
    mop_RenewIds(op);
  }
  part.AppendOperations(std::move(operations));
}
