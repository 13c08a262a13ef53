/*
 * Draws the bodies, tools, cuts, measures and texts that machining pictures are composed of. The
 * free functions only compute polygons and paths; the methods of Sketch fill and stroke them on
 * the painter given to its constructor. Arrowheads end up in Head and texts in Write, where they
 * are filled as shapes. Painting is immediate, so later calls cover earlier ones and the order of
 * calls matters. Several methods leave their pen and brush set on the painter, so a method that
 * draws with these must set both first.
 */
#include "dialogs/pictures/Sketch.h"

#include <QApplication>
#include <algorithm>
#include <cmath>

#include "classlib/controls/Picture.h"
#include "classlib/look/Look.h"

namespace {

constexpr QColor kPartEdge{0x7C, 0x8A, 0x9B}, kStockEdge{0xCF, 0xB1, 0x73}, kBehindColor{0xEE, 0xA8, 0x72},
    kFarCutColor{0x93, 0xB7, 0xE3}, kToolDark{0x6B, 0x77, 0x86}, kToolLight{0xDD, 0xE3, 0xEA};
constexpr double kHairline = 0.8, kArrowLength = 7, kMeasureArrowLength = 4.5;
constexpr double kLetterHeight = 12, kCaptionHeight = 10;

// Flat caps end a line exactly at its last point, and round joins smooth the corners of sampled
// curves. Guide is the one stroke without a case; a new stroke would also come out dashed until it
// gets one.
QPen PenOf(Stroke stroke) {
  const auto pen = [](const QColor &color, double width) {
    return QPen(color, width, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin);
  };
  switch (stroke) {
    case Stroke::Cut: return pen(kAccentColor, 1.5);
    case Stroke::CutBehind: return pen(kFarCutColor, 1.2);
    case Stroke::Curve: return pen(kTextColor, 1.6);
    case Stroke::Chosen: return pen(kChosenColor, 2);
    case Stroke::ChosenBehind: return pen(kBehindColor, 1.5);
    default: return {kQuietTextColor, kHairline, Qt::DashLine, Qt::FlatCap};
  }
}

QColor FillOf(Material material) {
  // Gone is painted in the paper colour and not left out, so it must be drawn after the material
  // that it removes.
  if (material == Material::Gone) return kPaperColor;
  if (material == Material::Steel) return kPartEdge.lighter(112);
  return material == Material::Part ? kPartColor : kStockColor;
}

QColor ColorOf(Stroke stroke) { return PenOf(stroke).color(); }

// The vector must not be zero, as it is divided by its length: (3, 4) has length 5 and gives (0.6,
// 0.8). Arrows, measures and rounded corners therefore need points that differ.
QPointF Unit(QPointF vector) { return vector / std::hypot(vector.x(), vector.y()); }

// As an outline: glyphs that were fitted to pixels would not scale with the picture. It is centred on the origin.
QPainterPath TextOutline(const QString &text, double height, bool bold) {
  constexpr int kModelSize = 100;
  QFont font = QApplication::font();
  font.setPixelSize(kModelSize);
  font.setWeight(bold ? QFont::DemiBold : QFont::Normal);
  const QFontMetricsF metrics(font);
  QPainterPath outline;
  // The baseline lies half a capital's height below the origin, y being down, so capitals are
  // centred and descenders do not push the text up. The text is laid out at 100 pixels and then
  // scaled: a height of 12 means a factor of 0.12.
  outline.addText(-metrics.horizontalAdvance(text) / 2, metrics.capHeight() / 2, font, text);
  return QTransform::fromScale(height / kModelSize, height / kModelSize).map(outline);
}

QPainterPath ToolOutline(QPointF tip, double width, ToolTip shape, double top) {
  const double left = tip.x() - width / 2, right = tip.x() + width / 2;
  if (shape == ToolTip::Drill || shape == ToolTip::Vee) {
    // The shoulder is where the point begins. For a width of 20 and a tip at y 100, it is at 94
    // for a drill and at 83 for a vee.
    const double shoulder = tip.y() - width * (shape == ToolTip::Drill ? 0.3 : 0.85);
    return Polyline({{left, top}, {left, shoulder}, tip, {right, shoulder}, {right, top}});
  }
  // With half the width as radius, the two lower corners meet at the tip and form a half circle;
  // flat tools get corners of radius 1. The outline is left open at the top, and the caller closes
  // it.
  return Rounded({{left, top}, {left, tip.y()}, {right, tip.y()}, {right, top}},
                 shape == ToolTip::Ball ? width / 2 : 1);
}

}  // namespace

