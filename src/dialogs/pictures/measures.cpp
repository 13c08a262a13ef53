/*
 * Draws the diagrams that explain tolerances, steps, levels, planes and bounds, and ties them to
 * picture numbers in two tables. A function lays down the filled bodies first and the paths,
 * witness lines and captions over them, since later drawing covers earlier. Curved outlines come
 * from Hill and OnCircle, which work from x, or from arcs given by angles. The functions share no
 * state besides the Sketch passed to them, and the positions in a picture are derived from a few
 * constants at its top.
 */
#include "dialogs/pictures/measures.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

// The ring between two circles, over these angles.
QPainterPath Band(QPointF centre, double inner, double outer, double from, double to) {
  // The outer arc runs back the other way, so the joining line spans the gap at one end and the
  // outline doesn't cross itself.
  QPainterPath band = Arc(centre, inner, from, to);
  band.connectPath(Arc(centre, outer, to, from));
  return band;
}

// The height of a hill above the point x.
double OnCircle(QPointF centre, double radius, double x) {
  // The root is subtracted because y grows downwards, which gives the upper half of the circle.
  // The point x must lie within the radius of the centre, or the root is not a number.
  return centre.y() - std::sqrt(radius * radius - std::pow(x - centre.x(), 2));
}

// The top of a circle between two values of x.
QPolygonF Hill(QPointF centre, double radius, double fromX, double toX) {
  // 32 pieces give 33 points, with both ends included. If fromX is greater than toX the points run
  // from right to left, which lets a second hill close the outline begun by a first.
  constexpr int kPieces = 32;
  QPolygonF points;
  for (int i = 0; i <= kPieces; ++i) {
    const double x = std::lerp(fromX, toX, static_cast<double>(i) / kPieces);
    points << QPointF(x, OnCircle(centre, radius, x));
  }
  return points;
}

// With one tolerance the path stays on the side of the stock.
template <bool kOneTolerance>
void DrawTolerances(Sketch &sketch) {
  constexpr QPointF kCentre{130, 370};
  constexpr double kPart = 290, kIn = 318, kAim = 336, kOut = 354, kEnd = 176;
  const auto on = [&](double radius, double x) { return QPointF(x, OnCircle(kCentre, radius, x)); };
  // The stock is the layer between two circles about one centre: out along the upper one to the
  // right, then back along the part.
  sketch.Body(Hill(kCentre, kAim, kLeft, kEnd) + Hill(kCentre, kPart, kEnd, kLeft), Material::Stock);
  sketch.Body(Hill(kCentre, kPart, kLeft, kEnd) << QPointF(kEnd, kGround) << QPointF(kLeft, kGround), Material::Part);
  sketch.Path(Polyline(Hill(kCentre, kOut, kLeft, kEnd)), Stroke::Guide);
  if (!kOneTolerance) sketch.Path(Polyline(Hill(kCentre, kIn, kLeft, kEnd)), Stroke::Guide);
  // With one tolerance the low point stays 1 outside the aimed surface. With two it goes down to
  // the inner limit, 18 below the aim.
  const double lowest = kOneTolerance ? kAim + 1 : kIn;
  sketch.Path(Polyline({on(kAim, kLeft), on(kOut, 42), on(lowest, 92), on(kOut, 146), on(kAim, kEnd)}), Stroke::Cut,
              {0.36});
  const auto measure = [&](double inner, double outer, double x, const QString &name, double nameY) {
    // Heights are read at the right edge of the bodies, where the witness lines start. For the
    // stock that is from about 84 up to 37.
    const double low = on(inner, kEnd).y(), high = on(outer, kEnd).y();
    for (const double y : {low, high}) sketch.Witness({kEnd + 2, y}, {x + 3, y});
    sketch.Measure({x, low}, {x, high}, {}, {});
    // A nameY of 0 puts the name at the upper end of the measure and 1 at the lower end. The width
    // left for the text shrinks as x moves right.
    sketch.Caption({x + 5, std::lerp(high, low, nameY)}, name, Qt::AlignLeft, 233 - x);
  };
  if (kOneTolerance) {
    measure(kAim, kOut, 184, tr("Tolerance"), 0.5);
  } else {
    measure(kAim, kOut, 197, tr("Outol"), 0.5);
    measure(kIn, kAim, 197, tr("Intol"), 0.5);
  }
  // The stock and the inner tolerance overlap in height, so with two tolerances they stand in
  // separate columns. At 0.72 the name lands near y 71, below the inner tolerance, which ends near
  // 55.
  measure(kPart, kAim, 184, tr("Stock"), 0.72);
}

