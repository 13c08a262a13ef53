/*
 * Draws how a machine drills, taps and bores a hole, how it travels to the next one, and in which
 * order it takes a field of holes. The tables at the end tie picture numbers to a drawing function
 * and, in a Family, to the options that it gets. For a single hole the section stands on the left,
 * and its moves are drawn apart on the right at the same heights. Y grows downwards, so a deeper
 * point has the larger number.
 */
#include "dialogs/pictures/cycles.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

struct Hole {
  double axis, radius, top, bottom;
};

// In section, from the left of the mouth to its right.
QPolygonF OutlineOf(const Hole &hole, MopType operation) {
  const double r = hole.radius;
  QPolygonF wall{{r, hole.top}};
  if (operation == MopType::Tapping) {
    for (int tooth = 1; hole.top + 3.5 * tooth < hole.bottom; ++tooth)
      wall << QPointF(r + tooth % 2 * 3, hole.top + 3.5 * tooth);
  }
  if (operation == MopType::ReverseBoring) {
    const double shoulder = std::lerp(hole.top, kGround, 0.55);
    wall += QPolygonF{{r, shoulder}, {1.7 * r, shoulder}, {1.7 * r, kGround}};
  } else {
    // Boring leaves a flat bottom, the others a cone 0.6 radii high: with radius 12 and bottom 102
    // the wall ends at 94.8.
    wall += QPolygonF{{r, hole.bottom - (operation == MopType::Boring ? 0 : 0.6 * r)}, {0, hole.bottom}};
  }
  // The wall is the right half around x = 0. Its mirror image is read downwards, then the right
  // half back up, so the first and last points are the two ends of the mouth, as DrawPlate needs.
  return QTransform(-1, 0, 0, 1, hole.axis, 0).map(wall) + Reversed(wall.translated(hole.axis, 0));
}

// A plate with holes from left to right. A hole that goes through parts it.
void DrawPlate(Sketch &sketch, double left, double right, double top, const std::vector<QPolygonF> &holes) {
  QPainterPath plate = Polyline(Box(left, top, right, kGround));
  for (QPolygonF hole : holes) {
    // Cutting exactly along a shared edge might leave a thin line, so a through hole is pushed one
    // unit below the ground and each mouth is raised one above the top. The exact comparison works
    // because outlines take kGround over unchanged.
    for (QPointF &point : hole) point.ry() += point.y() == kGround ? 1 : 0;
    plate -= Polyline(QPolygonF{hole.first() - QPointF(0, 1)} + hole + QPolygonF{hole.last() - QPointF(0, 1)});
  }
  sketch.Body(plate, Material::Part);
}

// The hole is on the left; its moves are spread out on the right.
constexpr Hole kHole{88, 12, 48, 102};
constexpr double kAbove = 34, kFirstMove = 142;

void DrawHole(Sketch &sketch, const QPolygonF &outline) {
  DrawPlate(sketch, 54, 122, kHole.top, {outline});
  sketch.Witness({124, kHole.top}, {kRight, kHole.top});
}

void DrawDepth(Sketch &sketch, double bottom) { sketch.Dimension({54, kHole.top}, {54, bottom}, {-8, 0}, tr("Depth")); }

// At the feed it is solid, at rapid dashed.
void DrawDownAndUp(Sketch &sketch, double x, double from, double to, double back, Stroke up) {
  // The way up is drawn 9 to the right of the way down, or the two would cover each other.
  // DrawPecks uses the same 9 to find where a retract ended.
  constexpr double kApart = 9;
  sketch.Line({x, from}, {x, to}, Stroke::Cut, {1});
  sketch.Path(Polyline({{x, to}, {x + kApart, to}, {x + kApart, back}}), up, {1});
}

void DrawPecks(Sketch &sketch, bool leavesHole) {
  constexpr double kStep = (kHole.bottom - kHole.top) / 3, kApart = 20;
  double from = kAbove;
  for (int peck = 0; peck < 3; ++peck) {
    const double x = kFirstMove - 8 + peck * kApart, to = kHole.top + (peck + 1) * kStep;
    // The three pecks end at 66, 84 and 102. Without leaving the hole the tool backs off only 12,
    // from 66 to 54; after the last peck it comes out in either case.
    const double back = leavesHole || peck == 2 ? kAbove : to - 12;
    // The link starts where the last retract ended and stops 3 above the depth already reached:
    // for the second peck at 84 - 18 - 3 = 63.
    if (peck > 0) sketch.Path(Polyline({{x - kApart + 9, from}, {x, from}, {x, to - kStep - 3}}), Stroke::Guide);
    DrawDownAndUp(sketch, x, peck == 0 ? kAbove : to - kStep - 3, to, back, Stroke::Guide);
    from = back;
  }
  sketch.Dimension({186, kHole.bottom - kStep}, {186, kHole.bottom}, {8, 0}, tr("Step"));
}

