/*
 * Tests the reading of DWG and DXF drawings against results found in another way. RandomDrawing
 * makes nested blocks and works out where their entities lie; DwgOf or DxfOf turns them into a
 * file, Read imports it, and ExpectFollows compares the curves one by one in their order. Smaller
 * tests write DXF groups by hand, a string holding a code, a space and a value, and compare
 * lengths, boxes or the text from Listed. Others read damaged, cut or unreadable files. The tests
 * with sample drawings skip themselves where the samples are absent.
 */
#include "Interfaces/drawing/DwgImporter.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <functional>
#include <sstream>

#include "Interfaces/drawing/textcodes.h"
#include "Interfaces/drawingfiles.h"
#include "Interfaces/drawinglist.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "kits/drawing/dwg/sections.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"
#include "support/random.h"

namespace {

using std::numbers::pi;
using testing::HasSubstr;
using Points = std::vector<Vec3>;
constexpr double kTolerance = 0.01;

// Gives back the importer also after a failure that was expected, so that a test can look at
// errorText.
DwgImporter Read(const std::string &bytes, Status expected = Status::Ok) {
  DwgImporter drawing{.tolerance = {kTolerance, kTolerance}};
  EXPECT_EQ(drawing.ReadFile(WriteTempFile("drawing", bytes)), expected) << drawing.errorText;
  return drawing;
}

std::string Listed(const DwgImporter &drawing) {
  std::string text;
  for (const DrawingLine &line : ListOf(drawing)) text += TextOf(line) + "\n";
  return text;
}

// A random drawing, and where its entities lie by a plain calculation.
class RandomDrawing {
 public:
  // In curves these stand in the order in which the reader has to give them, as they are compared
  // by index.
  struct Expected {
    Points points;  // close together along a curve; the corners of a face
    std::string layer;
  };

  // The layers come first because Block picks from them. An insert places the block made just
  // before, so the model space holds the last block, that one the second, and that the first.
  explicit RandomDrawing(Random &source) : random(source) {
    drawing.metric = random.Chance();
    drawing.layers = {{"0"}, {"Outline"}, {"Holes"}, {std::string(kUnseenLayer)}};
    for (int i = 0; i < 3; ++i) drawing.blocks.push_back(Block());
    drawing.modelSpace = Block();
    Expand(drawing.modelSpace, [](const Vec3 &point) { return point; });
  }

  OdDbDatabase drawing;
  std::vector<Expected> curves;
  double area = 0;
  BoundingBox facesBox;

 private:
  using Map = std::function<Vec3(const Vec3 &)>;
  static constexpr int kSteps = 300;

  Vec3 Normal() {
    // The last choice is tilted, but its x and y stay below 1/64. It still counts as near Z in
    // FromPlane, which an exact comparison with the Z axis would miss.
    return std::array{kAxisZ, -kAxisZ, random.Direction(), UnitOrZero({0.01, -0.012, 1})}[random.Int(0, 3)];
  }
  double Scale() { return random.Real(0.6, 1.4) * (random.Chance(0.3) ? -1 : 1); }

  OdDbBlockTableRecord Block() {
    OdDbBlockTableRecord block{random.Point(5)};
    const auto add = [&](OdDbEntity::Shape shape) {
      // Faces are never put on the unseen layer, so every block shows one, unless its insert is
      // unseen. The area and the box of the model space are thus never empty.
      const bool isUnseen = !std::holds_alternative<OdDbFace>(shape) && random.Chance(0.1);
      block.entities.push_back({shape, {}, drawing.layers[isUnseen ? 3 : random.Int(0, 2)].name});
    };
    // The sweep stays below a full turn of about 6.28, so the ends never meet.
    const double start = random.Real(0, 2 * pi), sweep = random.Real(0.1, 6), size = Size();
    const Vec3 normal = Normal();
    add(OdDbLine{random.Point(10), random.Point(10)});
    // An arc without a radius, and next an entity of no known kind, give no curve. They stand amid
    // the others, where a wrongly kept one would shift those that follow.
    add(OdDbArc{{random.Point(10), 0, normal}, 0, 1});
    add(std::monostate{});
    // The end may come out below the start: 5 and a sweep of 3 give about 1.72. PointsOf finds the
    // sweep again by adding a turn.
    add(OdDbArc{{random.Point(10), Size(), Normal()}, start, std::fmod(start + sweep, 2 * pi)});
    // The first block has none before it to place.
    if (!drawing.blocks.empty()) add(Insert());
    add(Polyline());
    add(Spline());
    // A single letter, since PointsOf compares just the first trace of a text.
    add(OdDbText{.text = "H",
                 .position = random.Point(10),
                 .normal = Normal(),
                 .height = Size(),
                 .rotation = random.Real(-7, 7),
                 .shareBefore = random.Int(0, 2) / 2.0});
    // The cross product with the normal puts the long axis into the plane of the ellipse.
    add(OdDbEllipse{random.Point(10), UnitOrZero(Cross(normal, random.Direction())) * size, normal, random.Real(0.2, 1),
                    start, start + sweep});
    add(OdDbFace{{random.Point(10), random.Point(10), random.Point(10), random.Point(10)}});
    return block;
  }

  // Of a stone or a letter as well.
  double Size() { return std::pow(10, random.Real(-1.5, 1)); }

