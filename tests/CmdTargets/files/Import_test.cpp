/*
 * Checks what becomes of a part when mesh, solid and drawing files, stocks, region files and
 * knowledge bases are read into it or written from it. Tests write bytes to a temporary file or
 * fill an ImportedPart, hand them to CFileMan or CRegionMan, and then look at the PartModel that
 * both managers work on. What the user is told is read through User, whose TakeMessages also
 * empties the list. Joining curves and leaving out doubles are tested with random outlines whose
 * pieces are shuffled and reversed.
 */
#include <gmock/gmock.h>

#include "CmdTargets/files/FileMan.h"
#include "CmdTargets/files/RegionMan.h"
#include "CmdTargets/part/SamplePart.h"
#include "Interfaces/cadfiles.h"
#include "Interfaces/drawingfiles.h"
#include "Interfaces/writers.h"
#include "cfiles/base/host/host.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/cad/CADTrace.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "kits/documents/writers.h"
#include "kits/transmit/TransmitBodies.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

const BoundingBox kBox{{1, 2, 3}, {4, 6, 8}};

// The part is filled from the sample before a test starts, so a test can see what an import
// replaces. Both managers are constructed from part, which therefore has to be declared before
// them.
class Import : public testing::Test {
 protected:
  Import() { FillSamplePart(part); }
  // The ending of the name decides how the bytes are read. By default the import takes the place
  // of what the part held; .operations = false or .geometry = false keeps that group beside the
  // new data.
  Status Open(std::string_view name, const std::string &bytes, Overwrite overwrite = {}) {
    return files.OpenPart(WriteTempFile(name, bytes), overwrite, completeness);
  }

  User user;
  PartModel part;
  CFileMan files{part};
  CRegionMan regions{part};
  Completeness completeness{};
  ObjectList added;
};

TEST_F(Import, NewGeometryUnderOldOperationsLeavesThemOutOfDate) {
  // The operations stay, but the stock and the regions they were set up on go with the old
  // geometry. So the first one must have no traces left and count as out of date.
  ASSERT_OK(Open("box.Stl", BinaryStlOf(BoxSoup(kBox)), {.operations = false}));
  EXPECT_EQ(part.GetGeometryBoundingBox(), kBox);
  EXPECT_EQ(part.GetStock(), nullptr);
  EXPECT_EQ(part.layerMan.GetCount(), 1);
  const MopRecord &slot = *part.GetOperationRing().front();
  EXPECT_TRUE(slot.regions->traces.empty() && mop_GetOutdatedParts(slot));
  ASSERT_OK(Open("box.sla", AsciiStlOf(BoxSoup(kBox))));
  EXPECT_TRUE(part.GetOperationRing().empty());
  EXPECT_EQ(user.TakeMessages(), "");
}

// For the knowledge base all that was set up on it keeps its size, too.
TEST_F(Import, AStepFileComesInEitherUnit) {
  // The cube is written in millimetres, and 50.8 / 25.4 = 2, so a part in inches gets a side of 2.
  part.settings.modelUnits = UnitMode::Inch;
  ASSERT_OK(Open("cube.stp", StepCube(50.8)));
  const std::string base = TempPath("base.qkb");
  ASSERT_OK(files.SaveKnowledgeBase(base));
  EXPECT_TRUE(IsNear(part.GetPartBox().max, {2, 2, 2}));
  Owned<StockRecord> stock;
  ASSERT_OK(files.ReadStock(TempPath("cube.stp"), stock));
  part.simulation.SetStock(std::move(stock));
  part.csysMan.AddCsys({.name = "Vice", .frame = {{1, 2, 3}}});
  part.machine.primaryCentre = {0, 1, 2};
  part.setup.axisIsSetUp = true;
  part.GetDefaults().clearance = {.clearanceMode = ClearanceMode::AboveStock, .stockOffset = 2};

  PartModel metric;
  FillSamplePart(metric);
  ASSERT_OK(CFileMan(metric).SaveKnowledgeBase(TempPath("metric.qkb")));
  // Turns the inch part to millimetres by multiplying its lengths by 25.4: the offset of 2 becomes
  // 50.8 and the origin {1, 2, 3} becomes {25.4, 50.8, 76.2}. This goes through while the part has
  // no operations.
  ASSERT_OK(files.LoadKnowledgeBase(TempPath("metric.qkb")));
  EXPECT_TRUE(part.IsMetric() && part.GetStock()->metric);
  EXPECT_TRUE(IsNear(part.GetPartBox().max, {50.8, 50.8, 50.8}));
  EXPECT_TRUE(IsNear(part.GetStock()->box.max, {50.8, 50.8, 50.8}));
  EXPECT_TRUE(IsNear(part.GetStock()->mesh->box.max, {50.8, 50.8, 50.8}));
  EXPECT_TRUE(IsNear(part.csysMan.GetCsysAt(0)->frame.origin, {25.4, 50.8, 76.2}));
  EXPECT_TRUE(IsNear(part.machine.primaryCentre, {0, 25.4, 50.8}));
  EXPECT_EQ(part.GetDefaults().clearance.clearanceMode, ClearanceMode::AboveStock);
  EXPECT_DOUBLE_EQ(part.GetDefaults().clearance.stockOffset, 50.8);
  EXPECT_EQ(files.LoadKnowledgeBase(base), Status::UnitsMismatch);  // it has operations now
}

