// A stock with its model, and operations that are given as CL text. What fails here is thrown.
#pragma once

#include "Simulation/simulating.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/tools/Tool.h"

struct Rig {
  explicit Rig(const BoundingBox &box, ModelChoice choice = ModelChoice::Voxel, bool metric = true);
  explicit Rig(const Soup &mesh);

  // A new operation, in a frame; it is cut from the state of the one before, and saved.
  MopRecord &Add(Owned<ToolEntry> tool, const std::string &text, const CoordFrame &frame = {});
  SimOutcome Cut(Owned<ToolEntry> tool, const std::string &text, const CoordFrame &frame = {});

  SimJob Job() { return {*stock, ring}; }
  CutSimModel &Model() { return *stock->simulationModel; }
  double Volume() const { return VolumeLeft(*stock); }
  // The model as the part file holds it, without the head that has its stamp.
  std::string Content();

  ToolList tools;
  OperationRing ring;
  Owned<StockRecord> stock;
};

// "GOTO/..." lines, with every digit.
std::string Gotos(const std::vector<Vec3> &points);
std::string GotoWithAxis(const Vec3 &point, const Vec3 &axis);