  OdDbSpline Spline() {
    const Vec3 place = random.Point(10);
    const double size = Size();
    // With four equal knots at either end and four control points this is one cubic Bezier curve,
    // which PointsOf can work out by repeated division.
    OdDbSpline spline{.knots = {0, 0, 0, 0, 1, 1, 1, 1}};
    for (int i = 0; i < 4; ++i) spline.controlPoints.push_back(place + random.Point(size));
    return spline;
  }

  OdDbPolyline Polyline() {
    OdDbPolyline polyline{{}, random.Chance(), random.Real(-5, 5), Normal()};
    for (int i = random.Int(2, 4); i > 0; --i) {
      // The third number is the bulge; 0 makes a straight segment.
      polyline.vertices.push_back({random.Real(-3, 3), random.Real(-3, 3), random.Chance() ? random.Real(-2, 2) : 0});
    }
    return polyline;
  }

  OdDbBlockReference Insert() {
    const double even = Scale();
    // The first kind mirrors but stretches evenly, so circles stay circles. The second usually
    // stretches each axis in its own way, which makes ellipses of them.
    const Vec3 scale = random.Chance() ? Vec3{even, -even, even} : Vec3{Scale(), Scale(), Scale()};
    return {int(drawing.blocks.size()) - 1,
            random.Point(1000),
            scale,
            Normal(),
            random.Real(-7, 7),
            random.Int(1, 2),
            1,
            30,
            0};
  }

  static Vec3 FromPlane(const Vec3 &normal, const Vec3 &point) {
    // The rule by which DXF finds the x axis of an entity from its normal alone. For a normal near
    // Z it starts from the Y axis, else from Z. A normal of -Z gives an x axis along -X, so a
    // flipped entity has its own x reversed.
    const bool nearZ = std::abs(normal.x) < 1. / 64 && std::abs(normal.y) < 1. / 64;
    const Vec3 x = UnitOrZero(Cross(nearZ ? kAxisY : kAxisZ, normal));
    return x * point.x + Cross(normal, x) * point.y + normal * point.z;
  }

  static Vec3 Turned(const Vec3 &v, double angle) {
    return {v.x * std::cos(angle) - v.y * std::sin(angle), v.x * std::sin(angle) + v.y * std::cos(angle), v.z};
  }

  static Points Along(const std::function<Vec3(double)> &at) {
    Points points;
    for (int step = 0; step <= kSteps; ++step) points.push_back(at(double(step) / kSteps));
    return points;
  }

  // Taken by kinds without a curve, such as faces and inserts. Expand adds nothing to curves for
  // an empty list.
  static Points PointsOf(const auto &) { return {}; }
  static Points PointsOf(const OdDbLine &line) { return {line.start, line.end}; }

  static Points PointsOf(const OdDbArc &arc) {
    // Adding a turn before the remainder brings a negative difference into range, as for an end
    // angle that passed 0.
    const double sweep = std::fmod(arc.endAngle - arc.startAngle + 2 * pi, 2 * pi);
    const auto &[centre, radius, normal] = arc.circle;
    if (radius == 0) return {};
    return Along([&](double t) { return FromPlane(normal, centre + Turned({radius, 0}, arc.startAngle + sweep * t)); });
  }

  static Points PointsOf(const OdDbEllipse &ellipse) {
    return Along([&](double t) {
      const double angle = std::lerp(ellipse.startParameter, ellipse.endParameter, t);
      // The short axis is the normal crossed with the long one, times the ratio. The parameter is
      // not the true angle unless the ratio is 1.
      return ellipse.centre + ellipse.majorAxis * std::cos(angle) +
             Cross(ellipse.normal, ellipse.majorAxis) * (ellipse.ratio * std::sin(angle));
    });
  }

  static Points PointsOf(const OdDbSpline &spline) {
    return Along([&](double t) {
      std::vector<Vec3> points = spline.controlPoints;
      // Each pass puts points between neighbours at t and drops the last, so four become three,
      // two and at last the point of the curve.
      for (; points.size() > 1; points.pop_back()) {
        for (std::size_t i = 1; i < points.size(); ++i) points[i - 1] = points[i - 1] * (1 - t) + points[i] * t;
      }
      return points[0];
    });
  }

  static Points PointsOf(const OdDbText &text) {
    TraceList letter;
    EXPECT_OK(FONTInterface_TextToCurves({.layoutMode = TextLayout::Line, .textHeight = text.height},
                                         WideString::FromUtf8(text.text), letter));
    const auto [low, high] = trace_GetListBoundingBox(letter);
    // A text set from the left starts at its own zero and not at the edge of the ink, so the small
    // gap before the letter remains. With 0.5 or 1 the middle or the right edge of the ink goes to
    // the position.
    const double before = text.shareBefore == 0 ? 0 : std::lerp(low.x, high.x, text.shareBefore);
    Points points;
    for (const TracePoint &point : *letter.head->trace)
      points.push_back(FromPlane(text.normal, text.position + Turned(point.position - Vec3{before}, text.rotation)));
    return points;
  }