TEST_F(Import, AFileThatFailsChangesNothing) {
  // Each case is a name, the content and a piece of the expected message. The binary STL of a box
  // has 12 facets, or 84 + 12 * 50 = 684 bytes, so 300 bytes end within the fifth one. In lost.stp
  // the misspelt entity costs the cube all six faces, which is a failure and not just an
  // incomplete part.
  const std::tuple<const char *, std::string, const char *> cases[] = {
      {"none.stl", BinaryStlOf({}), "no triangles"},
      {"none.stl", "solid a\nendsolid a\n", "no triangles"},
      {"none.wrl", "#VRML V2.0 utf8\n", "no triangles"},
      {"none.raw", "name\n", "no triangles"},
      {"cut.stl", BinaryStlOf(BoxSoup(kBox)).substr(0, 300), ""},
      {"cut.stp", StepCube(10).substr(0, 2000), "The file is cut short or damaged."},
      {"cut.igs", IgesFileOf(2, "MM", {IgesPatch({}, {4, 2})}).substr(0, 500), "The file is cut short or damaged."},
      {"letter.stp", "Dear Sir or Madam,\n", "Invalid File Format"},
      {"letter.igs", "Dear Sir or Madam,\n", "Invalid File Format"},
      {"bare.igs", IgesFileOf(2, "MM", {}), "Nothing to read"},
      {"lost.stp", Replaced(StepCube(10), "PLANE(", "PLAN("), "6 faces missing"},
      {"old.3dm", "3D Geometry File Format        1", "in a version from 2 to 8"},
      {"box.xyz", "", "Bad file type supplied!"}};
  part.SetModified(false);
  for (const auto &[name, bytes, why] : cases) {
    EXPECT_NE(Open(name, bytes), Status::Ok) << name;
    EXPECT_EQ(user.messages.size(), 1);
    EXPECT_THAT(user.TakeMessages(), HasSubstr(why));
  }
  EXPECT_FALSE(part.IsModified());
}

TEST_F(Import, WhatMayBeMissingIsTold) {
  const std::string text = AsciiStlOf(BoxSoup(kBox));
  // Half of a text STL still opens, with the facets up to the cut, whereas a binary one that is
  // cut short is refused.
  ASSERT_OK(Open("cut.stl", text.substr(0, text.size() / 2)));
  EXPECT_EQ(completeness, Completeness::Incomplete);
  EXPECT_EQ(user.TakeMessages(), "The file is incomplete; parts of the model may be missing.\n");
  ASSERT_OK(Open("moved.wrl",
                 "#VRML V2.0 utf8\nTransform { translation 5 0 0 children Shape { geometry IndexedFaceSet {\n"
                 "coord Coordinate { point [0 0 0, 1 0 0, 0 1 0] } coordIndex [0 1 2 -1] } } }\n"));
  EXPECT_EQ(completeness, Completeness::Incomplete);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("were ignored"));
  ASSERT_OK(Open("flipped.stl", BinaryStlOf(BoxSoup({{}, {2e6, 5, 5}}))));
  EXPECT_EQ(completeness, Completeness::Incomplete);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("longer than a kilometre"));
  ASSERT_OK(Open("long.dxf", "0\nSECTION\n2\nENTITIES\n0\nLINE\n10\n0\n20\n0\n11\n2e6\n21\n0\n0\nENDSEC\n0\nEOF\n"));
  EXPECT_THAT(user.TakeMessages(), HasSubstr("longer than a kilometre"));
}