QPolygonF Box(double left, double top, double right, double bottom) {
  return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

QPolygonF Sampled(const std::function<QPointF(double)> &at, int pieces) {
  QPolygonF points;
  // Both ends are included, so 48 pieces give 49 points, the last at exactly 1. There must be at
  // least one piece, or the share would be 0 / 0.
  for (int i = 0; i <= pieces; ++i) points << at(static_cast<double>(i) / pieces);
  return points;
}

QPolygonF Reversed(QPolygonF points) {
  std::ranges::reverse(points);
  return points;
}

QPainterPath Polyline(const QPolygonF &points) {
  QPainterPath path;
  path.addPolygon(points);
  return path;
}

QPainterPath Rounded(const QPolygonF &points, double radius) {
  constexpr double kHandle = 0.4477;  // makes a cubic a quarter circle
  QPainterPath path(points.first());
  // Each corner is replaced by a curve that begins and ends `radius` away from it, so an edge must
  // be long enough for the corners at its ends. Two points have no inner corner and give a
  // straight line; an empty polygon is not allowed.
  for (qsizetype i = 1; i + 1 < points.size(); ++i) {
    const QPointF back = radius * Unit(points[i - 1] - points[i]), ahead = radius * Unit(points[i + 1] - points[i]);
    path.lineTo(points[i] + back);
    path.cubicTo(points[i] + kHandle * back, points[i] + kHandle * ahead, points[i] + ahead);
  }
  path.lineTo(points.last());
  return path;
}

QPainterPath RoundedBox(const QRectF &box, double radius) {
  QPainterPath path;
  path.addRoundedRect(box, radius, radius);
  return path;
}

QPainterPath Oval(QPointF centre, double radiusX, double radiusY) {
  QPainterPath path;
  path.addEllipse(centre, radiusX, radiusY);
  return path;
}

QPointF Polar(QPointF centre, double radius, double degrees) {
  // QLineF measures angles counter-clockwise although y points down: a radius of 10 at 90 degrees
  // gives (0, -10), which is above the centre.
  return centre + QLineF::fromPolar(radius, degrees).p2();
}

QPainterPath Arc(QPointF centre, double radius, double fromDegrees, double toDegrees) {
  // The path starts on the arc itself, as arcTo would otherwise draw a line to it from the origin.
  // A `toDegrees` below `fromDegrees` runs clockwise: 200 to -30 sweeps -230 degrees.
  QPainterPath path(Polar(centre, radius, fromDegrees));
  path.arcTo({centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius}, fromDegrees, toDegrees - fromDegrees);
  return path;
}

void Sketch::Body(const QPainterPath &outline, Material material) {
  QPainterPath closed = outline;
  // Filling would close the shape by itself, but the edge line would miss its last side.
  closed.closeSubpath();
  painter.fillPath(closed, FillOf(material));
  painter.strokePath(closed, QPen(material == Material::Stock ? kStockEdge : kPartEdge, kHairline));
}

void Sketch::Tint(const QPainterPath &outline, Stroke stroke) {
  QColor color = ColorOf(stroke);
  color.setAlphaF(0.13F);
  painter.fillPath(outline, color);
}

void Sketch::Shade(const QPolygonF &corners, double light) {
  // The lightness runs from 0.42 to 0.86 as `light` goes from 0 to 1. The outline has the colour
  // of the fill, which covers the fine gaps between neighbouring facets.
  const QColor color = QColor::fromHslF(0.58F, 0.14F, static_cast<float>(0.42 + 0.44 * light));
  painter.setPen(QPen(color, 0.8));
  painter.setBrush(color);
  painter.drawPolygon(corners);
}

void Sketch::Tool(QPointF tip, double width, ToolTip shape, bool ghost) {
  constexpr double kTop = 6;
  QPainterPath outline = ToolOutline(tip, width, shape, kTop);
  outline.closeSubpath();
  if (ghost) return Path(outline, Stroke::Guide);
  const double left = tip.x() - width / 2;
  QLinearGradient steel(left, 0, left + width, 0);
  steel.setStops({{0, kPartEdge.lighter(115)}, {0.35, kToolLight}, {1, kPartEdge}});
  painter.fillPath(outline, steel);
  // The clip keeps the flutes inside the tool. It would stay on the painter for all later figures,
  // so it is saved and restored around them.
  painter.save();
  painter.setClipPath(outline);
  for (int flute = 0; flute < 3; ++flute) {
    // For a width of 20 and a tip at y 100, the flutes start on the left at 102, 93 and 84, and
    // each rises by 12 towards the right.
    const double y = tip.y() + 2 - flute * width * 0.45;
    QPainterPath edge({left, y});
    edge.cubicTo(tip.x(), y, tip.x(), y - width * 0.6, left + width, y - width * 0.6);
    painter.strokePath(edge, QPen(kToolDark, kHairline));
  }
  painter.restore();
  painter.strokePath(outline, QPen(kToolDark, kHairline));
}

void Sketch::ToolFromAbove(QPointF centre, double radius) {
  constexpr double kFrom = 200, kTo = -30;
  painter.setPen(QPen(kToolDark, kHairline));
  painter.setBrush(kToolLight);
  painter.drawEllipse(centre, radius, radius);
  painter.strokePath(Arc(centre, radius * 0.58, kFrom, kTo), QPen(kToolDark, 1));
  // At the end of a clockwise arc the tangent points 90 degrees less than the angle there. The
  // other 15 degrees turn the straight head inwards, so that it seems to follow the bend.
  const QPointF ahead = Polar({}, 1, kTo - 105);
  Head(Polar(centre, radius * 0.58, kTo) + 4 * ahead, ahead, kMeasureArrowLength, kToolDark);
}

void Sketch::Path(const QPainterPath &path, Stroke stroke, std::initializer_list<double> arrows) {
  painter.strokePath(path, PenOf(stroke));
  for (const double share : arrows) {
    // Qt's percentage along a curve is not proportional to length, so the share is converted by
    // way of the length.
    const double at = path.percentAtLength(share * path.length());
    const QPointF direction = Polar({}, 1, path.angleAtPercent(at));
    // Arrow centres the head on its point. At the very end it is drawn back by a quarter of its
    // length, so a head of 7 reaches 1.75 beyond the path instead of 3.5.
    Arrow(path.pointAtPercent(at) - (share == 1 ? kArrowLength / 4 : 0) * direction, direction, stroke);
  }
}

void Sketch::Line(QPointF from, QPointF to, Stroke stroke, std::initializer_list<double> arrows) {
  Path(Polyline({from, to}), stroke, arrows);
}

void Sketch::Passes(const std::vector<QPolygonF> &passes, bool joined, std::initializer_list<double> arrows) {
  // The links are drawn first, so that the passes lie over them, and the starting dot comes last.
  // There must be at least one pass, and none may be empty.
  for (std::size_t i = 1; i < passes.size(); ++i) {
    Line(passes[i - 1].last(), passes[i].first(), joined ? Stroke::Cut : Stroke::Guide);
  }
  for (const QPolygonF &pass : passes) Path(Polyline(pass), Stroke::Cut, arrows);
  Start(passes.front().first(), Stroke::Cut);
}

void Sketch::Arrow(QPointF at, QPointF direction, Stroke stroke) {
  const double length = stroke == Stroke::Chosen ? kArrowLength + 1 : kArrowLength;
  Head(at + Unit(direction) * length / 2, direction, length, ColorOf(stroke));
}

void Sketch::Head(QPointF tip, QPointF direction, double length, const QColor &color) {
  // The base is 0.84 of the length wide: a head of 7 that points right with its tip at (10, 0) has
  // its other corners at (3, 2.94) and (3, -2.94).
  const QPointF back = Unit(direction) * length, side = QPointF(-back.y(), back.x()) * 0.42;
  painter.fillPath(Polyline({tip, tip - back + side, tip - back - side}), color);
}

void Sketch::Start(QPointF at, Stroke stroke) {
  painter.setPen(QPen(ColorOf(stroke), 1.8));
  painter.setBrush(Qt::white);
  painter.drawEllipse(at, 3, 3);
}

void Sketch::Dot(QPointF at) {
  painter.setPen(Qt::NoPen);
  painter.setBrush(kTextColor);
  painter.drawEllipse(at, 1.7, 1.7);
}

void Sketch::Measure(QPointF from, QPointF to, const QString &letter, QPointF aside) {
  Head(from, from - to, kMeasureArrowLength, kTextColor);
  Head(to, to - from, kMeasureArrowLength, kTextColor);
  // The line stops 1 short of both ends, so that its flat caps do not blunt the tips of the heads.
  painter.strokePath(Polyline({from + Unit(to - from), to - Unit(to - from)}), QPen(kTextColor, kHairline));
  Letter((from + to) / 2 + aside, letter);
}

void Sketch::Dimension(QPointF from, QPointF to, QPointF offset, const QString &name) {
  constexpr int kLongestLetter = 3;
  constexpr double kRoom = 52;
  const QPointF out = Unit(offset), middle = (from + to) / 2 + offset;
  for (const QPointF &end : {from, to}) Witness(end, end + offset + 3 * out);
  // Measure gets no letter here, since the name needs its own place, found below from its size.
  Measure(from + offset, to + offset, {}, {});
  const bool isLetter = name.size() <= kLongestLetter && !name.contains(' ');
  const double height = isLetter ? kLetterHeight : kCaptionHeight;
  const double width = std::min(TextOutline(name, height, isLetter).boundingRect().width(), kRoom);
  const QPointF at = middle + QPointF(out.x() * (width / 2 + 4), out.y() * (height / 2 + 2));
  if (isLetter) return Letter(at, name);
  // A caption that would leave the canvas is narrowed while its inner edge stays in place. On a
  // width of 240, one of 52 centred at 220 spans 194 to 246; 44 of it fit before 238, and the
  // centre moves by 4 to 216.
  const double toEdge = std::min(at.x() + width / 2, kPictureCanvas.width() - 2) - std::max(at.x() - width / 2, 2.0);
  Caption(at - QPointF(out.x() * (width - toEdge) / 2, 0), name, Qt::AlignHCenter, toEdge);
}

void Sketch::Radius(QPointF centre, QPointF rim, const QString &letter, QPointF aside) {
  Dot(centre);
  Head(rim, rim - centre, kMeasureArrowLength, kTextColor);
  painter.strokePath(Polyline({centre, rim - Unit(rim - centre)}), QPen(kTextColor, kHairline));
  Letter((centre + rim) / 2 + aside, letter);
}

void Sketch::Angle(QPointF apex, double radius, double fromDegrees, double toDegrees, const QString &letter) {
  painter.strokePath(Arc(apex, radius, fromDegrees, toDegrees), QPen(kTextColor, kHairline));
  // The angles are not wrapped: 350 to 370 puts the letter at 360, while 350 to 10 runs clockwise
  // the long way round and puts it at 180.
  Letter(Polar(apex, radius + kLetterHeight * 0.65, (fromDegrees + toDegrees) / 2), letter);
}

void Sketch::Witness(QPointF from, QPointF to) { painter.strokePath(Polyline({from, to}), QPen(kQuietTextColor, 0.5)); }

void Sketch::Letter(QPointF at, const QString &letter) { Write(at, letter, kLetterHeight, true, kTextColor); }

void Sketch::Caption(QPointF at, const QString &text, Qt::Alignment side, double room) {
  const double natural = TextOutline(text, kCaptionHeight, false).boundingRect().width(),
               width = std::min(natural, room);
  // Write centres its text, so a caption that should start or end at the point is moved by half
  // its final width.
  const double shift = side == Qt::AlignLeft ? width / 2 : side == Qt::AlignRight ? -width / 2 : 0;
  // Shrinking scales the height along with the width: a text 80 wide in a room of 40 is written 5
  // high. An empty text has no width to divide by and is skipped.
  if (natural > 0) Write(at + QPointF(shift, 0), text, kCaptionHeight * width / natural, false, kTextColor);
}

void Sketch::Badge(QPointF at, int number) {
  painter.setPen(Qt::NoPen);
  painter.setBrush(kAccentColor);
  painter.drawEllipse(at, 7, 7);
  Write(at, QString::number(number), kCaptionHeight, true, Qt::white);
}

void Sketch::Write(QPointF at, const QString &text, double height, bool bold, const QColor &color) {
  painter.fillPath(TextOutline(text, height, bold).translated(at), color);
}
