/*
 * Takes a document through opening, saving, starting anew, changing units and loading knowledge
 * bases, and checks what is kept, what is reset and what the user is asked. The fixture has a User
 * who gives prepared answers and collects the messages, and a file dialog that notes the proposed
 * paths and returns `chosen`. EveryKind sends groups of operations through a file and compares
 * their toolpaths as text, before and after computing them again. The last test, on the registry,
 * needs no document.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "CmdTargets/operations/OperationEdits.h"
#include "CmdTargets/operations/RotarySetup.h"
#include "CmdTargets/part/SamplePart.h"
#include "Simulation/CutSim.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/cls.h"
#include "cppfiles/document/Desk.h"
#include "cppfiles/document/Registry.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/files.h"

namespace {

using enum MopType;
using testing::HasSubstr;

class Document : public testing::Test {
 protected:
  DocumentSetup SetupWithFileDialog() {
    DocumentSetup setup = SetupForTests();
    // While `chosen` is empty, the dialog counts as cancelled, and a Save that needs it ends with
    // Aborted.
    setup.askSavePath = [this](const std::string &path) {
      proposed.push_back(path);
      return chosen;
    };
    return setup;
  }

  User user;
  std::vector<std::string> proposed;
  std::optional<std::string> chosen;
  // Stands last because members are built in order and destroyed in reverse: the dialog in its
  // setup uses `proposed` and `chosen`, which must exist as long as the document does.
  CLumDoc doc{SetupWithFileDialog()};
};

TEST_F(Document, AsksBeforeChangesAreLost) {
  ASSERT_OK(doc.OpenPath(SaveSamplePart()));
  // Choosing another operation is no change: the AskToSave below returns true without a question.
  doc.SetCurrentOperation(doc.GetOperationRing().front().get());
  EXPECT_TRUE(doc.AskToSave());
  doc.database.TransformObjects(kSelectedCurves, MoveBy{{1, 0, 0}});
  // Used up in turn. Cancel makes AskToSave return false and leaves the change unsaved, so that it
  // asks again; Yes saves to the path that was opened, without the file dialog.
  user.answers = {Answer::Cancel, Answer::Yes};
  EXPECT_FALSE(doc.AskToSave());
  EXPECT_TRUE(doc.AskToSave());
  EXPECT_EQ(user.TakeMessages(), "Save changes to sample.qxp?\nSave changes to sample.qxp?\n");
  EXPECT_FALSE(doc.IsModified());
  EXPECT_THAT(proposed, testing::IsEmpty());

  // With operations in the document the units stay metric, and nothing is thrown away.
  doc.ChangeUnits(UnitMode::Inch);
  EXPECT_TRUE(doc.IsMetric() && !doc.GetOperationRing().empty());
  doc.New();
  EXPECT_FALSE(doc.IsModified() || doc.GetStock() || doc.GetObjectCount() || doc.currentTool || !doc.tools.empty());
  EXPECT_EQ(std::tuple(doc.GetTitle(), doc.layerMan.GetCount(), doc.csysMan.GetCount()), std::tuple("Untitled", 1, 2));
}

TEST_F(Document, OnlyWhatWasSetUpWithoutAPartOutlivesIt) {
  const std::string stl = WriteTempFile("box.stl", BinaryStlOf(BoxSoup({{}, {9, 8, 7}})));
  // Gives the same number to all five places, so that `places` shows from which call each of them
  // has come.
  const auto setUp = [&](double place) {
    MachiningDefaults &next = doc.GetDefaults();
    next.clearance.clearanceMode = ClearanceMode::Absolute;
    next.clearance.clearanceZ = next.feeds.cutFeed = place;
    // The state before the change, which rotary_FollowMachine is given along with the changed
    // document.
    const MachineRecord before = doc.machine;
    doc.machine.kind = MachineKind::FourAxis;
    doc.machine.primaryCentre = doc.machine.toolChangePoint = {0, 0, place};
    rotary_FollowMachine(before, doc);
    doc.SetConstructionGrid({{0, 0, place}});
    doc.setup.lastProgram = "last.nc";
  };
  // Clearance, feed, axis, place to change tools, plane.
  const auto places = [&] {
    const MachiningDefaults &next = doc.GetDefaults();
    return std::vector{next.clearance.clearanceZ, next.feeds.cutFeed, doc.machine.primaryCentre.z,
                       doc.machine.toolChangePoint.z, doc.GetConstructionPlane().origin.z};
  };
  // Read before setUp overwrites it; it is what New has to bring back.
  const double usualFeed = doc.GetDefaults().feeds.cutFeed;
  // In the document without a part: a part opened next takes over all five values.
  setUp(1);
  ASSERT_OK(doc.OpenPath(stl));
  EXPECT_EQ(places(), std::vector<double>({1, 1, 1, 1, 1}));
  // Now with a part open. If only the part is exchanged, without operations, everything stays as
  // set up last.
  setUp(2);
  ASSERT_OK(doc.OpenPath(stl, {.operations = false}));
  EXPECT_EQ(places(), std::vector<double>({2, 2, 2, 2, 2}));
  ASSERT_OK(doc.OpenPath(stl));
  // A full opening drops what was set up for the previous part. Clearance, axis and plane go back
  // to the 1 from before any part, whereas the feed and the place to change tools keep the 2.
  EXPECT_EQ(places(), std::vector<double>({1, 2, 1, 2, 1}));
  EXPECT_EQ(doc.machine.kind, MachineKind::FourAxis);
  EXPECT_EQ(doc.setup.lastProgram, "");
  setUp(3);
  doc.New();
  // New forgets also what was set up without a part.
  EXPECT_EQ(places(), std::vector<double>({0, usualFeed, 0, 0, 0}));
  EXPECT_EQ(doc.machine.kind, MachineKind::ThreeAxis);
  EXPECT_EQ(doc.setup.lastProgram, "");
}

// Whatever comes after a job in steel. Else Load Feeds/Speeds would speed the next tool up, or the tool would run at
// another speed than that page shows.
TEST_F(Document, TheFeedsAreThoseForTheStockMaterial) {
  const std::string stl = WriteTempFile("box.stl", BinaryStlOf(BoxSoup({{}, {9, 8, 7}})));
  const auto save = [&](const std::string &material, const char *name) {
    doc.New();
    EXPECT_OK(doc.OpenPath(stl));
    doc.setup.CutMaterial(material);
    EXPECT_OK(doc.SaveTo(TempPath(name)));
  };
  save("Brass", "brass.qxp");
  save("", "unnamed.qxp");
  // Each way of going on, with the material that must hold afterwards. A CAD file has none, so the
  // one chosen before stays; a part file brings its own, even if that is none.
  const struct {
    const char *name, *material;
    std::function<void()> goOn;
  } ways[] = {
      {"a CAD part", "MildSteel", [&] { EXPECT_OK(doc.OpenPath(stl)); }},
      {"the changed part", "MildSteel", [&] { EXPECT_OK(doc.OpenPath(stl, {.operations = false})); }},
      {"a part file for which none was chosen", "", [&] { EXPECT_OK(doc.OpenPath(TempPath("unnamed.qxp"))); }},
      {"a part file with its material", "Brass", [&] { EXPECT_OK(doc.OpenPath(TempPath("brass.qxp"))); }},
      {"the other unit", "MildSteel", [&] { doc.ChangeUnits(UnitMode::Inch); }},
      {"a new part", "", [&] { doc.New(); }},
  };
  for (const bool hasPart : {false, true}) {
    for (const auto &[name, material, goOn] : ways) {
      SCOPED_TRACE(testing::Message() << name << (hasPart ? " after a part" : ""));
      // New comes first, since the units can't be changed while operations are there. The change
      // back is needed because the way before may have left the document in inches.
      doc.New();
      doc.ChangeUnits(UnitMode::Millimetre);
      if (hasPart) ways[0].goOn();
      doc.setup.CutMaterial("MildSteel");
      goOn();
      EXPECT_EQ(doc.setup.stockMaterial, material);
      // Asked of the document and not assumed, as the feeds have to fit the units it really ended
      // up with.
      const UnitMode units = doc.GetUnitMode();
      const MopFeedsSpeeds usual = doc.feedsDatabase->FillFeedsRecord(units, 2 * kBaseLength[units], 2, material);
      EXPECT_EQ(doc.GetDefaults().feeds.spindleSpeed, usual.spindleSpeed);
      EXPECT_EQ(doc.GetDefaults().feeds.cutFeed, usual.cutFeed);
    }
  }
}

TEST_F(Document, AKnowledgeBaseBringsTheAxisThatIsNotSetUp) {
  const std::string stl = WriteTempFile("box.stl", BinaryStlOf(BoxSoup({{}, {9, 8, 7}})));
  const auto setAxis = [&](double height) {
    const MachineRecord before = doc.machine;
    doc.machine.kind = MachineKind::FourAxis;
    doc.machine.primaryCentre.z = height;
    rotary_FollowMachine(before, doc);
  };
  setAxis(5);
  doc.machine.toolChangePoint = {0, 0, 50};
  // The knowledge base has the axis at 5 and the place to change tools at 50; the part gets 3 and
  // 30 further down, so the result tells whose values hold.
  ASSERT_OK(doc.fileMan.SaveKnowledgeBase(TempPath("base.qkb")));
  const auto load = [&] {
    EXPECT_OK(doc.fileMan.LoadKnowledgeBase(TempPath("base.qkb")));
    return std::pair(doc.machine.primaryCentre.z, doc.machine.toolChangePoint.z);
  };
  doc.New();
  ASSERT_OK(doc.OpenPath(stl));
  EXPECT_EQ(load(), std::pair(5.0, 50.0));
  ASSERT_OK(doc.OpenPath(stl));  // the axis of the knowledge base does not belong to this part either
  EXPECT_EQ(load(), std::pair(5.0, 50.0));
  // Now the axis is set up for this part itself, and loading the knowledge base must no longer
  // replace it.
  setAxis(3);
  doc.machine.toolChangePoint.z = 30;
  EXPECT_EQ(load(), std::pair(3.0, 30.0));
  // That the axis was set up has to be saved with the part, else the knowledge base would win
  // after opening it.
  ASSERT_OK(doc.SaveTo(TempPath("part.qxp")));
  doc.New();
  ASSERT_OK(doc.OpenPath(TempPath("part.qxp")));
  EXPECT_EQ(load(), std::pair(3.0, 30.0));
}

// Neither a drill nor a thread mill would do for the next roughing.
TEST_F(Document, AnOpenedJobGoesOnWithItsLastPlainMill) {
  Shop shop(doc, doc.mopMan);
  // The pocketing comes first, so neither the last operation nor the last tool is the right choice
  // on opening. The feed of 57 tells its settings from the usual ones.
  for (const MopType type : {Pocketing, ThreadMilling, Drilling}) ASSERT_OK(shop.Define(type, SheetOutcome::Save));
  doc.GetOperationRing().front()->feeds->cutFeed = 57;
  ASSERT_OK(doc.SaveTo(TempPath("job.qxp")));
  doc.New();
  ASSERT_OK(doc.OpenPath(TempPath("job.qxp")));
  EXPECT_EQ(doc.currentTool, doc.GetOperationRing().front()->tool);
  EXPECT_EQ(doc.GetDefaults().feeds.cutFeed, 57);

  // A tool and a feed picked by hand. Neither opening the job without its operations nor opening a
  // CAD part may replace them.
  const ToolEntry *drill = doc.currentTool = bslist_GetLast(doc.tools);
  doc.GetDefaults().feeds.cutFeed = 99;
  ASSERT_OK(doc.OpenPath(TempPath("job.qxp"), {.operations = false}));
  ASSERT_OK(doc.OpenPath(WriteTempFile("box.stl", BinaryStlOf(BoxSoup({{}, {9, 8, 7}})))));
  EXPECT_EQ(doc.currentTool, drill);
  EXPECT_EQ(doc.GetDefaults().feeds.cutFeed, 99);
}

TEST_F(Document, ToolpathsForTheOtherPointAreOldAlsoInAFile) {
  Shop shop(doc, doc.mopMan);
  for (const MopType type : {ParallelFinishing, Pocketing}) ASSERT_OK(shop.Define(type));
  ASSERT_OK(doc.SaveTo(TempPath("part.qxp")));
  const auto outdated = [&] {
    EXPECT_OK(doc.OpenPath(TempPath("part.qxp")));
    std::vector<bool> old;
    for (const Owned<MopRecord> &op : doc.GetOperationRing()) old.push_back(mop_GetOutdatedParts(*op) != 0);
    return old;
  };
  EXPECT_EQ(outdated(), std::vector({false, false}));
  // The file isn't written again. The opened toolpaths are compared with the point that the
  // document now uses, which makes the parallel finishing old.
  mopedit_SetProgrammedPoint(ProgrammedPoint::ToolCentre, doc);
  EXPECT_EQ(outdated(), std::vector({true, false}));  // a flat mill has one point
}

TEST_F(Document, NeverSavesUnaskedOverWhatAnotherWindowHasSaved) {
  const std::string file = TempPath("shared.qxp"), leftover = WriteTempFile(".qx123-0.tmp", "half");
  const std::string fresh = WriteTempFile(".qx124-0.tmp", "half");
  // Saving clears away old temporary files in the folder. This one is 25 hours old and goes; the
  // fresh one stays, as it could belong to a save still under way.
  std::filesystem::last_write_time(leftover, std::filesystem::file_time_type::clock::now() - std::chrono::hours(25));
  ASSERT_OK(doc.SaveTo(file));
  EXPECT_FALSE(std::filesystem::exists(leftover));
  EXPECT_TRUE(std::filesystem::exists(fresh));
  ASSERT_OK(doc.Save());
  // Other content at the same path, as if another window had saved there.
  WriteTempFile("shared.qxp", "another's");
  // No answer is prepared, so the question ends the save, and the other content must survive.
  EXPECT_EQ(doc.Save(), Status::Aborted);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("was changed elsewhere since it was opened here.  Replace it?"));
  EXPECT_EQ(ReadFile(file), "another's");
  user.answers = {Answer::Yes};
  ASSERT_OK(doc.Save());
  // No answer is left for this one. It succeeds only if the state of the file just written was
  // remembered, so that nothing is asked.
  ASSERT_OK(doc.Save());
}

TEST_F(Document, NeverSavesUnaskedOverADamagedOrImportedFile) {
  const std::string whole = ReadFile(SaveSamplePart()), cut = whole.substr(0, whole.size() - 9);
  // A damaged part still opens, but its path isn't used for saving: Save turns to the dialog,
  // which is cancelled here, and the damaged file keeps its content.
  ASSERT_OK(doc.OpenPath(WriteTempFile("cut.qxp", cut)));
  EXPECT_EQ(doc.Save(), Status::Aborted);
  EXPECT_EQ(ReadFile(TempPath("cut.qxp")), cut);
  ASSERT_OK(doc.OpenPath(TempPath("sample.qxp")));
  // The surface is exchanged in the sample part. Save must propose a name after the imported file
  // and not write over `sample.qxp`.
  ASSERT_OK(doc.OpenPath(WriteTempFile("box.stl", BinaryStlOf(BoxSoup({{}, {1, 1, 1}}))), {.operations = false}));
  // The folder `none` doesn't exist. After the failed write the document must still count as
  // changed and must not take over the path.
  chosen = TempPath("none/box.qxp");
  EXPECT_EQ(doc.Save(), Status::WriteFailed);
  EXPECT_THAT(proposed, testing::ElementsAre(TempPath("cut.qxp"), TempPath("box.qxp")));
  EXPECT_TRUE(doc.IsModified() && doc.GetPath().empty());
}

TEST_F(Document, OpensAPartnersJobReadyToGenerate) {
  WriteTempFile("part.stl", BinaryStlOf(BoxSoup({{}, {4, 5, 6}})));
  // Ends inside the tool section, so that the text appended below still belongs to the tool.
  // Without a corner radius the tool isn't valid.
  const std::string job =
      "[InputOutputFile]\nPartFileName := part.stl\n[PencilParameter]\nIntol := 0.1\n[Tools]\nToolType := "
      "1\nToolDiameter := 2\n";
  ASSERT_OK(doc.OpenPath(SaveSamplePart()));
  EXPECT_EQ(doc.OpenPath(WriteTempFile("job.prj", job)), Status::LoadFailed);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("no valid tool"));
  // The job that failed has left the open part in place.
  EXPECT_EQ(doc.GetTitle(), "sample");
  ASSERT_OK(doc.OpenPath(WriteTempFile("job.prj", job + "CornerRadius := 1"), {false, false}));
  EXPECT_EQ(doc.GetObjectCount(), 1);
  EXPECT_EQ(doc.GetCurrentOperation(), doc.GetOperationRing().front().get());
  EXPECT_EQ(Tool_Record(*doc.currentTool).name, "KVBTool");
  // The stock is called a box but has no sizes. The job opens all the same, and the user is told.
  const std::string roughing = "CornerRadius := 1\n[HrizontalRoughing]\nIntol := 0.1\n[Stock]\nStockGeometry := Box";
  ASSERT_OK(doc.OpenPath(WriteTempFile("job.prj", job + roughing)));
  EXPECT_THAT(user.TakeMessages(), HasSubstr("The job's stock is missing"));
}

TEST_F(Document, OpensRealCadFiles) {
  const std::string folder = SourcePath("../shared/samples/step");
  if (!std::filesystem::exists(folder)) GTEST_SKIP() << "no samples in " << folder;
  std::map<const PartFormat *, std::filesystem::directory_entry> smallest;
  for (const auto &entry : std::filesystem::recursive_directory_iterator(folder)) {
    const PartFormat *format = formats_Find(entry.path(), ImportUse::Part);
    // The test with contains must come first: operator[] would insert an empty entry, and asking
    // that for its size would throw.
    if (format && (!smallest.contains(format) || entry.file_size() < smallest[format].file_size()))
      smallest[format] = entry;
  }
  ASSERT_FALSE(smallest.empty());
  for (const auto &[format, entry] : smallest) {
    ASSERT_OK(doc.OpenPath(entry.path())) << entry.path();
    // Objects and layers must be as many after saving and opening as right after the import.
    const std::pair counts(doc.GetObjectCount(), doc.layerMan.GetCount());
    ASSERT_OK(doc.SaveTo(TempPath("cad.qxp")));
    ASSERT_OK(doc.OpenPath(TempPath("cad.qxp")));
    EXPECT_EQ(std::pair(doc.GetObjectCount(), doc.layerMan.GetCount()), counts);
  }
  EXPECT_EQ(user.TakeMessages(), "");
}

TEST_F(Document, AKnowledgeBaseDoesTheSameWorkOnATallerPart) {
  // The highest position of the tool, measured from the top of the stock, which makes stocks of
  // different heights comparable. It starts at -DBL_MAX, so that positions below zero count too.
  const auto highestPosition = [&] {
    double highest = -DBL_MAX;
    for (const ClsRecord &record : doc.GetOperationRing().front()->toolpath->records) {
      if (record.IsPosition()) highest = std::max(highest, record.position().z);
    }
    return highest - doc.GetStock()->box.max.z;
  };
  ASSERT_OK(Shop(doc, doc.mopMan).Define(ParallelFinishing));
  const double aboveStock = highestPosition();
  ASSERT_OK(doc.fileMan.SaveKnowledgeBase(TempPath("base.qkb")));
  doc.New();
  Shop(doc, doc.mopMan, 16);
  // A taller block with its top at 40. A knowledge base that kept absolute heights would send the
  // tool through it.
  SetBoxStock({{0, -12, -9}, {30, 12, 40}}, doc);
  ASSERT_OK(doc.fileMan.LoadKnowledgeBase(TempPath("base.qkb")));
  ASSERT_OK(doc.mopMan.RecomputeAll().status);
  // The tool has to rise above the stock at all, else the comparison below would say little.
  EXPECT_GT(aboveStock, 0);
  EXPECT_NEAR(highestPosition(), aboveStock, 1e-9);
}

// In groups, so that each test is quick; a Set MCS or a Rotate Table stands before some of each.
const std::vector<MopType> kGroups[] = {
    {Facing, Pocketing, Profiling, Drilling, SetMcs, AdvancedPocketing, AdvancedProfiling, ReMachining, Engraving,
     HolePocketing, ThreadMilling, Tapping, Boring, ReverseBoring},
    {ParallelFinishing, HorizontalFinishing, PlateauMachining, SetMcs, ParallelHillMachining, HorizontalHillMachining,
     PocketFinishing},
    {HorizontalRoughing, SetMcs, PlungeRoughing},
    {PencilTracing, RadialMachining, ReversePostMilling, SetMcs, ValleyReMachining, SpiralMachining, CurveMachining,
     Between2Curves},
    {FourthAxisFinishing, FourthAxisEngraving, RotateTable, ParallelFinishing, Profiling, RotateTable, Drilling,
     HorizontalRoughing},
};

class EveryKind : public Document, public testing::WithParamInterface<std::tuple<UnitMode, std::vector<MopType>>> {};

TEST_P(EveryKind, GivesTheSameTextAfterSavingAndOpening) {
  const auto [units, group] = GetParam();
  CutSim_FillHostTable();
  // Enough answers that no question stops a group while its operations are defined.
  user.answers.assign(20, Answer::Yes);
  doc.SetUnitMode(units);
  Shop shop(doc, doc.mopMan);
  for (const MopType type : group) ASSERT_OK(shop.Define(type)) << int(type) << " " << user.TakeMessages();
  const std::string text = ClTextOf(doc);
  ASSERT_OK(doc.SaveTo(TempPath("all.qxp")));

  // A second document, so that everything compared below can only have come out of the file.
  CLumDoc again(SetupForTests());
  ASSERT_OK(again.OpenPath(TempPath("all.qxp")));
  ASSERT_EQ(ring_Count(again.GetOperationRing()), group.size());
  for (const Owned<MopRecord> &op : again.GetOperationRing()) EXPECT_EQ(mop_GetOutdatedParts(*op), 0) << op->name;
  // Compares with == inside EXPECT_TRUE, so that a failure doesn't print both texts in full.
  EXPECT_TRUE(ClTextOf(again) == text);
  // The first comparison covers the saved toolpaths. Computing them again shows that the input of
  // the operations was saved completely as well.
  ASSERT_OK(again.mopMan.RecomputeAll().status) << user.TakeMessages();
  EXPECT_TRUE(ClTextOf(again) == text);
}

INSTANTIATE_TEST_SUITE_P(Operations, EveryKind,
                         testing::Combine(testing::ValuesIn(kUnitModes), testing::ValuesIn(kGroups)));
// These simulate, which takes its time.
INSTANTIATE_TEST_SUITE_P(
    OnTheRest, EveryKind,
    testing::Values(std::tuple(UnitMode::Inch, std::vector{HorizontalRoughing, SetMcs, HorizontalReRoughing}),
                    std::tuple(UnitMode::Millimetre, std::vector{HorizontalRoughing, PlungeReRoughing})));

// The missing file is passed over. A in the user's file stands in another section, so it comes
// from the last one, with `$HOME` left as it is. B is found in the user's file first: section and
// key match in small letters, and the spaces and quotes around the value are dropped. A key that
// is nowhere gives nullopt.
TEST(Registry, TakesTheFirstFileThatHasTheKey) {
  const CRegistry registry({TempPath("none.ini"),
                            WriteTempFile("user.ini", "[Other]\nA=no\n[programs]\n b = \"/my b\" \n"),
                            WriteTempFile("all.ini", "[Programs]\r\nA=$HOME/a\r\nB=no\r\n")});
  EXPECT_EQ(registry.ReadString("Programs", "A"), "$HOME/a");
  EXPECT_EQ(registry.ReadString("Programs", "B"), "/my b");
  EXPECT_EQ(registry.ReadString("Programs", "C"), std::nullopt);
}

}  // namespace
