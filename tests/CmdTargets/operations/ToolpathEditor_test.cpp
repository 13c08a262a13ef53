/*
 * Runs edits on toolpaths built from short program texts and compares the results as text, as
 * outlines or as traced motions. The fixture's Load puts a toolpath into a new operation of the
 * part and hands that operation to the editor, whose edits are then read from op->toolpath. Load
 * has to come first, as op is null until then, and picks come after it, since they refer to
 * records of the loaded toolpath. What the editor tells the user gathers in user until
 * TakeMessages fetches it. The reversal test does without the fixture and computes real operations
 * through Shop.
 */
#include "CmdTargets/operations/editor/ToolpathEditor.h"

#include <gmock/gmock.h>

#include <map>

#include "CmdTargets/operations/OperationRules.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/tracer.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"

namespace {

class ToolpathEditing : public testing::Test {
 protected:
  ToolpathEditing() { FillSamplePart(part); }

  void Load(Owned<ClsToolpath> toolpath) {
    // Each call adds another operation to the part, so in tests that load in a loop op points to
    // the newest one.
    op = &part.AddOperation(CutThrough("Edited", part.tools.head, {{0, 0, 0}, {1, 0, 0}}));
    // With equal ids the toolpath counts as up to date. An edit gives it a higher id than the
    // operation's, and a lower one marks it as outdated.
    toolpath->id = op->id;
    op->toolpath = std::move(toolpath);
    op->feeds->spindleSpeed = 1200;
    op->feeds->transferAtRapid = true;
    editor.Load(op);
  }

  void Pick(int firstRow, int lastRow) {
    // Two entries are appended even if both rows are the same, and they join whatever is still
    // selected. A row is an index into the listing, not the number printed in it.
    for (const int row : {firstRow, lastRow}) {
      ClsRecord &record = *editor.GetListing().GetRecord(row);
      cls_AppendPickEntry(record, record.position(), editor.selection);
    }
  }

  std::string Rows() const {
    std::string text;
    for (int i = 0; i < editor.GetListing().GetRowCount(); ++i) {
      const ListingRow row = editor.GetListing().GetRow(i);
      // The printed number differs from i: in a full program the numbers skip 1, so that index 2
      // prints as 3.
      text += std::to_string(row.number) + ' ' + row.majorWord + row.minorWords + '\n';
    }
    return text;
  }

