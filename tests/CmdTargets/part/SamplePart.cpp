/*
 * Builds small parts with tools, stock and ready toolpaths, which the tests then edit or simulate.
 * FillSamplePart puts the other helpers together: it adds geometry and layers first, then stock
 * and tools, and finally the operations, which refer to the curves and tools by pointer. The tests
 * rely on its numbers and on its order of operations.
 */
#include "CmdTargets/part/SamplePart.h"

#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/figures.h"

ToolEntry *AddTool(std::string_view text, PartModel &part) {
  ToolEntry *tool = bslist_Append(ParseToolEntry(text), part.tools);
  Tool_Record(*tool).name = text;
  // Counted after the append, so the first tool gets number 1.
  Tool_Record(*tool).toolNumber = bslist_Count(part.tools);
  return tool;
}

void SetBoxStock(const BoundingBox &box, PartModel &part) {
  std::string path;
  Owned<StockRecord> stock;
  if (MakeStockFileName(path) != Status::Ok ||
      stock_Create(part.IsMetric(), StockKind::Box, box, {}, {}, {}, {}, {}, path, stock) != Status::Ok) {
    throw std::runtime_error("no stock");
  }
  part.simulation.SetStock(std::move(stock));
}

// The points must not be empty, because the first and the last are read unchecked. The path starts
// and ends at an absolute height of 30, not 30 above the point.
Owned<MopRecord> CutThrough(std::string_view name, ToolEntry *tool, const std::vector<Vec3> &points,
                            const MopRegions &regions) {
  constexpr Vec3 kAbove{0, 0, 30};
  Owned<ClsToolpath> toolpath;
  cls_CreateToolpath(true, name, "", tool, {}, toolpath);
  cls_AddMotionType(MotionCode::Transfer, *toolpath);
  cls_AddGoto(InXY(points.front()) + kAbove, *toolpath);
  cls_AddMotionType(MotionCode::Cut, *toolpath);
  for (const Vec3 &point : points) cls_AddGoto(point, *toolpath);
  cls_AddGoto(InXY(points.back()) + kAbove, *toolpath);
  const MopFeedsSpeeds feeds{.spindleSpeed = 3000, .cutFeed = 250, .transferAtRapid = 1};
  Owned<MopRecord> op;
  mop_SetMillOp(MopType::Pocketing, name, tool, nullptr, nullptr, nullptr, &feeds, &regions, toolpath.get(), op);
  return op;
}

Owned<MopRecord> SetMcs(const CoordFrame &frame) {
  Owned<MopRecord> op;
  mop_SetMcsOp("Frame", frame, op);
  return op;
}

Owned<MopRecord> RotateTable(double degrees) {
  Owned<MopRecord> op;
  mop_SetTableRotateOp("Turn", {.angle = degrees}, nullptr, op);
  return op;
}

void FillSamplePart(PartModel &part) {
  MDataBase &database = part.database;
  database.AddObject(database.CreateSurface(MeshOf(BoxSoup({{}, {100, 60, 10}}))));
  // Has to come before the curves, which land on the layer that is current.
  part.layerMan.AddLayer({.name = "Regions", .current = true, .color = {0, 0, 200}});
  const ObjectList curves = database.AddTraces(ListOf(Rectangle({10, 10, 10}, {50, 50, 10}), Circle({70, 30, 10}, 8)));
  part.csysMan.AddCsys({.name = "Side", .frame = OddFrame()});
  part.planeMan.grid.frame = OddFrame();
  part.machine.toolChangePoint = {0, 0, 120};
  SetBoxStock({{}, {100, 60, 20}}, part);
  ToolEntry *flat = AddTool("flat:10", part), *ball = AddTool("ball:6", part);
  AddTool("drill:5", part);
  // The circle is named before the square, opposite to the order in the database. At z = 15 the
  // tool cuts 5 deep into the stock of 20 and stays above the block of 10.
  part.AddOperation(
      CutThrough("Slot", flat, {{20, 30, 15}, {80, 30, 15}}, {curves[1]->GetTrace(), curves[0]->GetTrace()}));
  part.AddOperation(SetMcs({}));
  part.AddOperation(CutThrough("Cross", ball, {{50, 10, 12}, {50, 30, 12}, {50, 50, 12}}));
}
