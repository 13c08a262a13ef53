/*
 * Drives the operation manager through the life of an operation: defining it from a sheet,
 * editing, generating one or all, simulating, and going out of date. Typically Shop prepares
 * curves, surfaces and a tool, a sheet fills in values and presses a button, and the test compares
 * the toolpath, what is out of date and the messages to the user. Answers have to be queued before
 * the call that asks, and messages pile up until they are taken. The later tests change the stock,
 * frames or earlier operations and look at which toolpaths go out of date.
 */
#include <gmock/gmock.h>

#include "CmdTargets/operations/OperationEdits.h"
#include "CmdTargets/operations/OperationRules.h"
#include "CmdTargets/operations/RotarySetup.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/operations/editor/ToolpathEditor.h"
#include "CmdTargets/part/SamplePart.h"
#include "CmdTargets/part/outdating.h"
#include "MWorksInterface/KitConfig.h"
#include "MWorksInterface/MWInterface.h"
#include "Simulation/CutSim.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/pumping.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/MopArchive.h"
#include "cfiles/machining/MopProgram.h"
#include "cfiles/machining/MopProgramPath.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/strategies/job/Watch.h"
#include "cfiles/strategies/operations.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

using enum MopType;
using testing::HasSubstr;

// The members are built in this order and destroyed in reverse. mopMan is made from part, and shop
// from both, so part must come before them.
class Operations : public testing::Test {
 protected:
  // Needs a current operation, and a batch can leave none: one of the tests expects null after
  // RegenerateOperations.
  MopRecord &Current() const { return *part.GetCurrentOperation(); }

  // With all its ids.
  static std::string BytesOf(const MopRecord &op) {
    OutputFile file;
    EXPECT_OK(mop_WriteOp(file, Toolpaths::With, op, {}));
    return file.Bytes();
  }

  std::string TextOf(MopRecord &op) {
    OutputFile file;
    OperationSelection one;
    ring_Append(one, &op);
    EXPECT_OK(mop_WriteAptProgram(file, {.box = {{}, {}}, .metric = true}, part.machine, one));
    return file.Bytes();
  }

  // Turned into world coordinates, so that toolpaths computed in different frames can be compared
  // point by point. Records that are no positions are left out.
  static std::vector<Vec3> Positions(const MopRecord &op) {
    std::vector<Vec3> positions;
    for (const ClsRecord &record : op.toolpath->records) {
      if (record.IsPosition()) positions.push_back(ToWorld(op.toolpath->msys, record.position()));
    }
    return positions;
  }

  User user;
  PartModel part;
  CMopMan mopMan{part};
  Shop shop{part, mopMan};
};

TEST_F(Operations, ANewOneIsNamedNumberedAndCurrent) {
  HintLog hints(part);
  ASSERT_OK(shop.Define(Pocketing));
  ASSERT_OK(shop.Define(Drilling));
  EXPECT_EQ(std::pair(Current().name, Current().partNumber),
            std::pair(std::string("Standard Drill "), std::string("%O1")));
  EXPECT_EQ(part.GetOperationRing().front()->partNumber, "");
  EXPECT_EQ(mop_GetOutdatedParts(Current()), 0);
  ASSERT_OK(shop.Define(Tapping, SheetOutcome::Save));
  EXPECT_EQ(Current().name, "User Defined CW Tap1");
  EXPECT_EQ(Current().toolpath, nullptr);
  // Three hints belong to the pocketing, the drilling and the tapping. The cancelled boring adds
  // none.
  EXPECT_EQ(shop.Define(Boring, SheetOutcome::Cancel), Status::Aborted);
  EXPECT_EQ(hints.Count(HintNewOperation), 3);
  EXPECT_EQ(user.TakeMessages(), "");
}

TEST_F(Operations, NeedsAreCheckedBeforeTheSheetOpens) {
  const auto refusal = [&](MopType type) {
    // A sheet that throws proves the order: if it were opened before the refusal, the exception
    // would end the test.
    const auto never = [](auto &&...) -> SheetOutcome { throw std::logic_error("the sheet has opened"); };
    EXPECT_EQ(mopMan.DefineOperation(type, never), Status::BadArgument);
    return user.TakeMessages();
  };
  EXPECT_THAT(refusal(Pocketing), HasSubstr("No regions found!"));
  EXPECT_THAT(refusal(HolePocketing), HasSubstr("No active tool!"));
  // Prepare leaves the tap as the current tool, and the next two refusals depend on it. Once the
  // surfaces are gone, the same finishing is refused for want of a part.
  shop.Prepare(Tapping);
  EXPECT_THAT(refusal(Drilling), HasSubstr("not a drilling tool"));
  EXPECT_THAT(refusal(ParallelFinishing), HasSubstr("not a mill tool"));
  part.database.RemoveObjects(kAllSurfaces, Force::Yes);
  EXPECT_THAT(refusal(ParallelFinishing), HasSubstr("No active part!"));
  // While an Abortable lives the program counts as busy, so it is made last, when the other
  // refusals have been seen.
  const Abortable busy;
  EXPECT_THAT(refusal(Tapping), HasSubstr("currently in progress"));
}

TEST_F(Operations, ANewTappingStartsWithTheHandOfItsTap) {
  shop.Prepare(Tapping);
  CuttingTool &tap = Tool_Record(*part.currentTool);
  // An unset direction counts as right-handed, so of these three only the counterclockwise tap
  // starts a left-handed cycle.
  for (const auto &[direction, hand] : {std::pair{SpindleDirection::CounterClockwise, ClsCycleSubType::LeftHand},
                                        {SpindleDirection::Unset, ClsCycleSubType::RightHand},
                                        {SpindleDirection::Clockwise, ClsCycleSubType::RightHand}}) {
    tap.direction = direction;
    ASSERT_OK(mopMan.DefineOperation(Tapping, Sheet(SheetOutcome::Save)));
    EXPECT_EQ(Current().hole->tapCycle, hand);
  }
}

TEST_F(Operations, ConfirmedValuesStartTheNextOfTheirFamily) {
  // Reads what the sheet shows and leaves a 1 in a sheet that is then cancelled. The 1 must not
  // turn up later: the facing at the end shows its first value again. The 7 of the edit does not
  // reach the advanced pocketing either, which shows 60.
  const auto stepoverOf = [&](MopType type) {
    double shown = 0;
    shop.Prepare(type);
    (void)mopMan.DefineOperation(type, Sheet(SheetOutcome::Cancel, [&](MopBlocks &blocks) {
                                   shown = std::exchange(blocks.strategy->cut.stepoverPercent, 1);
                                 }));
    return shown;
  };
  const double first = stepoverOf(Facing);
  ASSERT_OK(shop.Define(Pocketing, SheetOutcome::Save));
  ASSERT_OK(mopMan.EditOperation(Current(),
                                 Sheet(SheetOutcome::Save, [](MopBlocks &b) { b.strategy->cut.stepoverPercent = 7; })));
  EXPECT_EQ(stepoverOf(AdvancedPocketing), 60);
  EXPECT_EQ(stepoverOf(Facing), first);
}

TEST_F(Operations, AToolpathIsFinishedOnceAndSaveLeavesItOutOfDate) {
  ASSERT_OK(shop.Define(ParallelFinishing));
  const std::vector<Vec3> atTip = Positions(Current());
  mopedit_SetProgrammedPoint(ProgrammedPoint::ToolCentre, part);
  EXPECT_EQ(mop_GetOutdatedParts(Current()), kMopToolpathOutdated);
  ASSERT_OK(mopMan.RegenerateOperation(Current()));
  // Saving marks the toolpath as out of date but does not touch its points. They lie 1.5 above
  // those at the tip, and not 3, as they would if the offset were applied a second time.
  ASSERT_OK(mopMan.EditOperation(Current(), Sheet(SheetOutcome::Save)));
  EXPECT_EQ(mop_GetOutdatedParts(Current()), kMopToolpathOutdated);
  const std::vector<Vec3> atCentre = Positions(Current());
  ASSERT_EQ(atCentre.size(), atTip.size());
  for (std::size_t i = 0; i < atTip.size(); ++i) ASSERT_TRUE(IsNear(atCentre[i], atTip[i] + Vec3{0, 0, 1.5}));

  ASSERT_OK(shop.Define(HolePocketing));
  EXPECT_THAT(ClTextOf(part), testing::Not(HasSubstr("CIRCLE/")));
  part.settings.outputLinearizedArcs = kKeepArcs;
  ASSERT_OK(mopMan.RegenerateOperation(Current()));
  EXPECT_THAT(ClTextOf(part), HasSubstr("CIRCLE/"));

  // An operation that asks for arcs in a plane gets them, and no others.
  part.settings.outputLinearizedArcs = 0;
  // The round moves of this hole lie in XY, so asking for arcs in XZ gives none. That shows that
  // the flag picks the plane and does not simply switch arcs on. It is written straight into the
  // operation, hence the part_Outdate before regenerating.
  for (const std::int32_t plane : {kFitArcsInXY, kFitArcsInXZ}) {
    Current().strategy->cut.arcFitFlags = plane;
    part_Outdate(Current());
    ASSERT_OK(mopMan.RegenerateOperation(Current()));
    EXPECT_EQ(ClTextOf(part).find("CIRCLE/") != std::string::npos, plane == kFitArcsInXY);
  }
}

TEST_F(Operations, OnTheFourthAxisTheToolCentreLiesAboveTheTipAlongTheTool) {
  for (const MopType type : {FourthAxisFinishing, FourthAxisEngraving}) {
    mopedit_SetProgrammedPoint(ProgrammedPoint::ToolTip, part);
    ASSERT_OK(shop.Define(type));
    const ClsToolpath &atTip = *Current().toolpath;
    // Worked out before the setting changes, as regenerating may replace the toolpath that atTip
    // refers to. The offset follows the axis of each record, since the direction of the tool may
    // differ from point to point; a fixed offset in Z would only do for an upright tool.
    std::vector<Vec3> wanted;
    for (const ClsRecord &record : atTip.records) {
      if (record.IsPosition()) wanted.push_back(ToWorld(atTip.msys, record.position() + record.gotoAxis().axis * 1.5));
    }
    mopedit_SetProgrammedPoint(ProgrammedPoint::ToolCentre, part);
    EXPECT_EQ(mop_GetOutdatedParts(Current()), kMopToolpathOutdated);
    ASSERT_OK(mopMan.RegenerateOperation(Current()));
    const std::vector<Vec3> atCentre = Positions(Current());
    ASSERT_EQ(atCentre.size(), wanted.size());
    for (std::size_t i = 0; i < wanted.size(); ++i) ASSERT_TRUE(IsNear(atCentre[i], wanted[i]));
  }
}

