// What the scripts of tests/drive/window can't reach.
#include <QTabBar>
#include <QToolButton>

#include "CmdTargets/part/SamplePart.h"
#include "classlib/forms/Form.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "cppfiles/view/ViewRig.h"
#include "support/check.h"
#include "ui/browser/CBrowserDockWnd.h"
#include "ui/browser/OperationBuffer.h"
#include "ui/browser/rows.h"

namespace {

TEST(Icons, EveryButtonHasOneOfItsOwn) {
  ViewRig rig;
  CBrowserDockWnd browser(rig.doc, rig.frame);
  std::vector<int> ids = CommandIdsOf(MethodsPopup());
  for (const Menu &family : DrawingFamilies()) std::ranges::copy(CommandIdsOf(family), std::back_inserter(ids));
  std::erase(ids, 33186);  // "Select Holes" is no operation
  // Without one a command that is checked while it runs would have an empty check box.
  std::ranges::copy(CommandIdsOf(MeasureMenu()), std::back_inserter(ids));
  ids.insert(ids.end(), {32777, 33260});
  // Each tab is activated before the search, so that its buttons are there to be found. An id may
  // be gathered several times, which does no harm to a null check.
  for (const BrowserTab tab : {BrowserTab::Geom, BrowserTab::Tools, BrowserTab::Mops, BrowserTab::Stock}) {
    browser.ActivateTab(tab);
    for (const QToolButton *button : rig.frame.findChildren<QToolButton *>()) {
      const QAction *action = button->defaultAction();
      // Buttons without an action, or whose action carries no control id, are passed over.
      if (action && action->property(kControlIdProperty).isValid())
        ids.push_back(action->property(kControlIdProperty).toInt());
    }
  }
  for (const int id : ids) EXPECT_FALSE(FamilyIcon(id).isNull()) << id;

  // Each picture is compared by its pixels with those before it, so two ids that share a drawing
  // fail even if their icons are separate objects.
  std::vector<QImage> seen;
  for (const int id : FamilyIconIds()) {
    const QImage picture = FamilyIcon(id).pixmap(16).toImage();
    EXPECT_EQ(std::ranges::count(seen, picture), 0) << id;
    seen.push_back(picture);
  }
}

TEST(Browser, TabsWithoutRoomAreIconsAlone) {
  ViewRig rig;
  CBrowserDockWnd browser(rig.doc, rig.frame);
  browser.setFloating(true);
  browser.show();
  const QTabBar &tabs = *browser.findChild<QTabBar *>();
  // The width returns to 600 to show that the text comes back after it was dropped at 180.
  for (const int width : {600, 180, 600}) {
    browser.resize(width, 400);
    // Lets the pending layout work run before the tabs are measured.
    QApplication::processEvents();
    EXPECT_EQ(tabs.tabText(2), width == 600 ? "MOps" : "");
    EXPECT_GE(tabs.tabRect(3).width(), tabs.iconSize().width());
    EXPECT_EQ(tabs.tabToolTip(2), "MOps");
  }
}

TEST(Browser, TheStockTabGivesEveryLayerItsFlagBack) {
  ViewRig rig;
  FillSamplePart(rig.doc);
  rig.doc.settings.doStockViewChange = true;
  LayerRecord &shown = *rig.doc.layerMan.GetLayerRecordAt(0), &hidden = *rig.doc.layerMan.GetLayerRecordAt(1);
  // One layer starts hidden, so that simply showing every layer on the way back would fail.
  hidden.visible = false;
  {
    CBrowserDockWnd browser(rig.doc, rig.frame);
    browser.show();
    browser.ActivateTab(BrowserTab::Stock);
    EXPECT_FALSE(shown.visible);
    browser.ActivateTab(BrowserTab::Tools);
    EXPECT_TRUE(shown.visible && !hidden.visible);
    // The browser is destroyed with the Stock tab still active, so its destructor must restore the
    // flags as a change of tab does.
    browser.ActivateTab(BrowserTab::Stock);
  }
  EXPECT_TRUE(shown.visible && !hidden.visible && !rig.doc.settings.hideToolpath);
}

class Buffer : public testing::Test {
 protected:
  Buffer() { FillSamplePart(part); }
  MopRecord &First() { return *part.GetOperationRing().front(); }
  MopRecord &Last() { return *part.GetOperationRing().back(); }