// A scan is good all the same, and a stock may have holes.
TEST_F(Import, HolesOfAPartAreOnlyRemarkedOn) {
  Soup scan = SphereSoup(20, 5000);
  // Cuts a cap off the sphere of radius 20 at a height of about 18. That leaves one connected
  // hole, which is remarked on as one missing face.
  std::erase_if(scan, [](const Triangle &corners) { return corners[0].z > 18; });
  const std::string path = WriteTempFile("scan.stl", BinaryStlOf(scan));
  RemarkCollector heard;
  ASSERT_OK(files.OpenPart(path, {}, completeness));
  EXPECT_EQ(remarks_Text(heard.remarks), "1 faces missing");
  EXPECT_EQ(completeness, Completeness::Whole);
  // Otherwise the first remark would turn up again in the last check. The user's messages are not
  // cleared, so that check covers both readings.
  heard.remarks.clear();
  Owned<StockRecord> stock;
  ASSERT_OK(files.ReadStock(path, stock));
  EXPECT_EQ(remarks_Text(heard.remarks) + user.TakeMessages(), "");
}

// A batch goes on after what is only information.
TEST_F(Import, SheetsBesideASolidStayOut) {
  TransmitWriter data;
  // These lengths are in metres, so the box is 50 mm long. The sheet reaches out to x = 132 mm and
  // would show in the bounding box if it came in.
  const int box = transmit_AddBox(data, {}, {0.05, 0.02, 0.01}),
            sheet = transmit_AddTriangle(data, {{{}, {0.132, 0, 0}, {0, 0.05, 0}}}),
            root = transmit_AddPartition(data, {box, sheet});
  const std::string partition = Wrapped(data.Write({.form = TransmitForm::BigEndian, .root = root}));
  MessageIcon icon = MessageIcon::Error;
  // The handler in place so far is captured before the new one is assigned, so show reaches that
  // one and doesn't call this lambda again.
  host_Table().showMessage = [&, show = host_Table().showMessage](const UserMessage &message) {
    icon = message.icon;
    return show(message);
  };
  ASSERT_OK(Open("a.sldprt", PackedFileOf({{"Contents/Config-0-Partition", partition}})));
  EXPECT_EQ(completeness, Completeness::Whole);
  EXPECT_NEAR(part.GetGeometryBoundingBox().max.x, 50, 1e-3);
  EXPECT_EQ(icon, MessageIcon::Information);
  EXPECT_EQ(user.TakeMessages(), "Surfaces that are not part of a solid were left out: 1\n");
}

TEST_F(Import, AttributesFollowTheirCurvesThroughTheJoining) {
  // Attributes belong to curves by their position in the list. The two lines meet at {30, 0, 0}
  // and become one curve that keeps the name First, while the circle must keep its own name and
  // level although the list gets shorter.
  ImportedPart imported{
      .curves = ListOf(Circle({}, 5), Polyline({{20, 0, 0}, {30, 0, 0}}), Polyline({{30, 0, 0}, {30, 9, 0}})),
      .curveAttributes = {{.level = 7, .name = "Hole"}, {.name = "First"}, {.name = "Second"}}};
  ASSERT_OK(files.InstallImport(std::move(imported), {}));
  ASSERT_EQ(part.GetCurveCount(), 2);
  for (const MGraphic *curve : part.database.GetObjects(kAllCurves)) {
    const bool isCircle = curve->GetKindFlags() & kKindCircle;
    EXPECT_EQ(curve->name, isCircle ? "Hole" : "First");
    EXPECT_EQ(curve->layer->record->name, isCircle ? "Level 7" : "Default");
  }
}