TEST_F(Operations, EditsByHandAreReplacedOnlyAfterAQuestion) {
  for (const MopType type : {Pocketing, Profiling}) ASSERT_OK(shop.Define(type));
  MopRecord &first = **ring_GetAt(part.GetOperationRing(), 0), &second = Current();
  // Raises the toolpath of the first by 5 through the editor, which makes it one edited by hand.
  // The second stays as computed and shows whether a batch goes on.
  const auto edit = [&] {
    ToolpathEditor editor(part);
    editor.Load(&first);
    editor.Transform(MoveBy{{0, 0, 5}}, 0);
  };
  const std::vector<Vec3> computed = Positions(first);
  edit();
  const std::vector<Vec3> edited = Positions(first);
  ASSERT_NE(edited, computed);
  // The order matters. An edit that is up to date survives RecomputeAll, so the second turn still
  // finds it. There it is out of date, RecomputeAll puts a computed toolpath in its place, and the
  // edit has to be made again after the loop.
  for (const bool outdated : {false, true}) {
    if (outdated) part_Outdate(first);
    part_Outdate(second);
    EXPECT_EQ(mop_GetOutdatedParts(first) != 0, outdated);
    // No answer is queued, and the question then counts as refused. Alone this aborts; in a batch
    // the edited operation is left as it is and the second is still generated. One question from
    // each makes the two.
    EXPECT_EQ(mopMan.RegenerateOperation(first), Status::Aborted);
    EXPECT_OK(mopMan.RegenerateOperations(mop_SelectAll(part.GetOperationRing())).status);
    const auto asks = HasSubstr("edited by hand: 2 1/2 Axis Pocketing.  Replace");
    EXPECT_THAT(user.messages, testing::Contains(asks).Times(2));
    user.TakeMessages();
    EXPECT_EQ(Positions(first), edited);
    EXPECT_EQ(mop_GetOutdatedParts(second), 0);
    RemarkCollector heard;
    EXPECT_OK(mopMan.RecomputeAll().status);
    EXPECT_THAT(remarks_Text(heard.remarks), HasSubstr(outdated ? "a new one replaces it" : "is kept"));
    EXPECT_EQ(Positions(first), outdated ? computed : edited);
  }
  edit();
  user.answers = {Answer::Yes};
  EXPECT_OK(mopMan.RegenerateOperation(first));
  EXPECT_EQ(Positions(first), computed);
  // No answer is left for this one, so it succeeds only if the replaced toolpath no longer counts
  // as edited.
  EXPECT_OK(mopMan.RegenerateOperation(first));
}

TEST_F(Operations, EditsByHandThatGoOutOfDateDuringGenerateAllAreAskedAboutWhenTheirTurnComes) {
  CutSim_FillHostTable();
  for (const MopType type : {Facing, Pocketing}) ASSERT_OK(shop.Define(type));
  MopRecord &facing = **ring_GetAt(part.GetOperationRing(), 0), &pocket = Current();
  ToolpathEditor editor(part);
  editor.Load(&pocket);
  editor.Transform(MoveBy{{0, 0, 5}}, 0);
  const std::vector<Vec3> edited = Positions(pocket);
  for (const Answer answer : {Answer::No, Answer::Yes}) {
    // Renewing the ids, those of the feeds last, leaves only the feeds changed. The toolpath
    // itself is still good when the batch starts, and goes out of date when the facing before it
    // is computed.
    mop_RenewIds(pocket);
    pocket.feeds->id = NextObjectId();
    EXPECT_EQ(mop_GetOutdatedParts(pocket), kMopFeedsChanged);
    facing.strategy->cut.stepoverPercent /= 2;
    part_Outdate(facing);
    user.answers = {answer};
    EXPECT_OK(mopMan.RegenerateOperations(mop_SelectAll(part.GetOperationRing())).status);
    EXPECT_THAT(user.messages, testing::Contains(HasSubstr("edited by hand: 2 1/2 Axis Pocketing.  Replace")).Times(1));
    user.TakeMessages();
    EXPECT_EQ(Positions(pocket) == edited, answer == Answer::No);
  }
}

// The others go 5 deep, as the pocket did.
TEST_F(Operations, WhatGoesAsDeepAlongTheSameCurvesIsOfferedTheNewDepth) {
  // change is applied to the second operation after both have been saved 5 deep, and is what makes
  // it differ from the pocket.
  struct Case {
    const char *what;
    MopType type;
    double newDepth;
    bool isOffered;
    std::function<void(MopRecord &)> change = [](MopRecord &) {};
  };
  const auto switchOn = [](std::int32_t MopCutParams::*member) {
    return [=](MopRecord &op) { op.strategy->cut.*member = 1; };
  };
  const auto depths = [](double rough, double finish) {
    // Rough and finish depth count together. 4 + 1 is as deep as the 5 of the pocket, and a new
    // depth of 3 leaves 2 to rough. 2 + 3 is 5 as well, but there the finish alone would use up
    // the 3, so nothing is offered.
    return [=](MopRecord &op) {
      op.strategy->cut.roughDepth = rough;
      op.strategy->cut.finishDepth = finish;
    };
  };
  const auto otherCurve = [&](MopRecord &op) { mop_SetRegions(op, {part.database.GetCurveAt(1)->GetTrace()}); };
  // RemoveOperation hands over the ownership, so the operation survives being taken out and put
  // back behind a frame with another zero.
  const auto otherFrame = [&](MopRecord &op) {
    Owned<MopRecord> moved = part.RemoveOperation(&op);
    part.AddOperation(::SetMcs({{0, 0, 1}}));
    part.InsertOperationAfter(part.GetOperationRing().back().get(), std::move(moved));
  };
  for (const Case &each : std::vector<Case>{{"a profile", Profiling, 3, true},
                                            {"deeper", AdvancedProfiling, 7, true},
                                            {"corners", ReMachining, 3, true},
                                            {"the same depth", Profiling, 5, false},
                                            {"a facing", Facing, 3, false},
                                            {"a line", Engraving, 3, false},
                                            {"another depth", Profiling, 3, false, depths(4.9, 0)},
                                            {"a copy", Pocketing, 3, false},
                                            {"a finished floor", Pocketing, 3, true, depths(4, 1)},
                                            {"more to finish", Profiling, 3, false, depths(2, 3)},
                                            {"its own top", Profiling, 3, false, switchOn(&MopCutParams::useGivenZ)},
                                            {"as the part", Profiling, 3, false, switchOn(&MopCutParams::limitToPart)},
                                            {"another curve", Profiling, 3, false, otherCurve},
                                            {"another zero", Profiling, 3, false, otherFrame}}) {
    SCOPED_TRACE(each.what);
    part.DeleteAllOperations();
    const auto depth = [](double total) {
      return [=](MopBlocks &blocks) { blocks.strategy->cut.totalDepth = blocks.strategy->cut.roughDepth = total; };
    };
    ASSERT_OK(shop.Define(Pocketing, SheetOutcome::Save, depth(5)));
    MopRecord &pocket = Current();
    ASSERT_OK(shop.Define(each.type, SheetOutcome::Save, depth(5)));
    MopRecord &other = Current();
    // The engraving gets the curves of the pocket, so that its kind and not its curves keeps it
    // from being offered.
    if (each.type == Engraving) mop_SetRegions(other, pocket.regions->traces);
    each.change(other);
    // No comes first and must change nothing, so that Yes still finds the operation 5 deep. For
    // the same reason the pocket is set back to 5 at the end of each turn.
    for (const Answer answer : {Answer::No, Answer::Yes}) {
      const MopCutParams before = other.strategy->cut;
      user.answers = {answer};
      ASSERT_OK(mopMan.EditOperation(pocket, Sheet(SheetOutcome::Save, depth(each.newDepth))));
      const std::string question =
          "These operations are still 5 deep along the same curves: " + std::string(MStr_Trimmed(other.name)) +
          ".  Make them " + text_Format("%g", each.newDepth) + " deep as well?\n";
      EXPECT_EQ(user.TakeMessages(), each.isOffered ? question : "");
      const MopCutParams &cut = other.strategy->cut;
      const bool follows = each.isOffered && answer == Answer::Yes;
      EXPECT_NEAR(cut.roughDepth + cut.finishDepth, follows ? each.newDepth : before.roughDepth + before.finishDepth,
                  1e-9);
      // Only the rough depth gives way: for the finished floor 4 + 1 becomes 2 + 1 = 3.
      EXPECT_EQ(cut.finishDepth, before.finishDepth);
      pocket.strategy->cut.roughDepth = 5;
    }
  }
}

TEST_F(Operations, OtherFeedsAreComputedOnlyIntoHoles) {
  for (const MopType type : {Pocketing, Drilling}) {
    ASSERT_OK(shop.Define(type));
    // Kept to compare the address, not to be read afterwards. A pocket keeps its toolpath when the
    // feeds change. A drilling gets a new one, because the feed stands inside its cycle, as the 77
    // in the output shows.
    const ClsToolpath *before = Current().toolpath.get();
    Current().feeds =
        MopFeedsSpeeds{.id = NextObjectId(), .spindleSpeed = 10, .cutFeed = type == Drilling ? 77.0 : 88.0};
    ASSERT_OK(mopMan.RegenerateOperation(Current()));
    EXPECT_EQ(Current().toolpath.get() == before, type == Pocketing);
    EXPECT_EQ(mop_GetOutdatedParts(Current()), 0);
  }
  EXPECT_THAT(ClTextOf(part), testing::ContainsRegex("CYCLE/DRILL[^\r]*77\\."));
}