void DrawCountersink(Sketch &sketch) {
  // The cone is as deep as half its width, so its sides would meet at y = 48 + 22 = 70. The hole
  // below is 7 to each side and so meets the cone 7 above that tip.
  constexpr double kHalf = 22, kAxis = kHole.axis, kTop = kHole.top, kTip = kTop + kHalf;
  DrawHole(sketch, {{kAxis - kHalf, kTop},
                    {kAxis - 7, kTip - 7},
                    {kAxis - 7, kHole.bottom},
                    {kAxis + 7, kHole.bottom},
                    {kAxis + 7, kTip - 7},
                    {kAxis + kHalf, kTop}});
  sketch.Dimension({kAxis - kHalf, kTop}, {kAxis + kHalf, kTop}, {0, -12}, tr("Diameter"));
  sketch.Path(Polyline({{kAxis - 7, kTip - 7}, {kAxis, kTip}, {kAxis + 7, kTip - 7}}), Stroke::Guide);
  sketch.Witness({kAxis, kTip}, {kFirstMove + 16, kTip});
  DrawDownAndUp(sketch, kFirstMove + 20, kAbove, kTip, kAbove, Stroke::Guide);
}

void DrawDrilling(Sketch &sketch, ClsCycleSubType cycle) {
  if (cycle == ClsCycleSubType::Countersink) return DrawCountersink(sketch);
  DrawHole(sketch, OutlineOf(kHole, MopType::Drilling));
  sketch.Tool({kHole.axis, 80}, 2 * kHole.radius - 3, ToolTip::Drill);
  DrawDepth(sketch, kHole.bottom);
  // Whatever is left here pecks, and only Deep comes out of the hole between the steps.
  if (cycle != ClsCycleSubType::Drill) return DrawPecks(sketch, cycle == ClsCycleSubType::Deep);
  DrawDownAndUp(sketch, kFirstMove + 20, kAbove, kHole.bottom, kAbove, Stroke::Guide);
}

// The spindle turns back, and the tap comes out at the feed.
void DrawTapping(Sketch &sketch) {
  DrawHole(sketch, OutlineOf(kHole, MopType::Tapping));
  sketch.Tool({kHole.axis, 76}, 2 * kHole.radius - 3);
  DrawDepth(sketch, kHole.bottom);
  DrawDownAndUp(sketch, kFirstMove + 4, kAbove, kHole.bottom, kAbove, Stroke::Chosen);
  sketch.Caption({kFirstMove + 20, 76}, tr("spindle"), Qt::AlignLeft, 64);
  sketch.Caption({kFirstMove + 20, 87}, tr("reversed"), Qt::AlignLeft, 64);
}

// The cutting point lies reach away from the axis and edgeHeight below the tip. With 0 the lower
// edge is level, for a cut downwards; with -8 the upper one is, for a cut upwards.
void DrawBoringBar(Sketch &sketch, double tip, double reach, double edgeHeight) {
  sketch.Body({{kHole.axis, tip}, {kHole.axis + reach, tip + edgeHeight}, {kHole.axis, tip - 8}}, Material::Steel);
  sketch.Body(Box(kHole.axis - 6, kSky, kHole.axis + 6, tip + 1), Material::Steel);
}

void DrawBoring(Sketch &sketch) {
  constexpr Hole kBore{kHole.axis, 17, kHole.top, kHole.bottom};
  DrawHole(sketch, OutlineOf(kBore, MopType::Boring));
  DrawBoringBar(sketch, 82, kBore.radius, 0);
  DrawDepth(sketch, kHole.bottom);
  DrawDownAndUp(sketch, kFirstMove + 20, kAbove, kHole.bottom, kAbove, Stroke::Guide);
}

// The tool goes through the hole off its centre, and cuts on its way up.
void DrawReverseBoring(Sketch &sketch) {
  // The shoulder's height is written out here, while OutlineOf derives it from kGround; a change
  // to one has to be carried over to the other.
  constexpr double kBelow = 106, kShoulder = 83, kAt = kFirstMove + 14;
  DrawHole(sketch, OutlineOf(kHole, MopType::ReverseBoring));
  DrawBoringBar(sketch, 102, 1.7 * kHole.radius, -8);
  sketch.Path(Polyline({{kAt, kAbove}, {kAt, kBelow}, {kAt + 14, kBelow}}), Stroke::Guide, {0.4});
  sketch.Line({kAt + 14, kBelow}, {kAt + 14, kShoulder}, Stroke::Cut, {1});
  sketch.Path(
      Polyline(
          {{kAt + 14, kShoulder}, {kAt + 24, kShoulder}, {kAt + 24, kBelow}, {kAt + 36, kBelow}, {kAt + 36, kAbove}}),
      Stroke::Guide, {1});
  DrawDepth(sketch, kBelow);
}