void DrawStepover(Sketch &sketch) {
  constexpr double kRadius = 27, kStep = 46, kFloor = 98, kFirst = 51, kStockTop = 76;
  // The angle below the horizontal at which neighbouring passes meet. Half a step of 23 over a
  // radius of 27 gives about 31.6 degrees, which leaves a ridge about 12.9 above the floor. The
  // step may not exceed the diameter, or the arc cosine has no value.
  const double edge = std::acos(kStep / 2 / kRadius) * kDegreesPerRadian;
  const auto centre = [&](int pass) { return QPointF(kFirst + pass * kStep, kFloor - kRadius); };
  QPainterPath rest({kLeft, kFloor});
  rest.lineTo(Polar(centre(-1), kRadius, -70).x(), kFloor);
  // Pass -1 lies mostly off the left side. It is there so that the first full pass has a ridge to
  // start from at x 28.
  rest.connectPath(Arc(centre(-1), kRadius, -70, -edge));
  for (int pass = 0; pass < 3; ++pass)
    rest.connectPath(Arc(centre(pass), kRadius, 180 + edge, pass < 2 ? 360 - edge : 349));
  rest.connectPath(Polyline({{kRight, kStockTop}, {kRight, kFloor}}));
  sketch.Body(rest, Material::Stock);
  sketch.Body({{kLeft, kFloor}, {kRight, kFloor}, {kRight, kGround}, {kLeft, kGround}}, Material::Part);
  sketch.Tool({centre(1).x(), kFloor}, 2 * kRadius, ToolTip::Ball, true);
  sketch.Tool({centre(2).x(), kFloor}, 2 * kRadius, ToolTip::Ball);
  for (const int pass : {1, 2}) sketch.Witness({centre(pass).x(), 14}, {centre(pass).x(), kFloor});
  sketch.Measure({centre(1).x(), 30}, {centre(2).x(), 30}, "S", {-13, -9});
  sketch.Witness({29, 83}, {34, 68});
  sketch.Caption({kLeft + 2, 61}, tr("Scallop"), Qt::AlignLeft, 50);
}

void DrawStepdown(Sketch &sketch) {
  constexpr double kTop = 28, kStep = 21, kRun = 21, kWall = 78, kCutEnd = 204;
  // The stairs stay clear of the sloping part. At the lowest level, y 91, the slope is near x 115
  // and the step stands at 120.
  sketch.Body({{kLeft, kTop},
               {kWall, kTop},
               {kWall, kTop + kStep},
               {kWall + kRun, kTop + kStep},
               {kWall + kRun, kTop + 2 * kStep},
               {kWall + 2 * kRun, kTop + 2 * kStep},
               {kWall + 2 * kRun, kTop + 3 * kStep},
               {kCutEnd, kTop + 3 * kStep},
               {kCutEnd, kGround},
               {kLeft, kGround}},
              Material::Stock);
  sketch.Body({{kLeft, kGround}, {kLeft, 36}, {58, 36}, {126, 102}, {kCutEnd, 102}, {kCutEnd, kGround}},
              Material::Part);
  for (int level = 1; level <= 3; ++level) {
    const double y = kTop + level * kStep;
    sketch.Line({kWall + (level - 1) * kRun, y}, {kCutEnd, y}, Stroke::Cut);
    sketch.Arrow({184, y}, {-1, 0}, Stroke::Cut);
    // The two upper levels get witness lines, because the step is measured between them.
    if (level < 3) sketch.Witness({kCutEnd + 2, y}, {213, y});
  }
  // The centre lies one tool radius, 11, to the right of the last step, so the tool's side touches
  // it.
  sketch.Tool({kWall + 2 * kRun + 11, kTop + 3 * kStep}, 22);
  sketch.Measure({210, kTop + kStep}, {210, kTop + 2 * kStep}, "dZ", {13, 0});
}