TEST_F(Operations, AFailureOrACancelAtAnyPollLeavesTheOperationAsItWas) {
  Random random;
  for (const MopType type : {ParallelFinishing, Pocketing, Drilling}) {
    ASSERT_OK(shop.Define(type));
    part.database.TransformObjects(kAllObjects, MoveBy{{0, 0, 0.5}});  // so that its projection is built anew
    const std::string before = BytesOf(Current());
    long cancelled = 0;
    // Cancels at one poll after another until the computation ends before the chosen one. The
    // steps grow with the count, from 10 to 14 if 3 is drawn, so even a long computation takes few
    // runs. The bytes are compared at the start of each turn, thus after each cancel, the last one
    // included.
    for (long poll = 1;; poll += 1 + poll / random.Int(2, 6), ++cancelled) {
      ASSERT_TRUE(BytesOf(Current()) == before) << poll;
      const Watch watch(poll);
      const Status status = mopMan.RegenerateOperation(Current());
      if (status == Status::Ok) break;
      ASSERT_EQ(status, Status::Aborted);
    }
    EXPECT_GT(cancelled, 0);
    const std::vector<Vec3> afterCancels = Positions(Current());
    // A new manager carries nothing over from the cancelled runs. Equal points show that these
    // left nothing half-built in the first one.
    ASSERT_OK(CMopMan(part).RegenerateOperation(Current()));
    EXPECT_TRUE(Positions(Current()) == afterCancels);
  }
}

TEST_F(Operations, AnEditThatFailsOrIsCancelledShowsItsSheetAgainAsItWas) {
  constexpr double kTyped = 7;
  for (const OperationRules &rules : rules_All()) {
    if (mop_GetCategory(rules.type) == MopCategory::Setup || rules.type == ReversePostMilling) continue;
    SCOPED_TRACE(operations_Find(rules.type)->name);
    part.DeleteAllOperations();
    ASSERT_OK(shop.Define(rules.type));
    for (const bool isCancelled : {false, true}) {
      for (const SheetOutcome button : {SheetOutcome::Cancel, SheetOutcome::Save, SheetOutcome::Generate}) {
        int shown = 0;
        // The first showing types 7 and presses Generate, which fails or is cancelled; the second
        // must still show the 7. It then types 8, sets a valid clearance mode and presses the
        // button under test. So there are two showings for each button.
        const auto sheet = [&](MopType, MopBlocks &blocks, const MopSheetRequest &request) {
          EXPECT_FALSE(request.draft->record.toolpath);
          MopClearanceParams &clearance = *blocks.clearance;
          if (shown++ > 0) {
            EXPECT_EQ(std::exchange(clearance.partOffset, kTyped + 1), kTyped);
            clearance.clearanceMode = ClearanceMode::Automatic;
            return button;
          }
          clearance.partOffset = kTyped;
          // Makes generating fail in the turns where no watch cancels it.
          if (!isCancelled) clearance.clearanceMode = ClearanceMode{9};
          return SheetOutcome::Generate;
        };
        const std::string before = BytesOf(Current());
        // A watch at 0 cancels nothing. One at 1 stops the first generation, while the one from
        // the second showing runs to its end.
        const Watch watch(isCancelled ? 1 : 0);
        const Status status = mopMan.EditOperation(Current(), sheet);
        EXPECT_EQ(shown, 2);
        EXPECT_EQ(status, button == SheetOutcome::Cancel ? Status::Aborted : Status::Ok);
        EXPECT_EQ(BytesOf(Current()) == before, button == SheetOutcome::Cancel);
        EXPECT_TRUE(Current().toolpath);
        EXPECT_EQ(mop_GetOutdatedParts(Current()) != 0, button == SheetOutcome::Save);
      }
    }
  }
}

TEST_F(Operations, ANewOneThatIsCancelledLeavesWhatWasTyped) {
  constexpr double kTyped = 1.25;
  for (const MopType type : {Pocketing, Drilling, Tapping}) {
    double before = 0;
    int shown = 0;
    // before is overwritten at each showing, so in the end it holds what the last sheet showed:
    // the depth typed into the one whose generation was cancelled.
    const auto sheet = [&](MopType, MopBlocks &blocks, const MopSheetRequest &) {
      double &depth = blocks.hole ? blocks.hole->drillDepth : blocks.strategy->cut.roughDepth;
      before = std::exchange(depth, kTyped);
      return shown++ == 0 ? SheetOutcome::Generate : SheetOutcome::Cancel;
    };
    shop.Prepare(type);
    // Stops the first generation. The loop calls again only if the sheet was not shown a second
    // time within the same call, so both ways lead to two showings.
    const Watch watch(1);
    while (shown < 2) EXPECT_EQ(mopMan.DefineOperation(type, sheet), Status::Aborted);
    EXPECT_EQ(before, kTyped);
    EXPECT_TRUE(part.GetOperationRing().empty());
  }
}

TEST_F(Operations, HolesStayInPlaceInAnotherFrame) {
  ASSERT_OK(shop.Define(Drilling));
  const std::vector<Vec3> inWorld = Positions(Current());
  ASSERT_OK(shop.Define(SetMcs));
  ASSERT_OK(shop.Define(Drilling));
  ASSERT_TRUE(part_IsLocalFrame(Current().toolpath->msys));
  const std::vector<Vec3> inFrame = Positions(Current());
  ASSERT_EQ(inFrame.size(), inWorld.size());
  for (std::size_t i = 0; i < inWorld.size(); ++i) EXPECT_TRUE(IsNear(inFrame[i], inWorld[i], 1e-6));

  // The ring now holds a drilling, the frame and the second drilling. Regenerating the frame
  // unchanged leaves the holes good; moving its origin by 1 does not.
  MopRecord &holes = Current(), &frame = **ring_GetAt(part.GetOperationRing(), 1);
  ASSERT_OK(mopMan.RegenerateOperation(frame));
  EXPECT_EQ(mop_GetOutdatedParts(holes), 0);
  ASSERT_OK(
      mopMan.EditOperation(frame, Sheet(SheetOutcome::Generate, [](MopBlocks &b) { b.mcsFrame->origin.x += 1; })));
  EXPECT_EQ(mop_GetOutdatedParts(holes), kMopToolpathOutdated);
}

TEST_F(Operations, TheSecondOfTwoEqualOnesBuildsNoProjection) {
  const auto buildsOne = [&] {
    // The log tells whether a projection was computed, and its words must be matched letter for
    // letter. The second call expects to find none, so the log has to start afresh each time.
    appsup_SetLogPath(TempPath("log.txt"));
    EXPECT_OK(shop.Define(ParallelFinishing));
    const std::string log = ReadFile(TempPath("log.txt"));
    return log.find("Silhoutte") != log.npos || log.find("grid building") != log.npos;
  };
  for (int frames = 0; frames < 2; ++frames) {
    EXPECT_TRUE(buildsOne());
    EXPECT_FALSE(buildsOne());
    part.database.TransformObjects(kAllSurfaces, MoveBy{{0, 0, 1}});
    EXPECT_TRUE(buildsOne());
    // Another frame needs a projection of its own, so the next turn starts with a build although
    // the surfaces have not moved since the last one.
    ASSERT_OK(shop.Define(SetMcs));
  }
}

TEST_F(Operations, AModelessSheetComesBackToAPartThatHasChanged) {
  MopSheetRequest kept;
  const auto stayOpen = [&](MopType, MopBlocks &, const MopSheetRequest &request) {
    // The request is copied, but its cutParams still lead to the values that the sheet works on.
    // That is how a change made after the sheet has opened reaches the operation.
    kept = request;
    return SheetOutcome::Open;
  };
  part.database.SelectCurves(part.database.GetObjects(kAllCurves));
  part.currentTool = part.tools.head;
  ASSERT_OK(mopMan.DefineOperation(Engraving, stayOpen));
  EXPECT_TRUE(part.GetOperationRing().empty());
  // The curve at 3 leaves the selection and the rest are deleted, so it moves to place 0. Of the
  // curves chosen when the sheet opened only this one still exists, and the operation must get it
  // alone, although it is no longer selected.
  part.database.DeselectCurves({part.database.GetCurveAt(3)});
  part.database.RemoveObjects(kSelectedCurves, Force::Yes);
  kept.cutParams->intol = 0.125;
  ASSERT_OK(mopMan.OnMopGenerate(kept));
  EXPECT_EQ(Current().strategy->cut.intol, 0.125);
  EXPECT_EQ(Current().regions->traces, MopRegions{part.database.GetCurveAt(0)->GetTrace()});

  ASSERT_OK(mopMan.EditOperation(Current(), stayOpen));
  kept.cutParams->intol = 0.25;
  // The open sheet works on values of its own, and the operation keeps 0.125 until OnMopSave.
  EXPECT_EQ(Current().strategy->cut.intol, 0.125);
  // Another current tool must not slip into the edited operation when it is saved.
  part.currentTool = part.tools.head->next;
  ASSERT_OK(mopMan.OnMopSave(kept));
  EXPECT_EQ(Current().tool, part.tools.head);
  part.RemoveOperation(&Current());
  EXPECT_EQ(mopMan.OnMopGenerate(kept), Status::BadArgument);
  EXPECT_EQ(user.TakeMessages(), "The operation no longer exists.\n");
}

