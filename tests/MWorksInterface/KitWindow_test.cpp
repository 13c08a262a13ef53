/*
 * Tests drawing a cut model into registered windows, and the journal of a kit session. The host's
 * drawStock is replaced by a recorder, so what was drawn can be compared at the end.
 */
#include "MWorksInterface/KitWindow.h"

#include "MWorksInterface/KitConfig.h"
#include "MWorksInterface/MWInterface.h"
#include "cfiles/base/host/StockScene.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// The stock is destroyed on return, so the model has to do without it.
Owned<CutSimModel> ModelOfARod() {
  Owned<StockRecord> stock;
  Owned<CutSimModel> model;
  EXPECT_OK(stock_Create(true, StockKind::Box, {{}, {50, 1, 1}}, {}, {}, {}, {}, {}, kStockWithoutFile, stock));
  EXPECT_OK(MWInterface_CreateModel(false, 1, nullptr, *stock, model));
  return model;
}

TEST(KitWindow, DrawsAVisibleModelIntoASelectedWindow) {
  std::vector<std::pair<double, RgbColor>> drawn;
  host_Table().display.drawStock = [&](const StockScene &scene) {
    drawn.emplace_back(scene.opacity, scene.tiles[0].facets[0].color);
  };
  ASSERT_OK(MWInterface_StartKit());
  // The address serves as the window's handle; the value does not matter.
  const int window = 0;
  EXPECT_EQ(KitWindow_Select(&window), LiResult::Failed);
  KitWindow_Register(&window);
  EXPECT_EQ(KitWindow_Select(&window), LiResult::Ok);
  EXPECT_EQ(KitWindow_Render(), LiResult::Failed) << "no model yet";

  const Owned<CutSimModel> model = ModelOfARod();
  KitWindow_Resize(640, 480);
  EXPECT_EQ(KitWindow_Render(), LiResult::Ok);
  EXPECT_EQ(std::get<int>(LiControlGet(LiControl::DriverHeight)), 480);
  ASSERT_OK(MWInterface_SetOperationColours(4, {.stock = {1, 2, 3}}, *model));
  // A hidden model still renders with Ok but reaches no recorder. Hence three good renders leave
  // two entries.
  KitWindow_SetModelVisible(false);
  EXPECT_EQ(KitWindow_Render(), LiResult::Ok);
  KitWindow_SetModelVisible(true);
  EXPECT_EQ(KitWindow_Render(), LiResult::Ok);

  KitWindow_Unregister(&window);
  EXPECT_EQ(KitWindow_Render(), LiResult::Failed);
  // The window is already gone, yet the answer is UnknownView: the view is checked before the
  // window.
  KitWindow_SetViewCode(LiViewCode(0x59'0002));
  EXPECT_EQ(KitWindow_Render(), LiResult::UnknownView);
  EXPECT_TRUE(drawn == decltype(drawn)({{1, OperationColours().stock}, {0.25, {1, 2, 3}}}));
}

TEST(KitConfig, KeepsAJournalWhenAskedTo) {
  // The variable is needed at the start alone, and is removed right after it so that later
  // sessions keep no journal.
  setenv("LI_JOURNAL", TempPath("journal.txt").c_str(), true);
  ASSERT_OK(MWInterface_StartKit());
  unsetenv("LI_JOURNAL");
  ModelOfARod();
  EXPECT_EQ(KitConfig_Stop(), LiResult::Ok);
  EXPECT_TRUE(ReadFile(TempPath("journal.txt")).starts_with("session of type 2 with cells of 0.1"));
  // The first stop ended the session, so there is nothing left to stop.
  EXPECT_EQ(KitConfig_Stop(), LiResult::Failed);
}

}  // namespace