  User user;
  PartModel part;
  // Members are built in the order of their declaration, and the editor is handed the part, so it
  // has to stay below it.
  ToolpathEditor editor{part};
  MopRecord *op = nullptr;
};

TEST_F(ToolpathEditing, ListsRecordsAsStatements) {
  Load(ToolpathOf("MOTION/START RAPID 1,2,3 CUT CIRCLE/0,0,0,0,0,1,5 4,5,6 DRILL 7,8,9 CYCLE/OFF"));
  op->partNumber = "O17";
  // Loaded a second time so that the listing takes up the part number, which was set after the
  // first Load.
  editor.Load(op);
  EXPECT_EQ(Rows(),
            "0 PARTNO O17\n2 SPINDL/RPM,1200,CLW\n3 GOTO/1.0000,2.0000,3.0000\n4 MARKER/CUT\n"
            "5 CIRCLE/0.0000, 0.0000, 0.0000, 0.0000, 0.0000, 1.0000, 5.0000\n6 GOTO/4.0000,5.0000,6.0000\n"
            "7 CYCLE/DRILL,5.000000,IPM,CUT,CLEAR,2.000000,DWELL,0.000000\n8 GOTO/7.0000,8.0000,9.0000\n9 CYCLE/OFF\n");
  EXPECT_EQ(editor.GetListing().RowOfRecordAt(1), 2);  // a rapid has no row
  EXPECT_EQ(editor.GetListing().RowOfRecordAt(5), 5);
}

TEST_F(ToolpathEditing, UndoGivesTheTextBackAsItWasLoadedOrSaved) {
  const std::function<void()> edits[] = {
      [&] {
        editor.Transform(MoveBy{{3, 4, 5}}, 2);
      },
      [&] {
        editor.Transform(RotateAbout{{1, 1, 0}, kAxisZ, 0.7}, 0);
      },
      [&] {
        editor.Transform(MirrorAt{MirrorPlane::YZ, {2, 0, 0}}, 1);
      },
      [&] {
        editor.Transform(ScaleBy{{2, 2, 2}}, 0);
      },
      [&] {
        editor.InstanceXY({2, 1, 70, 0}, false);
      },
      [&] { editor.InstanceZ(2, -1); },
      [&] {
        editor.InsertAfter(editor.GetListing().GetRowCount() - 1, {"PPRINT", "HELLO"});
      }};
  Random random;
  for (int trial = 0; trial < 10; ++trial) {
    Load(RandomProgram(random));
    // The first pass undoes back to the loaded text. It ends with one more edit and a save, so the
    // second pass starts from, and must return to, the saved text.
    for (const bool saved : {false, true}) {
      const std::string before = TextOf(*op->toolpath);
      const ObjectId id = op->toolpath->id;
      for (int i = 0; i < 3; ++i) {
        const std::string last = TextOf(*op->toolpath);
        // Steps of 3 through seven edits give three different ones per pass: trial 0 runs edits 0,
        // 3 and 6, then after the save 1, 4 and 0.
        edits[(trial + 3 * i + saved) % std::size(edits)]();
        editor.Load(op);  // as the browser has it done
        // An edit that did nothing would let the undo check below pass without proving anything.
        EXPECT_NE(TextOf(*op->toolpath), last);
      }
      // A single Undo takes back all three edits, although the operation was loaded again after
      // each of them.
      editor.Undo();
      EXPECT_EQ(TextOf(*op->toolpath), before);
      EXPECT_EQ(op->toolpath->id, id);
      // The edit makes the text differ from the one just restored, so that SaveEdits has something
      // to save and the next pass has a new point to return to.
      edits[0]();
      editor.SaveEdits();
    }
  }
  EXPECT_EQ(user.TakeMessages(), "");
}

TEST_F(ToolpathEditing, CutAndPasteMovesARecordButNotDuringAComputation) {
  Load(ToolpathOf("CUT 0,0,0 1,0,0 2,0,0"));
  {
    // Lives only to the end of this block. Meanwhile Cut, Copy and InsertAfter must return false,
    // and Transform must do nothing, which shows in the unshifted coordinates of the outline
    // below.
    const Abortable busy;
    EXPECT_FALSE(editor.Cut(1) || editor.Copy(1) || editor.InsertAfter(1, {"PPRINT", "A"}));
    editor.Transform(MoveBy{{1, 1, 1}}, 0);
  }
  // Cutting row 1 takes out 0,0,0 and moves the rows behind it up, so row 2 is then 2,0,0 and the
  // record lands at the end.
  EXPECT_TRUE(editor.Cut(1) && editor.PasteAfter(2));
  // The first paste used up the cut record.
  EXPECT_FALSE(editor.PasteAfter(2));
  EXPECT_EQ(Outline(*op->toolpath), "CUT 1,0,0 2,0,0 0,0,0");
  EXPECT_GT(op->toolpath->id, op->id);
}

// Escape is heard while the ways down are slowed, which comes last.
TEST_F(ToolpathEditing, CancelledItLeavesTheToolpathAsItWas) {
  std::string program = "MOTION/START TRANSFER 0,0,30 ENGAGE 0,0,5 CUT";
  // Adds 1499 cutting positions, enough for rows 100 and 200 to lie well inside the cut.
  for (int i = 1; i < 1500; ++i) program += " " + std::to_string(i) + ",0,5";
  Load(ToolpathOf(program + " RETRACT 1500,0,30"));
  const std::string before = TextOf(*op->toolpath);
  const ObjectId id = op->toolpath->id;
  const std::function<void()> edits[] = {[&] { editor.Reverse(); },
                                         [&] {
                                           editor.Transform(MoveBy{{0, 0, -1}}, 0);
                                         },
                                         [&] { editor.CutSelection(); },
                                         [&] { editor.MoveSelectionInZ(ZChange::Shift, -1); }};
  // Whenever an edit pumps messages, this asks for an abort, as if the user had pressed Escape.
  host_Table().pumpMessages = appsup_RequestAbort;
  for (const auto &edit : edits) {
    // Picked anew for each edit, because an aborted edit leaves the selection empty, even one such
    // as Reverse that acts on the whole toolpath.
    Pick(100, 200);
    edit();
    EXPECT_EQ(TextOf(*op->toolpath), before);
    EXPECT_EQ(op->toolpath->id, id);
    EXPECT_TRUE(editor.selection.empty());
    EXPECT_THAT(user.TakeMessages(), testing::HasSubstr("aborted"));
  }
}

// Only No goes on.
TEST_F(ToolpathEditing, ItAsksBeforeTheToolWouldComeFromBelowAndBeforeAThreadChangesHands) {
  // The flags say which questions a movement should raise. Those about hands are expected only if
  // the operation mills threads.
  struct Case {
    Movement movement;
    bool turnsOver = false, mirrors = false;
  };
  // A shift or a turn about Z keeps the tool upright, while 0.1 radians about Y already tilts it.
  // Mirroring at XY swaps above and below as well as the hand; mirroring at YZ swaps only the
  // hand.
  const Case cases[] = {{MoveBy{kAxisX}},
                        {RotateAbout{{}, kAxisZ, 1}},
                        {RotateAbout{{}, kAxisY, 0.1}, true},
                        {MirrorAt{MirrorPlane::XY}, true, true},
                        {MirrorAt{MirrorPlane::YZ}, false, true}};
  for (const MopType type : {MopType::Pocketing, MopType::ThreadMilling}) {
    for (const Case &each : cases) {
      const bool changesHands = each.mirrors && type == MopType::ThreadMilling;
      for (const Answer answer : {Answer::Yes, Answer::Cancel, Answer::No}) {
        Load(ToolpathOf("CUT 1,0,5 2,0,5"));
        op->type = type;
        const std::string before = TextOf(*op->toolpath);
        // Replaces what an earlier case may have left over, as an answer is not used up where no
        // question comes.
        user.answers = {answer};
        editor.Transform(each.movement, 0);
        const std::string asked = user.TakeMessages();
        EXPECT_EQ(asked.find("comes from above") != std::string::npos, each.turnsOver);
        EXPECT_EQ(asked.find("left-hand") != std::string::npos, changesHands);
        // The text stays as it was exactly if there was a question and the answer was not No.
        // Without a question the edit goes ahead, whatever answer is waiting.
        EXPECT_EQ(TextOf(*op->toolpath) == before, !asked.empty() && answer != Answer::No);
      }
    }
  }
}

// There the tool's direction turns with the toolpath.
TEST_F(ToolpathEditing, OnTheFourthAxisItTurnsAboutTheTableWithoutAQuestion) {
  for (const Vec3 &axis : {kAxisX, kAxisY}) {
    Load(ToolpathOf("CUT 1,0,5 2,0,5"));
    ClsRecord &last = *bslist_GetLast(op->toolpath->records);
    // Replaces the whole record by one that also holds a tool direction, so position and axis both
    // have to be set again.
    last = ClsRecord(ClsKind::GotoAxis);
    last.gotoAxis() = {{2, 0, 5}, kAxisZ};
    part.machine.primaryAxis = kAxisX;
    editor.Transform(RotateAbout{{}, axis, kPi / 2}, 0);
    // A quarter turn about the machine's own rotary axis X passes silently, while the same turn
    // about Y must raise a message.
    EXPECT_EQ(user.TakeMessages().empty(), axis == kAxisX);
  }
}

// The gap could only be bridged with the tool upright.
TEST_F(ToolpathEditing, NothingIsTakenOutOfAFourthAxisToolpath) {
  Load(ToolpathOf("TRANSFER 0,0,30 ENGAGE 0,0,5 CUT 10,0,5 20,0,5 30,0,5 RETRACT 30,0,30"));
  op->type = MopType::FourthAxisFinishing;
  const std::string before = TextOf(*op->toolpath);
  for (const auto edit : {&ToolpathEditor::CutSelection, &ToolpathEditor::IsolateSelection}) {
    // Rows 5 and 6 are the positions 10,0,5 and 20,0,5, as the markers for TRANSFER, ENGAGE and
    // CUT take rows too.
    Pick(5, 6);
    (editor.*edit)();
    EXPECT_EQ(user.TakeMessages(), "Motions can't be taken out of a 4th-axis toolpath.\n");
    EXPECT_EQ(TextOf(*op->toolpath), before);
  }
}

TEST_F(ToolpathEditing, AnOutdatedToolpathStaysOutdated) {
  Load(ToolpathOf("CUT 0,0,0 1,0,0"));
  part_Outdate(*op);
  editor.Transform(MoveBy{{1, 0, 0}}, 0);
  // An edit usually lifts the toolpath's id above the operation's. Here that would pass off an
  // outdated toolpath as current.
  EXPECT_LT(op->toolpath->id, op->id);
}

// The stock ends at 20.
TEST_F(ToolpathEditing, ReversedItPlungesToTheStockAndThenEngages) {
  Load(ToolpathOf("TRANSFER 0,0,30 ENGAGE 0,0,0 CUT 5,0,0 TRANSFER 5,0,30"));
  editor.Reverse();
  // The way down at 5,0 is split 1.313 above the stock: a plunge to there, then a vertical engage
  // to the old end of the cut. The former approach at 0,0 becomes the retract.
  EXPECT_EQ(Outline(*op->toolpath), "TRANSFER 5,0,30 PLUNGE 5,0,21.313 VERTICAL_ENGAGE 5,0,0 CUT 0,0,0 RETRACT 0,0,30");
  EXPECT_EQ(user.TakeMessages(), "");
}

TEST_F(ToolpathEditing, AnIsolatedPieceIsEnteredAndLeftOverThePart) {
  Load(ToolpathOf("MOTION/START TRANSFER 0,0,30 ENGAGE 0,0,5 CUT 10,0,5 20,0,5 30,0,5 RETRACT 30,0,30"));
  // MOTION/START adds a spindle row at the top, so the positions 10,0,5 and 20,0,5 are rows 6 and
  // 7 here.
  Pick(6, 7);
  editor.IsolateSelection();
  const Deeds deeds = TraceRecords(*op->toolpath);
  EXPECT_GT(std::min(deeds.front().to.z, deeds.back().to.z), 20) << Outline(*op->toolpath);
  // Below the top of the stock the tool may only be at the two picked positions. A motion to x 0
  // or 30 down there would belong to the parts that were taken away.
  for (const Deed &deed : deeds)
    EXPECT_TRUE(deed.to.z > 20 || deed.to.x == 10 || deed.to.x == 20) << Outline(*op->toolpath);
  EXPECT_TRUE(editor.selection.empty());
}

TEST_F(ToolpathEditing, OnceAllIsCutThereIsNothingToCopy) {
  Load(ToolpathOf("MOTION/START TRANSFER 0,0,30 ENGAGE 0,0,5 CUT 10,0,5 20,0,5 RETRACT 20,0,30"));
  // The first and the last position together span the whole toolpath.
  for (ClsRecord *record : {cls_FirstPositionRecord(*op->toolpath), cls_LastPositionRecord(*op->toolpath)})
    cls_AppendPickEntry(*record, record->position(), editor.selection);
  editor.CutSelection();
  EXPECT_EQ(user.TakeMessages(), "");
  const std::string left = TextOf(*op->toolpath);
  for (const bool inZ : {false, true}) {
    if (inZ) {
      editor.InstanceZ(2, -1);
    } else {
      editor.InstanceXY({2, 1, 70, 0}, false);
    }
    EXPECT_THAT(user.TakeMessages(), testing::HasSubstr("nothing to post or to copy"));
  }
  // The refused copies must not have touched what the cut left behind.
  EXPECT_EQ(TextOf(*op->toolpath), left);
}

// With the tool's way over the clamp. A picked move between two holes names the second.
TEST_F(ToolpathEditing, CuttingTakesHolesOut) {
  const std::string three =
      "RAPID 1,0,9 DRILL 1,0,0 CYCLE/OFF RAPID 1,0,9 DRILL 2,0,0 CYCLE/OFF RAPID 2,0,9 DRILL 3,0,0 CYCLE/OFF RAPID "
      "3,0,9";
  for (const bool byRegion : {false, true}) {
    Load(ToolpathOf(three));
    // Load made an operation that cuts. Without a strategy but with a hole block it counts as one
    // that makes holes.
    op->strategy.reset();
    op->hole.emplace();
    std::vector<ClsRecord *> positions;
    for (ClsRecord &record : op->toolpath->records) {
      if (record.IsPosition()) positions.push_back(&record);
    }
    // By region, the picks lie half a unit further in X, at 1.5 and 2.5, which encloses the hole
    // at 2. Otherwise they are the two ends of the move from 1,0,9 to that hole.
    for (ClsRecord *record : {positions[2], positions[byRegion ? 4 : 3]})
      cls_AppendPickEntry(*record, record->position() + kAxisX * (byRegion ? 0.5 : 0), editor.selection);
    editor.CutSelection();
    EXPECT_EQ(Outline(*op->toolpath),
              "RAPID 1,0,9 DRILL 1,0,0 CYCLE/OFF RAPID 1,0,9 RAPID DRILL 3,0,0 CYCLE/OFF RAPID 3,0,9");
    EXPECT_TRUE(editor.selection.empty());
  }
  EXPECT_EQ(user.TakeMessages(), "");
  ClsRecord &start = *cls_FirstPositionRecord(*op->toolpath);
  // Both picks are at the start, before the first hole, so there is nothing to take out.
  for (int i = 0; i < 2; ++i) cls_AppendPickEntry(start, start.position(), editor.selection);
  editor.CutSelection();
  EXPECT_EQ(user.TakeMessages(), "The selected motions drill no hole.\n");
}

// How deep the middle of a mill goes into what stands at the most, in a block of 30 x 24 whose top is at 5.
double DeepestCut(const ClsToolpath &toolpath, double radius) {
  // Keyed by whole x and y. A point that is not in the map yet still stands at 5.
  std::map<std::pair<int, int>, double> heights;
  double deepest = 0;
  Vec3 from{0, 0, 50};
  for (const Deed &deed : TraceRecords(toolpath)) {
    for (const Vec3 &tip : Samples(*WayTo(deed, from), 1 + static_cast<int>(Distance(from, deed.to)))) {
      // The cast to int can start the range one point too early, from 6.5 at 6, and the check of
      // the distance drops such points.
      for (int x = std::max(1., tip.x - radius); x < std::min(30., tip.x + radius); ++x) {
        for (int y = std::max(-11., tip.y - radius); y < std::min(12., tip.y + radius); ++y) {
          if (DistanceXY({1. * x, 1. * y}, tip) > radius) continue;
          double &height = heights.try_emplace({x, y}, 5).first->second;
          // Measured before the height is lowered, against what earlier motions left. Cutting down
          // to 1 and then to -1 gives depths of 4 and 2, but going to -1 at once gives 6.
          deepest = std::max(deepest, height - tip.z);
          height = std::min(height, tip.z);
        }
      }
    }
    from = deed.to;
  }
  return deepest;
}

// Every kind of operation, in one level where it can, and in several; with any way in, in lines or beside the borders.
TEST(ReverseToolpath, AsksWhereTheFirstCutWouldBeDeeper) {
  using enum MaterialEntry;
  Random random;
  int asked = 0, unasked = 0;
  for (const OperationRules &rules : rules_All()) {
    // With a depth of 4, a step of 30 makes one level and a step of 1 makes four.
    for (const double step : {30, 1}) {
      User user;
      PartModel part;
      CMopMan mopMan(part);
      Shop shop(part, mopMan);
      const Status status = shop.Define(rules.type, SheetOutcome::Generate, [&](MopBlocks &blocks) {
        if (!blocks.strategy) return;
        MopCutParams &cut = blocks.strategy->cut;
        std::tie(cut.roughDepth, cut.roughStepdown) = std::pair(4, step);
        if (rules.type == MopType::ThreadMilling || rules.type == MopType::ReMachining) return;
        blocks.strategy->entryExit.inMaterialEntryType =
            std::array{Vertical, PathRamp, LinearRamp, HelixRamp}[random.Int(0, 3)];
        cut.pattern = CutPattern{random.Int(0, 1)};
        cut.cutDirection = CutDirection{random.Int(0, 2)};
      });
      MopRecord *op = part.GetCurrentOperation();
      if (status != Status::Ok || !op->tool) continue;
      // Drops what the computation said, so that only the editor's words are searched below.
      user.TakeMessages();
      const double radius = Tool_Record(*op->tool).radius, depth = DeepestCut(*op->toolpath, radius);
      ToolpathEditor editor(part);
      editor.Load(op);
      editor.Reverse();
      const bool isAsked = user.TakeMessages().find("In reverse, the lowest level comes first") != std::string::npos;
      // With four levels of 1, the reversed toolpath starts 4 deep, which is more than 1.5, so the
      // question is due. With one level the depth stays 4, below the limit of 6.
      EXPECT_EQ(isAsked, DeepestCut(*op->toolpath, radius) > 1.5 * depth) << op->name << " in steps of " << step;
      ++(isAsked ? asked : unasked);
    }
  }
  // Keeps the loop from passing with nearly all operations skipped or all of them on one side.
  EXPECT_TRUE(asked > 8 && unasked > 20) << asked << ' ' << unasked;
}

TEST(FitCopies, SpreadsWhatHasRoom) {
  EXPECT_EQ(FitCopies(35, 10).count, 3);
  // Three copies of 10 fill 30 of 35, and the remaining 5 is shared among the three steps.
  EXPECT_NEAR(FitCopies(35, 10).step, 10 + 5.0 / 3, 1e-12);
  // A single copy has no neighbour, hence a step of 0. A size of 0 also gives one copy instead of
  // a division by zero.
  for (const FittedRow row : {FitCopies(19, 10), FitCopies(19, 0)}) EXPECT_TRUE(row.count == 1 && row.step == 0);
}

}  // namespace