TEST_F(Operations, GenerateAsksAboutADoubtAndShowsTheSheetAgainAsItWas) {
  const std::string doubt = "One level is 12 deep, and the tool is only 4 wide.";
  for (const bool modeless : {false, true}) {
    // Yes goes back to the sheet and No goes on. A depth of 12 in steps of 12 is one level of 12.
    // Steps of 11 make two levels of 6, still deeper than the 4 of the tool. With steps of 2 that
    // doubt is gone, and No passes the one about the material above the curve.
    std::vector<double> steps{12, 11, 2};
    std::optional<double> typed;
    MopSheetRequest kept;
    const auto sheet = [&](MopType, MopBlocks &blocks, const MopSheetRequest &request) {
      MopCutParams &cut = blocks.strategy->cut;
      // From the second showing on the sheet must hold the step typed before. At the first there
      // is nothing to compare, and the value is held against itself.
      EXPECT_EQ(cut.roughStepdown, typed.value_or(cut.roughStepdown));
      cut.roughDepth = 12;
      typed = cut.roughStepdown = steps.front();
      steps.erase(steps.begin());
      kept = request;
      return modeless ? SheetOutcome::Open : SheetOutcome::Generate;
    };
    shop.Prepare(Pocketing);
    user.answers = {Answer::Yes, Answer::Yes, Answer::No};
    // A modeless sheet only opens here, and each OnMopGenerate in the loop plays one press of its
    // button. It gets a copy of kept, because the sheet assigns to kept when it is shown again.
    ASSERT_OK(mopMan.DefineOperation(Pocketing, sheet));
    while (modeless && part.GetOperationRing().empty()) ASSERT_OK(mopMan.OnMopGenerate(MopSheetRequest(kept)));
    EXPECT_TRUE(steps.empty());
    EXPECT_EQ(Current().strategy->cut.roughStepdown, 2);
    EXPECT_TRUE(Current().toolpath);
    EXPECT_THAT(user.TakeMessages(), AllOf(HasSubstr(doubt), HasSubstr("One level is 6 deep"),
                                           HasSubstr("There is material above its curve")));
    part.DeleteAllOperations();
  }
}

TEST_F(Operations, OthersGoOnWithADoubtAndSayItOnce) {
  const auto cutDeep = [](MopBlocks &blocks) {
    blocks.strategy->cut.roughDepth = blocks.strategy->cut.roughStepdown = 12;
  };
  for (const MopType type : {Pocketing, Profiling}) {
    shop.Prepare(type);
    ASSERT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Save, cutDeep)));
  }
  const auto saysIt = AllOf(HasSubstr("2 1/2 Axis Pocketing: One level is 12 deep"),
                            HasSubstr("\n2 1/2 Axis Profiling: One level is 12 deep"));
  // Nobody is asked here. The batch gathers both doubts into one message, hence the single match.
  // RecomputeAll passes them to the collector and says nothing to the user.
  mopMan.RegenerateOperations(mop_SelectAll(part.GetOperationRing()));
  EXPECT_THAT(user.messages, testing::Contains(saysIt).Times(1));
  user.TakeMessages();
  RemarkCollector heard;
  ASSERT_OK(mopMan.RecomputeAll().status);
  EXPECT_THAT(remarks_Text(heard.remarks), saysIt);
  EXPECT_EQ(user.TakeMessages(), "");
}

TEST_F(Operations, OnlyGenerateAllSaysThatThereWasNoStock) {
  const auto saysIt = HasSubstr("Roughing: there was no stock, so this uses a block");
  part.simulation.SetStock(nullptr);
  for (const MopType type : {PlungeRoughing, HorizontalRoughing}) ASSERT_OK(shop.Define(type));
  EXPECT_EQ(user.TakeMessages(), "");
  // Taken away again, since defining the two may have left a stock. The first run then misses it
  // and says so in one message; the second finds the block that the first has used.
  part.simulation.SetStock(nullptr);
  for (const int times : {1, 0}) {
    ASSERT_OK(mopMan.GenerateAll().status);
    EXPECT_THAT(user.messages, testing::Contains(saysIt).Times(times));
    user.TakeMessages();
  }
}

TEST_F(Operations, GenerateAllGoesOnAfterAFailureAndTheBatchDoesNot) {
  part.simulation.SetStock(nullptr);
  for (const MopType type : {Pocketing, Profiling, Drilling}) ASSERT_OK(shop.Define(type, SheetOutcome::Save));
  MopRecord &second = **ring_GetAt(part.GetOperationRing(), 1), &last = Current();
  // Without a tool it cannot be computed. RecomputeAll stops there, and the last one gets no
  // toolpath; RegenerateOperations reports the same failure but goes on to the last.
  second.tool = nullptr;
  EXPECT_EQ(mopMan.RecomputeAll().failed, &second);
  EXPECT_EQ(last.toolpath, nullptr);
  EXPECT_EQ(mopMan.RegenerateOperations(mop_SelectAll(part.GetOperationRing())).failed, &second);
  EXPECT_EQ(mop_GetOutdatedParts(last), 0);
  EXPECT_EQ(part.GetCurrentOperation(), nullptr);
  EXPECT_THAT(user.messages, testing::Each(HasSubstr("No active tool!")));
}

TEST_F(Operations, GenerateAllAndASimulationKeepWhatIsChosenForTheNextOne) {
  part.simulation.SetStock(nullptr);
  for (const MopType type : {Pocketing, Drilling, SetMcs}) ASSERT_OK(shop.Define(type, SheetOutcome::Save));
  shop.Prepare(Between2Curves);
  MachiningDefaults &next = part.GetDefaults();
  next.feeds.cutFeed = next.clearance.clearanceZ = 77;
  const auto chosen = [&] {
    return std::tuple(part.currentTool, next.feeds.cutFeed, next.clearance.clearanceZ,
                      part.GetSelectedRegions().traces);
  };
  const auto before = chosen();
  ASSERT_EQ(Current().type, SetMcs);
  EXPECT_OK(mopMan.GenerateAll().status);
  for (const Owned<MopRecord> &op : part.GetOperationRing()) EXPECT_EQ(mop_GetOutdatedParts(*op), 0) << op->name;
  EXPECT_EQ(chosen(), before);
  mopMan.SimulateOperations(mop_SelectAll(part.GetOperationRing()));
  EXPECT_EQ(chosen(), before);
}

// The stepper is there while the stock is cut.
TEST_F(Operations, EscapeEndsGenerateAllWhileItSimulatesAndSimulateToEndCutsTheRest) {
  CutSim_FillHostTable();
  for (int k = 0; k < 3; ++k) ASSERT_OK(shop.Define(ParallelFinishing, SheetOutcome::Save));
  const OperationSelection all = mop_SelectAll(part.GetOperationRing());
  const std::vector<MopRecord *> ops(all.begin(), all.end());
  // Pumps messages as often as it can, so that the cutting is not too quick for the escape. The
  // interval outlives the test and is therefore put back at its end.
  appsup_SetPumpInterval(std::chrono::milliseconds(0));
  // Asks for the abort only while the stepper exists, thus during the simulation and not while the
  // toolpath of the same operation is computed. With a null op it stays quiet as long as some
  // operation is current.
  const auto escapeAt = [&](const MopRecord *op) {
    host_Table().pumpMessages = [this, op] {
      if (part.simulation.GetStepper() && part.GetCurrentOperation() == op) appsup_RequestAbort();
    };
  };
  const auto simulated = [&] {
    return std::ranges::count_if(ops, [&](const MopRecord *op) { return part.simulation.HasStockAfter(*op); });
  };
  escapeAt(ops[1]);
  EXPECT_OK(mopMan.GenerateAll().status);
  // Toolpath and stock come in turn for each operation. The second has its toolpath when the
  // escape comes, but not its stock, and the third has neither.
  EXPECT_EQ(simulated(), 1);
  EXPECT_EQ(mop_GetOutdatedParts(*ops[1]), 0);
  EXPECT_NE(mop_GetOutdatedParts(*ops[2]), 0);

  escapeAt(nullptr);
  EXPECT_OK(mopMan.GenerateAll().status);
  EXPECT_EQ(simulated(), 3);
  // The first keeps its stock and the other two are cut anew, since each starts from the stock
  // before it. The escape that waits at the first is not met, as nothing is cut there.
  part_Outdate(*ops[1]);
  std::vector<ObjectId> states;
  for (MopRecord *op : ops) states.push_back(op->stockState->id);
  escapeAt(ops[0]);  // which nobody cuts
  mopMan.SimulateOperations(mop_SelectAll(part.GetOperationRing()));
  EXPECT_EQ(simulated(), 3);
  for (int k = 0; k < 3; ++k) EXPECT_EQ(ops[k]->stockState->id == states[k], k == 0);
  appsup_SetPumpInterval(kUsualPumpInterval);
}

TEST(GenerateAll, ComputesAllWhenAnotherModelOfTheStockIsRefused) {
  CutSim_FillHostTable();
  ASSERT_OK(MWInterface_StartKit());
  User user;
  {
    // In a scope of its own, so that the part is gone before the kit is stopped.
    PartModel part(Settings(), "", CutSimKind::Kit);
    CMopMan mopMan(part);
    Shop shop(part, mopMan);
    for (const MopType type : {FourthAxisFinishing, Pocketing}) ASSERT_OK(shop.Define(type, SheetOutcome::Save));
    EXPECT_OK(mopMan.GenerateAll().status);
    // The simulation refuses the toolpath round the axis, but this must not keep the operations
    // from being computed.
    EXPECT_THAT(user.TakeMessages(), HasSubstr("cannot handle rotated toolpaths"));
    for (const Owned<MopRecord> &op : part.GetOperationRing()) EXPECT_EQ(mop_GetOutdatedParts(*op), 0) << op->name;
  }
  EXPECT_EQ(KitConfig_Stop(), LiResult::Ok);
}

TEST_F(Operations, RotateTableAsksForItsAxisInTheSheetAlone) {
  part.machine.primaryCentre = {0, 5, 5};
  const auto define = [&] { return mopMan.DefineOperation(RotateTable, Sheet(SheetOutcome::Generate)); };
  // With no answer queued the first question ends it; with Yes and No the second does; with two
  // Yes it is defined. RecomputeAll finds no answers afterwards and must not ask.
  EXPECT_EQ(define(), Status::BadArgument);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("Rotary axis center is not on X Axis!"));
  user.answers = {Answer::Yes, Answer::No};
  EXPECT_EQ(define(), Status::BadArgument);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("not aligned with the center of the part"));
  user.answers = {Answer::Yes, Answer::Yes};
  ASSERT_OK(define());
  user.TakeMessages();
  ASSERT_OK(mopMan.RecomputeAll().status);
  EXPECT_EQ(user.TakeMessages(), "");
  EXPECT_EQ(part.machine.kind, MachineKind::ThreeAxis);

  // The old machine is handed over for comparison, so it has to be copied before the change.
  const MachineRecord before = part.machine;
  part.machine.toolChangePoint.z = 100;
  rotary_FollowMachine(before, part);
  EXPECT_NE(mop_GetOutdatedParts(Current()), 0);
}

