/*
 * Draws what a transform does to a shape, and what the editing of a toolpath does to its lines.
 * The transforms that move a shape place the same hook twice, as a dashed outline before and as a
 * solid body after, through DrawBeforeAndAfter. The other pictures draw their own lines, with what
 * is there already mostly in Stroke::Cut and the result in Stroke::Chosen.
 */
#include "dialogs/pictures/edits.h"

#include "dialogs/pictures/Sketch.h"

namespace {

// A shape that shows how it was turned or mirrored.
QPolygonF Hook(const QTransform &placing) {
  // The origin is the lower left corner, so At puts that corner on a point. The first point comes
  // again at the end to close the outline.
  return placing.map(QPolygonF{{0, 0}, {44, 0}, {44, -14}, {16, -14}, {16, -38}, {0, -38}, {0, 0}});
}

// Calls chained onto the result act on the shape in reverse order. In DrawRotate the hook is first
// shifted 50 to the right and then turned about the pivot, which takes its corner from (154, 104)
// to (104, 54).
QTransform At(QPointF point) { return QTransform::fromTranslate(point.x(), point.y()); }

void DrawBeforeAndAfter(const QTransform &before, const QTransform &after, Sketch &sketch) {
  sketch.Body(Hook(after), Material::Part);
  sketch.Path(Polyline(Hook(before)), Stroke::Guide);
}

void DrawMove(Sketch &sketch) {
  constexpr QPointF kFrom{40, 96}, kTo{156, 60};
  DrawBeforeAndAfter(At(kFrom), At(kTo), sketch);
  sketch.Line(kFrom, kTo, Stroke::Chosen, {1});
  sketch.Start(kFrom, Stroke::Chosen);
  sketch.Caption(kFrom + QPointF(0, 11), QObject::tr("From"), Qt::AlignHCenter, 60);
  sketch.Caption(kTo + QPointF(0, 13), QObject::tr("To"), Qt::AlignHCenter, 60);
}

void DrawRotate(Sketch &sketch) {
  constexpr QPointF kPivot{104, 104};
  DrawBeforeAndAfter(At(kPivot).translate(50, 0), At(kPivot).rotate(-90).translate(50, 0), sketch);
  sketch.Witness(kPivot, kPivot + QPointF(50, 0));
  sketch.Witness(kPivot, kPivot - QPointF(0, 50));
  sketch.Path(Arc(kPivot, 36, 0, 90), Stroke::Chosen, {1});
  sketch.Dot(kPivot);
  sketch.Letter(kPivot - QPointF(10, 0), "P");
}

void DrawMirror(Sketch &sketch) {
  DrawBeforeAndAfter(At({96, 80}).scale(-1.3, 1.3), At({144, 80}).scale(1.3, 1.3), sketch);
  sketch.Line({120, kSky}, {120, kGround}, Stroke::Chosen);
  sketch.Dot({120, 98});
  sketch.Letter({130, 98}, "P");
}

void DrawScale(Sketch &sketch) {
  // The hook is 44 by 38, so doubled it reaches from (116, 94) to (204, 18). The ends of both
  // dimensions are these numbers written out.
  DrawBeforeAndAfter(At({30, 94}), At({116, 94}).scale(2, 2), sketch);
  sketch.Line({80, 70}, {108, 62}, Stroke::Chosen, {1});
  sketch.Dimension({116, 94}, {204, 94}, {0, 10}, "X");
  sketch.Dimension({116, 18}, {116, 94}, {98, 0}, "Y");
}

void DrawOrient(Sketch &sketch) {
  constexpr QPointF kBack{30, -24};
  const QPolygonF front = Box(66, 48, 144, 100);
  sketch.Body(front, Material::Part);
  sketch.Body(QPolygonF{{144, 48}, QPointF(144, 48) + kBack, QPointF(144, 100) + kBack, {144, 100}}, Material::Part);
  sketch.Body(QPolygonF{{66, 48}, QPointF(66, 48) + kBack, QPointF(144, 48) + kBack, {144, 48}}, Material::Stock);
  // The arrow stands on the middle of the top face, which has no letter of its own. Hidden faces
  // have theirs beside the block.
  sketch.Line({120, 36}, {120, kSky}, Stroke::Chosen, {1});
  const std::pair<const char *, QPointF> faces[] = {
      {"-Y", {105, 74}}, {"+X", {159, 62}}, {"-X", {52, 68}}, {"+Y", {186, 18}}, {"-Z", {112, 110}}};
  for (const auto &[name, place] : faces) sketch.Letter(place, name);
}

void DrawArcFit(Sketch &sketch) {
  constexpr QPointF kCentre{120, 112};
  constexpr double kRadius = 88;
  QPolygonF points;
  for (const double degrees : {10, 60, 120, 170}) points << Polar(kCentre, kRadius, degrees);
  sketch.Path(Polyline(points), Stroke::Cut);
  sketch.Path(Arc(kCentre, kRadius, 10, 170), Stroke::Chosen);
  for (const QPointF point : points) sketch.Dot(point);
  // The middle chord spans 60 degrees, the outer ones 50, so the gap to the arc is widest here: 88
  // * (1 - cos 30°), about 11.8.
  sketch.Measure(Polar(kCentre, kRadius, 90), (points[1] + points[2]) / 2, "t", {0, 16});
  sketch.Radius(kCentre, points[1], "r", {9, 4});
  sketch.Letter(Polar(kCentre, kRadius + 10, 140), "L");
}

void DrawInstanceZ(Sketch &sketch) {
  // The lowest ring, at 92, is the existing one; the two above are its copies, 30 apart.
  for (const double y : {32, 62, 92})
    sketch.Path(Oval({110, y}, 66, 13), y > 90 ? Stroke::Cut : Stroke::Chosen, {0.25});
  sketch.Dimension({176, 62}, {176, 92}, {20, 0}, "Z");
}

void DrawGridOfCopies(Sketch &sketch, bool fitted) {
  constexpr QRectF kCell{46, 60, 40, 30};
  constexpr QPointF kStep{54, -44};
  for (int i = 0; i < 6; ++i) {
    const QRectF cell = kCell.translated(i % 3 * kStep.x(), i / 3 * kStep.y());
    sketch.Path(RoundedBox(cell, 6), i == 0 ? Stroke::Cut : Stroke::Chosen);
  }
  const QPointF corner = kCell.bottomLeft();
  // Fitted, the dimensions span the whole grid, 2 * 54 + 40 = 148 across; otherwise they show one
  // step, 54, from corner to corner.
  sketch.Dimension(corner, corner + QPointF(fitted ? 2 * kStep.x() + kCell.width() : kStep.x(), 0), {0, 12}, "X");
  sketch.Dimension(corner, corner + QPointF(0, fitted ? kStep.y() - kCell.height() : kStep.y()), {-12, 0}, "Y");
}

void DrawMoveInZ(Sketch &sketch, bool absolute) {
  sketch.Body(Box(kLeft, 96, kRight, kGround), Material::Part);
  sketch.Line({kLeft, 72}, {76, 72}, Stroke::Cut, {0.6});
  sketch.Line({76, 72}, {164, 72}, Stroke::Guide);
  sketch.Line({164, 72}, {kRight, 72}, Stroke::Cut, {0.6});
  sketch.Path(Polyline({{76, 72}, {76, 30}, {164, 30}, {164, 72}}), Stroke::Chosen, {0.36});
  // An absolute height counts from the top of the part at 96, a relative one from the old path at
  // 72.
  sketch.Measure({128, 30}, {128, absolute ? 96.0 : 72.0}, absolute ? "Z" : "dZ", {13, -4});
}

}  // namespace

const Singles kEditPictures{{kMovePicture, DrawMove},          {kRotatePicture, DrawRotate},
                            {kMirrorPicture, DrawMirror},      {kScalePicture, DrawScale},
                            {kOrientPicture, DrawOrient},      {kArcFitPicture, DrawArcFit},
                            {kInstanceZPicture, DrawInstanceZ}};
const Family<bool> kFittedGridPictures{DrawGridOfCopies, {{473, false}, {296, true}}};
const Family<bool> kAbsoluteZPictures{DrawMoveInZ, {{2317, false}, {2318, true}}};