  // The chord to a point of an arc is turned back by half of the sweep that is still to come.
  static Points PointsOf(const OdDbPolyline &polyline) {
    Points points;
    // An open polyline has one segment fewer than vertices: three give two, or three when it is
    // closed and the last leads back to the first.
    for (std::size_t i = 0; i + !polyline.closed < polyline.vertices.size(); ++i) {
      const OdVertex2d &a = polyline.vertices[i], &b = polyline.vertices[(i + 1) % polyline.vertices.size()];
      // The bulge is the tangent of a quarter of the sweep, so this is half of the sweep.
      const double half = 2 * std::atan(a.bulge);
      const Points segment = Along([&](double t) {
        // Chords grow with the sine of half their sweep. For a half circle from 0 to 2 the bulge
        // is 1, and halfway the share is 0.71. The chord of 1.41, turned back by 45 degrees, ends
        // at 1, -1.
        const double share = half == 0 ? t : std::sin(half * t) / std::sin(half);
        return FromPlane(polyline.normal,
                         Vec3{a.x, a.y, polyline.elevation} + Turned({b.x - a.x, b.y - a.y}, half * (t - 1)) * share);
      });
      points.insert(points.end(), segment.begin(), segment.end());
    }
    return points;
  }

  void Expand(const OdDbBlockTableRecord &block, const Map &toWorld) {
    for (const OdDbEntity &entity : block.entities) {
      // An unseen insert hides all that its block holds, as the block isn't entered.
      if (entity.layer == kUnseenLayer) continue;
      Points points = std::visit([](const auto &shape) { return PointsOf(shape); }, entity.shape);
      for (Vec3 &point : points) point = toWorld(point);
      if (!points.empty()) curves.push_back({points, entity.layer});
      if (const auto *face = std::get_if<OdDbFace>(&entity.shape)) AddFace(*face, toWorld);
      if (const auto *insert = std::get_if<OdDbBlockReference>(&entity.shape)) Expand(*insert, toWorld);
    }
  }

  void Expand(const OdDbBlockReference &insert, const Map &toWorld) {
    const OdDbBlockTableRecord &block = drawing.blocks[insert.block];
    for (int column = 0; column < insert.columns; ++column) {
      // Each level wraps the map of the level around it, so a point passes from the innermost
      // block outwards. The base point goes first, then come scale, turn, plane and position. The
      // column spacing is added after the scale and so isn't stretched, but it turns with the
      // insert.
      Expand(block, [&](const Vec3 &point) {
        const Vec3 p = point - block.basePoint, &scale = insert.scale;
        const Vec3 scaled{p.x * scale.x + column * insert.columnSpacing, p.y * scale.y, p.z * scale.z};
        return toWorld(FromPlane(insert.normal, insert.position + Turned(scaled, insert.rotation)));
      });
    }
  }

  void AddFace(OdDbFace face, const Map &toWorld) {
    for (Vec3 &corner : face.corners) bbox_AddPoint(facesBox, corner = toWorld(corner));
    // The four corners need not lie in a plane, so the area depends on the diagonal. It runs from
    // the first corner to the third.
    const auto &[a, b, c, d] = face.corners;
    area += (Length(Cross(b - a, c - a)) + Length(Cross(c - a, d - a))) / 2;
  }

  Random &random;
};

double FarthestFrom(const Points &polyline, const Points &points) {
  double farthest = 0;
  // Measures about 40 of the points at most: of 301 it takes every eighth, which makes 38.
  for (std::size_t at = 0; at < points.size(); at += 1 + points.size() / 40) {
    double nearest = INFINITY;
    for (std::size_t i = 1; i < polyline.size(); ++i) {
      const Vec3 &a = polyline[i - 1], step = polyline[i] - a;
      // Two equal points, as where the segments of a polyline meet, would divide zero by zero.
      const double share = step == Vec3{} ? 0 : std::clamp(Dot(points[at] - a, step) / Dot(step, step), 0., 1.);
      nearest = std::min(nearest, Distance(points[at], a + step * share));
    }
    farthest = std::max(farthest, nearest);
  }
  return farthest;
}

void ExpectFollows(const Trace &trace, const Points &expected) {
  BoundingBox box;
  for (const Vec3 &point : expected) bbox_AddPoint(box, point);
  // Small shapes need a finer measure, or anything near them would pass: with a diagonal of 0.05
  // the tolerance is 0.0001 instead of 0.01.
  const double tolerance = std::min(kTolerance, 0.002 * Length(bbox_Size(box)));
  Points made;
  // Arcs are stroked at a twentieth of the tolerance, so that the strokes themselves hardly count.
  for (const Owned<Trace> stroked = trace_StrokeArcs(tolerance / 20, trace); const TracePoint &point : *stroked)
    made.push_back(point.position);
  // The ends have to agree in order as well, which a curve that runs backwards fails.
  EXPECT_LT(Distance(made.front(), expected.front()) + Distance(made.back(), expected.back()), 1e-6);
  // Measured both ways: the first finds parts that shouldn't be there, the second finds parts that
  // are absent.
  EXPECT_LT(FarthestFrom(made, expected), 1.2 * tolerance);
  EXPECT_LT(FarthestFrom(expected, made), 1.2 * tolerance);
}

TEST(Drawing, EntitiesInNestedBlocksLieWhereAPlainCalculationPutsThem) {
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    const RandomDrawing expected(random);
    // The two formats take turns from trial to trial.
    const DwgImporter read = Read(trial % 2 == 0 ? DwgOf(expected.drawing) : DxfOf(expected.drawing));
    // Stops the test here, as the loop below uses one index for both lists.
    ASSERT_EQ(read.curveAttributes.size(), expected.curves.size());
    EXPECT_EQ(read.metric, expected.drawing.metric);
    for (std::size_t i = 0; const TraceListNode &node : read.curves->traces) {
      SCOPED_TRACE(read.curveAttributes[i].name + " of trial " + std::to_string(trial));
      EXPECT_EQ(read.curveAttributes[i].layerName, expected.curves[i].layer);
      ExpectFollows(*node.trace, expected.curves[i++].points);
    }
    EXPECT_NEAR(FactsOf(*read.surfaces).area, expected.area, 1e-6 * expected.area);
    EXPECT_LT(Distance(read.surfaces->box.min, expected.facesBox.min) +
                  Distance(read.surfaces->box.max, expected.facesBox.max),
              1e-6);
  }
}