TEST_F(Operations, ARoundStockBesideTheRotationAxisIsDoubtedWhereTheTableStandsStill) {
  Random random;
  shop.Prepare(FourthAxisFinishing);
  part.machine.kind = MachineKind::FourAxis;
  const auto heardFor = [&](MopType type) {
    MopRecord op;
    op.type = type;
    op.tool = part.currentTool;
    user.answers = {Answer::Yes};
    EXPECT_OK(rules_CheckNeeds(*rules_Find(type), op, part, Occasion::Sheet));
    return user.TakeMessages();
  };
  for (int trial = 0; trial < Trials(60) && !HasFailure(); ++trial) {
    part.SetUnitMode(random.Chance() ? UnitMode::Millimetre : UnitMode::Inch);
    // The limit in the unit of the part: 0.6 millimetres or 0.024 inches. The offsets drawn leave
    // out the band from 0.95 to 1.05 times the limit, where rounding could decide.
    const double least = part.IsMetric() ? 0.6 : 0.024;
    const bool liesAside = random.Chance();
    const double aside = least * (liesAside ? random.Magnitude(1.05, 50) : random.Real(0, 0.95));
    const double angle = random.Real(0, kTwoPi), radius = least * random.Magnitude(4, 170);
    // One end of the bar, on a circle of radius aside round the X axis, so that the bar may be off
    // in any direction across it.
    const Vec3 end{-least * 8, aside * std::cos(angle), aside * std::sin(angle)};
    Owned<Geom> bar;
    Owned<StockRecord> stock;
    ASSERT_OK(geom_CreateCylinderStock(end, kAxisY, kAxisX, least * 150, radius, bar));
    const StockKind kind = random.Chance() ? StockKind::Cylinder : StockKind::PartCylinder;
    ASSERT_OK(stock_Create(part.IsMetric(), kind, {}, {}, {}, std::move(bar), {}, {}, kStockWithoutFile, stock));
    part.simulation.SetStock(std::move(stock));
    EXPECT_EQ(heardFor(FourthAxisFinishing), "");
    const std::string said = heardFor(RotateTable), before = "The stock is a bar whose centre is ";
    ASSERT_EQ(said.find(before) == 0, liesAside) << said << aside;
    if (!liesAside) continue;
    EXPECT_NEAR(std::stod(said.substr(before.size())), aside, 0.12 * least);
  }
}

TEST_F(Operations, ABoxRoundThePartIsDoubtedAsABarOnlyWhereThePartLiesOnTheRotationAxis) {
  Random random;
  for (int trial = 0; trial < Trials(40) && !HasFailure(); ++trial) {
    const double above = random.Magnitude(0.1, 30);
    Owned<StockRecord> stock;
    ASSERT_OK(stock_Create(true, StockKind::PartBox, part.GetPartBox(), {3, 2, above}, {}, {}, {}, {},
                           kStockWithoutFile, stock));
    part.simulation.SetStock(std::move(stock));
    const bool liesOnTable = random.Chance();
    part.machine.primaryCentre.z = liesOnTable ? random.Real(-60, -10) : 0;
    // The margin above raises the centre of the box by half of itself. With the limit at 0.6, a
    // margin of 1 gives 0.5 and passes, and one of 2 gives 1 and is doubted. With the axis 10 to
    // 60 lower the part lies on the table, and no bar is expected.
    EXPECT_EQ(rotary_CheckBarOnAxis(part), liesOnTable || above / 2 < 0.6) << above;
  }
}

TEST(RotarySetup, APartBesideTheAxisIsDoubtedButCurvesOnOneSideOfABarAreNot) {
  // onAxis reaches 10 to each side of z 0, and aside lies wholly above it. A solid decides before
  // the curves do: curves at 40 do not matter when it is centred. Without a solid, curves at 10
  // pass on a centred bar, but not where the stock lies aside or is missing.
  const BoundingBox onAxis{{0, -10, -10}, {60, 10, 10}}, aside{{0, -10, 0}, {60, 10, 20}};
  const struct {
    const BoundingBox *solid, *stock;
    double curvesAt;
    bool isDoubted;
  } cases[] = {{&onAxis, nullptr, 40, false}, {&aside, &onAxis, 0, true},   {nullptr, &onAxis, 10, false},
               {nullptr, &aside, 0, false},   {nullptr, nullptr, 10, true}, {nullptr, &aside, 10, true}};
  User user;
  for (const auto &given : cases) {
    PartModel part;
    if (given.solid) part.database.AddObject(part.database.CreateSurface(mesh_CreateBoxStock(*given.solid, {})));
    part.database.AddTraces(ListOf(Rectangle({20, -5, given.curvesAt}, {30, 5, given.curvesAt})));
    if (given.stock) SetBoxStock(*given.stock, part);
    EXPECT_EQ(rotary_CheckPartOnAxis(part), !given.isDoubted) << &given - cases;
    // The left side has to run first: the second check is of the axis as rotary_CheckAxis leaves
    // it.
    EXPECT_TRUE(rotary_CheckAxis(part) && rotary_CheckPartOnAxis(part)) << "where the program itself puts the axis";
  }
}

TEST_F(Operations, ToolpathsWithArcsGoOutOfDateWhenTheseBecomeLines) {
  mopedit_SetKeptArcs(kKeepArcs, part);
  ASSERT_OK(shop.Define(Profiling));
  MopRecord &curved = Current();
  ASSERT_OK(shop.Define(Drilling));
  // The drilling has no arcs to lose. The other way round nothing goes out of date: a toolpath
  // computed with lines may stay when arcs are allowed again.
  mopedit_SetKeptArcs(0, part);
  EXPECT_NE(mop_GetOutdatedParts(curved), 0);
  EXPECT_EQ(mop_GetOutdatedParts(Current()), 0);
  ASSERT_OK(mopMan.RegenerateOperation(curved));
  mopedit_SetKeptArcs(kKeepArcs, part);
  EXPECT_EQ(mop_GetOutdatedParts(curved), 0);
}

TEST_F(Operations, ReMachiningAsksForALargerReferenceTool) {
  shop.Prepare(ReMachining);
  EXPECT_EQ(mopMan.DefineOperation(ReMachining, Sheet(SheetOutcome::Generate)), Status::NoToolpath);
  EXPECT_THAT(user.TakeMessages(), AllOf(HasSubstr("Error creating toolpath!"), HasSubstr("It must be larger")));
}

TEST_F(Operations, WhereOnlyTheShankFindsNoRoomItIsNamed) {
  shop.Prepare(Pocketing);
  part.currentTool = AddTool("flat:3", part);
  // Flutes of 1 at a depth of 3 bring the shank 2 deep into the pocket. The mill of 3 would fit,
  // but the shank of 60 does not, and the message has to name it.
  MillToolSpec spec = MTOOL_SpecOf(*part.currentTool->mill);
  spec.fluteLength = 1;
  spec.shankDiameter = 60;
  ASSERT_OK(MTOOL_Rebuild(spec, *part.currentTool->mill));
  const auto setDepth = [](MopBlocks &blocks) {
    blocks.strategy->cut.roughDepth = blocks.strategy->cut.roughStepdown = 3;
  };
  EXPECT_EQ(mopMan.DefineOperation(Pocketing, Sheet(SheetOutcome::Generate, setDepth)), Status::NoToolpath);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("The shank has a diameter of 60"));
}

TEST_F(Operations, WhereTheToolOnlyFitsWithoutTheStockItSaysSo) {
  part.database.SelectCurves(part.database.AddTraces(ListOf(Circle({15, 12, 8}, 2.5))));
  // The circle is 5 across. A mill of 4 with 0.6 left on both sides needs 5.2, and has room once
  // nothing is left. One of 5.2 does not fit either way, so there the stock must not be blamed.
  for (const auto &[tool, stock, reason] : {std::tuple("flat:4", 0.6, "only has room without the Stock of 0.6"),
                                            {"flat:5.2", 0.6, "no room in the selected curves"},
                                            {"flat:5.2", 0.0, "no room in the selected curves"}}) {
    part.currentTool = AddTool(tool, part);
    const auto leave = [&](MopBlocks &blocks) { blocks.strategy->cut.stock = stock; };
    EXPECT_EQ(mopMan.DefineOperation(Pocketing, Sheet(SheetOutcome::Generate, leave)), Status::NoToolpath);
    EXPECT_THAT(user.TakeMessages(), HasSubstr(reason));
  }
}

// The width that the message gives can always be cut.
TEST_F(Operations, TooWideStepsOfAThreadAreNamed) {
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    const double hole = random.Real(4, 20), tool = random.Real(0.5, 1.2) * hole;
    double width = random.Real(0, 1.5) * hole;
    // width is taken by reference and cuts by value: the second call of mill has to use the width
    // from the message with the same number of cuts.
    const auto setThread = [&, cuts = random.Int(1, 9)](MopBlocks &blocks) {
      MopCutParams &cut = blocks.strategy->cut;
      cut.threadDiameter() = hole;
      cut.threadLength() = 2;
      cut.leadCount = 2;
      cut.setZigOnly(true);  // "Multiple Steps"
      cut.stepoverMode = StepoverMode::PassCount;
      cut.passCount = cuts;
      cut.threadWidth = width;
    };
    const auto mill = [&] { return mopMan.DefineOperation(ThreadMilling, Sheet(SheetOutcome::Generate, setThread)); };
    shop.Prepare(ThreadMilling);
    part.currentTool = AddTool(text_Format("thread:%g:1", tool), part);
    // What can be cut needs no advice. Of the rest, a tool wider than the hole is refused without
    // any, as no width would help it.
    if (mill() == Status::Ok) continue;
    const std::string said = user.TakeMessages();
    const std::size_t advice = said.find("Type at most ");
    ASSERT_EQ(said.find("\"Total Cut Width\"") != said.npos && advice != said.npos, tool < hole) << said;
    if (tool > hole) continue;
    // stod reads the number after the words and stops where the text goes on. Typing just that
    // number has to work, so the message must not round it up past what fits.
    width = std::stod(said.substr(advice + std::strlen("Type at most ")));
    ASSERT_OK(mill()) << user.TakeMessages();
  }
}

