// Rectangles round the part or the stock, as the outer boundary of a machining region.
#include "command/base/steps/ObjectEdits.h"
#include "command/cad/BoundsDialogCmd.h"
#include "command/cad/DrawingCommand.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/setup/stock/StockDialogs.h"

namespace {

class CR_BoundingRegionCmd : public BoundsDialogCmd {
  Status Build(const BoundingBox &rectangle) override {
    TraceList region;
    bslist_Append(trace_MakeBoxRectangleNode(rectangle), region);
    newObjects = part.database.CreateCurves(std::move(region));
    return Status::Ok;
  }
};

// Adds a rectangle round the box, with margins that the user gives. It lies on top of the stock, or of what a stock
// with these margins round the part would be.
void AddRegionAround(const BoundingBox &box, MarginUse use) {
  Vec3 &margins = RememberedPartMargins();
  if (!EditMargins(use, margins)) return;
  const double above = use == MarginUse::PartRegion ? margins.z : 0;
  const Vec3 top{0, 0, box.max.z + above}, across = InXY(margins);
  TraceList region;
  bslist_Append(trace_MakeBoxRectangleNode({InXY(box.min) - across + top, InXY(box.max) + across + top}), region);
  Start<AddObjectsCmd>(Doc().database.CreateCurves(std::move(region)));
}

void AddRegionAroundStock() {
  const BoundingBox part = Doc().GetPartBox();
  BoundingBox stock;
  if (Succeeded(stock_GetBox(nullptr, &part, *Doc().GetStock(), stock))) AddRegionAround(stock, MarginUse::StockRegion);
}

const Command kCommands[] = {
    Declare<CR_BoundingRegionCmd>(
        NeedingPart({.id = 33252, .name = "Bounding Region", .prompt = "Create Bounding Region"})),
    Command(ShowingCurves(NeedingPart({.id = 33107,
                                       .name = "Part Bounding Box Region",
                                       .prompt = "Create a rectangular region around the part",
                                       .run = [] { AddRegionAround(Doc().GetPartBox(), MarginUse::PartRegion); }}))),
    Command(ShowingCurves({.id = 33106,
                           .name = "Stock Bounding Box Region",
                           .prompt = "Create a rectangular region around the stock",
                           .enabled = [] { return Doc().GetStock() != nullptr; },
                           .run = AddRegionAroundStock}))};

}  // namespace
