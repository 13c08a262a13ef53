// What the set-up dialogs show, and what they make, judged by the files that the program then writes.
#include <gmock/gmock.h>

#include <regex>

#include "CmdTargets/part/ToolTypes.h"
#include "Simulation/CutSim.h"
#include "cfiles/contact/stock/GBUFF.h"
#include "cppfiles/document/LumDoc.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

// The script runs with the temporary folder as its working directory, so a bare name in a "file"
// step and TempPath of that name mean the same file. A failed step shows as a nonzero exit code;
// it is recorded without ending the test, and the output up to there is still returned.
std::string Drive(const std::string &script) {
  const Outcome outcome =
      RunProgram({"env", "-C", TempPath(""), ProgramPath("drive"), "--strict", WriteTempFile("script.txt", script)});
  EXPECT_EQ(outcome.exitCode, 0) << outcome.err;
  return outcome.out;
}

// Only the block file is made here. The two steps that open it are returned, not run, so a caller
// must put them at the head of its own script.
std::string OpenBlock() {
  const std::string job = SourcePath("tests/drive/setup/block.job");
  EXPECT_EQ(RunProgram({ProgramPath("lab"), "mill", job, TempPath("block.qxp")}).exitCode, 0);
  return "menu File > Open\nfile block.qxp\n";
}

TEST(Setup, AToolOfEveryTypeComesBackFromALibrary) {
  // Each measure is shifted by 1 to 7 times this, depending on its field's id. An id that is 3
  // above a multiple of 7 adds 4 * 0.012345 = 0.04938, so neighbouring fields that were swapped,
  // or figures cut short, would show up in the comparison.
  constexpr double kOddity = 0.012345;
  WriteTempFile(
      "profile.dxf",
      "0\nSECTION\n2\nENTITIES\n0\nLWPOLYLINE\n90\n3\n10\n0\n20\n0\n10\n2\n20\n1\n10\n3\n20\n6\n0\nENDSEC\n0\nEOF\n");
  std::string script = "menu Create/Select Tool\n";
  std::vector<ToolValues> typed;
  for (const ToolType &type : ToolTypes()) {
    ToolValues &values = typed.emplace_back(DefaultToolValues(type, UnitMode::Millimetre));
    script += "click " + std::to_string(type.command) + "\n";
    values.inserts = type.offersInserts;
    if (values.inserts) script += "click \"Inserts\"\n";
    for (const ToolField &field : type.Fields()) {
      // The round trip through text leaves the six decimals that are really typed, so the expected
      // value carries no digits that the dialog never got.
      values.*field.measure = std::stod(std::to_string(values.*field.measure + kOddity * (field.id % 7 + 1)));
      script += "type " + std::to_string(field.id) + " " + std::to_string(values.*field.measure) + "\n";
    }
    if (type.Is(MillToolShape::UserDefined)) {
      values.profileFile = TempPath("profile.dxf");
      script += "press Browse\nfile profile.dxf\n";
    }
    script += "press Save as New Tool\n";
  }
  Drive(script + "press OK\nmenu Save Tool Library\nfile all.csv\nexpect message 15 tools\n");

  CLumDoc doc;
  ToolLibraryCounts counts;
  ASSERT_OK(doc.toolMan.ReadToolLibrary(TempPath("all.csv"), counts));
  ASSERT_EQ(counts.added, 15);
  // The tools must come back in the order of ToolTypes(), since type and typed values are looked
  // up by position. The index advances only in the last check, which also demands that the tools
  // be numbered from 1.
  for (int i = 0; const ToolEntry &tool : doc.tools) {
    const ToolType &type = ToolTypes()[i];
    EXPECT_EQ(ToolTypeOf(tool), &type) << type.label;
    EXPECT_FALSE(ToolValuesDiffer(type, ToolValuesOf(tool), typed[i])) << type.label;
    EXPECT_EQ(Tool_Record(tool).toolNumber, ++i);
  }
}

TEST(Setup, AnEditedToolKeepsAMaterialThatTheCuttingDataLack) {
  std::string library = ReadFile(SourcePath("examples/tools.csv"));
  // Only the first tool that names this material is changed. Were the word gone from the example,
  // find would give npos and replace would throw.
  library.replace(library.find("CARBIDE"), 7, "Cobalt 8%");
  WriteTempFile("own.csv", library);
  const std::string edited = Drive(
      "menu Load Tool Library\nfile own.csv\nexpect message 3 tools\nmenu Create/Select Tool\nclick \"Flat Mill\"\n"
      "type \"Diameter\" 9\npress Save Edits to Tool\nexpect message Editing\npress OK\nmenu Tools List\nprint rows\n");
  // The typed diameter of 9 is listed as a radius of 4.50, while the name still says 10 because it
  // was not edited.
  EXPECT_THAT(edited, testing::HasSubstr("row Flat 10 | MillTool | 4.50 mm"));
  EXPECT_THAT(edited, testing::HasSubstr("| Cobalt 8%"));
}