// The other side is in the part.
TEST_F(Operations, TheSideThatThePartTellsIsNotToBeChanged) {
  part.database.SelectCurves(part.database.AddTraces(ListOf(Circle({15, 0, 3}, 2.5))));
  part.currentTool = AddTool("flat:10", part);
  // The mill of 10 finds no room in a circle 5 across. When the side comes from the model it is
  // not for the user to change, so the message must not propose the other one.
  for (const bool fromModel : {false, true}) {
    const auto setSide = [&](MopBlocks &blocks) {
      blocks.strategy->cut.sideFromModel = fromModel;
      blocks.strategy->cut.cutSide = CutSide::Left;
    };
    EXPECT_EQ(mopMan.DefineOperation(Profiling, Sheet(SheetOutcome::Generate, setSide)), Status::NoToolpath);
    const std::string messages = user.TakeMessages();
    EXPECT_THAT(messages, HasSubstr("The tool has no room"));
    EXPECT_EQ(messages.find("other side") == std::string::npos, fromModel) << messages;
  }
}

TEST_F(Operations, AReRoughingFollowsTheOperationBehindWhichItWillStand) {
  ASSERT_OK(shop.Define(HorizontalRoughing));
  MopRecord &roughing = Current();
  ASSERT_OK(shop.Define(RotateTable));
  EXPECT_EQ(mopMan.GetReferenceOperation(), &roughing);
  part.SetCurrentOperation(nullptr);
  EXPECT_EQ(mopMan.GetReferenceOperation(), &roughing);
}

TEST_F(Operations, AReRoughingIsPlannedWithoutAQuestion) {
  for (const MopType type : {HorizontalRoughing, HorizontalReRoughing, PlungeReRoughing}) {
    ASSERT_OK(shop.Define(type, SheetOutcome::Save));
  }
  EXPECT_EQ(user.TakeMessages(), "");
  // The roughings before it are only saved. The operation is still defined, but without a
  // toolpath, and the message says what to generate first.
  ASSERT_OK(mopMan.DefineOperation(HorizontalReRoughing, Sheet(SheetOutcome::Generate)));
  EXPECT_EQ(user.TakeMessages(), "The previous operation has no toolpath.  Please generate it first.\n");
  EXPECT_FALSE(Current().toolpath);
}

// Whatever the kind: with a tool as large as the part, or curves beside it, something is wrong that has a name.
TEST_F(Operations, WhatCannotBeCutSaysWhy) {
  int failures = 0;
  for (const OperationRules &rules : rules_All()) {
    if (mop_GetCategory(rules.type) != MopCategory::Milling || rules.type == HorizontalReRoughing) continue;
    for (const char *tool : {"ball:80", "thread:4:1"}) {
      SCOPED_TRACE(std::string(operations_Find(rules.type)->name) + ' ' + tool);
      shop.Prepare(rules.type);
      part.currentTool = AddTool(tool, part);
      const Status status = mopMan.DefineOperation(rules.type, Sheet(SheetOutcome::Generate, [](MopBlocks &blocks) {
                                                     // Larger than the ball of 80, so that a reference
                                                     // tool that is too small is not the reason for a
                                                     // failure.
                                                     blocks.strategy->cut.refToolDiameter = 90;
                                                   }));
      const std::string said = user.TakeMessages();
      if (status == Status::Ok) continue;
      ++failures;
      EXPECT_THAT(said, testing::Not(HasSubstr("Invalid arguments")));
      const bool isBare = status == Status::NoToolpath && said.ends_with("input parameters.\n");
      EXPECT_FALSE(isBare);
    }
  }
  EXPECT_GT(failures, 10);
}

// A curve is often still selected from the operation before. It is the reason only if the operation keeps to it.
TEST_F(Operations, OnlyCurvesThatCountAreBlamed) {
  using Set = std::function<void(MopBlocks &)>;
  const auto between = [](double low, double high) -> Set {
    return [=](MopBlocks &blocks) {
      blocks.strategy->cut.lowLimit() = low;
      blocks.strategy->cut.highLimit() = high;
    };
  };
  const auto follow = [](const char *moves, bool projects) -> Set {
    return [=](MopBlocks &blocks) {
      EXPECT_OK(mop_SetProgramPath(WriteTempFile("given.nc", moves), blocks.strategy->cut));
      blocks.strategy->cut.projectToPart() = projects;
    };
  };
  const std::string noCuts = "The program makes no cuts across the part";
  // The reason without a selected curve, and with one if that is another.
  const std::tuple<MopType, Set, std::string, std::string> cases[] = {
      {FourthAxisFinishing, between(20, 10), "High Value must be above Low Value.", ""},
      {FourthAxisFinishing, between(40, 50), "There is nothing of the part between", ""},
      {ReversePostMilling, follow("G1 X15 Z9 F100\nM0\nZ0\n", true), noCuts + ".", noCuts + " in the selected curves."},
      {ReversePostMilling, follow("G1 X50 Z0 F100\nX60\n", true), noCuts + ".", noCuts + " in the selected curves."},
      {FourthAxisEngraving, [](MopBlocks &blocks) { blocks.strategy->cut.finishPassCount() = 0; },
       "\"# of Passes\" must be from 1 to", ""},
      {ReversePostMilling, follow("M5\n", true), "The program has no moves.", ""},
      {ReversePostMilling, follow("M5\n", false), "The program has no moves.", ""},
      {ParallelHillMachining, [](MopBlocks &blocks) { blocks.strategy->cut.steepAngle = 89; },
       "The part has no slope between these angles.", "finds nothing to cut there"}};
  for (const auto &[type, set, reason, reasonInCurves] : cases) {
    // In the second turn the preparation for another kind leaves its curves selected. An empty
    // last field means that the operation does not keep to them, so the reason has to stay the
    // same.
    for (const bool isSelected : {false, true}) {
      shop.Prepare(isSelected ? RadialMachining : type);
      EXPECT_EQ(mopMan.DefineOperation(type, Sheet(SheetOutcome::Generate, set)), Status::NoToolpath);
      EXPECT_THAT(user.TakeMessages(), HasSubstr(isSelected && !reasonInCurves.empty() ? reasonInCurves : reason));
    }
  }
}

TEST_F(Operations, AThreadMillCutsNoSurfaces) {
  for (const OperationRules &rules : rules_All()) {
    if (mop_GetCategory(rules.type) != MopCategory::Milling || rules.type == HorizontalReRoughing) continue;
    shop.Prepare(rules.type);
    part.currentTool = AddTool("thread:4:1", part);
    const bool mayCut = std::ranges::count(
        std::initializer_list{HolePocketing, ThreadMilling, Engraving, ReversePostMilling, FourthAxisEngraving},
        rules.type);
    EXPECT_EQ(mopMan.DefineOperation(rules.type, Sheet(SheetOutcome::Save)) == Status::Ok, mayCut)
        << operations_Find(rules.type)->name;
    EXPECT_EQ(user.TakeMessages().find("A thread mill can only cut") == std::string::npos, mayCut);
  }
}

TEST_F(Operations, AReRoughingAndHolesGoOutOfDateWithWhatIsCutBeforeThem) {
  CutSim_FillHostTable();
  user.answers.assign(2, Answer::Yes);
  ASSERT_OK(shop.Define(HorizontalRoughing));
  MopRecord &roughing = Current();
  ASSERT_OK(shop.Define(HorizontalReRoughing));
  MopRecord &rest = Current();
  ASSERT_OK(shop.Define(Drilling));
  const MopRecord &holes = Current();
  ASSERT_OK(shop.Define(Engraving));
  EXPECT_EQ(mop_GetOutdatedParts(rest), 0);
  // The re-roughing and the holes notice that more is left standing; the engraving at the end of
  // the ring does not.
  const auto leaveMore = [](MopBlocks &blocks) { blocks.strategy->cut.stock += 1; };
  ASSERT_OK(mopMan.EditOperation(roughing, Sheet(SheetOutcome::Generate, leaveMore)));
  EXPECT_NE(mop_GetOutdatedParts(rest), 0);
  EXPECT_NE(mop_GetOutdatedParts(holes), 0);
  EXPECT_EQ(mop_GetOutdatedParts(*part.GetOperationRing().back()), 0);
  ASSERT_OK(mopMan.RegenerateOperation(rest));
  EXPECT_EQ(mop_GetOutdatedParts(rest), 0);
  // The result is dropped, and with it the roughing, so its reference must not be used after this.
  part.RemoveOperation(&roughing);
  EXPECT_NE(mop_GetOutdatedParts(rest), 0);
}