// Outlines as loose pieces, some drawn twice, also in two halves, and some copied to another layer, whole or one side
// of them.
TEST_F(Import, WhatIsDrawnTwiceComesInOnceOnEachLayer) {
  Random random;
  for (int trial = Trials(100); trial > 0; --trial) {
    std::vector<std::pair<Owned<Trace>, int>> pieces;
    std::map<std::string, std::vector<double>> lengths;  // by layer
    int doubles = 0;
    // Puts a side on a layer once and, at random, a second time: whole, or as two lines that meet
    // at 30% of its length. A whole copy counts as one double, the two lines count as two.
    const auto draw = [&](const Trace &piece, int level) {
      const auto add = [&](Owned<Trace> drawn) {
        if (random.Chance()) ring_Reverse(*drawn);
        pieces.emplace_back(std::move(drawn), level);
      };
      add(trace_Copy(piece));
      if (random.Chance()) return;
      const TraceElement side = *trace_Elements(piece);
      const Vec3 within = Lerp(side.Start(), side.End(), 0.3);
      // Polyline draws straight lines, so a curved side can only be doubled whole.
      const bool inHalves = !side.IsCurved() && random.Chance();
      if (inHalves) add(Polyline({side.Start(), within}));
      add(inHalves ? Polyline({within, side.End()}) : trace_Copy(piece));
      doubles += inHalves ? 2 : 1;
    };
    double slack = 1e-6;
    for (int i = random.Int(1, 4); i > 0; --i) {
      const Owned<Trace> outline = RandomLoop(random, 6, {25.0 * i, 0, 0}, 10);
      const TraceList sides = CADTrace_Explode(*outline);
      const bool hasGaps = random.Chance();
      if (hasGaps) slack = 0.01;
      for (const TraceListNode &side : sides) {
        // Moves the end of a side by up to 0.0009, which must still be joined. Doubles are copied
        // from the moved side later and match it exactly, but the expected length is that of the
        // unmoved outline, hence the wider slack.
        if (hasGaps) side.trace->back().position += random.Real(0, 0.0009) * InXY(random.Direction());
      }
      lengths["Level 1"].push_back(trace_GetLength(*outline));
      for (const TraceListNode &side : sides) draw(*side.trace, 1);
      // Each of the two sides is there by itself already, so this one piece makes two doubles. It
      // is left to outlines without gaps, whose sides still meet exactly.
      if (!hasGaps && random.Chance()) {  // and its first two sides once more as one
        Owned<Trace> both = trace_Copy(*sides.head->trace);
        trace_Join(trace_Copy(*sides.head->next->trace), both);
        pieces.emplace_back(std::move(both), 1);
        doubles += 2;
      }
      // Being on level 2 doesn't make a piece a double of one on level 1. A single side that is
      // copied there must come out as a curve of its own, with just its own length.
      if (random.Chance()) {
        lengths["Level 2"].push_back(trace_GetLength(*outline));
        for (const TraceListNode &side : sides) draw(*side.trace, 2);
      } else if (random.Chance()) {
        lengths["Level 2"].push_back(trace_GetLength(*sides.head->trace));
        draw(*sides.head->trace, 2);
      }
    }
    ImportedPart imported;
    while (!pieces.empty()) {
      // Takes the pieces in random order. Trace and level come from the same entry, which keeps
      // curves and curveAttributes in step.
      std::swap(pieces[random.Int(0, std::ssize(pieces) - 1)], pieces.back());
      trace_AppendToList(std::move(pieces.back().first), imported.curves);
      imported.curveAttributes.push_back({.level = pieces.back().second});
      pieces.pop_back();
    }
    ASSERT_OK(files.InstallImport(std::move(imported), {}));
    std::map<std::string, std::vector<double>> found;
    for (const MGraphic *curve : part.database.GetObjects(kAllCurves)) {
      found[curve->layer->record->name].push_back(trace_GetLength(*curve->GetTrace()));
    }
    for (auto &[layer, expected] : lengths) {
      // The order of the curves is not fixed, so both lists are sorted and compared pair by pair.
      // A missing layer gives an empty list and fails by its size.
      std::ranges::sort(expected);
      std::ranges::sort(found[layer]);
      EXPECT_THAT(found[layer], testing::Pointwise(testing::DoubleNear(slack), expected)) << layer;
    }
    const std::string told = "Lines and arcs that were drawn twice were left out: " + std::to_string(doubles) + "\n";
    EXPECT_EQ(user.TakeMessages(), doubles > 0 ? told : "");
  }
}

