/*
 * Builds a stock with its cutting model and gives it operations written as CL text, turning a
 * failed status into an exception through Check. The constructors create the stock first, because
 * StartModel attaches the model to it. Add parses the text and appends the operation to the ring,
 * Cut also runs and saves it, and Content returns the model's bytes so that two models can be
 * compared.
 */
#include "Simulation/Rig.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/files/clsread.h"

namespace {

void Check(Status status) {
  if (status != Status::Ok) throw std::runtime_error(text_Format("the rig: status %d", int(status)));
}

std::string Fields(const Vec3 &v) { return text_Format("%.12f,%.12f,%.12f", v.x, v.y, v.z); }

}  // namespace

Rig::Rig(const BoundingBox &box, ModelChoice choice, bool metric) {
  bs_SetUnitTolerances(metric);
  Check(stock_Create(metric, StockKind::Box, box, {}, {}, {}, {}, {}, kStockWithoutFile, stock));
  Check(StartModel(choice, 1, nullptr, *stock));
}

Rig::Rig(const Soup &mesh) {
  Check(stock_Create(true, StockKind::Import, {}, {}, {}, GeomOf(mesh), {}, {}, kStockWithoutFile, stock));
  Check(StartModel(ModelChoice::Voxel, 1, nullptr, *stock));
}

MopRecord &Rig::Add(Owned<ToolEntry> tool, const std::string &text, const CoordFrame &frame) {
  Check(tool ? Status::Ok : Status::NullReference);
  Owned<MopRecord> op = MakeOwned<MopRecord>();
  op->type = MopType::Pocketing;
  // The plain pointer is taken before the tool is moved into the rig's list. The list owns the
  // tool from then on and the operation only refers to it.
  op->tool = tool.get();
  bslist_Append(std::move(tool), tools);
  InputFile file(text);
  int faultyLines = 0;
  Check(cls_ReadClText(file, op->toolpath, faultyLines));
  op->toolpath->msys = frame;
  ring_Append(ring, std::move(op));
  return *ring.back();
}

SimOutcome Rig::Cut(Owned<ToolEntry> tool, const std::string &text, const CoordFrame &frame) {
  SimOutcome outcome;
  Check(SimulateAndSave(Job(), Add(std::move(tool), text, frame), outcome));
  return outcome;
}

std::string Rig::Content() {
  constexpr int kHeadBytes = 12;
  OutputFile file;
  Check(CutSim_WriteModel(Model(), file));
  // A height map's head is longer by one object id, which has to be dropped as well.
  return file.Bytes().substr(kHeadBytes + (Model().heightMap ? sizeof(ObjectId) : 0));
}

std::string Gotos(const std::vector<Vec3> &points) {
  std::string text;
  for (const Vec3 &point : points) text += "GOTO/" + Fields(point) + "\n";
  return text;
}

std::string GotoWithAxis(const Vec3 &point, const Vec3 &axis) {
  return "GOTO/" + Fields(point) + "," + Fields(axis) + "\n";
}
