/*
 * Opens a sheet in place of steps, and gives it functions through which it measures the part or
 * the stock, sets the machine frame, and applies or aborts. Begin only prepares these and returns
 * without finishing; the command ends when the sheet calls one of the last two. Applying has the
 * derived class build its objects in the chosen frame, moves them to world coordinates and commits
 * them.
 */
#include "command/cad/BoundsDialogCmd.h"

#include "classlib/recordtext.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/settings/CPartingPlaneDlg.h"

void BoundsDialogCmd::Begin() {
  CoordFrame &mcs = part.csysMan.GetMcs().frame;
  const auto partBox = [this](const CoordFrame &frame) {
    return part.database.ComputeBoundingBox(kAllObjects, &frame);
  };
  BoundsCommand command{.metric = part.IsMetric(),
                        .mcsIndex = part.csysMan.GetMcsIndex(),
                        .constructionPlane = part.GetConstructionPlane(),
                        .partBox = partBox,
                        .setMcs =
                            [this, &mcs](const CoordFrame &frame) {
                              mcs = frame;
                              part.UpdateAllViews(HintRepaint);
                            },
                        .applyBounds =
                            [this, &mcs, before = mcs](const Bounds &bounds) {
                              // `before` is a copy from the time the sheet was opened, so frames
                              // set through setMcs don't outlast applying.
                              mcs = before;
                              ApplyBounds(bounds);
                            },
                        .abort = [this] { End(); }};
  for (const Owned<Csys> &each : part.csysMan.GetList())
    command.systems.push_back({FromRecordText(each->name), each->frame});
  if (const StockRecord *stock = part.GetStock()) {
    command.stockBox = [partBox, stock](const CoordFrame &frame) {
      const BoundingBox known = partBox(frame);
      BoundingBox box;
      // If the stock can't be measured, the sheet gets a default box.
      return stock_GetBox(&frame, &known, *stock, box) == Status::Ok ? box : BoundingBox();
    };
  }
  sheet = &CPartingPlaneDlg::OpenSheet(Command::Find(commandId)->Prompt(), std::move(command));
}

void BoundsDialogCmd::ApplyBounds(const Bounds &bounds) {
  const Vec3 offset{bounds.xOffset, bounds.yOffset}, height{0, 0, bounds.zValue};
  // The offsets widen the box on both sides, and zValue replaces its height. A box from (0, 0) to
  // (10, 5) with offsets 1 and 2 and zValue 4 gives (-1, -2, 4) to (11, 7, 4).
  const BoundingBox rectangle{InXY(bounds.box.min) - offset + height, InXY(bounds.box.max) + offset + height};
  if (Succeeded(Build(rectangle))) {
    for (const Owned<MGraphic> &object : newObjects) object->Transform(MapByFrame{FrameMapping::ToWorld, bounds.frame});
  }
  Finish();
}

CommandDeclaration NeedingPart(CommandDeclaration declaration) {
  // This replaces a condition that the declaration may already have.
  declaration.enabled = [] { return Doc().GetObjectCount() > 0; };
  return declaration;
}
