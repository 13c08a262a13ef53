// Parts for tests and benchmarks, with toolpaths that are written by hand, so that no strategy has to run.
#pragma once

#include "CmdTargets/part/PartModel.h"

// ParseToolEntry's tool, named by its text, with the next tool number.
ToolEntry *AddTool(std::string_view text, PartModel &part);

void SetBoxStock(const BoundingBox &box, PartModel &part);

// A pocketing operation that goes down at the first point, cuts through them all and comes up; up to date.
Owned<MopRecord> CutThrough(std::string_view name, ToolEntry *tool, const std::vector<Vec3> &points,
                            const MopRegions &regions = {});
Owned<MopRecord> SetMcs(const CoordFrame &frame);
Owned<MopRecord> RotateTable(double degrees);

// Something in every chunk: a block 100 x 60 x 10 in a stock 20 high, a square and a circle on a second layer, a
// coordinate system, a turned construction plane, three tools, and the operations "Slot", "Frame" (Set MCS) and
// "Cross".
void FillSamplePart(PartModel &part);

// Notes the number of every hint.
struct HintLog : PartView {
  using PartView::PartView;
  void OnUpdate(const Update &update) override { numbers.push_back(static_cast<int>(update.hint)); }
  int Count(UpdateHint hint) const { return std::ranges::count(numbers, static_cast<int>(hint)); }

  std::vector<int> numbers;
};
