/*
 * Posts small parts through the document's post manager and judges the result by the status, the
 * files in the output folder and the text shown to the user. Each test starts with a filled sample
 * part and a file out/Untitled.nc that says "old", so a replaced program can be told from one left
 * alone. An attended request may ask questions, which are answered in order from user.answers, and
 * with no answer left the run is refused. An unattended request asks nothing: it refuses, or posts
 * and leaves a remark. Where the meaning of a program matters, RunNc turns it back into motions,
 * which are compared instead of the text.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <regex>
#include <set>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/MopProgramPath.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/files/clsarchive.h"
#include "cfiles/toolpath/files/clsunit.h"
#include "cfiles/toolpath/tracer.h"
#include "cppfiles/document/Desk.h"
#include "cppfiles/document/PostChecks.h"
#include "objects/User.h"
#include "ppg/NcMachine.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/files.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Posting : public testing::Test {
 protected:
  Posting() {
    FillSamplePart(doc);
    doc.settings.postProcessor = "IsoMill-mm";
    doc.settings.postViewer = "true";
    WriteTempFile("out/Untitled.nc", "old");
  }
  // What is posted depends on the document: the current or selected operations, or the whole part
  // when there are none. Tests therefore call SetCurrentOperation(nullptr) before they post
  // everything. The default request waits for the run, so the file can be read right after it.
  Status Post(const PostRequest &request = {}) {
    return doc.postMan.RunPost(doc.GetSelectedOrAllOperations(), request);
  }
  // This is the name for the whole of a part that has not been saved; after SaveTo the proposed
  // name follows the part file.
  std::string Output() const { return ReadFile(TempPath("out/Untitled.nc")); }
  // Both look into the ring at each call and need at least one operation there. Last() means
  // another operation as soon as one is added or removed at the end.
  MopRecord &First() const { return *doc.GetOperationRing().front(); }
  MopRecord &Last() const { return *doc.GetOperationRing().back(); }

  // Declared before the document, so it is built first and still exists while the document is
  // destroyed.
  User user;
  CLumDoc doc{SetupForTests()};
};

TEST_F(Posting, WritesAProgramThatAMachineRuns) {
  // The listing is the Untitled.lis that is expected beside the program below.
  doc.postMan.withListing = true;
  ASSERT_OK(Post());
  const std::vector<Motion> motions = RunNc(Output(), {});
  // The end point must match exactly, and tool and feed must belong to the same motion, so a cut
  // made with the wrong tool does not count.
  const auto cutsTo = [&](const Vec3 &end, int tool) {
    return std::ranges::any_of(
        motions, [&](const Motion &m) { return m.end == end && m.state.tool == tool && m.state.feed == 250; });
  };
  EXPECT_TRUE(cutsTo({80, 30, 15}, 1) && cutsTo({50, 50, 12}, 2));
  EXPECT_THAT(FilesIn(TempPath("out")), ElementsAre("Untitled.lis", "Untitled.nc"));
  EXPECT_EQ(Last().outputPath, TempPath("out/Untitled.nc"));
  // TakeMessages also empties the store, so a later check sees only what was said since.
  EXPECT_EQ(user.TakeMessages(), "");
}

// What the text lacks comes from its operation, also in a part that was saved and opened again.
TEST_F(Posting, ClTextIsCutWithTheToolAndTheSpeedOfItsOperation) {
  // The operation defined below takes this tool, number 2, which is what a text without LOADTL
  // must be cut with.
  doc.currentTool = Last().tool;
  // Tool 2 and speed 500 come from the operation, tool 1 and speed 900 from the text. Each is
  // replaced by itself: LOADTL/1 without SPINDL gives tool 1 but still speed 500.
  for (const auto &[opening, tool, speed] : {std::tuple{"", 2, 500.},
                                             {"LOADTL/1\n", 1, 500.},
                                             {"SPINDL/RPM,900,CLW\nMODE/UNIT,4\n", 2, 900.},
                                             {"PPRINT/T1\nLOADTL/1\nSPINDL/RPM,900,CLW\n", 1, 900.},
                                             {"LOADTL/1\nSPINDL/RPM,900,CLW\nMODE/UNIT,4\n", 1, 900.}}) {
    const std::string moves = "RAPID\nGOTO/0,0,5\nFEDRAT/MMPM,300\nGOTO/0,0,-1\nSPINDL/OFF\n";
    const std::string path = WriteTempFile("given.cls", opening + moves);
    ASSERT_OK(doc.mopMan.DefineOperation(MopType::ReversePostMilling, Sheet(SheetOutcome::Generate, [&](MopBlocks &b) {
                                           b.feeds->spindleSpeed = 500;
                                           EXPECT_OK(mop_SetProgramPath(path, b.strategy->cut));
                                         })));
    MopRecord &op = *doc.GetCurrentOperation();
    // Posted alone first, and then behind the sample operations, whose tool and speed must not
    // carry over into the text.
    for (const bool alone : {true, false}) {
      doc.SetCurrentOperation(alone ? &op : nullptr);
      ASSERT_OK(Post());
      const std::string program = ReadFile(op.outputPath);
      std::vector<Motion> motions = RunNc(program, {});
      std::ranges::reverse(motions);  // the operations before it have cut there, too
      const auto cut = std::ranges::find(motions, Vec3{0, 0, -1}, &Motion::end);
      ASSERT_NE(cut, motions.end());
      EXPECT_EQ(std::tuple(cut->state.tool, cut->state.spindle, cut->state.feed), std::tuple(tool, speed, 300.))
          << opening;
      // The toolpath is written to bytes and read back into the same operation, and must then give
      // the same program to the last character. The second round goes on with the toolpath that
      // was read.
      OutputFile saved;
      ASSERT_OK(cls_WriteToolpath(*op.toolpath, saved));
      InputFile opened(saved.Bytes());
      ASSERT_OK(cls_ReadToolpath(opened, op.toolpath));
      ASSERT_OK(Post());
      EXPECT_EQ(ReadFile(op.outputPath), program);
    }
  }
  EXPECT_EQ(user.TakeMessages(), "");
}

// Other systems colour nearly every cut. It runs at the last feed, also behind a RAPID, as if that stood there again.
TEST_F(Posting, ColoursInClTextChangeNoFeed) {
  Random random;
  doc.currentTool = Last().tool;
  // The text names its unit, tool and speed itself, because the plain version is posted further
  // down without an operation that could supply them.
  const std::string opening = "MODE/UNIT,4\nLOADTL/2\nSPINDL/RPM,900,CLW\nRAPID\nGOTO/0,0,9\n";
  for (int trial = Trials(20); trial > 0; --trial) {
    // Both texts describe the same moves. Where one has a colour the other repeats the last
    // FEDRAT, which is the meaning that the colour must have.
    std::string feed = "FEDRAT/MMPM,80\n", coloured = opening + feed, plain = opening + feed;
    const auto say = [&](const std::string &line) {
      coloured += line;
      plain += line;
    };
    for (int move = 0; move < 30; ++move) {
      // Of the ten values, 0 gives a new feed and a RAPID, 1 a RAPID that stays one, 2 a RAPID
      // with a colour behind it, and 3 to 9 a colour alone. With 2 the plain text has RAPID and
      // then FEDRAT, so that move must run at the feed.
      const int speed = random.Int(0, 9);
      // The assignment inside the call keeps the line, so that later colours are matched by this
      // feed and not by the first one.
      if (speed == 0) say(feed = text_Format("FEDRAT/MMPM,%d\n", random.Int(1, 9) * 50));
      if (speed < 3) say("RAPID\n");
      const bool drills = random.Chance(0.2);
      // The cycle has a feed of its own, so colours are also tried inside a cycle and right after
      // one.
      if (drills) say("CYCLE/DRILL,5,IPM,60,CLEAR,2\n");
      if (speed > 1) {
        coloured += text_Format("PAINT/COLOR,%d\n", random.Int(0, 9));
        plain += feed;
      }
      say(text_Format("GOTO/%d,%d,%d\n", random.Int(-50, 50), random.Int(-50, 50), random.Int(1, 9)));
      if (drills) say("CYCLE/OFF\n");
    }
    const std::string path = WriteTempFile("coloured.cls", coloured);
    ASSERT_OK(doc.mopMan.DefineOperation(MopType::ReversePostMilling, Sheet(SheetOutcome::Generate, [&](MopBlocks &b) {
                                           EXPECT_OK(mop_SetProgramPath(path, b.strategy->cut));
                                         })));
    ASSERT_OK(Post());
    const std::vector<Motion> motions = RunNc(ReadFile(doc.GetCurrentOperation()->outputPath), {});
    // The leading colons are needed, since Post alone would mean the method of the fixture. This
    // call gives the plain text straight to the post, without the document.
    const std::vector<Motion> expected = RunNc(::Post(*ShippedPost("IsoMill-mm"), plain).nc, {});
    // Compares X, Y and the feed, but not Z. The number of motions must agree too, as ranges of
    // different length are not equal.
    const auto isSame = [](const Motion &a, const Motion &b) {
      return a.end.x == b.end.x && a.end.y == b.end.y && a.state.feed == b.state.feed;
    };
    EXPECT_TRUE(std::ranges::equal(motions, expected, isSame)) << coloured;
  }
}

// With the moves to the next operation, and also where an earlier version has saved the text in its own unit.
TEST_F(Posting, ClTextInEitherUnitGivesOneProgram) {
  // The two texts describe one path: 50.8 mm is 2 inches, 254 mm per minute is 10 inches per
  // minute, and 25.4 mm is 1 inch.
  const std::string opening = "LOADTL/2\nSPINDL/RPM,900,CLW\nRAPID\n";
  const std::string metric =
      WriteTempFile("mm.cls", "MODE/UNIT,4\n" + opening + "GOTO/0,0,50.8\nFEDRAT/254\nGOTO/0,0,0\nGOTO/25.4,0,0\n");
  const std::string inch =
      WriteTempFile("inch.cls", "MODE/UNIT,1\n" + opening + "GOTO/0,0,2\nFEDRAT/10\nGOTO/0,0,0\nGOTO/1,0,0\n");
  std::set<std::string> programs;
  for (const auto &[path, keepsUnit] : {std::pair{metric, false}, {inch, false}, {inch, true}}) {
    doc.New();
    Shop shop{doc, doc.mopMan};
    shop.Prepare(MopType::ParallelFinishing);
    ASSERT_OK(doc.mopMan.DefineOperation(MopType::ReversePostMilling, Sheet(SheetOutcome::Generate, [&](MopBlocks &b) {
                                           EXPECT_OK(mop_SetProgramPath(path, b.strategy->cut));
                                         })));
    MopRecord &given = *doc.GetCurrentOperation();
    ASSERT_OK(shop.Define(MopType::ParallelFinishing));
    // Puts the stored toolpath back into the unit of its text. It has to happen before the part is
    // saved, because the part that is opened again is the one posted.
    if (keepsUnit) cls_ConvertToUnit(false, *given.toolpath);
    ASSERT_OK(doc.SaveTo(TempPath("text.qxp")));
    ASSERT_OK(doc.OpenPath(TempPath("text.qxp")));
    std::string program;
    // The output of both posts is joined, so one difference in either makes another entry in the
    // set. A single entry at the end means that the three ways agree in both.
    for (const std::string_view post : {std::string_view("IsoMill-mm"), kDesktopMillPost}) {
      doc.settings.postProcessor = post;
      ASSERT_OK(Post());
      program += ReadFile(doc.setup.lastProgram);
    }
    programs.insert(program);
  }
  EXPECT_EQ(programs.size(), 1u);
}

TEST_F(Posting, BeginsWithThePostOfThePartsUnitAndThenKeepsTheChosenOne) {
  // The fixture has already set a post, so the default is taken from a fresh document. It follows
  // the unit of the part, G21 being the word for millimetres, until another post is chosen.
  doc.settings.postProcessor = CLumDoc(SetupForTests()).settings.postProcessor;
  ASSERT_OK(Post());
  EXPECT_THAT(Output(), HasSubstr("G21"));
  doc.SetUnitMode(UnitMode::Inch);
  EXPECT_EQ(doc.postMan.GetPost(), "IsoMill-inch");
  doc.settings.postProcessor = kAptPost;
  EXPECT_EQ(doc.postMan.GetPost(), kAptPost);
}

TEST_F(Posting, NothingIsPostedWithoutTheTurnOfTheTableBeforeIt) {
  doc.New();
  doc.settings.postProcessor = kAptPost;
  Shop shop{doc, doc.mopMan};
  for (const MopType type : {MopType::Drilling, MopType::RotateTable, MopType::ParallelFinishing}) {
    ASSERT_OK(shop.Define(type));
  }
  // The operation defined last is the current one, so this asks for the finishing alone and leaves
  // out the turn that it depends on.
  EXPECT_EQ(Post(), Status::NoToolpath);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("Parallel Finishing needs the table turned by Rotate Table"));
  OperationSelection withoutFirst = mop_SelectAll(doc.GetOperationRing());
  // Without the drilling the turn is still in the selection, in front of the finishing, and that
  // is enough.
  ring_RemoveIf([&](const MopRecord *op) { return op == &First(); }, withoutFirst);
  doc.SelectOperations(withoutFirst);
  EXPECT_OK(Post());
  // The drilling comes before the turn and the turn needs nothing before it, so each of them can
  // be posted alone.
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) {
    if (op.get() == &Last()) continue;
    doc.SetCurrentOperation(op.get());
    EXPECT_OK(Post()) << op->name;
  }
}

TEST_F(Posting, NothingIsPostedFromAZeroThatATurnOfTheTableHasEnded) {
  doc.New();
  doc.settings.postProcessor = kAptPost;
  Shop shop{doc, doc.mopMan};
  ASSERT_OK(shop.Define(MopType::RotateTable));
  ASSERT_OK(shop.Define(MopType::ParallelFinishing));
  // Names the operations itself, so the result does not depend on which one is current.
  const auto postAll = [&] { return doc.postMan.RunPost(mop_SelectAll(doc.GetOperationRing()), {}); };
  ASSERT_OK(postAll());
  doc.SetCurrentOperation(nullptr);
  // Puts the new zero in front of the operations that exist. The order is then zero, turn,
  // finishing, and the turn separates the finishing from its zero.
  doc.zeroGoesFirst = true;
  doc.AddOperation(SetMcs({{0, 0, 5}, {}}));
  ASSERT_OK(postAll());  // CL text carries the frames
  // No such definition is written. The status is still NoToolpath and not CannotOpenFile, which
  // shows that the zeros are checked before the definition is opened.
  doc.settings.postProcessor = TempPath("none.spm");
  EXPECT_EQ(postAll(), Status::NoToolpath);
  EXPECT_THAT(user.TakeMessages(),
              HasSubstr("is not measured from the zero of Frame, because Rotate Table is between"));
}

TEST_F(Posting, AProgramHasOneZeroOnTheTable) {
  // One way to set a second zero after the first at (1, 2, 3). "turns" puts a turn of the table
  // between the two, and "fits" says that one zero on the machine serves both.
  struct Case {
    std::string what;
    bool turns;
    std::function<CoordFrame(const CoordFrame &)> second;  // from that of the turned table
    bool fits;
  };
  const Vec3 zero{1, 2, 3};
  using Frame = const CoordFrame &;
  for (const auto &[what, turns, second, fits] :
       std::vector<Case>{{"the same zero again", false, [&](Frame) { return CoordFrame{zero}; }, true},
                         {"a higher one", false, [&](Frame) { return CoordFrame{zero + kAxisZ}; }, false},
                         {"where the machine has it", true,
                          [&](Frame t) {
                            // The origin is the point (1, 2, 3) counted in the frame of the turned
                            // table, so it has the same coordinates there as the first zero had
                            // before the turn.
                            return CoordFrame{ToWorld(t, zero), t.axes};
                          },
                          true},
                         {"where the part has taken it", true,
                          [&](Frame t) {
                            // Here the origin stays at (1, 2, 3) and only the axes follow the
                            // table, so the program would need a second zero.
                            return CoordFrame{zero, t.axes};
                          },
                          false},
                         {"upright on a turned table", true, [&](Frame) { return CoordFrame{zero}; }, false}}) {
    SCOPED_TRACE(what);
    doc.New();
    doc.settings.postProcessor = kAptPost;
    Shop shop{doc, doc.mopMan};
    doc.AddOperation(SetMcs({zero}));
    ASSERT_OK(shop.Define(MopType::ParallelFinishing));
    CoordFrame table;
    if (turns) {
      ASSERT_OK(shop.Define(MopType::RotateTable));
      // Asks for the frame that the turn leaves behind, so it must run while the turn is still the
      // last operation. Without a turn the frame keeps its default, and those cases do not use it.
      ASSERT_OK(mop_GetSetupFrame(doc.machine, Last(), table));
    }
    doc.AddOperation(SetMcs(second(table)));
    doc.SetCurrentOperation(&Last());
    ASSERT_OK(shop.Define(MopType::ParallelFinishing));
    const OperationSelection all = mop_SelectAll(doc.GetOperationRing());
    ASSERT_OK(doc.postMan.RunPost(all, {}));
    doc.settings.postProcessor = TempPath("none.spm");
    // This fails in every case, as the definition does not exist. Only the message tells whether
    // the zeros fit, and so it is searched for below.
    EXPECT_NE(doc.postMan.RunPost(all, {}), Status::Ok);
    EXPECT_EQ(user.TakeMessages().find("needs a different zero from") == std::string::npos, fits);
  }
}

// In a list "c" cuts, "n" has no toolpath yet, "T" turns the table, and the others set a zero.
TEST_F(Posting, AZeroThatIsSetLastIsAskedAboutButDoesNotStopABatch) {
  const Vec3 corner{1, 2, 0};
  // Z and B share the point (1, 2, 0), but B has Y and Z reversed and looks from the other side. O
  // is the default frame.
  const std::map<char, CoordFrame> zeros{{'Z', {corner}}, {'O', {}}, {'B', {corner, {kAxisX, -kAxisY, -kAxisZ}}}};
  const auto fill = [&](std::string_view list) {
    doc.New();
    ToolEntry *tool = AddTool("flat:10", doc);
    for (const char kind : list) {
      if (zeros.contains(kind)) doc.AddOperation(SetMcs(zeros.at(kind)));
      if (kind == 'T') doc.AddOperation(RotateTable(0));
      if (kind != 'c' && kind != 'n') continue;
      MopRecord &op = doc.AddOperation(CutThrough("Cut", tool, {{1, 1, 1}}));
      // Measures the cut from the zero in force at its place in the list. For "n" the toolpath is
      // dropped only after this line, which needs one to write to.
      op.toolpath->msys = doc.GetOperationMcs(&op);
      if (kind == 'n') op.toolpath = nullptr;
    }
  };
  // The asked lists end in a zero that no cut uses, while the cut before it had none set. In "OcZ"
  // the cut has its own zero, in "cZn" an operation still follows, in "cZO" the last zero is the
  // default again, and with a "T" the table turns.
  for (const auto &[list, isAsked] : {std::pair{"cZ", true},
                                      {"cncOBZ", true},
                                      {"cZO", false},
                                      {"cZB", false},
                                      {"cZn", false},
                                      {"OcZ", false},
                                      {"TcZ", false},
                                      {"cZT", false},
                                      {"Z", false}}) {
    fill(list);
    const OperationSelection all = mop_SelectAll(doc.GetOperationRing());
    // The bool counts as 1 or 0 here, so an asked list must give exactly one finding, also for
    // "cncOBZ" with its three zeros.
    EXPECT_EQ(post_FindOtherZeros(all, doc.GetOperationRing(), doc.machine).size(), isAsked) << list;
  }
  fill("cZ");
  const std::string said = "No operation uses the zero of Frame, because Frame comes after all operations.";
  EXPECT_EQ(Post({.attended = true}), Status::NoToolpath);
  EXPECT_THAT(user.TakeMessages(), HasSubstr(said));
  // Collects the remarks made while it exists, so it has to stand before the run. Unattended, the
  // same sentence is a remark and the program is still written.
  RemarkCollector heard;
  ASSERT_OK(Post());
  EXPECT_THAT(remarks_Text(heard.remarks), HasSubstr(said));
}

TEST_F(Posting, OnlyWhatIsSelectedAndUnderASafeName) {
  doc.settings.postProcessor = kAptPost;
  // Slashes and the line break become hyphens, so "../x", a line break and "1/2" give "..-x-1-2".
  // The file stays in the output folder, and the part's name stands in front because only one
  // operation is posted.
  Last().name = "../x\n1/2";
  doc.SetCurrentOperation(&Last());
  ASSERT_OK(Post());
  EXPECT_THAT(FilesIn(TempPath("out")), ElementsAre("Untitled ..-x-1-2.nc", "Untitled.nc"));
  EXPECT_THAT(ReadFile(doc.setup.lastProgram),
              testing::AllOf(testing::StartsWith("SEQNO/OFF"), testing::EndsWith("FINI\r\n")));
  EXPECT_EQ(First().outputPath, "");
  doc.settings.postProcessor = kDesktopMillPost;
  ASSERT_OK(Post());
  EXPECT_THAT(ReadFile(doc.setup.lastProgram), testing::StartsWith("H;"));
  EXPECT_THAT(doc.postMan.BuildPostList(), testing::IsSupersetOf({"APT CLS", "IsoMill-inch", "IsoMill-mm"}));
}

// The next part's program must not take the place of the last one's.
TEST_F(Posting, OnlyItsOwnProgramIsReplacedUnasked) {
  doc.settings.postProcessor = kAptPost;
  std::string proposed;
  // The manager puts its proposal into settings.postOutputFile before it calls selectPost, and
  // what stands there afterwards is the name used. The callback thus plays the dialog: it reads
  // the proposal and may type another name.
  const PostRequest request{.attended = true, .selectPost = [&] {
                              proposed = doc.settings.postOutputFile;
                              doc.settings.postOutputFile = "Untitled";
                              return Status::Ok;
                            }};
  EXPECT_EQ(Post(request), Status::Aborted);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("is not a program of these operations.  Replace it?"));
  EXPECT_EQ(Output(), "old");
  user.answers = {Answer::Yes};
  EXPECT_OK(Post(request));
  // No question is expected this time, because the run before has made the file the program of
  // these operations.
  EXPECT_OK(Post(request));
  // A name left in the settings is not what gets proposed: the next run offers the name of the
  // last program again.
  doc.settings.postOutputFile = "other";
  EXPECT_OK(Post(request));
  EXPECT_EQ(proposed, "Untitled");
}

TEST_F(Posting, AProgramThatMayBeNewerThanThisWindowIsNotReplacedUnasked) {
  doc.settings.postProcessor = kAptPost;
  const PostRequest request{.attended = true};
  ASSERT_OK(doc.SaveTo(TempPath("lid.qxp")));
  // The second run replaces the file of the first without a question, as the part file is still
  // the one this document saved.
  for (int i = 0; i < 2; ++i) ASSERT_OK(Post(request));
  EXPECT_EQ(user.TakeMessages(), "");
  const std::string program = ReadFile(TempPath("out/lid.nc"));
  // The part file no longer holds what this document wrote, so another window may also have posted
  // to out/lid.nc since then.
  WriteTempFile("lid.qxp", "another window's");
  doc.RemoveOperation(&Last());
  EXPECT_EQ(Post(request), Status::Aborted);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("out/lid.nc may be newer than what you post now.  Replace it?"));
  EXPECT_EQ(ReadFile(TempPath("out/lid.nc")), program);
  user.answers = {Answer::Yes};
  EXPECT_OK(Post(request));
  EXPECT_NE(ReadFile(TempPath("out/lid.nc")), program);
}

// Its operations are gone, but for the turn of the table, which also serves the next side.
TEST_F(Posting, TheOnlyProgramOfAnEarlierSideIsNotReplacedUnasked) {
  doc.settings.postProcessor = kAptPost;
  const PostRequest request{.attended = true, .selectPost = [&] {
                              doc.settings.postOutputFile = "O1234";
                              return Status::Ok;
                            }};
  doc.New();
  Shop shop{doc, doc.mopMan};
  ASSERT_OK(shop.Define(MopType::RotateTable));
  for (int i = 0; i < 2; ++i) EXPECT_OK(Post(request));  // the turn alone, again
  doc.SetCurrentOperation(nullptr);
  ASSERT_OK(shop.Define(MopType::ParallelFinishing));
  doc.SetCurrentOperation(nullptr);
  const MopRecord &side = Last();
  // Drops what the steps above have said, so that the check below sees only the two runs that
  // follow.
  user.TakeMessages();
  for (int i = 0; i < 2; ++i) EXPECT_OK(Post(request));
  EXPECT_EQ(user.TakeMessages(), "");
  // The removed side was in O1234.nc. The new one is of the same type but another operation, and
  // the turn they share is not enough to make the file its own.
  doc.RemoveOperation(&side);
  ASSERT_OK(shop.Define(MopType::ParallelFinishing));
  doc.SetCurrentOperation(nullptr);
  EXPECT_EQ(Post(request), Status::Aborted);
  EXPECT_THAT(user.TakeMessages(),
              HasSubstr("O1234.nc exists, and is not a program of these operations.  Replace it?"));
}

TEST_F(Posting, ACopyOfThePartHasAProgramOfItsOwn) {
  doc.settings.postProcessor = kAptPost;
  std::string proposed, typed;
  const PostRequest request{.attended = true, .selectPost = [&] {
                              proposed = doc.settings.postOutputFile;
                              if (!typed.empty()) doc.settings.postOutputFile = typed;
                              return Status::Ok;
                            }};
  ASSERT_OK(doc.SaveTo(TempPath("short.qxp")));
  ASSERT_OK(Post(request));
  // A save to another folder, and then one that fails, must leave the record of the program as it
  // was.
  ASSERT_OK(doc.SaveTo(TempPath("out/short.qxp")));
  EXPECT_NE(doc.SaveTo(TempPath("missing/long.qxp")), Status::Ok);
  EXPECT_EQ(First().outputPath, TempPath("out/short.nc"));
  ASSERT_OK(doc.SaveTo(TempPath("long.qxp")));
  ASSERT_OK(doc.OpenPath(TempPath("long.qxp")));
  ASSERT_OK(Post(request));
  EXPECT_EQ(proposed, "long");
  typed = "O1234";
  ASSERT_OK(Post(request));
  typed.clear();
  // A typed name goes along with the copy, while a name made from the part's name is made anew.
  // O1234 is proposed again, but the file belongs to long.qxp, so the user is asked.
  ASSERT_OK(doc.SaveTo(TempPath("longer.qxp")));
  EXPECT_EQ(Post(request), Status::Aborted);
  EXPECT_EQ(proposed, "O1234");
  EXPECT_THAT(user.TakeMessages(),
              HasSubstr("O1234.nc exists, and is not a program of these operations.  Replace it?"));
  ASSERT_OK(doc.OpenPath(TempPath("short.qxp"), {.operations = false}));
  EXPECT_EQ(First().outputPath, "");
}

// The name that the user proposes for some of the operations, and what is asked about it.
TEST_F(Posting, SomeOperationsDoNotTakeTheProgramOfAll) {
  doc.settings.postProcessor = kAptPost;
  std::string proposed, typed;
  const PostRequest request{.attended = true, .selectPost = [&] {
                              proposed = doc.settings.postOutputFile;
                              // A typed name counts for one run only; after that the proposal
                              // stands as it is.
                              if (!typed.empty()) doc.settings.postOutputFile = std::exchange(typed, "");
                              return Status::Ok;
                            }};
  // Posts the operations at these places, counted from 0, and returns the name that was proposed,
  // not the one that was typed.
  const auto proposedFor = [&](std::initializer_list<int> places) {
    OperationSelection chosen;
    for (const int place : places) ring_Append(chosen, ring_GetAt(doc.GetOperationRing(), place)->get());
    EXPECT_OK(doc.postMan.RunPost(chosen, request));
    return proposed;
  };
  doc.AddOperation(CutThrough("Edge", doc.tools.head, {{9, 9, 9}}));
  constexpr int kSlot = 0, kFrame = 1, kCross = 2, kEdge = 3;
  typed = "O1234";
  // This run writes all four operations to O1234. The single ones after it get names made from the
  // part and the operation, so they do not touch that file.
  EXPECT_EQ(proposedFor({kSlot, kFrame, kCross, kEdge}), "Untitled");
  EXPECT_EQ(proposedFor({kCross}), "Untitled Cross");
  EXPECT_EQ(proposedFor({kSlot}), "Untitled Slot");
  doc.AddOperation(CutThrough("New", doc.tools.head, {{9, 9, 9}}));
  typed = "side";
  EXPECT_EQ(proposedFor({kCross, kEdge}), "Untitled Cross");
  EXPECT_EQ(proposedFor({kCross}), "Untitled Cross");
  // This pair was last posted as "side" and gets that name back, while Cross alone keeps "Untitled
  // Cross".
  EXPECT_EQ(proposedFor({kCross, kEdge}), "side");
  // The whole part gets O1234 again, although an operation was added since.
  EXPECT_EQ(proposedFor({kSlot, kFrame, kCross, kEdge, 4}), "O1234");
  EXPECT_EQ(user.TakeMessages(), "");
  typed = "O1234";
  // Slot alone would now take the file of all five. The question lists the cutting operations that
  // would be lost, and leaves out the frame.
  doc.SetCurrentOperation(&First());
  EXPECT_EQ(Post(request), Status::Aborted);
  EXPECT_THAT(user.TakeMessages(),
              HasSubstr("O1234.nc also holds these operations, and would lose them: Cross, Edge, New.  Replace it?"));
}

// They have no list.
TEST_F(Posting, OlderPartFilesGoByWhatTheirOperationsSay) {
  doc.settings.postProcessor = kAptPost;
  std::string proposed;
  const PostRequest request{.attended = true, .selectPost = [&] {
                              proposed = doc.settings.postOutputFile;
                              return Status::Ok;
                            }};
  for (const std::string name : {"old", "O1234"}) {
    mop_StampOutput(WriteTempFile("out/" + name + ".nc", "old"), "", mop_SelectAll(doc.GetOperationRing()));
    // Empties the list of posted programs before saving, so that after opening only the stamps on
    // the operations tell where they went.
    doc.setup.posted = {};
    ASSERT_OK(doc.fileMan.WritePart(TempPath("old.qxp")));
    ASSERT_OK(doc.OpenPath(TempPath("old.qxp")));
    ASSERT_OK(doc.SaveTo(TempPath("copy.qxp")));
    // "old" equals the name of the part file and counts as made from it, so the copy proposes
    // "copy". "O1234" does not, so it counts as typed: the copy proposes it too, and is asked
    // because the file belongs to old.qxp.
    const bool isTyped = name != "old";
    EXPECT_EQ(Post(request), isTyped ? Status::Aborted : Status::Ok);
    EXPECT_EQ(proposed, isTyped ? name : "copy");
    ASSERT_OK(doc.OpenPath(TempPath("old.qxp")));
    EXPECT_OK(Post(request));
    EXPECT_EQ(proposed, name);
  }
}

TEST_F(Posting, ABadDefinitionLeavesTheOldProgram) {
  std::string definition = ReadFile(ShippedPostPath("IsoMill-mm"));
  // This folder has no definition yet, so opening it fails. The file written next is found
  // although its extension is in capitals.
  doc.settings.postFolder = TempPath("");
  EXPECT_EQ(Post(), Status::CannotOpenFile);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("IsoMill-mm.spm"));
  WriteTempFile("IsoMill-mm.SPM", "no definition");
  EXPECT_EQ(Post(), Status::WriteFailed);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("The post-processor reported: "));
  EXPECT_THAT(FilesIn(TempPath("out")), ElementsAre("Untitled.nc"));
  // Replaces each use of the variable by an unknown name of the same form. The loop ends because
  // the new text does not contain the one searched for.
  for (std::size_t at; (at = definition.find("[NEXT_Z]")) != definition.npos;) definition.replace(at, 8, "[NO_SUCH]");
  WriteTempFile("IsoMill-mm.SPM", definition);
  EXPECT_EQ(Post(), Status::WriteFailed);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("variables are failed to translate."));
  // A run that breaks off in translation leaves its output under a name of its own, and the old
  // program stays.
  EXPECT_THAT(FilesIn(TempPath("out")), ElementsAre("Untitled.nc", "Untitled.nc.failed"));
  EXPECT_EQ(Output(), "old");
  EXPECT_EQ(First().outputPath, "");
}

TEST_F(Posting, WhatWouldMakeABadProgramIsAskedOrRefused) {
  // Newer ids mean newer objects. The toolpath takes its id after the feeds and so still counts as
  // made from them; in the other order it would be out of date.
  First().feeds->id = NextObjectId();
  First().toolpath->id = NextObjectId();
  ASSERT_OK(Post());
  WriteTempFile("out/Untitled.nc", "old");
  part_Outdate(Last());
  // Both tools now have the number 1, which makes a second reason to ask. Unattended, the run
  // stops at the first, and the message names only the outdated toolpath.
  Tool_Record(*Last().tool).toolNumber = 1;
  EXPECT_EQ(Post(), Status::NoToolpath);
  EXPECT_EQ(user.TakeMessages(), "These operations have no toolpath or are out of date: Cross.\n");
  // One answer for each question, in order: yes to the outdated toolpath, no to the shared tool
  // number.
  user.answers = {Answer::Yes, Answer::No};
  EXPECT_EQ(Post({.attended = true}), Status::NoToolpath);
  EXPECT_THAT(user.messages.back(), HasSubstr("flat:10 and ball:6 differ but have the same tool number 1"));
  EXPECT_EQ(Output(), "old");
  user.answers = {Answer::Yes, Answer::Yes};
  EXPECT_OK(Post({.attended = true}));
}

TEST_F(Posting, WhenEditsHaveLeftNoMotionThereIsNothingToPost) {
  First().toolpath = ToolpathOf("MOTION/START");
  // With an old id the operation could be refused as out of date, and the missing motion would not
  // be what is tested.
  First().toolpath->id = NextObjectId();
  // The other operation still moves, so the whole part can be posted; the first one alone cannot.
  EXPECT_OK(Post());
  doc.SetCurrentOperation(&First());
  EXPECT_EQ(Post(), Status::NoToolpath);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("there is nothing to post"));
}

TEST_F(Posting, AnOperationWithoutSpeedOrFeedIsAskedOrRefused) {
  const MopFeedsSpeeds usual = *First().feeds;
  // A speed of 0.9 counts as 0, while -500 is accepted, so it is the size of the speed that
  // matters and not its sign.
  for (const auto &[speed, feed, fits] :
       {std::tuple{0.0, 100.0, false}, {0.9, 100.0, false}, {500.0, 0.0, false}, {-500.0, 100.0, true}}) {
    First().feeds->spindleSpeed = speed;
    First().feeds->cutFeed = feed;
    EXPECT_EQ(Post() == Status::Ok, fits) << speed << ' ' << feed;
    EXPECT_EQ(user.TakeMessages(),
              fits ? "" : "These operations have the spindle speed 0, or no cut feed above 0: Slot.\n");
  }
  First().feeds = usual;
  EXPECT_OK(Post());
}

// Only the values that the dialog shows for a flat mill count, and the direction.
TEST_F(Posting, LikeToolsOfOneNumberAreAskedAboutButDoNotStopABatch) {
  using Change = std::function<void(ToolEntry &)>;
  // Each change is made to a copy of the first tool, and the text lists the differences that must
  // be reported. An empty text means that the two count as the same tool.
  const std::pair<Change, const char *> cases[] = {
      {[](ToolEntry &) {}, ""},
      {[](ToolEntry &tool) { tool.mill->tipAngle = 30; }, ""},
      {[](ToolEntry &tool) { tool.mill->direction = SpindleDirection::Unset; }, ""},
      {[](ToolEntry &tool) { tool.mill->fluteLength -= 5; }, "Flute Length"},
      {[](ToolEntry &tool) { tool.mill->direction = SpindleDirection::CounterClockwise; }, "Direction"},
      {[](ToolEntry &tool) {
         tool.holder.length += 1;
         tool.mill->totalLength += 1;
       },
       "Holder Length, Tool Length"}};
  for (const auto &[change, labels] : cases) {
    ToolEntry *like = bslist_Append(Tool_Copy(*First().tool), doc.tools);
    change(*like);
    Tool_Record(*like).id = Tool_Record(*First().tool).id;  // no newer than the toolpath
    // The two operations now use separate entries with the number 1, so the machine would go on
    // with the tool it already has.
    Last().tool = like;
    RemarkCollector heard;
    EXPECT_OK(Post());
    const std::string said = "have the same tool number 1 but differ in " + std::string(labels) + ";";
    EXPECT_EQ((remarks_Text(heard.remarks).find(said) != std::string::npos), *labels != 0) << labels;
    user.messages.clear();
    EXPECT_EQ(Post({.attended = true}), *labels ? Status::NoToolpath : Status::Ok);
    EXPECT_EQ(
        (user.TakeMessages().find(said + " the second would never be loaded.  Post anyway?") != std::string::npos),
        *labels != 0);
  }
}

TEST_F(Posting, TellsWhatTheReaderOfTheProgramWouldNotExpect) {
  CuttingTool &tool = Tool_Record(*First().tool);
  tool.adjustRegister = 17;
  tool.direction = SpindleDirection::CounterClockwise;
  // Twice the limit of 30000 in the post, so the feed has to be halved with it, from 250 to 125.
  First().feeds->spindleSpeed = 60000;
  const std::string told =
      "These mills and drills turn counter-clockwise: flat:10.\n"
      "flat:10 has the Adjust Register 17 and the Cutcom Register 0.  The post writes H1 and D1.\n"
      "The spindle speed 60000 became 30000, the limit in the post; feeds per minute are reduced with it.";
  RemarkCollector heard;
  ASSERT_OK(Post());
  EXPECT_EQ(remarks_Text(heard.remarks), told);
  EXPECT_EQ(user.TakeMessages(), "");
  EXPECT_THAT(Output(), HasSubstr("F125."));  // of 250
  ASSERT_OK(Post({.attended = true}));
  EXPECT_EQ(user.TakeMessages(), told + "\n");
}

// Register 0 is always empty. The length matters to every tool, the wear only where the machine compensates.
TEST_F(Posting, AsksAboutAToolWithoutALengthAndTellsOfOneWithoutWear) {
  const std::string lacksLength =
      "come down too far: flat:10.  Their Tool Number or Adjust Register is 0, so the post gets their length from H0,";
  std::string definition = ReadFile(ShippedPostPath("IsoMill-mm"));
  // The shipped post takes H and D from the tool number. This copy takes them from the two
  // registers of the tool, so that a register of 0 reaches the program.
  definition = std::regex_replace(definition, std::regex(R"(H\[TOOL_NUM\])"), "H[TOOL_ADJST_REG]");
  definition = std::regex_replace(definition, std::regex(R"(D\[TOOL_NUM\])"), "D[TOOL_CUTCOM_REG]");
  WriteTempFile("Own.spm", definition);
  doc.settings.postFolder = TempPath("");
  doc.settings.postProcessor = "Own";
  // Gives every tool used here good registers first, so that only the one set to 0 below can be
  // reported.
  for (MopRecord *op : {&First(), &Last()}) {
    CuttingTool &tool = Tool_Record(*op->tool);
    tool.adjustRegister = tool.cutcomRegister = tool.toolNumber;
  }
  CuttingTool &tool = Tool_Record(*First().tool);
  tool.adjustRegister = tool.cutcomRegister = 0;
  EXPECT_EQ(Post({.attended = true}), Status::NoToolpath);
  EXPECT_THAT(user.TakeMessages(), HasSubstr(lacksLength));
  RemarkCollector heard;
  ASSERT_OK(Post());
  EXPECT_THAT(remarks_Text(heard.remarks), HasSubstr(lacksLength));

  // The length is now given and the wear register is still 0. That goes unmentioned until the
  // toolpath switches on CUTCOM, and even then it is told and not asked.
  tool.adjustRegister = 1;
  ASSERT_OK(Post({.attended = true}));
  EXPECT_EQ(user.TakeMessages(), "");
  cls_AddKeyword("CUTCOM", "LEFT", *First().toolpath);
  ASSERT_OK(Post({.attended = true}));
  EXPECT_THAT(user.TakeMessages(), HasSubstr("The post writes H1 and D0."));
}

TEST_F(Posting, SaysWhatThePostLacks) {
  const std::string reported = "The post-processor reported: ";
  // The cycle applies to the point that follows and ends with CYCLE/OFF. The run fails because the
  // shipped post has nothing to write for this cycle.
  cls_AddCycle({.type = ClsCycleType::Drill, .subType = ClsCycleSubType::DrillUser1, .depth = 5}, *Last().toolpath);
  cls_AddGoto({1, 2, 3}, *Last().toolpath);
  cls_AddKeyword("CYCLE", "OFF", *Last().toolpath);
  EXPECT_EQ(Post(), Status::WriteFailed);
  EXPECT_THAT(user.TakeMessages(),
              HasSubstr(reported + "The cycle \"User Defined Drill Cycle 1\" of this post is empty"));
  cls_AddRotateTable(ClsTableAxis::A, {}, {90, false}, *First().toolpath);
  EXPECT_EQ(Post(), Status::WriteFailed);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("This post has no rotary axis; IsoMillRotary-mm has one."));
}

TEST_F(Posting, TellsThroughWhichHolesAReverseBoreFits) {
  doc.New();
  Shop shop{doc, doc.mopMan};
  ASSERT_OK(shop.Define(MopType::ReverseBoring));
  CuttingTool &tool = Tool_Record(*Last().tool);
  tool.radius = 5;
  // The hole must pass the larger of two halves: the radius less 0.2, and half the shank plus 0.2.
  // With radius 5 and shank 6 these are 4.8 and 3.2, so 9.6; with shank 9.6 they are 4.8 and 5, so
  // 10.
  for (const auto &[post, shank, told] :
       {std::tuple{"IsoMill-mm", 6.0, "0.2 away from the wall, so %1 only fits through holes of 9.6 "},
        {"IsoMill-mm", 9.6, "0.2 away from the wall, so %1 only fits through holes of 10 "},
        {"APT CLS", 6.0, ""}}) {
    doc.settings.postProcessor = post;
    tool.shankDiameter = shank;
    RemarkCollector heard;
    ASSERT_OK(Post());
    std::string expected = told;
    if (!expected.empty()) expected.replace(expected.find("%1"), 2, tool.name);
    EXPECT_THAT(remarks_Text(heard.remarks), HasSubstr(expected));
  }
}

TEST_F(Posting, RunsThatNobodyWaitsForFollowOneAnother) {
  ASSERT_OK(Post({.wait = false}));
  doc.SetCurrentOperation(&Last());
  ASSERT_OK(Post({.wait = false}));
  // The second run may still be under way or waiting. Its program must come out all the same, so
  // it cannot depend on the operation being there.
  doc.RemoveOperation(&Last());
  // Runs that were not waited for are brought to their end by polling, with a pause of one
  // millisecond between looks.
  while (doc.postMan.HasJobs()) {
    doc.postMan.PollJobs();
    usleep(1000);
  }
  EXPECT_THAT(FilesIn(TempPath("out")), ElementsAre("Untitled Cross.nc", "Untitled.nc"));
  // The first program holds the whole part and the second one operation, so the first must have
  // more motions.
  EXPECT_GT(RunNc(Output(), {}).size(), RunNc(ReadFile(TempPath("out/Untitled Cross.nc")), {}).size());
  EXPECT_EQ(First().outputPath, TempPath("out/Untitled.nc"));
}

// Also when that part is saved and another one opened before the run ends.
TEST_F(Posting, ARunThatNobodyWaitsForCountsForThePartThatBeganIt) {
  const std::string first = TempPath("first.qxp"), second = TempPath("second.qxp");
  const auto finish = [&] {
    while (doc.postMan.HasJobs()) {
      doc.postMan.PollJobs();
      usleep(1000);
    }
  };
  const PostRequest again{.attended = true, .selectPost = [&] {
                            doc.settings.postOutputFile = "first";
                            return Status::Ok;
                          }};
  ASSERT_OK(doc.SaveTo(first));
  ASSERT_OK(Post({.wait = false}));
  // Starting the run already changes the part, before any result is there.
  EXPECT_TRUE(doc.IsModified());
  ASSERT_OK(doc.SaveTo(first));
  // From here on the document is second.qxp, while the run was begun by first.qxp. When it ends,
  // first.nc must belong to first.qxp, so the second part is asked about it and the first is not.
  ASSERT_OK(doc.SaveTo(second));
  finish();
  EXPECT_EQ(Post(again), Status::Aborted);
  ASSERT_OK(doc.OpenPath(first));
  EXPECT_OK(Post(again));

  // One that fails leaves what was there, and what is known of that.
  doc.SetCurrentOperation(&Last());
  // The post in use has no rotary axis, so this run is sure to fail.
  cls_AddRotateTable(ClsTableAxis::A, {}, {90, false}, *Last().toolpath);
  doc.settings.postOutputFile = "first";
  ASSERT_OK(Post({.wait = false, .keepName = true}));
  finish();
  EXPECT_THAT(user.TakeMessages(), HasSubstr("The post-processor reported"));
  doc.SetCurrentOperation(&First());
  // The failed run was to put Cross alone into first.nc. The question still says that Cross would
  // be lost, so the record of the earlier program with both operations has survived.
  EXPECT_EQ(Post(again), Status::Aborted);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("would lose them: Cross."));
}

TEST_F(Posting, ACancelledRunThatIsNotFinishedLeavesNothing) {
  // The abort is requested from the message pump, so it arrives while the run is being waited for
  // and not before it starts.
  host_Table().pumpMessages = appsup_RequestAbort;
  EXPECT_EQ(Post(), Status::Aborted);
  // Ends what is left of the run before the folder is looked at, so that no late file can appear
  // after the check.
  doc.postMan.EndJobs();
  EXPECT_THAT(FilesIn(TempPath("out")), ElementsAre("Untitled.nc"));
  EXPECT_EQ(Output(), "old");
}

}  // namespace