void DrawHoleTransfer(Sketch &sketch, HoleTransferOptions options) {
  constexpr double kPlane = 20, kTop = 70, kApproach = 54;
  constexpr Hole kFirst{52, 11, kTop, 104}, kSecond{160, 11, kTop, 104};
  const double height = options.skims ? 38 : kPlane;
  DrawPlate(sketch, kLeft, kRight, kTop, {OutlineOf(kFirst, options.operation), OutlineOf(kSecond, options.operation)});
  sketch.Line({kLeft, kPlane}, {kRight, kPlane}, Stroke::Guide);
  sketch.Caption({kRight, kPlane - 8}, tr("Clearance Plane"), Qt::AlignRight, kRight - kLeft);
  sketch.Path(Polyline({{kFirst.axis, 100}, {kFirst.axis, height}, {kSecond.axis, height}, {kSecond.axis, kApproach}}),
              Stroke::Chosen, {0.2, 0.6});
  sketch.Line({kSecond.axis, kApproach}, {kSecond.axis, 100}, Stroke::Cut, {0.7});
  sketch.Dimension({kSecond.axis, kApproach}, {kSecond.axis, kTop}, {20, 0}, tr("Approach"));
  if (!options.skims) return;
  sketch.Measure({76, height + 1}, {76, kTop}, {}, {});
  sketch.Caption({81, 55}, tr("Distance"), Qt::AlignLeft, 70);
}

// Row 0 is the lowest in the picture: hole (0, 0) is at (62, 88) and hole (0, 2) at (62, 20).
QPointF HoleAt(int column, int row) { return {62.0 + 48 * column, 88.0 - 34 * row}; }

void DrawUnsorted(Sketch &sketch) {
  const QPolygonF way{HoleAt(0, 1), HoleAt(0, 2), HoleAt(1, 1), HoleAt(0, 0), HoleAt(1, 0), HoleAt(2, 2),
                      HoleAt(1, 2), HoleAt(2, 1), HoleAt(3, 2), HoleAt(2, 0), HoleAt(3, 0), HoleAt(3, 1)};
  sketch.Passes({way}, true, {0.1, 0.3, 0.43, 0.6, 0.79, 1});
}

void DrawSort(Sketch &sketch, SortOptions options) {
  for (int hole = 0; hole < 12; ++hole) sketch.Body(Oval(HoleAt(hole % 4, hole / 4), 8, 8), Material::Part);
  if (!options.sorted) return DrawUnsorted(sketch);
  std::vector<QPolygonF> rows;
  for (int i = 0; i < 3; ++i) {
    const int row = options.highToLow ? 2 - i : i;
    const QPolygonF forward{HoleAt(0, row), HoleAt(3, row)};
    // The direction goes by how many rows are done, not by the row itself, so the first one runs
    // to the right from either end. Back and forth from high to low gives row 2 right, row 1 left,
    // row 0 right.
    rows.push_back(options.oneWay || i % 2 == 0 ? forward : Reversed(forward));
  }
  sketch.Passes(rows, !options.oneWay, {0.17, 0.5, 0.83});
  sketch.Line({104, 108}, {160, 108}, Stroke::Chosen, {1});
  sketch.Letter({94, 108}, "P");
  const QPolygonF upward{{36, 80}, {36, 28}};
  sketch.Path(Polyline(options.highToLow ? Reversed(upward) : upward), Stroke::Chosen, {1});
  sketch.Letter({25, 54}, "S");
}

using enum MopType;
// Values of the skims field for the table below. Inside DrawHoleTransfer kPlane is something else,
// a height.
constexpr bool kSkim = true, kPlane = false;

}  // namespace

const Singles kCyclePictures{{315, DrawTapping}, {299, DrawBoring}, {312, DrawReverseBoring}};
const Family<ClsCycleSubType> kDrillPictures{DrawDrilling,
                                             {{310, ClsCycleSubType::Drill},
                                              {286, ClsCycleSubType::Deep},
                                              {309, ClsCycleSubType::Countersink},
                                              {306, ClsCycleSubType::BreakChip}}};
// clang-format off
const Family<HoleTransferOptions> kHoleTransferPictures{DrawHoleTransfer, {
    {300, {Drilling, kSkim}}, {301, {Drilling, kPlane}}, {302, {Tapping, kSkim}},       {303, {Tapping, kPlane}},
    {304, {Boring, kSkim}},   {305, {Boring, kPlane}},   {313, {ReverseBoring, kSkim}}, {308, {ReverseBoring, kPlane}}}};
// The named fields have to keep the order in which SortOptions declares them. Empty braces stand
// for the unsorted picture.
const Family<SortOptions> kSortPictures{DrawSort, {
    {584, {}},
    {578, {.sorted = true, .oneWay = true}},                    {582, {.sorted = true}},
    {585, {.sorted = true, .highToLow = true, .oneWay = true}}, {583, {.sorted = true, .highToLow = true}}}};
// clang-format on