// It would be posted as T-6.
TEST(Setup, AToolNumberBelow0IsRefusedUnlessItsToolHasIt) {
  // The tool brings its negative number along in the file. Changing its diameter from 6 to 5 must
  // therefore succeed first; only then is -6 tried, once on saving the edits and once on leaving
  // with OK under a new name. With 0 the same input goes through and becomes the second tool.
  WriteTempFile("old.csv", "Version: 5\nMILL,Old,FLAT,30,45,6,6,0,0,0,0,0,0,20,60,-5,0,0,0,CW,2,,NO,0\n");
  const std::string refused = "expect message Tool Number must not be less than 0.\n";
  Drive(
      "menu Load Tool Library\nfile old.csv\nexpect message 1 tools\nmenu Create/Select Tool\nclick \"Flat Mill\"\n"
      "type \"Diameter\" 5\npress Save Edits to Tool\nexpect message Editing\ntype \"Tool Number\" -6\n"
      "press Save Edits to Tool\n" +
      refused + "type \"Name\" New\npress OK\n" + refused +
      "type \"Tool Number\" 0\npress OK\nprint tools\nexpect tool 2 \"New\"\n");
}

TEST(Setup, EveryKindOfStockIsSavedAndCut) {
  struct Case {
    std::string steps;
    StockKind kind;
    BoundingBox box;
  };
  // The part fills 0 to 10, 0 to 10 and 0 to 5. A cylinder of radius 7 about its centre thus spans
  // 5 - 7 = -2 to 12 in Y and 2.5 - 7 = -4.5 to 9.5 in Z. The part cylinder has half the diagonal
  // of a 10 by 5 section, 5.59, plus 0.1: 5 - 5.69 = -0.69.
  const Case cases[] = {
      {"menu Stock > Box Stock\ntype \"Zc\" 1\n", StockKind::Box, {{0, 0, 1}, {10, 10, 6}}},
      {"menu Stock > Cylinder Stock\ntype 1441 7\n", StockKind::Cylinder, {{0, -2, -4.5}, {10, 12, 9.5}}},
      {"menu Part Box Stock\ntype 1005 2\n", StockKind::PartBox, {{0, -2, 0}, {10, 12, 5}}},
      {"menu Part Cylinder Stock\nclick \"Y\"\n", StockKind::PartCylinder, {{-0.69, 0, -3.19}, {10.69, 10, 8.19}}},
      {"menu Part Offset Stock\n", StockKind::PartOffset, {{-0.5, -0.5, 0}, {10.5, 10.5, 5.5}}},
      {"command 33032\nmenu Regions Stock\ntype 1228 7\n", StockKind::Regions, {{2, 2, -7}, {8, 8, 5}}},
      {"menu Toolpath Box Stock\ntype 1004 1\n", StockKind::ToolpathBox, {}}};
  // One session goes through all the kinds, so each dialog opens on the stock that the case before
  // it left. The toolpaths are generated first because the last kind is measured from them.
  std::string script = OpenBlock() + "menu Generate All\n";
  for (const Case &each : cases) {
    script += each.steps + "press OK\nmenu Save As\nfile kind" + std::to_string(static_cast<int>(each.kind)) + "\n";
  }
  Drive(script);
  // The simulation below runs in the test's own process, not in the driven program, so the table
  // is filled here before the first operation is simulated.
  CutSim_FillHostTable();
  for (const Case &each : cases) {
    SCOPED_TRACE(each.steps);
    CLumDoc doc;
    ASSERT_OK(doc.OpenPath(TempPath("kind" + std::to_string(static_cast<int>(each.kind)) + ".qxp")));
    EXPECT_EQ(doc.GetStock()->kind, each.kind);
    // The toolpath box has no expected extent in the table; for it only the kind and the cut are
    // checked.
    if (bbox_IsValid(each.box)) {
      EXPECT_LT(Length(doc.GetStock()->box.min - each.box.min) + Length(doc.GetStock()->box.max - each.box.max), 0.1);
    }
    MopRecord &op = *doc.GetOperationRing().front();
    EXPECT_OK(doc.simulation.SimulateOperation(op));
    EXPECT_TRUE(mop_HasStockState(op));
  }
}