void DrawLevelRange(Sketch &sketch) {
  constexpr double kTop = 24, kFlat = 58, kBottom = 92, kEnd = 200;
  sketch.Body({{kLeft, 12}, {kEnd, 12}, {kEnd, kGround}, {kLeft, kGround}}, Material::Stock);
  sketch.Body(
      {{kLeft, kGround}, {kLeft, 18}, {44, 18}, {58, kFlat}, {104, kFlat}, {120, 102}, {kEnd, 102}, {kEnd, kGround}},
      Material::Part);
  // Follows the two slopes of the part, 3 to the right of them, so that the levels end just short
  // of the wall. The flat itself counts with the upper slope: at y 58 the line starts at 61 and
  // runs over the whole flat.
  const auto wall = [&](double y) { return y <= kFlat ? 47 + (y - 18) * 0.35 : 107 + (y - kFlat) * 0.36; };
  sketch.Line({wall(kTop), kTop}, {kEnd, kTop}, Stroke::Guide);
  // The range is cut in three equal steps, at about 46.7, 69.3 and 92. The flat at 58 falls
  // between two of them and gets a level of its own below.
  for (const double y : {kTop + (kBottom - kTop) / 3, kTop + (kBottom - kTop) * 2 / 3, kBottom}) {
    sketch.Line({wall(y), y}, {kEnd, y}, Stroke::Cut);
  }
  sketch.Line({wall(kFlat), kFlat}, {kEnd, kFlat}, Stroke::Chosen);
  // The first element names the pair type, and the bare braces after it take that type.
  for (const auto &[y, letter] : {std::pair{kTop, "T"}, {kFlat, "F"}, {kBottom, "B"}}) {
    sketch.Witness({kEnd + 2, y}, {212, y});
    sketch.Letter({220, y}, letter);
  }
}

// A pass over a hill that ends at the height, and not at the foot.
void DrawLowestCut(Sketch &sketch) {
  constexpr QPointF kTop{103, 78};
  constexpr double kRadius = 56, kLowest = 74, kEnd = 200, kAbove = 4;
  // Where the hill crosses the lowest height, found from the circle: about 47.1 on the left. The
  // right end is its mirror image about the centre.
  const double fromX = kTop.x() - std::sqrt(kRadius * kRadius - std::pow(kLowest - kTop.y(), 2));
  const double toX = 2 * kTop.x() - fromX;
  const QPolygonF foot{{kTop.x() + kRadius, 98}, {kEnd, 98}, {kEnd, kGround}, {kLeft, kGround}, {kLeft, 98}};
  sketch.Body(Hill(kTop, kRadius, kTop.x() - kRadius, kTop.x() + kRadius) + foot << QPointF(kTop.x() - kRadius, 98),
              Material::Part);
  sketch.Line({kLeft, kLowest}, {kEnd, kLowest}, Stroke::Guide);
  // The path runs 4 outside the hill, and its ends are moved out by the same 4. That brings them
  // to a height of about 73.9, so the pass stops practically on the line at 74.
  sketch.Path(Polyline(Hill(kTop, kRadius + kAbove, fromX - kAbove, toX + kAbove)), Stroke::Cut, {0.4, 1});
  sketch.Witness({kEnd + 2, kLowest}, {212, kLowest});
  sketch.Letter({220, kLowest}, "B");
}