// As if it had been drawn in that size, also where curves are stroked.
TEST(Drawing, IsInTheUnitThatItNames) {
  // A circle, an ellipse and a letter, of which the last two depend on the size when they are
  // stroked.
  const auto shapesOf = [](double size) {
    const std::string length = text_Fixed(size, 6);
    return DxfOfGroups({"0 CIRCLE", "40 " + length, "0 ELLIPSE", "11 " + length, "40 0.5", "42 6.283185307", "0 TEXT",
                        "40 " + length, "1 8", "72 2", "11 " + length});
  };
  // The variables, the drawn size, whether the drawing is metric (empty if it doesn't tell), and
  // the radius after reading. $INSUNITS goes before $MEASUREMENT in either order, except where it
  // is 0. Centimetres turn 10 into 100 mm, feet turn 10 into 120 inches, and microns turn 10000
  // into 10. Metres turn 4.9 into 4900, but 5.1 stays as drawn.
  const std::tuple<std::vector<std::string>, double, std::optional<bool>, double> cases[] = {
      {{}, 10, {}, 10},
      {{"9 $INSUNITS", "70 0"}, 10, {}, 10},
      {{"9 $INSUNITS", "70 1"}, 10, false, 10},
      {{"9 $INSUNITS", "70 4"}, 10, true, 10},
      {{"9 $MEASUREMENT", "70 0"}, 10, false, 10},
      {{"9 $MEASUREMENT", "70 1", "9 $INSUNITS", "70 0"}, 10, true, 10},
      {{"9 $INSUNITS", "70 4", "9 $MEASUREMENT", "70 0"}, 10, true, 10},
      {{"9 $MEASUREMENT", "70 0", "9 $INSUNITS", "70 4"}, 10, true, 10},
      {{"9 $INSUNITS", "70 5"}, 10, true, 100},
      {{"9 $INSUNITS", "70 5", "9 $MEASUREMENT", "70 0"}, 10, true, 100},
      {{"9 $MEASUREMENT", "70 1", "9 $INSUNITS", "70 2"}, 10, false, 120},
      {{"9 $INSUNITS", "70 6"}, 0.01, true, 10},
      {{"9 $INSUNITS", "70 6"}, 4.9, true, 4900},
      {{"9 $INSUNITS", "70 6"}, 5.1, true, 5.1},
      {{"9 $INSUNITS", "70 13"}, 10000, true, 10},
  };
  for (const auto &[variables, drawn, metric, radius] : cases) {
    std::string header = "0\nSECTION\n2\nHEADER\n";
    // The first space parts the code from its value, and the two go on lines of their own.
    for (std::string group : variables) header += group.replace(group.find(' '), 1, "\n") + "\n";
    // The same shapes, drawn at the expected size and without a unit, give the lengths to compare
    // with.
    const DwgImporter read = Read(header + "0\nENDSEC\n" + shapesOf(drawn)), expected = Read(shapesOf(radius));
    EXPECT_EQ(read.metric, metric) << header;
    EXPECT_NEAR(trace_GetLength(*read.curves->traces.head->trace), 2 * pi * radius, 1e-6 * radius) << header;
    ASSERT_EQ(read.curveAttributes.size(), expected.curveAttributes.size());
    for (const TraceListNode *other = expected.curves->traces.head; const TraceListNode &node : read.curves->traces) {
      EXPECT_NEAR(trace_GetLength(*node.trace), trace_GetLength(*other->trace), 1e-6 * radius) << header;
      other = other->next;
    }
  }
}

// Letters are stroked only once that is decided: in metres these would have more points than a drawing may.
TEST(Drawing, HasOneUnitWhateverIsTakenFromIt) {
  const std::string metres = "0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n6\n0\nENDSEC\n";
  // The far point at 35 belongs to the line in one drawing and to the face in the next. Reading
  // curves or surfaces alone leaves it out of one of them, and the scale has to come out as 1 all
  // the same.
  const std::vector<std::string> drawings[] = {{"0 3DFACE", "11 9", "12 9", "22 8", "0 LINE", "11 35"},
                                               {"0 3DFACE", "11 35", "12 9", "22 8", "0 LINE", "11 9"},
                                               {"0 TEXT", "40 100000", "1 " + std::string(100, '8')},
                                               {"0 TEXT", "40 5", "1 ENGRAVE"},
                                               {"0 MTEXT", "40 5", "1 ENGRAVE"}};
  for (const std::vector<std::string> &groups : drawings) {
    for (const HWContent content : {HWContent::All, HWContent::Curves, HWContent::Surfaces}) {
      InputFile file(metres + DxfOfGroups(groups));
      DwgImporter drawing{.tolerance = {kTolerance, kTolerance}, .content = content};
      ASSERT_OK(drawing.Read(file)) << drawing.errorText;
      EXPECT_EQ(drawing.scale, 1) << groups.back();
    }
  }
}

