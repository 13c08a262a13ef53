/*
 * Tests that imported drawings come out with outlines anticlockwise and openings clockwise,
 * whichever way they were drawn. A Sheet collects random figures as pieces: Draw shifts, splits
 * and reverses them, while their names tell the expected direction and `closed` counts the closed
 * curves to expect. Import hands the pieces over shuffled and leaves the sheet empty, so it comes
 * once, after the drawing. ExpectRightWays installs the part and compares the signs of the areas
 * and the count. Two more tests check which side a profile asks about and that a region file keeps
 * its directions.
 */
#include "CmdTargets/files/DrawnDirections.h"

#include "CmdTargets/files/FileMan.h"
#include "CmdTargets/files/RegionMan.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/util.h"
#include "cfiles/cad/CADTrace.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/files.h"

namespace {

const std::string kOutline = "outline", kOpening = "opening", kOther = "other";

// Its curves are drawn in millimetres, and know by their names how they should run.
class Sheet {
 public:
  explicit Sheet(Random &source, double share = 0) : random(source), shareOfGaps(share) {}

  // In loose pieces, or in one whose ends may not quite meet; sometimes again on another layer. Gives whether it has a
  // gap that stays.
  bool Draw(const Trace &figure, const std::string &name) {
    const Owned<Trace> drawn = trace_Copy(figure);
    const bool hasGap = random.Chance(shareOfGaps) && OpenLastLine(*drawn);
    closed += !hasGap;
    layer = random.Int(1, 3);
    Put(*drawn, name);
    if (random.Chance(0.8)) return hasGap;
    // At most 0.034 along x and y, so about 0.048 in all, which is less than the smallest gap of
    // 0.1. The copy is still expected as a curve of its own.
    trace_Translate(*drawn, {random.Real(0.001, 0.034), random.Real(0.001, 0.034), 0});
    closed += !hasGap;
    ++layer;
    Put(*drawn, name);
    return hasGap;
  }
  void DrawLine(const std::vector<Vec3> &points) { Add(Polyline(points), kOther); }
  void DrawText(const Vec3 &place) {
    Add(Rectangle(place, place + Vec3{2, 3, 0}), kOther);
    pieces.back().second.isText = true;
  }

  // Within the radius, openings in it and parts in these. One with a gap that lies in another may be engraved.
  void DrawNested(const Vec3 &centre, double radius, int depth) {
    // Depth gives the meaning: even is an outline, odd an opening, and from 3 on nothing is put
    // inside.
    const bool isRound = random.Chance(0.4);
    Owned<Trace> figure = Circle({}, radius);
    if (!isRound) figure = RandomLoop(random, random.Int(7, 12), {}, radius, 0.3);
    trace_Translate(*figure, centre);
    const bool hasGap = Draw(*figure, depth % 2 == 0 ? kOutline : kOpening);
    if (depth >= 3) return;
    // Inside another figure an open curve bounds nothing, so its contents keep its parity: in an
    // open opening at depth 1 they are openings again, at depth 3.
    if (hasGap && depth > 0) return DrawIn(centre, 0.3 * radius, depth + 2);
    const int steps = isRound ? random.Int(0, 2) : 0;
    double stepRadius = radius;
    // The factors are 0.6 to 0.8, so two steps leave at least 0.36 of the radius, outside the 0.3
    // in which the contents lie.
    for (int i = 0; i < steps; ++i) Draw(*Circle(centre, stepRadius *= random.Real(0.6, 0.8)), kOpening);
    // A step in an outline is a hole, and what lies in it is a part again: depth 0 goes on at 2.
    // In an opening the steps change nothing, and depth 1 goes on at 2 as well.
    const bool isBored = steps > 0 && depth % 2 == 0;
    DrawIn(centre, 0.3 * radius, depth + 1 + isBored);
  }
  void DrawIn(const Vec3 &centre, double radius, int depth) {
    const double turn = random.Real(0, 6);
    if (radius > 1 && random.Chance(0.2)) return DrawKeyhole(centre, radius, depth);
    for (int i = random.Int(0, 3); i > 0; --i) {
      const Vec3 direction{std::cos(turn + 2.1 * i), std::sin(turn + 2.1 * i)};
      // Up to three, 2.1 radians apart. They reach 0.57 + 0.4 = 0.97 of the radius, and their
      // centres are about 0.98 apart against 0.8 for two radii, so circles of this size neither
      // touch nor leave the surrounding one.
      DrawNested(centre + 0.57 * radius * direction, 0.4 * radius, depth);
    }
  }