// Each needs the line between them, or one would stay open. Plates in a row and in a square, a step along the edge of
// one, two plates beside the long side of a third, and a whole sheet of them.
TEST_F(Import, OutlinesSideBySideKeepTheirSharedLine) {
  // Neighbours each draw their common side, so it is there twice, or a long side lies over two
  // short ones. In the fourth sheet the third plate has a side at x = 40 from 0 to 50, and the two
  // plates on its left have theirs from 0 to 30 and from 30 to 50.
  std::vector<std::vector<BoundingBox>> sheets = {
      {{{}, {40, 30, 0}}, {{40, 0, 0}, {80, 30, 0}}, {{80, 0, 0}, {130, 30, 0}}},
      {{{}, {40, 30, 0}}, {{40, 0, 0}, {90, 30, 0}}, {{0, 30, 0}, {40, 50, 0}}, {{40, 30, 0}, {90, 50, 0}}},
      {{{}, {40, 30, 0}}, {{30, 0, 0}, {40, 30, 0}}},
      {{{}, {40, 30, 0}}, {{0, 30, 0}, {40, 50, 0}}, {{40, 0, 0}, {60, 50, 0}}, {{60, 0, 0}, {90, 50, 0}}},
      {},
  };
  for (int i = 0; i < 30; ++i) {
    // Six rows of five: plate 7 starts at {60 * 2, 40 * 1}, which is {120, 40}.
    const Vec3 corner{60.0 * (i % 5), 40.0 * (i / 5), 0};
    sheets.back().push_back({corner, corner + Vec3{60, 40, 0}});
  }
  Random random;
  for (int trial = Trials(100); trial > 0; --trial) {
    SCOPED_TRACE(trial);
    std::vector<Owned<Trace>> lines;
    std::vector<double> expected, found;
    for (const BoundingBox &plate : sheets[trial % sheets.size()]) {
      const Owned<Trace> outline = Rectangle(plate.min, plate.max);
      const Vec3 size = bbox_Size(plate);
      // A plate is recognised by its area, 1200 for 40 by 30. An outline that went round two
      // plates would give their sum.
      expected.push_back(size.x * size.y);
      for (const TraceListNode &side : CADTrace_Explode(*outline)) {
        lines.push_back(trace_Copy(*side.trace));
        if (random.Chance()) ring_Reverse(*lines.back());
      }
    }
    ImportedPart imported;
    while (!lines.empty()) {
      std::swap(lines[random.Int(0, std::ssize(lines) - 1)], lines.back());
      trace_AppendToList(std::move(lines.back()), imported.curves);
      lines.pop_back();
    }
    ASSERT_OK(files.InstallImport(std::move(imported), {}));
    for (const MGraphic *curve : part.database.GetObjects(kAllCurves)) {
      double area = 0;
      EXPECT_TRUE(trace_IsClosed(*curve->GetTrace()));
      EXPECT_OK(trace_GetArea(*curve->GetTrace(), area));
      found.push_back(area);
    }
    EXPECT_THAT(found, testing::UnorderedPointwise(testing::DoubleNear(1e-6), expected));
    EXPECT_EQ(user.TakeMessages(), "");
  }
}

TEST_F(Import, ADrawingWithoutAUnitIsInThatOfNewParts) {
  OdDbDatabase drawing{.modelSpace = {{}, {{OdDbLine{{}, {30, 0, 0}}}}}};
  for (const UnitMode units : kUnitModes) {
    for (const std::optional<bool> metric : {std::optional<bool>(), std::optional(true), std::optional(false)}) {
      SCOPED_TRACE(testing::Message() << int(units) << " " << (metric ? int(*metric) : -1));
      drawing.metric = metric;
      const std::string path = WriteTempFile("line.dxf", DxfOf(drawing));
      Settings settings;
      settings.modelUnits = units;
      PartModel fresh(settings);
      // ImportCurves adds to a part and leaves its unit alone, so a metric drawing is refused by a
      // part in inches and no curve comes in. OpenPart takes over the unit of the drawing, or
      // keeps that of the settings if there is none, so the number stays 30 in each case.
      const bool fits = !metric || UnitModeOf(*metric) == units;
      EXPECT_EQ(CRegionMan(fresh).ImportCurves(path, added), fits ? Status::Ok : Status::UnitsMismatch);
      EXPECT_EQ(fresh.GetCurveCount(), fits);
      user.TakeMessages();
      ASSERT_OK(CFileMan(fresh).OpenPart(path, {}, completeness));
      EXPECT_EQ(fresh.GetUnitMode(), metric ? UnitModeOf(*metric) : units);
      EXPECT_NEAR(fresh.GetGeometryBoundingBox().max.x, 30, 1e-9);
    }
  }
}