// From either side, or with the table turned.
void RoughTwice(Random &random) {
  // A function of its own, so that the part is gone before the kit is stopped and a failed ASSERT
  // still lets the caller stop it.
  User user;
  user.answers.assign(9, Answer::Yes);
  PartModel part(Settings(), "", CutSimKind::Kit);
  if (random.Chance()) part.SetUnitMode(UnitMode::Inch);
  const double unit = part.IsMetric() ? 1 : 1 / kMillimetresPerInch, side = random.Chance() ? 1 : -1;
  CMopMan mopMan(part);
  Shop shop(part, mopMan);
  const CoordFrame zero{{0, 0, random.Real(-9, 9) * unit}, {kAxisX, kAxisY * side, kAxisZ * side}};
  const bool turns = random.Chance();
  part.SetCurrentOperation(&part.AddOperation(turns ? ::RotateTable(random.Real(0, 360)) : ::SetMcs(zero)));
  MopClearanceParams &clearance = part.GetDefaults().clearance;
  clearance.clearanceMode = random.Chance() ? ClearanceMode::Automatic : ClearanceMode::AboveStock;
  clearance.stockOffset = random.Real(5, 40) * unit;
  for (const MopType type : {HorizontalRoughing, random.Chance() ? HorizontalReRoughing : PlungeReRoughing}) {
    const auto setValues = [&](MopBlocks &blocks) {
      blocks.strategy->cut.stepdownMode = StepdownMode::Distance;
      blocks.strategy->cut.roughStepdown = unit / 2;  // the stock is at least twice as high above the part
      blocks.strategy->cut.stock = type == HorizontalRoughing ? unit / 3 : 0;
    };
    shop.Prepare(type);
    ASSERT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Generate, setValues))) << user.TakeMessages();
  }
  const auto &operations = part.GetOperationRing();
  // The frame or the table comes first in the ring, so the roughing is the one after it.
  const double height = cls_HighestZ(*(*std::next(operations.begin()))->toolpath);
  EXPECT_NEAR(cls_HighestZ(*operations.back()->toolpath), height, 1e-3 * unit);
}

// Clamps may stand on ground that was cut before.
TEST(ReRoughing, CrossesAsHighAsTheRoughingBeforeIt) {
  CutSim_FillHostTable();
  ASSERT_OK(MWInterface_StartKit());
  Random random;
  for (int round = Trials(2); round > 0; --round) RoughTwice(random);
  EXPECT_EQ(KitConfig_Stop(), LiResult::Ok);
}

TEST_F(Operations, WhatSavingHasRoundedIsNoLostCut) {
  CutSim_FillHostTable();
  user.answers.assign(2, Answer::Yes);
  ASSERT_OK(shop.Define(HorizontalRoughing));
  MopRecord &roughing = Current();
  ASSERT_OK(shop.Define(HorizontalReRoughing));
  for (const auto &[deeper, isGood] : {std::pair{5e-7, true}, {1e-4, false}}) {
    // Makes the old toolpath deeper than what regenerating gives. If the new one falls short by
    // 5e-7 this is taken for rounding and the re-roughing stays good; 1e-4 counts as a cut that
    // has been lost.
    for (ClsRecord &record : roughing.toolpath->records) {
      if (record.IsPosition()) record.position().z -= deeper;
    }
    ASSERT_OK(mopMan.RegenerateOperation(roughing));
    EXPECT_EQ(mop_GetOutdatedParts(*part.GetOperationRing().back()) == 0, isGood) << deeper;
  }
}

TEST_F(Operations, ARampGoesOutOfDateWithWhatHasClearedTheGroundAboveIt) {
  user.answers.assign(100, Answer::Yes);
  for (const double above : {0.0, 5.0}) {
    ASSERT_OK(shop.Define(Pocketing));
    // The first pocket is only there to lend its curves. The block is then made to end level with
    // the highest of them, or 5 above. Level with them the facing has nothing to clear over the
    // pocket, so a change of it does not matter there.
    BoundingBox box = part.GetStock()->box;
    box.max.z = -DBL_MAX;
    for (const Trace *curve : Current().regions->traces)
      box.max.z = std::max(box.max.z, curve->front().position.z + above);
    part.DeleteAllOperations();
    SetBoxStock(box, part);
    ASSERT_OK(shop.Define(Facing));
    MopRecord &facing = Current();
    ASSERT_OK(shop.Define(Pocketing));
    const auto goDeeper = [](MopBlocks &blocks) { blocks.strategy->cut.roughDepth += 0.5; };
    ASSERT_OK(mopMan.EditOperation(facing, Sheet(SheetOutcome::Generate, goDeeper)));
    EXPECT_EQ(mop_GetOutdatedParts(*part.GetOperationRing().back()) != 0, above > 0);
    part.DeleteAllOperations();
  }
}

// Without the facing the first of its levels would be three steps deep.
TEST_F(Operations, AProfileUnderAFacingGoesOutOfDateOnlyWhereThatTakesLess) {
  part.database.DeleteObjects(part.database.GetObjects(kAllSurfaces), Force::Yes);
  const auto depth = [](double total) {
    return Sheet(SheetOutcome::Generate, [=](MopBlocks &blocks) {
      blocks.strategy->cut.roughDepth = total;
      blocks.strategy->cut.roughStepdown = 1;
      blocks.strategy->entryExit = {};  // no lead reaches out of what was faced
    });
  };
  ASSERT_OK(shop.Define(Facing));
  user.TakeMessages();  // it goes below its curve
  MopRecord &facing = Current();
  ASSERT_OK(shop.Define(Profiling));
  MopRecord &profile = Current();
  MGraphic &line = part.database.AddObject(part.database.CreateCurve(Polyline({{8, 0, 3}, {22, 0, 3}})));
  mop_SetRegions(profile, {line.GetTrace()});
  // From the line at height 3, a depth of 3 in steps of 1 gives levels at 2, 1 and 0.
  ASSERT_OK(mopMan.EditOperation(profile, depth(3)));
  EXPECT_EQ(user.TakeMessages(), "");
  ASSERT_OK(shop.Define(Engraving));
  const MopRecord &engraving = Current();
  EXPECT_THAT(user.TakeMessages(), HasSubstr("removes no material"));
  const auto isGood = [&] { return mop_GetOutdatedParts(profile) == 0; };

  ASSERT_OK(mopMan.RegenerateOperation(facing));
  EXPECT_TRUE(isGood());
  // 1.5 still clears enough above the profile, 0.5 does not.
  ASSERT_OK(mopMan.EditOperation(facing, depth(1.5)));
  EXPECT_TRUE(isGood());
  ASSERT_OK(mopMan.EditOperation(facing, depth(0.5)));
  EXPECT_FALSE(isGood());
  ASSERT_OK(mopMan.RegenerateOperation(profile));
  // Kept in removed, since the same facing goes back in below. In between the profile is computed
  // without it, with No to the doubt about its deep first level. With the facing back there is
  // only less material above it, so the profile stays good.
  Owned<MopRecord> removed = part.RemoveOperation(&facing);
  EXPECT_FALSE(isGood());
  user.answers = {Answer::No};
  ASSERT_OK(mopMan.RegenerateOperation(profile));
  part.InsertOperationAfter(nullptr, std::move(removed));
  EXPECT_TRUE(isGood());
  EXPECT_EQ(mop_GetOutdatedParts(engraving), 0);
}

// It would cross at rapid through what stands again.
TEST_F(Operations, AFinishingGoesOutOfDateWithTheFacingAboveItAlsoInAnOpenedPart) {
  user.answers.assign(100, Answer::Yes);
  BoundingBox box = part.GetStock()->box;
  box.max.z += 10;
  // Raised by 10, the block reaches above a clearance of 2 over the part, so a finishing can cross
  // there only after the facing.
  SetBoxStock(box, part);
  part.GetDefaults().clearance.clearanceMode = ClearanceMode::AbovePart;
  part.GetDefaults().clearance.partOffset = 2;
  for (const MopType type : {MopType::ParallelFinishing, MopType::HorizontalFinishing, MopType::PocketFinishing}) {
    for (const bool isOpened : {false, true}) {
      ASSERT_OK(shop.Define(Facing));
      const MopRecord &facing = Current();
      ASSERT_OK(shop.Define(type)) << user.TakeMessages();
      // Such a toolpath, as in an opened part, does not know what was cut before it, and must go
      // out of date all the same.
      if (isOpened) Current().cutsBefore = CutsBefore::Unknown;
      EXPECT_EQ(mop_GetOutdatedParts(Current()), 0);
      part.RemoveOperation(&facing);
      EXPECT_NE(mop_GetOutdatedParts(*part.GetOperationRing().back()), 0) << Current().name << isOpened;
      part.DeleteAllOperations();
    }
  }
}

TEST_F(Operations, AnotherStockOutdatesRoughingAndHolesAndAHigherOneAllElse) {
  ASSERT_OK(shop.Define(HorizontalRoughing));
  const MopRecord &roughing = Current();
  ASSERT_OK(shop.Define(Drilling));
  const MopRecord &holes = Current();
  ASSERT_OK(shop.Define(Engraving));
  // Replaces the stock by one whose far corner has moved. 5 along X matters to the roughing and
  // the holes; the engraving notices only the 20 of height.
  const auto growStock = [&](const Vec3 &by) {
    const BoundingBox box{part.GetStock()->box.min, part.GetStock()->box.max + by};
    Owned<StockRecord> stock;
    ASSERT_OK(stock_Create(true, StockKind::PartBox, box, {}, {}, {}, {}, {}, kStockWithoutFile, stock));
    part.simulation.SetStock(std::move(stock));
  };
  growStock({5, 0, 0});
  EXPECT_NE(mop_GetOutdatedParts(roughing), 0);
  EXPECT_NE(mop_GetOutdatedParts(holes), 0);
  EXPECT_EQ(mop_GetOutdatedParts(Current()), 0);
  growStock({0, 0, 20});
  EXPECT_NE(mop_GetOutdatedParts(Current()), 0);
}