  // The part is declared before the buffer, which is built on it, and so also outlives it.
  PartModel part;
  OperationBuffer buffer{part};
};

TEST_F(Buffer, AnOperationThatComesUnderAnotherFrameIsOutOfDate) {
  CoordFrame raised;
  raised.origin.z = 5;
  part.AddOperation(SetMcs(raised));
  MopRecord &slot = First();
  // Null as the place means the front, ahead of the raised frame, so nothing changes for the
  // operation. The second move puts it behind that frame.
  buffer.Move(slot, nullptr);
  EXPECT_EQ(mop_GetOutdatedParts(slot), 0);
  buffer.Move(slot, &Last());
  EXPECT_NE(mop_GetOutdatedParts(slot), 0);
}

TEST_F(Buffer, OfTwoThatCrossTheOneThatComesFirstNowMissesTheCutOfTheOther) {
  MopRecord &slot = First(), &setup = **ring_GetAt(part.GetOperationRing(), 1), &cross = Last();
  for (MopRecord *op : {&slot, &cross}) {
    op->type = MopType::Profiling;
    op->clearance->stockTop = 20;
    op->cutsBefore = CutsBefore::Counted;
  }
  // Both states are read before the ids are renewed. Renewing makes each pair tell of the latest
  // move alone.
  const auto areGood = [&] {
    const std::pair good(mop_GetOutdatedParts(slot) == 0, mop_GetOutdatedParts(cross) == 0);
    for (MopRecord *op : {&slot, &cross}) mop_RenewIds(*op);
    return good;
  };
  // Passing the setup leaves the order of the two cuts as it was, so both stay good. Behind cross,
  // slot no longer cuts first and cross goes out of date; moved back, slot is the one that lacks
  // the other's cut.
  buffer.Move(slot, &setup);
  EXPECT_EQ(areGood(), std::pair(true, true));
  buffer.Move(slot, &cross);
  EXPECT_EQ(areGood(), std::pair(true, false));
  buffer.Move(slot, &setup);
  EXPECT_EQ(areGood(), std::pair(false, true));
}

TEST_F(Buffer, AllThatWasCutComesBackInItsOrder) {
  const auto operations = [&] {
    std::vector<MopRecord *> all;
    for (const Owned<MopRecord> &op : part.GetOperationRing()) all.push_back(op.get());
    return all;
  };
  const std::vector<MopRecord *> before = operations();
  buffer.Cut(before);
  EXPECT_TRUE(part.GetOperationRing().empty());
  // Paste returns the last operation it put in. The lists compared below hold pointers, so the
  // very same records must come back, not copies.
  EXPECT_EQ(&buffer.Paste(nullptr), before.back());
  EXPECT_EQ(operations(), before);
}

TEST_F(Buffer, AnOperationIsOutOfDateWhenThePartHasMovedWhileItWaited) {
  buffer.Cut({&First()});
  // The operation is outside the ring while the surfaces rise by 5, so the change has to be
  // noticed when it is pasted.
  part.database.TransformObjects(kAllSurfaces, MoveBy{{0, 0, 5}});
  EXPECT_NE(mop_GetOutdatedParts(buffer.Paste(nullptr)), 0);
}

TEST_F(Buffer, AnOperationIsOutOfDateWhenStockOrMachineHasChangedWhileItWaited) {
  const auto isGoodAfter = [&](const std::function<void()> &change) {
    buffer.Copy({&First()});
    // The original must be up to date first, or a stale paste would prove nothing about the
    // change.
    EXPECT_EQ(mop_GetOutdatedParts(First()), 0);
    change();
    return mop_GetOutdatedParts(buffer.Paste(&Last())) == 0;
  };
  // With no change at all the copy stays good, which shows that copying and pasting alone do not
  // outdate it.
  EXPECT_TRUE(isGoodAfter([] {}));
  EXPECT_FALSE(isGoodAfter([&] { part.UpdateAllViews(HintMachineChanged); }));
  EXPECT_FALSE(isGoodAfter([&] { SetBoxStock({{}, {100, 60, 50}}, part); }));
}

TEST_F(Buffer, AnOperationForgetsItsProgramInAnotherPart) {
  First().outputPath = "first.nc";
  buffer.Cut({&First()});
  EXPECT_EQ(buffer.Paste(nullptr).outputPath, "first.nc");
  // The paste above went to the front, so First() is the same operation again. This time the
  // closing hint arrives while it waits, and that alone clears the path.
  buffer.Cut({&First()});
  part.UpdateAllViews(HintPartClosing);
  EXPECT_EQ(buffer.Paste(nullptr).outputPath, "");
}

TEST_F(Buffer, AnOperationDoesNotPassIntoOtherUnits) {
  buffer.Copy({&First()});
  // The units change before the hint goes out. The buffer is then emptied, not converted.
  part.SetUnitMode(UnitMode::Inch);
  part.UpdateAllViews(HintNewPart);
  EXPECT_TRUE(buffer.IsEmpty());
}

TEST(FreeName, IsCutSoThatTheCounterFits) {
  // The limit is 4 characters. With one digit the name is "abc" and a digit, which is always taken
  // here; two digits leave room for "ab" only, so "ab10" is the first free one.
  EXPECT_EQ(FreeName("abcd", 4, [](const std::string &name) { return name.starts_with("abc"); }), "ab10");
}

}  // namespace