  ImportedPart Import(UnitMode units) {
    ImportedPart imported{.units = units};
    const double scale = units == UnitMode::Inch ? 1 / kMillimetresPerInch : 1;
    while (!pieces.empty()) {
      // Swapping a random piece to the back and taking it from there shuffles the order, while
      // curve and attributes are appended together and keep matching indexes.
      std::swap(pieces[random.Int(0, std::ssize(pieces) - 1)], pieces.back());
      for (TracePoint &point : *pieces.back().first) point.position *= scale;
      trace_AppendToList(std::move(pieces.back().first), imported.curves);
      imported.curveAttributes.push_back(std::move(pieces.back().second));
      pieces.pop_back();
    }
    return imported;
  }

  int closed = 0;

 private:
  // By more than what lies between copies, or these would be joined.
  bool OpenLastLine(Trace &loop) {
    const TraceElement last = trace_FindLastElement(0, loop);
    // At most 1.9 % of the length and half the last line: a loop of 100 with a last line of 20
    // opens by 0.1 to 1.9. Loops that end in an arc or a very short line stay closed, and Draw
    // counts them so.
    const double widest = std::min(0.019 * trace_GetLength(loop), trace_ElementLength(last) / 2);
    if (last.kind != ElementKind::Line || widest < 0.1) return false;
    loop.back().position += random.Magnitude(0.1, widest) * UnitOrZero(last.Start() - last.End());
    return true;
  }

  // The slot begins in the circle, and neither is trimmed. Round the middle of an opening the circle would be a step.
  void DrawKeyhole(const Vec3 &middle, double radius, int depth) {
    const std::string &name = depth % 2 == 0 ? kOutline : kOpening;
    // With a radius of 10 and the middle at x = 0, the circle reaches from -8 to 2 and the slot
    // from -3 to 6, so they overlap.
    const Vec3 centre = middle - Vec3{0.3 * radius, 0, 0};
    Draw(*Circle(centre, radius / 2), name);
    Draw(*Rectangle(centre - Vec3{0, radius / 5, 0}, centre + Vec3{0.9 * radius, radius / 5, 0}), name);
  }

  void Put(const Trace &figure, const std::string &name) {
    if (random.Chance()) {
      for (TraceListNode &piece : CADTrace_Explode(figure)) {
        if (!trace_IsClosed(*piece.trace)) Loosen(*piece.trace);
        Add(std::move(piece.trace), name);
      }
    } else if (trace_ElementAtNode(figure.used.head).kind == ElementKind::Line && random.Chance()) {
      Owned<Trace> open = trace_Copy(figure);
      open->back().position += random.Real(0, 0.0004) * InXY(random.Direction());
      Add(std::move(open), name);
    } else {
      Add(trace_Copy(figure), name);
    }
  }

  void Loosen(Trace &piece) {
    for (TracePoint *end : {&piece.front(), &piece.back()}) {
      // Two ends that met are then at most about 0.0009 apart, far below the gaps of OpenLastLine,
      // and are expected to be joined.
      end->position += random.Real(0, 0.00045) * InXY(random.Direction());
    }
  }

  void Add(Owned<Trace> piece, const std::string &name) {
    // The direction drawn must give no hint of the expected one.
    if (random.Chance()) ring_Reverse(*piece);
    pieces.emplace_back(std::move(piece), RhinoObjectInfo{.level = layer, .name = name});
  }

  Random &random;
  const double shareOfGaps;
  int layer = 1;
  std::vector<std::pair<Owned<Trace>, RhinoObjectInfo>> pieces;
};

class DrawnDirections : public testing::Test {
 protected:
  void ExpectRightWays(Sheet &sheet) {
    const UnitMode units = UnitModeOf(random.Chance());
    ASSERT_OK(files.InstallImport(sheet.Import(units), {}));
    user.TakeMessages();
    int closed = 0;
    for (const MGraphic *curve : part.database.GetObjects(kAllCurves)) {
      if (curve->name == kOther) continue;
      closed += trace_IsClosed(*curve->GetTrace());
      EXPECT_EQ(SignedArea(*curve->GetTrace()) > 0, curve->name == kOutline)
          << curve->name << " " << trace_GetTightBox(*curve->GetTrace());
    }
    // Catches contours left in pieces and gaps closed by mistake, which the signs alone could
    // miss.
    EXPECT_EQ(closed, sheet.closed);
  }