TEST(Drawing, OneThatShowsOnlyOnALayoutSaysSo) {
  const OdDbDatabase drawing{.modelSpace = {{}, {{OdDbLine{{}, kAxisX}}}}, .showsOnLayout = true};
  for (const std::string &bytes : {DxfOf(drawing), DwgOf(drawing)}) {
    EXPECT_THAT(Read(bytes, Status::LoadFailed).errorText, HasSubstr("is on a layout"));
  }
  // A viewport alone is no such drawing: it reads well and has no curves.
  EXPECT_EQ(Read(DxfOfGroups({"0 VIEWPORT", "67 1"})).curves, nullptr);
  const std::vector<std::string> hidden = {"0 LINE", "11 5", "0 POLYLINE", "60 1", "0 VERTEX", "0 VERTEX", "10 5"};
  // The hidden polyline takes its vertices with it, so the line alone is left.
  EXPECT_EQ(Read(DxfOfGroups(hidden)).curveAttributes.size(), 1);
}

// Curves and stocks are taken from such a drawing as from an empty one.
TEST(Drawing, OneWithNothingThatCanBeReadSaysSo) {
  // An entity of no known kind, and an insert of a block that will hold nothing else.
  const OdDbEntity hatch{std::monostate{}}, copy{OdDbBlockReference{.block = 0}};
  for (const OdDbDatabase &drawing : {OdDbDatabase{.modelSpace = {{}, {hatch}}},
                                      OdDbDatabase{.modelSpace = {{}, {copy}}, .blocks = {{{}, {hatch}}}}}) {
    for (const std::string &bytes : {DxfOf(drawing), DwgOf(drawing)}) {
      EXPECT_THAT(Read(bytes, Status::LoadFailed).errorText, HasSubstr("Export solids as STEP"));
      for (const HWContent content : {HWContent::Curves, HWContent::Surfaces}) {
        InputFile file(bytes);
        EXPECT_OK(DwgImporter{.content = content}.Read(file));
      }
    }
  }
  // A line on a layout doesn't count as something read. The same line in the model space, below,
  // is enough to accept the drawing.
  EXPECT_THAT(Read(DxfOfGroups({"0 3DSOLID", "0 LINE", "67 1", "11 5"}), Status::LoadFailed).errorText,
              HasSubstr("Export solids as STEP"));
  EXPECT_NE(Read(DxfOfGroups({"0 3DSOLID", "0 LINE", "11 5"})).curves, nullptr);
}

// 128 only tells how its dashes run.
TEST(Drawing, OneFlagAloneClosesAPolyline) {
  // Both forms have the corners 0, 0 and 3, 0 and 3, 4. Open, the sides 3 and 4 make 7; the
  // closing side of 5 makes 12. In the old form a coordinate that isn't given is 0.
  const std::vector<std::string> light = {"10 0", "20 0", "10 3", "20 0", "10 3", "20 4"};
  const std::vector<std::string> old = {"0 VERTEX", "0 VERTEX", "10 3", "0 VERTEX", "10 3", "20 4", "0 SEQEND"};
  for (const auto &[name, corners] : {std::pair("0 LWPOLYLINE", light), std::pair("0 POLYLINE", old)}) {
    for (const auto &[flags, length] : {std::pair("70 0", 7), {"70 1", 12}, {"70 128", 7}, {"70 129", 12}}) {
      std::vector<std::string> groups{name, flags};
      groups.insert(groups.end(), corners.begin(), corners.end());
      EXPECT_NEAR(trace_GetLength(*Read(DxfOfGroups(groups)).curves->traces.head->trace), length, 1e-9)
          << name << flags;
    }
  }
}

TEST(Drawing, AnArcOfNearlyATurnKeepsItsLength) {
  // These ends lie just short of the start at 270 degrees or, a turn further on, just past it, and
  // all have to give about a full circle. The largest gap, a tenth of a degree at a radius of
  // 0.01, is 0.0000175 long and so within the tolerance.
  for (const char *end : {"51 269.99999427", "51 269.999", "51 269.9", "51 630.001"}) {
    const DwgImporter read = Read(DxfOfGroups({"0 ARC", "40 0.01", "50 270", end}));
    EXPECT_NEAR(trace_GetLength(*read.curves->traces.begin()->trace), 0.02 * pi, 2e-5) << end;
  }
  Random random;
  for (int trial = 0; trial < 50; ++trial) {
    const double radius = random.Real(1, 100), gap = std::pow(10, random.Real(-6, -3)), sweep = 2 * pi - gap / radius;
    OdDbPolyline polyline;
    // A quarter of the sweep is almost a right angle, so the bulge is huge and the two vertices
    // almost meet. The small gap between them has to yield nearly the whole circle.
    polyline.vertices = {{radius, 0, std::tan(sweep / 4)}, {radius * std::cos(sweep), radius * std::sin(sweep)}};
    const OdDbDatabase drawing{.modelSpace = {{}, {{polyline}}}};
    for (const std::string &bytes : {DxfOf(drawing), DwgOf(drawing)}) {
      EXPECT_NEAR(trace_GetLength(*Read(bytes).curves->traces.begin()->trace), 2 * pi * radius, 0.002) << gap;
    }
  }
}