TEST_F(Import, TheUnitThatADrawingWasConvertedFromIsTold) {
  // The header names the unit by its number, here 5 for centimetres and 6 for metres. Unless told
  // otherwise the drawing is a circle of radius 10.
  const auto drawingIn = [](int units, const std::vector<std::string> &groups = {"0 CIRCLE", "40 10"}) {
    const std::string header = "0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n" + std::to_string(units) + "\n0\nENDSEC\n";
    return WriteTempFile("drawing.dxf", header + DxfOfGroups(groups));
  };
  ASSERT_OK(files.OpenPart(drawingIn(5), {}, completeness));
  EXPECT_EQ(completeness, Completeness::Whole);
  EXPECT_NEAR(part.GetGeometryBoundingBox().max.x, 100, 1e-6);
  EXPECT_EQ(user.TakeMessages(), "The drawing is in centimetres.  Its lengths were converted to millimetres.\n");
  ASSERT_OK(regions.ImportCurves(drawingIn(6), added));
  EXPECT_EQ(part.GetCurveCount(), 2);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("more than 10 m long"));
  EXPECT_EQ(regions.ImportCurves(drawingIn(2), added), Status::UnitsMismatch);
  user.TakeMessages();
  for (const int length : {9, 35}) {  // of a stock that the model space doesn't show
    const std::string corner = std::to_string(length);
    // The group 67 with the value 1 puts the face on a layout. A stock is read from there, but a
    // part is not: the last check wants a failure that mentions the layout.
    const std::vector<std::string> onLayout = {"0 3DFACE",     "67 1", "10 0", "20 0",         "30 0",
                                               "11 " + corner, "21 0", "31 0", "12 " + corner, "22 8",
                                               "32 0",         "13 0", "23 8", "33 3"};
    Owned<StockRecord> stock;
    ASSERT_OK(files.ReadStock(drawingIn(6, onLayout), stock));
    // A length of 9 is converted to 9000 mm. A length of 35 would be 35 m, which is over 10 m, so
    // the number stays 35 and the user is told.
    EXPECT_NEAR(stock->box.max.x, length > 10 ? length : 1000 * length, 1e-6);
    EXPECT_THAT(user.TakeMessages(), HasSubstr(length > 10 ? "more than 10 m long" : "converted to millimetres"));
  }
  const std::string onLayout = DxfOfGroups({"0 CIRCLE", "67 1", "40 10"});
  EXPECT_NE(Open("layout.dxf", onLayout), Status::Ok);
  EXPECT_THAT(user.TakeMessages(), AllOf(HasSubstr("layout"), Not(HasSubstr("Nothing to read"))));
}

TEST_F(Import, StockAndCurvesGoOutAndComeBack) {
  ASSERT_OK(files.ExportPartStl(TempPath("part.stl"), CFileMan::StlForm::Binary));
  Owned<StockRecord> stock;
  ASSERT_OK(files.ReadStock(TempPath("part.stl"), stock));
  EXPECT_EQ(stock->kind, StockKind::Import);
  EXPECT_EQ(stock->box, (BoundingBox{{}, {100, 60, 10}}));
  // Both spellings can be written, but of the two only the one in capitals can be read again.
  for (const char *name : {"curves.MRG", "curves.Mrg"}) ASSERT_OK(regions.ExportRegions(TempPath(name)));
  EXPECT_EQ(regions.ImportCurves(TempPath("curves.Mrg"), added), Status::BadFileType);
  ASSERT_OK(regions.ImportCurves(TempPath("curves.MRG"), added));
  EXPECT_EQ(part.GetCurveCount(), 4);
  EXPECT_EQ(added.size(), 2);
  EXPECT_EQ(user.TakeMessages(), "");
}