  Random random;
  User user;
  PartModel part;
  CFileMan files{part};
};

TEST_F(DrawnDirections, OutlinesRunAnticlockwiseAndOpeningsInThemClockwise) {
  for (int trial = Trials(200); trial > 0 && !HasFailure(); --trial) {
    SCOPED_TRACE(trial);
    Sheet sheet(random, 0.2);
    for (int i = random.Int(1, 3); i > 0; --i) sheet.DrawNested({250.0 * i, 0, 0}, 100, 0);
    // It overlaps the first in plan, but at z = 15, so it must count as an outline and not as
    // something inside.
    if (random.Chance()) sheet.DrawNested({270, 10, 15}, 90, 0);  // above the first
    sheet.DrawLine({{0, -140, 0}, {500, -140, 0}, {500, -130, 0}, {0, -130, 0}});
    sheet.Draw(*Circle({200, -135, 0}, 3), kOutline);  // between two lines that are no outline
    ExpectRightWays(sheet);
  }
}

TEST_F(DrawnDirections, FramesRoundTheSheetsAreNoParts) {
  for (int trial = Trials(100); trial > 0 && !HasFailure(); --trial) {
    SCOPED_TRACE(trial);
    Sheet sheet(random, 0.2);
    // More than the 440 by 317 that a frame with its second border takes, so the sheets don't
    // touch.
    const Vec3 step = random.Chance() ? Vec3{450, 0, 0} : Vec3{0, 330, 0};
    for (int i = random.Int(0, 2); i >= 0; --i) {
      const Vec3 at = i * step;
      sheet.DrawNested(at + Vec3{150, 150, 0}, 100, 0);
      // The frame is itself an outline, yet the part in it must not turn into an opening.
      sheet.Draw(*Rectangle(at, at + Vec3{420, 297, 0}), kOutline);
      if (random.Chance()) sheet.Draw(*Rectangle(at + Vec3{-10, -10, 0}, at + Vec3{430, 307, 0}), kOutline);
      sheet.DrawLine({at + Vec3{300, 0, 0}, at + Vec3{300, 40, 0}, at + Vec3{420, 40, 0}});
      for (double y = 10 * random.Int(0, 3); y > 0; y -= 10) {
        sheet.DrawLine({at + Vec3{420, y, 0}, at + Vec3{300, y, 0}});
      }
      sheet.DrawText(at + Vec3{310, 12, 0});
    }
    if (random.Chance()) sheet.DrawLine({{-2000, 900, 0}, {-2003, 900, 0}});  // forgotten far away
    if (random.Chance()) sheet.DrawLine({{900, -2000, 0}});
    if (random.Chance()) sheet.DrawText({2000, 2000, 0});
    ExpectRightWays(sheet);
  }
}

TEST_F(DrawnDirections, RectangularPlatesWithTextsAndLinesAreNoFrames) {
  for (int trial = Trials(100); trial > 0 && !HasFailure(); --trial) {
    SCOPED_TRACE(trial);
    Sheet sheet(random, 0.2);
    const int views = random.Int(1, 3);
    for (int view = 0; view < views; ++view) {
      const double x = 330 * view;
      sheet.Draw(*Rectangle({x, 0, 0}, {x + 300, 200, 0}), kOutline);
      // Unlike a frame, this rectangle is a plate, so the figures in it begin at depth 1, as
      // openings.
      sheet.DrawIn({x + 200, 100, 0}, 90, 1);
      sheet.DrawText({x + 5, 5, 0});
      for (int i = random.Int(0, 4); i > 0; --i)
        sheet.DrawLine({{x + 5.0 * i, 20, 0}, {x + 5.0 * i, 60, 0}});  // a scale
      for (int i = random.Int(0, 2); i > 0; --i)
        sheet.DrawLine({{x + 30.0 * i, 0, 0}, {x + 30.0 * i, 200, 0}});  // bends
      if (random.Chance()) {                                             // one that an opening interrupts
        sheet.Draw(*Circle({x + 80, 100, 0}, 10), kOpening);
        sheet.DrawLine({{x + 80, 0, 0}, {x + 80, 90, 0}});
        sheet.DrawLine({{x + 80, 110, 0}, {x + 80, 200, 0}});
      }
      if (random.Chance()) {  // dimensions of a hole
        sheet.Draw(*Circle({x + 90, 170, 0}, 8), kOpening);
        sheet.DrawLine({{x, 170, 0}, {x + 90, 170, 0}});
        sheet.DrawLine({{x + 90, 200, 0}, {x + 90, 170, 0}});
        sheet.DrawText({x + 70, 175, 0});
      }
      if (views > 1 && random.Chance()) {  // that end on lines from the hole
        sheet.DrawLine({{x, 140, 0}, {x + 90, 140, 0}});
        // It starts 2 below the hole's edge at y = 162, and the line before it ends on it.
        sheet.DrawLine({{x + 90, 160, 0}, {x + 90, 138, 0}});
        sheet.DrawLine({{x + 110, 200, 0}, {x + 110, 170, 0}});
        sheet.DrawLine({{x + 100, 170, 0}, {x + 112, 170, 0}});
      }
    }
    ExpectRightWays(sheet);
  }
}

struct Figure {
  std::string name;
  Vec3 centre;
  double halfWidth = 0, halfHeight = 0;  // only a radius: round
};

TEST_F(DrawnDirections, AProfileAsksWhereItMayBeOnTheWrongSide) {
  const Figure plate{"plate", {0, 0, 0}, 100, 60}, window{"window", {-40, 0, 0}, 30, 30}, bore{"bore", {50, 0, 0}, 10};
  const std::vector<Figure> sheet{plate, window, {"part", {-40, 0, 0}, 15, 10}, {"bore", {-40, 0, 0}, 4}, bore};
  const std::vector<Figure> discs{
      plate, {"disc", {-50, 0, 0}, 30}, {"bore", {-50, 0, 0}, 10}, {"disc", {50, 0, 0}, 30}, bore};
  // `asked` is what the message should contain, empty where no question is expected. Right of an
  // anticlockwise outline is outside it, and right of a clockwise opening is within the opening.
  const struct {
    std::vector<Figure> figures;
    std::string selected;
    CutSide side;
    std::string asked;
    bool hasFields = false;
  } cases[] = {
      {sheet, "plate window part bore", CutSide::Right, ""},
      {sheet, "plate", CutSide::Right, ""},
      {sheet, "window bore", CutSide::Right, ""},
      {sheet, "part", CutSide::Right, "outside: 1"},  // as a hole in the floor of a pocket
      {{{"disc", {}, 30}, {"bore", {}, 10}}, "disc bore", CutSide::Right, ""},
      {{{"disc", {}, 50}, {"bore", {}, 40}, {"ring", {}, 30}, {"hole", {}, 20}},
       "disc bore ring hole",
       CutSide::Right,
       "inside: 2"},
      {discs, "disc", CutSide::Left, ""},
      {discs, "disc bore", CutSide::Left, "outside: 2"},
      {{plate, bore, window}, "plate bore window", CutSide::Right, ""},
      {{plate, bore, window}, "plate bore window", CutSide::Right, "outside: 2", true},
      {{plate, bore, window}, "bore window", CutSide::Left, "", true},
  };
  for (const auto &[figures, selected, side, asked, hasFields] : cases) {
    SCOPED_TRACE(selected + (hasFields ? ", in a type plate" : ""));
    Sheet drawing(random);
    for (const auto &[name, centre, halfWidth, halfHeight] : figures) {
      const Vec3 half{halfWidth, halfHeight, 0};
      drawing.Draw(halfHeight > 0 ? *Rectangle(centre - half, centre + half) : *Circle(centre, halfWidth), name);
    }
    // Four lines, at y = -50, -45, -40 and -35, run in from the plate's right edge.
    for (double y = -50; hasFields && y < -30; y += 5) drawing.DrawLine({{100, y, 0}, {60, y, 0}});
    if (hasFields) drawing.DrawText({70, -45, 0});
    ASSERT_OK(files.InstallImport(drawing.Import(UnitModeOf(true)), {}));
    ObjectList curves = part.database.GetObjects(kAllCurves);
    // Matches by substring, which works because no figure's name is contained in another's; the
    // extra lines, named "other", drop out too.
    std::erase_if(curves, [&](const MGraphic *curve) { return selected.find(curve->name) == std::string::npos; });
    part.database.SelectCurves(curves);
    part.currentTool = AddTool("flat:1", part);
    user.TakeMessages();
    ASSERT_OK(CMopMan(part).DefineOperation(MopType::Profiling, ::Sheet(SheetOutcome::Generate, [&](MopBlocks &blocks) {
                                              blocks.strategy->cut.roughDepth = blocks.strategy->cut.roughStepdown = 1;
                                              blocks.strategy->cut.cutSide = side;
                                            })));
    const std::string said = user.TakeMessages();
    // "inside: " and "outside: " both contain this, so it tells whether there was a question. The
    // next check holds for an empty `asked` whatever was said.
    EXPECT_EQ(said.find("side: ") != std::string::npos, !asked.empty()) << said;
    EXPECT_NE(said.find(asked), std::string::npos) << said;
  }
}

TEST_F(DrawnDirections, ARegionFileKeepsItsOwn) {
  TraceList curves = ListOf(Rectangle({}, {100, 50, 0}), Circle({20, 20, 0}, 5), Circle({60, 20, 0}, 5));
  // The rectangle now runs clockwise and the circles anticlockwise, the reverse of what the import
  // of a drawing gives; if ImportCurves turned them, the check below would fail.
  ring_Reverse(*curves.head->trace);
  ASSERT_OK(trace_WriteRegionFile(TempPath("ways.mrg"), curves));
  ObjectList added;
  ASSERT_OK(CRegionMan(part).ImportCurves(TempPath("ways.mrg"), added));
  ASSERT_EQ(added.size(), 3);
  for (const MGraphic *curve : added) {
    EXPECT_EQ(SignedArea(*curve->GetTrace()) > 0, trace_FindCircle(*curve->GetTrace()).has_value());
  }
}

}  // namespace