void DrawLevelOrder(Sketch &sketch, bool depthFirst) {
  constexpr double kTop = 18, kStep = 25, kFloor = 101, kWidth = 76;
  constexpr double kPockets[] = {32, 132};
  constexpr int kLevels = 3;
  QPolygonF part{{kLeft, kGround}, {kLeft, kTop}};
  // The pockets are notches in a single outline, so they must be listed from left to right.
  for (const double x : kPockets) part += QPolygonF{{x, kTop}, {x, kFloor}, {x + kWidth, kFloor}, {x + kWidth, kTop}};
  sketch.Body(part << QPointF(kRight, kTop) << QPointF(kRight, kGround), Material::Part);
  for (int pocket = 0; pocket < 2; ++pocket) {
    for (int level = 0; level < kLevels; ++level) {
      const double x = kPockets[pocket], y = kTop + 20 + level * kStep;
      sketch.Line({x + 4, y}, {x + kWidth - 4, y}, Stroke::Cut);
      // Depth first numbers the left pocket 1, 2, 3 and the right one 4, 5, 6. Otherwise the
      // numbers alternate between the pockets, with 1, 3, 5 on the left and 2, 4, 6 on the right.
      sketch.Badge({x + kWidth / 2, y}, 1 + (depthFirst ? pocket * kLevels + level : level * 2 + pocket));
    }
  }
}

void DrawCornerRounding(Sketch &sketch) {
  constexpr double kRadius = 48, kTop = 8;
  constexpr QPointF kWall{208, 20}, kCorner{190, 38}, kCentre{kCorner.x() - kRadius, kCorner.y() + kRadius};
  sketch.Body({{kLeft, kTop}, {kRight, kTop}, {kRight, kGround}, {kWall.x(), kGround}, kWall, {kLeft, kWall.y()}},
              Material::Part);
  // The rectangle is given by its lower left and upper right corners, so its height is negative.
  // That does no harm, as just the corner points are used.
  sketch.Body(QPolygonF(QRectF(QPointF(kLeft, kGround), kWall)), Material::Stock);
  sketch.Path(Polyline({{kCentre.x(), kCorner.y()}, kCorner, {kCorner.x(), kCentre.y()}}), Stroke::Guide);
  sketch.Line({kCorner.x(), kGround}, {kCorner.x(), kCentre.y()}, Stroke::Cut, {0.5});
  sketch.Line({kCentre.x(), kCorner.y()}, {kLeft, kCorner.y()}, Stroke::Cut, {0.5});
  // The arc touches both straight cuts: it takes over from the upward one at (190, 86) and hands
  // on to the leftward one at (142, 38). The guide shows the sharp corner it replaces.
  sketch.Path(Arc(kCentre, kRadius, 0, 90), Stroke::Chosen);
  sketch.Radius(kCentre, Polar(kCentre, kRadius - 1, 45), "r", {-7, -6});
}

void DrawArcFitting(Sketch &sketch) {
  constexpr QPointF kCentre{120, 150};
  constexpr double kRadius = 116, kTolerance = 14, kFrom = 142, kTo = 38;
  // Distances of the points from the arc. They stay below the tolerance of 14, so the points lie
  // inside the band, and the zeros put both ends on the arc.
  constexpr double kErrors[] = {0, 8, -7, 9, -4, 8, -6, 0};
  sketch.Tint(Band(kCentre, kRadius - kTolerance, kRadius + kTolerance, kFrom, kTo), Stroke::Chosen);
  for (const double side : {-1, 1}) sketch.Path(Arc(kCentre, kRadius + side * kTolerance, kFrom, kTo), Stroke::Guide);
  QPolygonF points;
  for (const double error : kErrors) {
    // The size is read before the point is added, so it counts 0 to 7 and spreads the eight points
    // evenly from 142 to 38 degrees. The 1.0 keeps the division from being done in integers.
    points << Polar(kCentre, kRadius + error, std::lerp(kFrom, kTo, points.size() / (std::size(kErrors) - 1.0)));
  }
  sketch.Path(Polyline(points), Stroke::Cut);
  sketch.Path(Arc(kCentre, kRadius, kFrom, kTo), Stroke::Chosen);
  for (const QPointF &point : points) sketch.Dot(point);
  // Points along the tangent at the right end, away from the arc, so that the measure stands clear
  // of the band.
  const QPointF beyond = Polar({}, 9, kTo - 90);
  for (const double radius : {kRadius, kRadius - kTolerance}) {
    sketch.Witness(Polar(kCentre, radius, kTo), Polar(kCentre, radius, kTo) + 1.3 * beyond);
  }
  sketch.Measure(Polar(kCentre, kRadius, kTo) + beyond, Polar(kCentre, kRadius - kTolerance, kTo) + beyond, "t",
                 beyond);
}