TEST_F(Import, HiddenCurvesAreNotExported) {
  part.layerMan.AddLayer({.name = "Hidden", .current = true, .visible = false});
  part.database.AddTraces(ListOf(Circle({}, 5)));
  part.stockMode.Enter();  // which hides all layers for itself
  ASSERT_OK(regions.ExportRegions(TempPath("seen.mrg")));
  part.stockMode.Leave();
  ASSERT_OK(regions.ImportCurves(TempPath("seen.mrg"), added));
  // These are the two curves of the sample. A third would mean that the hidden circle was written;
  // a failed export, that the layers hidden by the stock mode were taken for the user's choice.
  EXPECT_EQ(added.size(), 2);
  for (const auto &layer : part.layerMan.GetLayers()) layer->record->visible = false;
  EXPECT_NE(regions.ExportRegions(TempPath("none.mrg")), Status::Ok);
  EXPECT_THAT(user.TakeMessages(), HasSubstr("hidden layers"));
}

TEST_F(Import, SeveralSurfacesGoIntoABinaryStlAsOneIfTheUserWants) {
  ASSERT_OK(Open("box.stl", BinaryStlOf(BoxSoup(kBox)), {.geometry = false}));
  // A binary STL has 80 bytes of header, 4 for the number of facets and 50 for each facet. Yes
  // merges both boxes into 84 + 24 * 50 = 1284 bytes; No writes two bodies with a head each, 2 *
  // 84 + 24 * 50 = 1368.
  constexpr int kHeadBytes = 84, kFacetBytes = 50, kTwoBoxes = 24;
  for (const Answer answer : {Answer::Yes, Answer::No}) {
    user.answers = {answer};
    ASSERT_OK(files.ExportPartStl(TempPath("part.stl"), CFileMan::StlForm::Binary));
    const std::string file = ReadFile(TempPath("part.stl"));
    const int bodies = answer == Answer::Yes ? 1 : 2;
    EXPECT_EQ(std::ssize(file), bodies * kHeadBytes + kTwoBoxes * kFacetBytes);
    // The count is stored with its lowest byte first, at offset 80, and both 24 and 12 fit into
    // that byte.
    EXPECT_EQ(file[kHeadBytes - 4], kTwoBoxes / bodies);
    EXPECT_THAT(user.TakeMessages(), HasSubstr("has 2 surfaces"));
  }
}

TEST_F(Import, AssociationsGiveRegionsToOperations) {
  // The later line for operation 3 replaces 3:=9. Words after a number are passed over, repeated
  // regions are kept, and 1:= gives an empty list. A line without a number in front or without :=
  // is skipped.
  const std::string text =
      "[RegionAssociations]\r\n3:=9\n:=5\n\n1:=\n3 cross-section := 2;,1(left),2\t1\n3 is the cross";
  InputFile file(text);
  RegionAssociations read;
  ASSERT_OK(regions_ReadAssociations(file, read));
  EXPECT_EQ(read, (RegionAssociations{{"1", {}}, {"3", {"2", "1", "2", "1"}}}));
  // Has to follow the comparison, because these calls write into read.
  ExpectSurvivesDamage(text, [&](InputFile &damaged) { return regions_ReadAssociations(damaged, read); });

  const MopRecord &cross = *part.GetOperationRing().back();
  // Each of these follows a good line, and still the whole file must fail. For instance, 1:=3 asks
  // for a region beyond the two curves of the sample.
  for (const std::string line :
       {"4:=1", "0:=1", "2:=1", "1:=3", "1:=0", "1-3:=1", "1:=1-2", "1:=1;2", "3 2:=1", "3 -:=1", "3:=1.5", "3:=1-"}) {
    EXPECT_NE(regions.ApplyRegionAssociations(WriteTempFile("a.txt", "[RegionAssociations]\n3:=1\n" + line)),
              Status::Ok);
  }
  ASSERT_OK(regions.ApplyRegionAssociations(WriteTempFile("a.txt", "[RegionAssociations]\n3:=2")));
  // Regions are counted from 1, so region 2 is the curve at index 1.
  EXPECT_EQ(cross.regions->traces, MopRegions{part.database.GetCurveAt(1)->GetTrace()});
  EXPECT_EQ(mop_GetOutdatedParts(cross), kMopRegionsChanged);
}

}  // namespace
