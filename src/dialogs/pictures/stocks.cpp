#include "dialogs/pictures/stocks.h"

#include "cfiles/base/geometry/bbox.h"
#include "dialogs/pictures/Sketch.h"

namespace {

constexpr BoundingBox kBlock{{0, 0, 0}, {100, 64, 44}};

// Seen from the south, a little from the east and from above.
QPointF Seen(const Vec3 &point) { return {50 + point.x + 0.62 * point.y, 97 - point.z - 0.44 * point.y}; }

Vec3 At(const BoundingBox &box, double x, double y, double z) {
  return {std::lerp(box.min.x, box.max.x, x), std::lerp(box.min.y, box.max.y, y), std::lerp(box.min.z, box.max.z, z)};
}

Vec3 At(const BoundingBox &box, BoxPoint point) { return At(box, point.ShareX(), point.ShareY(), point.ShareZ()); }

QPolygonF Level(const BoundingBox &box, double share) {
  return {Seen(At(box, 0, 0, share)), Seen(At(box, 1, 0, share)), Seen(At(box, 1, 1, share)),
          Seen(At(box, 0, 1, share)), Seen(At(box, 0, 0, share))};
}

void DrawBlock(const BoundingBox &box, Material material, Sketch &sketch) {
  const QPolygonF low = Level(box, 0), high = Level(box, 1);
  for (const int side : {0, 1}) sketch.Body(QPolygonF{low[side], low[side + 1], high[side + 1], high[side]}, material);
  sketch.Body(high, material);
}

// The edges that a body inside it would hide.
void DrawFrontEdges(const BoundingBox &box, Sketch &sketch) {
  const QPolygonF low = Level(box, 0), high = Level(box, 1);
  for (const QPointF &end : {high[0], high[2], low[1]}) sketch.Witness(high[1], end);
}

void DrawAxes(const Vec3 &origin, Sketch &sketch) {
  const QPointF at = Seen(origin);
  for (const auto &[way, name] : {std::pair(Vec3{24, 0, 0}, "X"), {{0, 26, 0}, "Y"}, {{0, 0, 17}, "Z"}}) {
    const QPointF end = Seen(origin + way);
    sketch.Line(at, end, Stroke::Chosen, {1});
    sketch.Letter(end + (way.z > 0 ? QPointF(-10, 3) : QPointF(9, 0)), name);
  }
  sketch.Start(at, Stroke::Chosen);
}

void DrawBoxStock(Sketch &sketch) {
  DrawBlock(kBlock, Material::Stock, sketch);
  const QPolygonF low = Level(kBlock, 0), high = Level(kBlock, 1);
  sketch.Dimension(low[0], low[1], {0, 6}, "L");
  sketch.Dimension(low[1], low[2], {12, 0}, "W");
  sketch.Dimension(low[0], high[0], {-10, 0}, "H");
  sketch.Start(low[0], Stroke::Chosen);
  sketch.Caption(low[0] + QPointF(-2, 12), "Xc,Yc,Zc", Qt::AlignRight, 44);
}

constexpr double kBarLeft = 56, kBarRight = 186, kBarAxis = 52, kBarRadius = 40, kBarEnd = 15;

void DrawBar(Sketch &sketch) {
  sketch.Body(Oval({kBarRight, kBarAxis}, kBarEnd, kBarRadius) |
                  Polyline(Box(kBarLeft, kBarAxis - kBarRadius, kBarRight, kBarAxis + kBarRadius)),
              Material::Stock);
  sketch.Body(Oval({kBarLeft, kBarAxis}, kBarEnd, kBarRadius), Material::Stock);
}

void DrawCylinderStock(Sketch &sketch) {
  DrawBar(sketch);
  sketch.Line({kLeft, kBarAxis}, {kRight, kBarAxis}, Stroke::Guide);
  sketch.Dimension({kBarLeft, kBarAxis + kBarRadius}, {kBarRight, kBarAxis + kBarRadius}, {0, 9}, "L");
  sketch.Radius({kBarLeft, kBarAxis}, {kBarLeft, kBarAxis - kBarRadius}, "R", {7, 3});
  sketch.Start({kBarLeft, kBarAxis}, Stroke::Chosen);
  sketch.Caption({kBarLeft + 18, kBarAxis + 9}, "Xc,Yc,Zc", Qt::AlignLeft, 50);
}

void DrawPartCylinderStock(Sketch &sketch) {
  constexpr double kPart = 24;
  DrawBar(sketch);
  const QPolygonF upper{{kBarLeft, -10}, {96, -10}, {104, -kPart}, {146, -kPart}, {160, -14}, {kBarRight, -14}};
  sketch.Body(Polyline(upper + QTransform::fromScale(1, -1).map(Reversed(upper))).translated(0, kBarAxis),
              Material::Part);
  sketch.Line({kLeft, kBarAxis}, {kRight, kBarAxis}, Stroke::Guide);
  sketch.Measure({124, kBarAxis - kPart}, {124, kBarAxis - kBarRadius}, "O", {10, 0});
}

// Seen from above and from the front.
void DrawMargins(Sketch &sketch, void (*drawInside)(Sketch &, const QRectF &, bool fromAbove)) {
  constexpr QRectF kAbove(32, 36, 64, 48), kFront(146, 56, 64, 36);
  constexpr double kMargin = 18;
  sketch.Body(QPolygonF(kAbove.adjusted(-kMargin, -kMargin, kMargin, kMargin)), Material::Stock);
  sketch.Body(QPolygonF(kFront.adjusted(-kMargin, -kMargin, kMargin, 0)), Material::Stock);
  drawInside(sketch, kAbove, true);
  drawInside(sketch, kFront, false);
  const QPointF east(kAbove.right(), kAbove.center().y()), north(kAbove.center().x(), kAbove.top());
  const QPointF top(kFront.center().x(), kFront.top());
  sketch.Measure(east, east + QPointF(kMargin, 0), "X", {0, -10});
  sketch.Measure(north, north - QPointF(0, kMargin), "Y", {10, 0});
  sketch.Measure(top, top - QPointF(0, kMargin), "Z", {10, 0});
}

QPainterPath Mound(const QRectF &box) {
  const double shoulder = box.top() + box.height() * 0.55, inset = box.width() * 0.24;
  return Rounded({box.bottomLeft(),
                  {box.left(), shoulder},
                  {box.left() + inset, shoulder},
                  {box.left() + inset, box.top()},
                  {box.right() - inset, box.top()},
                  {box.right() - inset, shoulder},
                  {box.right(), shoulder},
                  box.bottomRight()},
                 6);
}

void DrawPartBoxStock(Sketch &sketch) {
  DrawMargins(sketch, [](Sketch &on, const QRectF &box, bool fromAbove) {
    on.Body(fromAbove ? RoundedBox(box, 8) : Mound(box), Material::Part);
    if (fromAbove) on.Body(Oval(box.center(), 16, 16), Material::Part);
  });
}

void DrawToolpathStock(Sketch &sketch) {
  DrawMargins(sketch, [](Sketch &on, const QRectF &box, bool) {
    constexpr int kLines = 5;
    QPolygonF zigzag;
    for (int line = 0; line < kLines; ++line) {
      const double y = std::lerp(box.top(), box.bottom(), line / (kLines - 1.0));
      const QPolygonF pass{{box.left(), y}, {box.right(), y}};
      zigzag += line % 2 ? Reversed(pass) : pass;
    }
    on.Path(Polyline(zigzag), Stroke::Cut);
  });
}

void DrawOffsetStock(Sketch &sketch) {
  constexpr QRectF kPart(50, 34, 140, 74);
  constexpr double kOffset = 18;
  QPainterPathStroker skin;
  skin.setWidth(2 * kOffset);
  skin.setJoinStyle(Qt::RoundJoin);
  skin.setCapStyle(Qt::FlatCap);
  sketch.Body((skin.createStroke(Mound(kPart)) | Mound(kPart)).simplified(), Material::Stock);
  sketch.Body(Mound(kPart), Material::Part);
  sketch.Measure({120, kPart.top()}, {120, kPart.top() - kOffset}, "O", {10, 0});
}

void DrawRegionsStock(Sketch &sketch) {
  constexpr double kHigh = 34, kLow = 86;
  const auto rim = [](double y) { return Oval({100, y}, 72, 20); };
  sketch.Body(rim(kLow) | Polyline(Box(28, kHigh, 172, kLow)), Material::Stock);
  sketch.Body(rim(kHigh), Material::Stock);
  sketch.Body(Oval({100, kHigh}, 26, 7), Material::Gone);
  for (const QPainterPath &region : {rim(kHigh), Oval({100, kHigh}, 26, 7)}) sketch.Path(region, Stroke::Curve);
  for (const auto &[y, name] : {std::pair(kHigh, "Zh"), {kLow, "Zl"}}) {
    sketch.Witness({174, y}, {200, y});
    sketch.Letter({211, y}, name);
  }
}

void DrawBoxRegion(Sketch &sketch) {
  constexpr QRectF kPart(70, 34, 100, 52);
  constexpr double kMargin = 22;
  sketch.Body(RoundedBox(kPart, 10), Material::Part);
  sketch.Path(Polyline(kPart.adjusted(-kMargin, -kMargin, kMargin, kMargin)), Stroke::Curve);
  sketch.Measure({kPart.right(), 60}, {kPart.right() + kMargin, 60}, "X", {0, -10});
  sketch.Measure({120, kPart.top()}, {120, kPart.top() - kMargin}, "Y", {10, 0});
}

void DrawPickedOrigin(Sketch &sketch) {
  DrawBlock(kBlock, Material::Part, sketch);
  const Vec3 centre = At(kBlock, 0.35, 0.4, 1);
  sketch.Body(Oval(Seen(centre), 17, 6), Material::Gone);
  DrawAxes(centre, sketch);
}

void DrawGrid(Sketch &sketch) {
  constexpr QRectF kGrid(50, 24, 144, 72);
  constexpr double kCell = 18;
  for (double x = kGrid.left(); x <= kGrid.right(); x += kCell) sketch.Witness({x, kGrid.top()}, {x, kGrid.bottom()});
  for (double y = kGrid.top(); y <= kGrid.bottom(); y += kCell) sketch.Witness({kGrid.left(), y}, {kGrid.right(), y});
  sketch.Dimension(kGrid.bottomLeft(), kGrid.bottomRight(), {0, 7}, "Ex");
  sketch.Dimension(kGrid.topLeft(), kGrid.bottomLeft(), {-9, 0}, "Ey");
  sketch.Dimension(kGrid.topRight(), kGrid.topRight() + QPointF(0, kCell), {9, 0}, "S");
  sketch.Start(kGrid.center(), Stroke::Chosen);
}

void DrawFeeds(Sketch &sketch) {
  const QPolygonF way{{24, 22}, {24, 56}, {56, 66}, {84, 88}, {156, 88}, {184, 66}, {216, 56}, {216, 22}};
  const std::pair<const char *, QPointF> names[] = {{"Pf", {13, 0}},  {"Af", {4, -11}},  {"Ef", {10, -8}},
                                                    {"Cf", {0, -11}}, {"Rf", {-10, -8}}, {"Df", {-4, -11}}};
  sketch.Body(Box(kLeft, 72, kRight, 90), Material::Stock);
  sketch.Body(Box(kLeft, 90, kRight, kGround), Material::Part);
  for (int i = 0; const auto &[name, aside] : names) {
    sketch.Line(way[i], way[i + 1], i == 3 ? Stroke::Chosen : Stroke::Cut, {0.55});
    sketch.Letter((way[i] + way[i + 1]) / 2 + aside, name);
    ++i;
  }
  sketch.Path(Polyline({way[6], way[7], way[0]}), Stroke::Guide, {0.58});
  sketch.Letter({120, 12}, "Tf");
}

void DrawBoxPoint(Sketch &sketch, BoxPoint point) {
  DrawBlock(kBlock, Material::Part, sketch);
  sketch.Tint(Polyline(Level(kBlock, point.ShareZ())), Stroke::Cut);
  sketch.Path(Polyline(Level(kBlock, point.ShareZ())), Stroke::Guide);
  DrawAxes(At(kBlock, point), sketch);
}

void DrawAlignment(Sketch &sketch, BoxPoint point) {
  constexpr BoundingBox kPart{{0, 0, 0}, {52, 32, 22}};
  const Vec3 shift = At(kBlock, point) - At(kPart, point);
  DrawBlock(kBlock, Material::Stock, sketch);
  sketch.Path(Polyline(Level(kBlock, point.ShareZ())), Stroke::Guide);
  DrawBlock({kPart.min + shift, kPart.max + shift}, Material::Part, sketch);
  DrawFrontEdges(kBlock, sketch);
  sketch.Start(Seen(At(kBlock, point)), Stroke::Chosen);
}

Family<BoxPoint> ForEveryPoint(void (*draw)(Sketch &, BoxPoint), int firstNumber) {
  constexpr int kPositions = 9;
  Family<BoxPoint> family{draw, {}};
  for (int i = 0; i < 3 * kPositions; ++i) {
    family.members.push_back({firstNumber + i, {static_cast<BoxPoint::Face>(i / kPositions), i % kPositions}});
  }
  return family;
}

}  // namespace

const Singles kStockPictures{{kBoxStockPicture, DrawBoxStock},
                             {kCylinderStockPicture, DrawCylinderStock},
                             {kPartBoxStockPicture, DrawPartBoxStock},
                             {kPartCylinderStockPicture, DrawPartCylinderStock},
                             {kOffsetStockPicture, DrawOffsetStock},
                             {kRegionsStockPicture, DrawRegionsStock},
                             {kToolpathStockPicture, DrawToolpathStock},
                             {kBoxRegionPicture, DrawBoxRegion},
                             {kPickedOriginPicture, DrawPickedOrigin},
                             {kGridPicture, DrawGrid},
                             {kFeedsPicture, DrawFeeds}};
const Family<BoxPoint> kBoxPointPictures = ForEveryPoint(DrawBoxPoint, 2100),
                       kAlignmentPictures = ForEveryPoint(DrawAlignment, 2200);