void DrawClearancePlane(Sketch &sketch) {
  constexpr double kPlane = 24, kStockTop = 54, kPartTop = 68, kEnd = 150;
  sketch.Body(Box(24, kStockTop, kEnd, kGround), Material::Stock);
  sketch.Body(
      {{32, kGround}, {32, 94}, {58, 94}, {72, kPartTop}, {104, kPartTop}, {118, 94}, {142, 94}, {142, kGround}},
      Material::Part);
  sketch.Line({kLeft, kPlane}, {kRight, kPlane}, Stroke::Guide);
  sketch.Caption({kRight, kPlane - 8}, tr("Clearance Plane"), Qt::AlignRight, 120);
  // The path starts and ends at 90, 4 above the floor of the part at 94. The marks fall about
  // halfway along the rise, the crossing and the descent.
  sketch.Path(Polyline({{44, 90}, {44, kPlane}, {130, kPlane}, {130, 90}}), Stroke::Chosen, {0.14, 0.5, 0.86});
  sketch.Witness({104, kPartTop}, {164, kPartTop});
  sketch.Witness({kEnd, kStockTop}, {164, kStockTop});
  sketch.Caption({167, kStockTop}, tr("Stock Max Z"), Qt::AlignLeft, 68);
  sketch.Caption({167, kPartTop}, tr("Part Max Z"), Qt::AlignLeft, 68);
  sketch.Measure({157, kPlane}, {157, kStockTop}, {}, {});
  sketch.Caption({167, 39}, tr("Dist"), Qt::AlignLeft, 68);
}

void DrawBounds(Sketch &sketch) {
  constexpr QRectF kBox{66, 34, 108, 52}, kBounds{36, 12, 168, 96};
  sketch.Tint(RoundedBox(kBounds, 0), Stroke::Chosen);
  // The outline starts and ends in the middle of the lower edge, so its seam doesn't fall on a
  // corner that has to be rounded.
  sketch.Body(Rounded({{110, 86},
                       kBox.bottomLeft(),
                       kBox.topLeft(),
                       {140, 34},
                       {140, 58},
                       {174, 58},
                       kBox.bottomRight(),
                       {110, 86}},
                      10),
              Material::Part);
  sketch.Path(RoundedBox(kBox, 0), Stroke::Guide);
  sketch.Path(RoundedBox(kBounds, 0), Stroke::Chosen);
  sketch.Measure({kBox.right(), 72}, {kBounds.right(), 72}, "X", {0, -9});
  sketch.Measure({100, kBox.top()}, {100, kBounds.top()}, "Y", {-9, 0});
}

}  // namespace

const Singles kMeasurePictures{
    {205, DrawTolerances<false>}, {341, DrawTolerances<true>}, {178, DrawClearancePlane}, {203, DrawBounds},
    {206, DrawStepover},          {218, DrawStepdown},         {219, DrawLevelRange},     {222, DrawLowestCut},
    {392, DrawCornerRounding},    {297, DrawArcFitting}};
const Family<bool> kLevelOrderPictures{DrawLevelOrder, {{274, false}, {273, true}}};
