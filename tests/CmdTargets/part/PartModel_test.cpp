/*
 * Checks how a part keeps its operations, views, setup and coordinate systems consistent while
 * they are edited. The tests build a part by hand or with FillSamplePart, change it through its
 * own methods, and then compare the order of the operation ring, the frames in force, the
 * out-of-date marks or the hints that a view has noted. Several tests depend on the sample's order
 * of operations, which is Slot, Frame, Cross.
 */
#include <gmock/gmock.h>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"

namespace {

using testing::ElementsAre;

std::vector<std::string> NamesOf(const OperationRing &ring) {
  std::vector<std::string> names;
  for (const Owned<MopRecord> &op : ring) names.push_back(op->name);
  return names;
}

TEST(PartModel, ANewOperationIsComputedInTheFrameUnderWhichItWillStand) {
  PartModel part;
  ToolEntry *tool = AddTool("flat:6", part);
  MopRecord &frame = part.AddOperation(SetMcs(OddFrame()));
  MopRecord &first = part.AddOperation(CutThrough("First", tool, {{}}));
  part.AddOperation(RotateTable(90));
  MopRecord &second = part.AddOperation(CutThrough("Second", tool, {{}}));
  EXPECT_EQ(part.GetOperationMcs(&frame), OddFrame());
  EXPECT_EQ(part.GetOperationMcs(&first), OddFrame());
  // The quarter turn of the table lays the tool axis along the part's Y. The sign is left open by
  // the abs().
  EXPECT_NEAR(std::abs(part.GetOperationMcs(&second).axes.z.y), 1, 1e-12);
  // Null asks for the frame that the next added operation would get. With nothing selected that is
  // the end of the ring, so it equals the frame of Second.
  EXPECT_EQ(part.GetOperationMcs(nullptr), part.GetOperationMcs(&second));
  EXPECT_EQ(part.FindPreviousOperation(second), &first);

  // A selected operation moves the place of insertion to just behind itself. That is in front of
  // the turn, so the frame is the odd one again and Between lands after First.
  part.SetCurrentOperation(&first);
  EXPECT_EQ(part.csysMan.GetMcs().frame, OddFrame());
  EXPECT_EQ(part.GetOperationMcs(nullptr), OddFrame());
  part.AddOperation(CutThrough("Between", tool, {{}}));
  part.SetCurrentOperation(nullptr);
  part.AddOperation(CutThrough("Last", tool, {{}}));
  EXPECT_THAT(NamesOf(part.GetOperationRing()), ElementsAre("Frame", "First", "Between", "Turn", "Second", "Last"));
}

TEST(PartModel, OnlyTheFirstZeroGoesInFrontOfAll) {
  PartModel part;
  part.zeroGoesFirst = true;
  const auto add = [&](Owned<MopRecord> op, const char *name) -> MopRecord & {
    op->name = name;
    return part.AddOperation(std::move(op));
  };
  ToolEntry *tool = AddTool("flat:6", part);
  add(CutThrough("", tool, {{}}), "Roughing");
  add(RotateTable(90), "Turn");
  add(CutThrough("", tool, {{}}), "Finishing");
  // Before a zero is set, the turn is what counts at the end of the ring.
  EXPECT_NEAR(std::abs(part.GetOperationMcs(nullptr).axes.z.y), 1, 1e-12);
  // This zero goes to the front although three operations already stand there. The next one finds
  // a zero in the ring and is appended like other operations.
  add(SetMcs(OddFrame()), "Zero");
  add(SetMcs({}), "Second zero");
  EXPECT_EQ(part.GetOperationMcs(nullptr), CoordFrame{});
  MopRecord &last = add(CutThrough("", tool, {{}}), "Last");
  part.SetCurrentOperation(&last);
  add(SetMcs({}), "Behind the selected one");
  EXPECT_THAT(NamesOf(part.GetOperationRing()),
              ElementsAre("Zero", "Roughing", "Turn", "Finishing", "Second zero", "Last", "Behind the selected one"));
}

TEST(PartModel, ToolpathsGoOutOfDateWithTheirSurfacesAndTheirFrame) {
  PartModel part;
  FillSamplePart(part);
  MopRecord &slot = *part.GetOperationRing().front(), &cross = *part.GetOperationRing().back();
  const auto outdated = [&] { return std::pair<bool, bool>(mop_GetOutdatedParts(slot), mop_GetOutdatedParts(cross)); };
  part.database.AddTraces(ListOf(Circle({}, 1)));
  EXPECT_EQ(outdated(), std::pair(false, false));
  // Taken before the insertion, which moves this operation from index 1 to index 2.
  const MopRecord &unturned = *ring_GetAt(part.GetOperationRing(), 1)->get();
  // The ring is now Slot, odd frame, plain frame, Cross. The plain frame still stands last before
  // Cross, so neither toolpath is affected.
  part.InsertOperationAfter(&slot, SetMcs(OddFrame()));
  EXPECT_EQ(outdated(), std::pair(false, false));
  // Without the plain frame, Cross falls under the odd one and goes out of date. Slot stands in
  // front of both and keeps its state.
  part.RemoveOperation(&unturned);
  EXPECT_EQ(outdated(), std::pair(false, true));
  part.database.TransformObjects(kAllSurfaces, MoveBy{{0, 0, 1}});
  EXPECT_EQ(outdated(), std::pair(true, true));
}

TEST(PartModel, TheCurrentOperationLendsItsValues) {
  PartModel part;
  FillSamplePart(part);
  part.SetModified(false);
  HintLog hints(part);
  MopRecord &slot = *part.GetOperationRing().front();
  part.SetCurrentOperation(&slot);
  // Selecting the same operation again must not send a second hint.
  part.SetCurrentOperation(&slot);
  EXPECT_EQ(hints.Count(HintOperationSelection), 1);
  EXPECT_EQ(part.currentTool, slot.tool);
  EXPECT_EQ(part.GetDefaults().feeds.cutFeed, 250);
  EXPECT_EQ(part.GetSelectedRegions().traces, slot.regions->traces);
  // Asking twice must give the same id, so the lent regions are not renumbered by a mere query.
  const ObjectId id = part.GetSelectedRegions().id;
  EXPECT_EQ(part.GetSelectedRegions().id, id);

  // With several operations selected there is no current one. Selecting must not mark the part as
  // modified either, which is why this is checked before the removal.
  part.SelectOperations(mop_SelectAll(part.GetOperationRing()));
  EXPECT_EQ(part.GetCurrentOperation(), nullptr);
  EXPECT_TRUE(part.IsOperationSelected(&slot));
  EXPECT_FALSE(part.IsModified());
  part.RemoveOperation(&slot);
  EXPECT_EQ(hints.Count(HintOperationClosing), 1);
  EXPECT_TRUE(part.GetSelectedOperations().empty());
  EXPECT_TRUE(part.IsModified());
}

TEST(PartModel, TopsAreTakenInTheMachiningFrame) {
  PartModel part;
  FillSamplePart(part);
  MopClearanceParams clearance;
  part.GetClearanceExtents(nullptr, clearance);
  EXPECT_EQ(std::pair(clearance.partTop, clearance.stockTop), std::pair(10.0, 20.0));
  // Z now points down from an origin at 25, so a height becomes 25 - z. The block from 0 to 10
  // reaches from 15 to 25 and the stock from 0 to 20 reaches from 5 to 25: both tops are the old
  // undersides.
  part.AddOperation(SetMcs({{0, 0, 25}, {kAxisX, -kAxisY, -kAxisZ}}));
  part.GetClearanceExtents(nullptr, clearance);
  EXPECT_EQ(std::pair(clearance.partTop, clearance.stockTop), std::pair(25.0, 25.0));
}

TEST(PartSetup, TheBlankIsToldToTurnOverWhereTheLeftEdgeOfThePartGoesToTheRight) {
  User user;
  PartModel part;
  FillSamplePart(part);
  int count = 0;
  const Vec3 ways[] = {kAxisX, -kAxisX, kAxisY, -kAxisY, kAxisZ, -kAxisZ};
  for (const Vec3 &x : ways) {
    for (const Vec3 &y : ways) {
      // Leaves the 24 right-handed frames along the axes, 4 choices of y for each of the 6 of x.
      if (Dot(x, y) != 0) continue;
      const CoordFrame frame{{50, 30, 5}, {x, y, Cross(x, y)}};
      // The corner lies at (-50, -10, 5) from the frame's origin. Only x = -X, y = +Y and hence z
      // = -Z turn that into (50, -10, -5), so one frame of the 24 gets the extra sentence.
      const Vec3 upperLeft{0, 20, 10}, turnedOver{50, -10, -5};
      part.setup.TurnAlong(FrameMapping::ToLocal, frame);
      const std::string said = user.TakeMessages();
      const bool isTold = said.ends_with("Frame.\nTurn the blank over in the same way: its left edge to the right.\n");
      EXPECT_EQ(isTold, ToLocal(frame, upperLeft) == turnedOver) << said;
      EXPECT_TRUE(isTold || said.ends_with("Please check: Frame.\n")) << said;
      count += isTold;
    }
  }
  EXPECT_EQ(count, 1);
}

TEST(PartModel, AViewMayLeaveInTheMiddleOfAHint) {
  struct Closer : PartView {
    using PartView::PartView;
    void OnUpdate(const Update &update) override {
      EXPECT_EQ(update.Object(HintWheel), 120);
      victim.reset();
    }
    std::optional<HintLog> victim;
  };
  // Optional, so that the part can be destroyed at the end while two views are still attached to
  // it.
  std::optional<PartModel> part(std::in_place);
  Closer closer(*part);
  // Attached between the closer and the last view, so the part loses a view from the middle of its
  // list while it is passing the hint on. The last one must still get it, once.
  closer.victim.emplace(*part);
  HintLog last(*part);
  part->UpdateAllViews(HintWheel, 120);
  EXPECT_THAT(last.numbers, ElementsAre(1003));
  part.reset();
}

TEST(CsysMan, KeepsMcsAndWcsLast) {
  User user;
  CCsysMan systems({});
  const auto names = [&] {
    std::vector<std::string> found;
    for (const Owned<Csys> &csys : systems.GetList()) found.push_back(csys->name);
    return found;
  };
  for (const char *name : {"Top", "Top", "wcs"}) systems.AddCsys({.name = name});
  EXPECT_FALSE(systems.DeleteCsys(systems.GetMcsIndex()));
  EXPECT_EQ(user.TakeMessages(), "Cannot delete the World Coordinate System!\n");
  // The newest system stands in front. A taken name gets a number, and the lower-case wcs clashes
  // with the built-in WCS, so case does not count.
  EXPECT_THAT(names(), ElementsAre("wcs(1)", "Top(1)", "Top", "MCS", "WCS"));
  const auto stored = [] {
    CsysList list;
    for (const char *name : {"WCS", "Top", "Side"}) list.push_back(MakeOwned<Csys>(CsysRecord{.name = name}));
    return list;
  };
  // The stored WCS is not added a second time, and the stored Top is renumbered past the two that
  // exist.
  systems.MergeCsysList(ListMerge::Append, stored());
  EXPECT_THAT(names(), ElementsAre("Side", "Top(2)", "wcs(1)", "Top(1)", "Top", "MCS", "WCS"));
  // Replacing keeps the stored order and puts the fixed pair behind it.
  systems.MergeCsysList(ListMerge::Replace, stored());
  EXPECT_THAT(names(), ElementsAre("Top", "Side", "MCS", "WCS"));
  EXPECT_EQ(csys_GetView({}, {}).eye, (Vec3{0, 0, 10}));
  // The eye stands 10 above the construction plane, so a plane at height 5 puts it at 15.
  EXPECT_EQ(csys_GetView({}, {.frame = {{0, 0, 5}}}).eye, (Vec3{0, 0, 15}));
  // Down its own Z, wherever the construction plane lies, which may nearly be seen from its edge.
  Random random;
  for (int trial = Trials(100); trial > 0; --trial) {
    const CoordFrame frame = random.Frame(100);
    ConstructionGrid grid{.frame = random.Frame(100)};
    // The plane's normal is almost at right angles to the viewing axis, so a line along that axis
    // meets the plane extremely far away or not at all. The view direction must still come out
    // exact.
    const Vec3 edgeOn = UnitOrZero(frame.axes.x + frame.axes.z * 1e-13);
    if (random.Chance()) grid.frame.axes = {Cross(frame.axes.y, edgeOn), frame.axes.y, edgeOn};
    const LookAt view = csys_GetView(frame, grid);
    EXPECT_TRUE(IsNear(UnitOrZero(view.eye - view.target), frame.axes.z));
  }
}

}  // namespace