TEST(Drawing, ATurnedTextStandsAtItsOwnPoint) {
  OdDbDatabase drawing;
  drawing.modelSpace.entities = {{OdDbText{.text = "HE", .position = {100, 50, 3}, .height = 10, .rotation = pi / 2}}};
  const DwgImporter read = Read(DxfOf(drawing));
  ASSERT_EQ(read.curveAttributes.size(), 2);
  const auto [low, high] = trace_GetListBoundingBox(read.curves->traces);
  // Turned by a quarter, the text runs up from y = 50 and its height of 10 lies to the left of x =
  // 100. The box begins near 51 because of the gap before the first letter.
  EXPECT_LT(Distance(low, {90, 51, 3}), 0.5);
  EXPECT_NEAR(high.x, 100, 1e-6);
  EXPECT_NEAR(high.y, 69, 1.5);
}

// A letter of height 10. Its second point is (100, 50), its first one (0, stored).
TEST(Drawing, ATextStandsAtThePointAtWhichItIsAligned) {
  // A first point with y = 0 counts as not set, and the place is worked out from the second point.
  // Any other y, such as 53.3, is the base line itself for these alignments.
  constexpr double kNoTruePosition = 0;
  const struct {
    std::vector<std::string> codes;
    // The share of the letter's width that lies left of x, and the height of its foot. A text hung
    // from its top at 50 has its foot at 40, and one held in the middle at 45. In ATTDEF the
    // vertical alignment is code 74, so 73 changes nothing there. The last rows have no alignment
    // that uses the second point, and the letter stands at the first.
    double stored, share, x, base;
  } cases[] = {
      {{"0 TEXT", "72 1"}, kNoTruePosition, 0.5, 100, 50},
      {{"0 TEXT", "72 2"}, kNoTruePosition, 1, 100, 50},
      {{"0 TEXT", "72 2", "71 2"}, kNoTruePosition, 0, 100, 50},
      {{"0 TEXT", "73 3"}, kNoTruePosition, 0, 100, 40},
      {{"0 TEXT", "72 1", "73 1"}, kNoTruePosition, 0.5, 100, 50},
      {{"0 TEXT", "72 1", "73 1"}, 53.3, 0.5, 100, 53.3},
      {{"0 TEXT", "72 2", "73 2"}, kNoTruePosition, 1, 100, 45},
      {{"0 TEXT", "72 4"}, kNoTruePosition, 0.5, 100, 45},
      {{"0 TEXT", "72 4"}, 46.5, 0.5, 100, 46.5},
      {{"0 ATTDEF", "72 1", "73 3"}, kNoTruePosition, 0.5, 100, 50},
      {{"0 ATTDEF", "72 1", "74 3"}, kNoTruePosition, 0.5, 100, 40},
      {{"0 TEXT", "71 2"}, 7, 0, 0, 7},
      {{"0 TEXT", "72 3"}, 7, 0, 0, 7},
      {{"0 TEXT", "72 5"}, 7, 0, 0, 7},
      {{"0 TEXT", "72 6"}, 7, 0, 0, 7},
      {{"0 TEXT", "72 -1"}, 7, 0, 0, 7},
      {{"0 TEXT", "72 1", "73 4"}, 7, 0, 0, 7},
  };
  for (const auto &[codes, stored, share, x, base] : cases) {
    std::vector<std::string> groups = codes;
    groups.insert(groups.end(), {"1 H", "40 10", "11 100", "21 50", "20 " + text_Fixed(stored, 1)});
    const DwgImporter read = Read(DxfOfGroups(groups));
    const auto [low, high] = trace_GetListBoundingBox(read.curves->traces);
    // From the left edge the gap before the letter counts too, so the tolerance is wide there.
    EXPECT_NEAR(std::lerp(low.x, high.x, share), x, share == 0 ? 2 : 1e-6) << testing::PrintToString(codes);
    EXPECT_NEAR(low.y, base, 1e-6) << testing::PrintToString(codes);
  }
}

// Each drawing shows the same as the texts that follow it.
TEST(Drawing, CopiesOfABlockShowTheirOwnWords) {
  // The first insert has two columns 30 apart and is turned by 90 degrees. The constant "No." at
  // 1, 3 in the block therefore shows at 97, 51 and again at 97, 81. The second is scaled by 2 and
  // shows it at 202, 6. An ATTRIB stands for the plain ATTDEF of its block and is placed in the
  // drawing itself, not in the block. One behind SEQEND belongs to no insert and is dropped.
  const std::vector<std::string> shown = {
      "0 INSERT", "2 tag",     "10 100",   "20 50",    "50 90",    "70 2",  "44 30",           //
      "0 ATTRIB", "1 V1",      "10 103",   "20 57",    "40 5",     "50 90",                    //
      "0 ATTRIB", "1 unseen",  "40 5",     "70 1",                                             //
      "0 SEQEND", "0 ATTRIB",  "1 lonely", "40 5",                                             //
      "0 INSERT", "2 tag",     "10 200",   "41 2",     "42 2",                                 //
      "0 ATTRIB", "1 V2",      "10 215",   "20 7",     "40 9",     "72 1",  "11 220", "21 7",  //
      "0 SEQEND", "0 INSERT",  "67 1",     "0 ATTRIB", "1 paper",  "40 5",                     //
      "0 SEQEND", "0 INSERT",  "60 1",     "0 ATTRIB", "1 hidden", "40 5",                     //
      "0 SEQEND", "0 ATTDEF",  "1 alone",  "40 5",                                             //
      "0 ENDSEC", "0 SECTION", "2 BLOCKS", "0 BLOCK",  "2 TAG",                                //
      "0 ATTDEF", "1 default", "40 5",                                                         //
      "0 ATTDEF", "1 No.",     "40 5",     "70 2",     "10 1",     "20 3",                     //
      "0 ATTDEF", "1 unseen",  "40 5",     "70 3",     "0 ENDBLK"};
  const std::vector<std::string> same = {"0 TEXT", "1 No.",   "40 5",  "10 97",  "20 51",  "50 90",  //
                                         "0 TEXT", "1 No.",   "40 5",  "10 97",  "20 81",  "50 90",  //
                                         "0 TEXT", "1 V1",    "40 5",  "10 103", "20 57",  "50 90",  //
                                         "0 TEXT", "1 V1",    "40 5",  "10 103", "20 87",  "50 90",  //
                                         "0 TEXT", "1 No.",   "40 10", "10 202", "20 6",             //
                                         "0 TEXT", "1 V2",    "40 9",  "72 1",   "11 220", "21 7",   //
                                         "0 TEXT", "1 alone", "40 5"};
  EXPECT_EQ(Listed(Read(DxfOfGroups(shown))), Listed(Read(DxfOfGroups(same))));
  ExpectSurvivesDamage(DxfOfGroups(shown), [](InputFile &file) {
    return DwgImporter{.tolerance = {kTolerance, kTolerance}}.Read(file);
  });
}