// A bar of which the user knows what he has typed, and the part that it is for.
struct KnownBar {
  BoundingBox part{{0, 0, 0}, {10, 10, 5}};
  // An empty value means that the user never typed it, and LeastBar then falls back on the part.
  // The start is kept for each axis separately, whereas length and radius are shared by both.
  std::optional<double> start[2], length, radius;  // when it lies along X, and along Y
};

std::string Type(int field, double value) {
  return "type " + std::to_string(field) + " " + std::to_string(value) + "\n";
}

// Returns the steps that change the part and makes the same change to the model, so both must be
// altered together. In one case of four nothing happens.
std::string ChangePart(Random &random, KnownBar &bar) {
  const int way = random.Int(-40, 40);
  const double factor = random.Chance() ? 2 : 0.5;
  switch (random.Int(0, 3)) {
    case 0:
      // Only the part moves. What was typed for the bar stays, so the bar may have to grow to
      // reach the part again.
      bar.part = {bar.part.min + kAxisX * way, bar.part.max + kAxisX * way};
      return "menu Select > All\nmenu Edit > Translate Selection\n" + Type(1351, way) + "press OK\n";
    case 1:
      // Scaling is about the origin: a part from 10 to 20 goes to 5 to 10 with a factor of 0.5.
      // The factor is positive, so min and max keep their order.
      bar.part = {bar.part.min * factor, bar.part.max * factor};
      return "menu Select > All\nmenu Edit > Scale Selection\nclick 1048\n" + Type(1287, factor) + "press OK\n";
    case 2:  // everything moves
      // The dialog takes the new origin, hence the opposite sign: an origin at -12 moves
      // everything by +12. The shift is along Y, so a start typed for a bar along X is not
      // touched.
      bar.part = {bar.part.min + kAxisY * way, bar.part.max + kAxisY * way};
      if (bar.start[1]) *bar.start[1] += way;
      return "menu Locate all Geometry in part\n" + Type(1347, -way) + "press OK\n";
    default: return {};
  }
}

std::string TypeOneValue(Random &random, int axis, KnownBar &bar) {
  // The start has a field for each axis, 1477 for X and 1479 for Y; length and radius have one
  // each.
  const int field[] = {1442, 1441, 1477 + 2 * axis}, which = random.Int(0, 2);
  // A start is a multiple of 10 from -30 to 30; a length or radius is 5, 10, 20 or 40.
  const double value = which == 2 ? 10 * random.Int(-3, 3) : 5 << random.Int(0, 3);  // often just what is shown
  (which == 0 ? bar.length : which == 1 ? bar.radius : bar.start[axis]) = value;
  return Type(field[which], value);
}

// Length, radius and start of the smallest one about the axis that holds the part, and what is known.
std::vector<double> LeastBar(int axis, const KnownBar &bar) {
  const auto &[low, high] = bar.part;
  // A typed length counts from the typed start, even if that lies inside the part. For a part from
  // 0 to 10, a start of 5 and a length of 20 give an end at 25; the bar must also reach back to 0,
  // so it becomes 25 long.
  const double from = bar.start[axis].value_or(low[axis]), to = bar.length ? from + *bar.length : high[axis];
  Vec3 start;
  start[axis] = std::min(from, low[axis]);
  // The radius must reach the corner of the part farthest from the axis. The block from 0 to 10
  // and 0 to 5 needs hypot(10, 5) = 11.18, and a typed radius counts only when it is larger.
  const double reach = std::hypot(std::max(-low[1 - axis], high[1 - axis]), std::max(-low.z, high.z));
  return {std::max(to, high[axis]) - start[axis], std::max(reach, bar.radius.value_or(0)), start.x, start.y, start.z};
}