// Below these the shank has pushed it out to where no stock was.
TEST_F(Operations, AWiderStockOutdatesAProfileThatIsDeeperThanItsFlutes) {
  part.database.RemoveObjects(kAllSurfaces, Force::Yes);
  SetBoxStock({{-1, -1, 0}, {31, 21, 8}}, part);
  part.database.SelectCurves(part.database.AddTraces(ListOf(Rectangle({0, 0, 8}, {30, 20, 8}))));
  part.currentTool = AddTool("flat:3", part);
  // With 5 of flutes a depth of 4 stays within them. At 7 the shank, 1.5 wider on each side than
  // the mill, is 2 deep and pushes the toolpath outwards, where the wider block now has material.
  MillToolSpec spec = MTOOL_SpecOf(*part.currentTool->mill);
  spec.fluteLength = 5;
  spec.shankDiameter = 6;
  ASSERT_OK(MTOOL_Rebuild(spec, *part.currentTool->mill));
  for (const double depth : {4.0, 7.0}) {
    const auto setDepth = [&](MopBlocks &blocks) {
      blocks.strategy->cut.roughDepth = depth;
      blocks.strategy->cut.roughStepdown = 1;
    };
    ASSERT_OK(mopMan.DefineOperation(Profiling, Sheet(SheetOutcome::Generate, setDepth)));
  }
  SetBoxStock({{-9, -9, 0}, {39, 29, 8}}, part);
  MopRecord &shallow = *part.GetOperationRing().front();
  EXPECT_EQ(mop_GetOutdatedParts(shallow), 0);
  EXPECT_NE(mop_GetOutdatedParts(Current()), 0);
  // Without an account of what was cut before, even the return to the first block puts it out of
  // date.
  shallow.cutsBefore = CutsBefore::Unknown;  // as in an opened part
  SetBoxStock({{-1, -1, 0}, {31, 21, 8}}, part);
  EXPECT_NE(mop_GetOutdatedParts(shallow), 0);
}

TEST_F(Operations, AWiderStockOutdatesWhatGoesRoundTheAxis) {
  ASSERT_OK(shop.Define(FourthAxisFinishing));
  BoundingBox box = part.GetStock()->box;
  box.max.y += 20;
  SetBoxStock(box, part);
  EXPECT_NE(mop_GetOutdatedParts(Current()), 0);
}

// After any changes of surfaces, curves, stock, axis, zero and order. Nothing new is said of it either.
TEST_F(Operations, AToolpathThatPassesForGoodIsWhatWouldBeComputedNow) {
  Random random;
  const MopType kinds[] = {Pocketing,           Profiling,         Drilling,           Facing,
                           Engraving,           ParallelFinishing, HorizontalRoughing, PlungeRoughing,
                           FourthAxisFinishing, RotateTable};
  const auto any = [&]() -> MopRecord & {
    // Needs at least one operation. Each round defines four and makes at most three changes, each
    // of which removes at most one.
    return **ring_GetAt(part.GetOperationRing(), random.Int(0, ring_Count(part.GetOperationRing()) - 1));
  };
  const auto growStock = [&] {
    constexpr double kLow = 0.03;  // no first level may become so deep that it is doubted
    BoundingBox box = part.GetStock()->box;
    box.max += Vec3{random.Real(0, 9), random.Real(0, 9), random.Int(0, 1) * random.Real(0, kLow)};
    SetBoxStock(box, part);
  };
  const auto moveAxis = [&] {
    const MachineRecord before = part.machine;
    part.machine.primaryCentre.z -= 0.5;
    rotary_FollowMachine(before, part);
  };
  const auto changePoint = [&] {
    const bool atTip = part.settings.programmedPoint == ProgrammedPoint::ToolTip;
    mopedit_SetProgrammedPoint(atTip ? ProgrammedPoint::ToolCentre : ProgrammedPoint::ToolTip, part);
  };
  double shift = 0.5;  // to and fro, or the part would leave the range of the 4th axis
  const std::function<void()> changes[] = {
      [&] {
        part.database.TransformObjects(kAllSurfaces, MoveBy{{std::exchange(shift, -shift), 0, 0}});
      },
      [&] {
        part.database.TransformList({part.database.GetCurveAt(random.Int(0, 3))}, MoveBy{{0.5, 0, 0}});
      },
      growStock,
      moveAxis,
      changePoint,
      [&] { part.AddOperation(::SetMcs({.origin = random.Point(5)})); },
      [&] { part.RemoveOperation(&any()); },
      [&] { (void)mopMan.RegenerateOperation(any()); },
  };
  for (int round = Trials(20); round > 0; --round) {
    user.answers.assign(1000, Answer::Yes);
    for (int i = 0; i < 4; ++i) {
      MopClearanceParams &clearance = part.GetDefaults().clearance;
      clearance.clearanceMode = static_cast<ClearanceMode>(random.Int(0, 3));
      clearance.partOffset = clearance.stockOffset = random.Int(0, 4);
      clearance.clearanceZ = part.GetStock()->box.max.z + random.Int(-4, 4);
      const MopType kind = kinds[random.Int(0, std::size(kinds) - 1)];
      const auto endAtCurve = [&](MopBlocks &blocks) {
        if (kind == Facing) blocks.strategy->cut.roughDepth = 0;
      };
      ASSERT_OK(shop.Define(kind, SheetOutcome::Generate, endAtCurve)) << user.TakeMessages();
      // The number keeps the names apart, as remarks are matched to operations by the start of
      // their text.
      Current().name += std::to_string(i);
      if (Current().type != Pocketing && Current().type != Profiling) continue;
      const auto cutInSteps = [](MopBlocks &blocks) {
        blocks.strategy->cut.roughDepth = 3;
        blocks.strategy->cut.roughStepdown = 1;
      };
      // Saved and not generated, so RecomputeAll has to compute these.
      ASSERT_OK(mopMan.EditOperation(Current(), Sheet(SheetOutcome::Save, cutInSteps)));
    }
    RemarkCollector heard;
    ASSERT_OK(mopMan.RecomputeAll().status) << user.TakeMessages();
    // Emptied here, so that from now on the collector holds only what comes after the first run.
    std::string told = remarks_Text(std::exchange(heard.remarks, {}));
    for (int i = random.Int(1, 3); i > 0; --i) changes[random.Int(0, std::size(changes) - 1)]();
    std::map<MopRecord *, std::string> good;
    std::vector<MopRecord *> stale;  // who relies on one of them goes out of date when that is generated
    for (const Owned<MopRecord> &op : part.GetOperationRing()) {
      // A toolpath that is up to date now may still go out of date once a stale one before it is
      // computed, and then it is put in neither list. What is in good has its text taken before
      // the second run and must come out the same.
      const auto relies = [&](MopRecord *other) { return ReliesOn(*other, *op) || MissesCut(*other, nullptr, *op); };
      if (!op->toolpath || mopman_OutdatedPartsOfToolpath(*op)) {
        stale.push_back(op.get());
      } else if (std::ranges::none_of(stale, relies)) {
        good[op.get()] = TextOf(*op);
      }
    }
    told += user.TakeMessages();
    ASSERT_OK(mopMan.RecomputeAll().status) << user.TakeMessages();
    for (const auto &[op, text] : good) {
      EXPECT_TRUE(TextOf(*op) == text) << op->name << ", round " << round;
      // What is remarked about a good operation must have been told before, in the first run or
      // while the changes were made.
      for (const Remark &remark : heard.remarks) {
        const std::string said = appsup_Text(remark.text);
        if (said.starts_with(op->name)) {
          EXPECT_THAT(told, HasSubstr(said)) << "round " << round;
        }
      }
    }
    part.DeleteAllOperations();
  }
}

TEST_F(Operations, TheTableTurnsAboutNoAxisThatTheProgramCannotName) {
  part.machine.primaryAxis = -kAxisX;
  EXPECT_EQ(mopMan.DefineOperation(RotateTable, Sheet(SheetOutcome::Generate)), Status::BadArgument);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("only about the X or the Y axis"));
}

// 5 behind these points of a cut along X.
ClsPickRing PicksBehind(std::initializer_list<double> stations, MopRecord &op) {
  // The loop over the stations is the outer one, so the picks come in the order given, and a
  // station given twice yields two. 0 and 10 give points at 5 and 15, each with the record before
  // it. Positions are compared exactly, so a station has to be a point of the toolpath.
  ClsPickRing picks;
  for (const double x : stations) {
    for (ClsRecord &record : op.toolpath->records) {
      if (record.IsPosition() && record.position() == Vec3{x, 0, 1}) cls_AppendPickEntry(record, {x + 5, 0, 1}, picks);
    }
  }
  return picks;
}

// Which may have been raised over what stood there.
TEST_F(Operations, AnEditCrossesNoLowerThanTheToolpathDoes) {
  using enum ClearanceMode;
  // In each mode the values ask for 2, yet the link from the pick at 5 to the one at 15 has to
  // rise to 30, the height at which the toolpath crosses.
  for (const ClearanceMode mode : {AbovePart, AboveStock, Absolute}) {
    MopRecord &op = part.AddOperation(CutThrough("Slot", part.tools.head, {{0, 0, 1}, {10, 0, 1}, {20, 0, 1}}));
    *op.clearance = {.clearanceMode = mode, .clearanceZ = 2, .partOffset = 2, .stockOffset = 2};
    ClsPickRing picks = PicksBehind({0, 10}, op);
    ASSERT_OK(mopedit_RelinkToolpath(picks, op, part));
    EXPECT_THAT(Positions(op), testing::IsSupersetOf({Vec3{5, 0, 30}, Vec3{15, 0, 30}}));
  }
}

TEST_F(Operations, AnEditByHandDoesNotBringAnOldToolpathUpToDate) {
  MopRecord &op =
      part.AddOperation(CutThrough("Slot", part.tools.head, {{0, 0, 1}, {10, 0, 1}, {20, 0, 1}, {30, 0, 1}}));
  ClsPickRing picks = PicksBehind({0, 10}, op);
  ASSERT_OK(mopedit_RelinkToolpath(picks, op, part));
  EXPECT_THAT(Positions(op), testing::Contains(Vec3{5, 0, 5 + 2}));
  // An id larger than that of the operation marks a toolpath as newer. part_Outdate turns this
  // round, and the edit that follows must leave it so, although it changes the points.
  EXPECT_GT(op.toolpath->id, op.id);
  part_Outdate(op);
  // Both picks start at 25 and the second is moved to 27, so a piece of 2 within one move gets the
  // new height.
  picks = PicksBehind({20, 20}, op);
  picks.back().point.x += 2;
  ASSERT_OK(mopedit_ChangeSectionZ(ZChange::Set, -1, picks, op, part));
  EXPECT_THAT(Positions(op), testing::Contains(Vec3{27, 0, -1}));
  EXPECT_LT(op.toolpath->id, op.id);
}

}  // namespace