TEST(Drawing, NobodyEngravesAFormatCode) {
  // A code with three digits gives the character of that number, so 065 is A. An unknown code such
  // as %%z stays as it is, and %%u disappears without a trace.
  const std::pair<const char *, const char *> cases[] = {
      {R"({\fCourier New|b1|i0;\H2.5x;\C1;M8}\Ptap)", "M8\ntap"},
      {R"(\A1;\pxqc;\L1\l\~\S1/2;)", "1 1/2"},
      {R"(a\\b \{c\})", "a\\b {c}"},
      {"%%065%%kB %%z 5%%", "AB %%z 5%%"},
      {"%%c8 %%P0.1 45%%d %%u50%%%", "Ø8 ±0.1 45° 50%"},
  };
  for (const auto &[coded, plain] : cases) {
    FontTextParams params;
    // Formats have to go first, as the special characters are replaced in what is left of the
    // text.
    EXPECT_EQ(DwgText_ReplaceSpecials(DwgText_RemoveFormats(coded, params)), plain);
  }
  const auto mtext = [](const std::string &text) {
    return Listed(Read(DxfOfGroups({"0 MTEXT", "40 5", "1 " + text})));
  };
  EXPECT_EQ(mtext(R"({\C1;\LO\l}K)"), mtext("OK"));
  EXPECT_EQ(mtext("O^JK"), mtext(R"(O\PK)"));
  EXPECT_THAT(mtext("OK"), HasSubstr("curve MText3"));
}

TEST(Drawing, WhatCannotBeReadSaysWhy) {
  Random random;
  const OdDbDatabase sound = RandomDrawing(random).drawing;
  OdDbDatabase multiplying;
  multiplying.blocks.push_back({{}, {{OdDbLine{{}, kAxisX}}}});
  // Each block places the one before it twice, so the last would give 2 to the power of 60 lines.
  // That has to be refused by a count and not by trying.
  for (int i = 0; i < 60; ++i) multiplying.blocks.push_back({{}, {{OdDbBlockReference{i}}, {OdDbBlockReference{i}}}});
  multiplying.modelSpace = multiplying.blocks.back();
  // A million copies of one ellipse. The copies alone stay below the limit of 10 million, so the
  // points of the curves have to count.
  const OdDbDatabase ellipses{.modelSpace = {{}, {{OdDbBlockReference{.block = 0, .columns = 1000, .rows = 1000}}}},
                              .blocks = {{{}, {{OdDbEllipse{{}, kAxisX, kAxisZ, 0.5, 0, 2 * pi}}}}}};
  const std::string dxf = DxfOf(sound), saveAsDxf = "This DWG drawing cannot be read. Please save it as DXF.";
  const std::pair<std::string, std::string> cases[] = {
      {DwgOf(sound).replace(0, 6, "AC1009"), saveAsDxf},
      {DwgOf(sound).replace(0, 6, "AC1099"), saveAsDxf},
      {DwgOf(sound).replace(0, 6, "AC1018").replace(24, 1, "\1"), saveAsDxf},
      {DwgOf(sound, DwgFault::ChainInARing), "damaged"},
      {DwgOf(sound, DwgFault::LyingCount), "damaged"},
      {dxf.substr(0, dxf.find("0\nENDBLK")), "incomplete"},
      {dxf.substr(0, dxf.rfind("0\nLWPOLYLINE")), "incomplete"},
      {DxfOfGroups({"0 SPLINE", "71 2", "40 0", "40 0", "40 1", "40 1", "10 0", "20 0", "10 5", "20 5"}), "damaged"},
      {DxfOf(ellipses), "10 million"},
      {DxfOf(multiplying), "10 million"},
  };
  for (const auto &[bytes, reason] : cases) EXPECT_THAT(Read(bytes, Status::LoadFailed).errorText, HasSubstr(reason));
}

TEST(Drawing, ABlockThatHoldsItselfIsPlacedOnce) {
  OdDbDatabase drawing;
  // The block places itself beside its line. Only the inner copy is left out, so one line remains.
  drawing.blocks.push_back({{}, {{OdDbLine{{}, kAxisX}}, {OdDbBlockReference{0}}}});
  drawing.modelSpace.entities = {{OdDbBlockReference{0}}};
  EXPECT_EQ(Read(DxfOf(drawing)).curveAttributes.size(), 1);
}