TEST(Setup, ABarOnTheAxisHoldsThePartAndAllThatWasTyped) {
  Random random;
  KnownBar accepted;
  int acceptedAxis = 0;
  std::string script = OpenBlock();
  std::vector<double> expected, shown;
  for (int i = 0; i < Trials(20); ++i) {
    script += ChangePart(random, accepted) + "menu Stock > Cylinder Stock\n";
    // The dialog's changes go to a copy, which replaces the accepted state only after OK. Cancel
    // must leave no trace in the next round.
    KnownBar bar = accepted;
    int axis = acceptedAxis;
    // There is at least one click on an axis, and the fields are printed only after it. A value
    // typed before the click belongs to the axis chosen until then.
    for (int clicks = random.Int(1, 4); clicks > 0; --clicks) {
      if (random.Chance()) script += TypeOneValue(random, axis, bar);
      axis = random.Int(0, 1);
      script += axis == 0 ? "click \"X\"\n" : "click \"Y\"\n";
      // The ids must stay in the order in which LeastBar returns its values, since the two lists
      // are compared place by place.
      for (const char *field : {"1442", "1441", "1477", "1479", "1480"}) script += "print " + std::string(field) + "\n";
      std::ranges::copy(LeastBar(axis, bar), std::back_inserter(expected));
    }
    // Nothing is printed after this value, so it is checked only through later dialogs, and only
    // if it was accepted.
    if (random.Chance()) script += TypeOneValue(random, axis, bar);
    const bool accepts = random.Chance(0.7);
    script += accepts ? "press OK\n" : "press Cancel\n";
    if (accepts) std::tie(accepted, acceptedAxis) = std::pair(bar, axis);
  }
  const std::string printed = Drive(script);
  const std::regex field("14\\d\\d (\\S+)");
  for (std::sregex_iterator found(printed.begin(), printed.end(), field), end; found != end; ++found) {
    shown.push_back(std::stod(found->str(1)));
  }
  // Pointwise also fails when the lists differ in length, so a missing print can't go unnoticed.
  // The script is shown because the steps are random.
  EXPECT_THAT(shown, testing::Pointwise(testing::DoubleNear(0.01), expected)) << script;
}

// The words of one axis in the program of all operations, and the heights that they leave of the stock.
struct Machined {
  std::map<char, std::vector<double>> words;
  std::vector<float> heights;
};

// Recomputes, posts and simulates the document as it stands. The results are copied out, so a
// second call on the same document doesn't change the first one's.
Machined Machine(CLumDoc &doc) {
  Machined result;
  EXPECT_OK(doc.mopMan.RecomputeAll().status);
  doc.settings.postProcessor = "IsoMill-mm";
  doc.settings.outputFolder = TempPath("");
  EXPECT_OK(doc.postMan.RunPost(mop_SelectAll(doc.GetOperationRing()), {}));
  const std::string program = ReadFile(doc.setup.lastProgram);
  // Words are taken only with a decimal point, and for each axis in program order, which lets two
  // programs be compared word by word.
  const std::regex word("([XYZ])(-?\\d*\\.\\d*)");
  for (std::sregex_iterator found(program.begin(), program.end(), word), end; found != end; ++found) {
    result.words[found->str(1)[0]].push_back(std::stod(found->str(2)));
  }
  EXPECT_OK(doc.simulation.SimulateUpTo(*doc.GetOperationRing().back()));
  result.heights = doc.GetStock()->SimulatedMap()->heights;
  return result;
}

TEST(Setup, TheProgramFollowsTheMcsAndTheCutStays) {
  // The first visit is cancelled, and the 0 read on the second proves that its origin was dropped.
  Drive(OpenBlock() +
        "command 33192\nclick \"Set to Part Box\"\npress Cancel\n"
        "command 33192\nprint 1347\nexpect 1347 0\n"
        "click \"Set to Stock Box\"\nclick \"South West\"\npress OK\nmenu File > Save\n");
  CutSim_FillHostTable();
  CLumDoc doc({.installFolder = SourcePath("") + "/"});
  ASSERT_OK(doc.OpenPath(TempPath("block.qxp")));
  ASSERT_EQ(ring_Count(doc.GetOperationRing()), 2);
  // The operation that sets the origin is taken out for the first run and kept alive here until it
  // goes back in for the second.
  Owned<MopRecord> setMcs = doc.RemoveOperation(doc.GetOperationRing().back().get());
  const Machined before = Machine(doc);
  doc.InsertOperationAfter(nullptr, std::move(setMcs));
  const Machined after = Machine(doc);
  for (const auto &[axis, corner] : {std::pair('X', -1), {'Y', -1}, {'Z', 6}}) {
    std::vector<double> expected = before.words.at(axis);
    // With the origin at the corner -1, -1, 6 of the stock, X3 must become X4 and Z6 must become
    // Z0.
    for (double &value : expected) value -= corner;
    EXPECT_THAT(after.words.at(axis), testing::Pointwise(testing::DoubleNear(1e-9), expected)) << axis;
  }
  // Something must have been cut below 5, or the comparison that follows could pass with two
  // untouched stocks.
  EXPECT_LT(std::ranges::min(before.heights), 5);
  EXPECT_THAT(after.heights, testing::Pointwise(testing::FloatNear(1e-4F), before.heights));
}

}  // namespace