// An object's checksum misses one change in 65,536. Such a change leaves that of the whole file as it was, too.
bool IsSeenByChecksums(const std::string &good, InputFile &file) {
  // Reads the whole file again from its start, as the import has moved on in it. The damage counts
  // as unseen only if both the length and the checksum are as before.
  std::string bytes(file.Size(), '\0');
  EXPECT_OK(file.Seek(0));
  EXPECT_OK(file.Read(bytes.data(), bytes.size()));
  return bytes.size() != good.size() || DwgCrc(bytes) != DwgCrc(good);
}

TEST(Drawing, DamageNeverGivesOtherGeometry) {
  Random random;
  OdDbDatabase drawing = RandomDrawing(random).drawing;
  // Block 1 places block 0 and nothing else, so the other blocks can go. That leaves a smaller
  // file to damage.
  drawing.modelSpace = drawing.blocks[1];
  drawing.blocks.resize(1);
  // Drops what stands before the first layer in the list, so that just the shapes are compared.
  const auto shapesOf = [](const DwgImporter &read) { return Listed(read).substr(Listed(read).find("layer")); };
  const std::string good = DwgOf(drawing), sound = shapesOf(Read(good));
  ExpectSurvivesDamage(good, [&](InputFile &file) {
    DwgImporter read{.tolerance = {kTolerance, kTolerance}};
    // A refusal is a right answer to damage, so the comparison is only for files that still read.
    QX_TRY(read.Read(file));
    const std::string shapes = shapesOf(read);
    if (shapes != sound && IsSeenByChecksums(good, file)) {
      EXPECT_EQ(shapes, sound);
    }
    return Status::Ok;
  });
  // Here the geometry isn't compared: the reading just has to survive the damage.
  ExpectSurvivesDamage(DxfOf(drawing), [](InputFile &file) {
    return DwgImporter{.tolerance = {kTolerance, kTolerance}}.Read(file);
  });
}

// A line is its head, some figures and the layer, in this order. The layer is the rest of the
// line, so its name may hold spaces.
void ExpectSameLine(const DrawingLine &line, const std::string &expected) {
  ASSERT_THAT(expected, testing::StartsWith(line.head));
  std::istringstream rest(expected.substr(line.head.size()));
  for (const double &figure : line.figures) {
    double wanted = NAN;
    rest >> wanted;
    // The first figure may differ by 0.3 percent, as a length does when it is stroked otherwise;
    // the others by 0.01.
    EXPECT_NEAR(figure, wanted, &figure == line.figures.data() ? 0.003 * wanted + 1e-4 : 0.01) << expected;
  }
  std::string layer;
  std::getline(rest >> std::ws, layer);
  EXPECT_EQ(line.layer, layer) << expected;
}

// Of release 2000: number 4 of its sections ends with the measurement.
TEST(SampleDrawings, MillimetresHoldOverAnEnglishMeasurement) {
  for (const auto &[name, metric] : {std::pair("example-2000.dwg", true), std::pair("kinds-2000.dwg", false)}) {
    const std::string path = SourcePath("../shared/samples/drawings/") + name;
    if (!std::filesystem::exists(path)) GTEST_SKIP() << "the samples are absent";
    std::string bytes = ReadFile(path);
    // The entries start at byte 25 and have 9 bytes each: a number, then 4 bytes for the start of
    // the section and 4 for its size. The sum of those two is the end of the section.
    constexpr int kFirstSection = 25, kSectionBytes = 9, kMeasurement = 4;
    int entry = kFirstSection;
    while (bytes.at(entry) != kMeasurement) entry += kSectionBytes;
    const auto end = NumberAt<std::uint32_t>(bytes, entry + 1) + NumberAt<std::uint32_t>(bytes, entry + 5);
    // Sets the measurement to English. The first drawing has to stay metric by its unit all the
    // same.
    bytes.replace(end - 2, 2, 2, '\0');
    EXPECT_EQ(Read(bytes).metric, metric) << name;
  }
  EXPECT_EQ(Read(ReadFile(SourcePath("../shared/samples/drawings/plate-2018.dwg"))).metric, true);
}

TEST(SampleDrawings, AgreeWithTheirLists) {
  const std::filesystem::path folder = SourcePath("../shared/samples/drawings");
  if (!std::filesystem::exists(folder)) GTEST_SKIP() << "the samples are absent";
  for (const auto &list : std::filesystem::directory_iterator(folder / "expected")) {
    SCOPED_TRACE(list.path().stem());
    DwgImporter drawing{.tolerance = {1e-4, 1e-4}};
    // A list is named after its drawing with one more ending, which stem takes off.
    EXPECT_OK(drawing.ReadFile(folder / list.path().stem())) << drawing.errorText;
    std::istringstream lines(ReadFile(list.path()));
    std::string expected;
    for (const DrawingLine &line : ListOf(drawing)) {
      // Skipped before a line is taken from the list, as the lists hold none for texts. Taking one
      // here would put all that follow out of step.
      if (line.head.starts_with("curve Text") || line.head.starts_with("curve MText")) continue;
      std::getline(lines, expected);
      if (expected == "unit inch") continue;  // the lists go by the measurement, which does not decide alone
      ExpectSameLine(line, expected);
    }
    // Lines left over in the list are things that the reader didn't find.
    EXPECT_FALSE(std::getline(lines, expected)) << "missing: " << expected;
  }
}

}  // namespace
