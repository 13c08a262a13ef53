/*
 * Turns the text of an icon into painting. DrawStrokes works out how icon units map to device
 * pixels, takes the painter's own transform away and hands both to a Pencil, which cuts the text
 * into strokes and each stroke into a queue of words. The first word selects a motif, drawn by a
 * second Pencil with a transform of its own, or an ink, whose remaining words are taken from the
 * front of the queue one by one and built into a path. Geometry is mapped to pixels before it is
 * snapped, and snapped before it is painted; line weight, points and arrowheads are sized in
 * pixels and so don't shrink with a motif.
 */
#include "ui/icons/strokes.h"

#include <QPainter>
#include <QPainterPath>
#include <QRegularExpression>
#include <algorithm>
#include <set>

#include "classlib/look/Look.h"

namespace {

// Bodies use both colours. Points are painted with the fill alone, so an ink without one, such as
// "cut", would leave them invisible, while arrowheads take the line colour.
struct Ink {
  std::string_view name;
  QColor line, fill = Qt::transparent;
  Qt::PenStyle style = Qt::SolidLine;
};

// An alpha of 0 makes kNone invisible as a brush, so a line ink goes through the same painting
// code as a body without covering what lies below.
constexpr QColor kGreen{0x25, 0x8F, 0x4B}, kDark{0x37, 0x42, 0x4F}, kEdge{0x5F, 0x6D, 0x7E},
    kSandEdge{0xA8, 0x84, 0x38}, kWhite{0xFF, 0xFF, 0xFF}, kNone{0, 0, 0, 0};

constexpr Ink kInks[] = {
    // Lines.
    {"ink", kDark, kNone},
    {"faint", kOutlineColor, kNone},
    {"guide", kEdge, kNone, Qt::DashLine},
    {"cut", kAccentColor, kNone},
    {"pick", kChosenColor, kNone},
    {"x", kErrorColor, kNone},
    {"y", kGreen, kNone},
    {"chalk", kWhite, kNone},
    // Bodies.
    {"part", kEdge, kPartColor},
    {"lit", kEdge, {0xE9, 0xED, 0xF2}},
    {"shade", kEdge, {0x9C, 0xA9, 0xB9}},
    {"stock", kSandEdge, kStockColor},
    {"sand", kSandEdge, {0xE9, 0xCF, 0x96}},
    {"paper", kDark, kWhite},
    {"pale", kAccentColor, {0xC4, 0xDB, 0xF6}},
    {"warm", kChosenColor, {0xFB, 0xD9, 0xBF}},
    {"blue", kAccentColor, kAccentColor},
    {"hot", kChosenColor, kChosenColor},
    {"dark", kDark, kDark},
    {"red", kErrorColor, kErrorColor},
    {"green", kGreen, kGreen},
    {"halo", kWhite, kWhite},
    // Points: one that is made, and one that is given.
    {"dot", kChosenColor, kChosenColor},
    {"pin", kAccentColor, kAccentColor},
};

// Searches a table of inks or motifs from the top and returns a reference into it, so the table
// has to outlive the call; both tables are static. An unknown name doesn't return: qFatal ends the
// program.
template <class Table>
const auto &Named(const QString &name, const Table &table) {
  const auto found = std::ranges::find_if(table, [&](const auto &row) { return row.name == name.toStdString(); });
  if (found == std::end(table)) qFatal("An icon has the word %s", qUtf8Printable(name));
  return *found;
}

// Draws in the device's own pixels.
class Pencil {
 public:
  // The weight is a whole number of pixels and at least 1. An icon of 16 has 0.67 pixels per unit
  // and gets 1, one of 32 still gets 1 (1.33 * 1.1 = 1.47), and one of 48 gets 2 (2.2). It is
  // computed from `unit`, which therefore has to be declared before it.
  Pencil(QPainter &canvas, const QTransform &toPixels, double pixelsPerUnit)
      : painter(canvas), place(toPixels), unit(pixelsPerUnit), weight(std::max(1, qRound(unit * 1.1))) {}

  void Draw(std::string_view strokes) {
    // Capitals and arrows are words of their own even without spaces, then come names, then
    // whatever else runs up to a space, capital or arrow. "M-4 2Z" gives M, -4, 2 and Z. Being
    // static, the pattern is compiled only once.
    static const QRegularExpression word("[A-Z<>]|@?[a-z]+|[^\\sA-Z<>]+");
    for (const QString &stroke : QString::fromUtf8(strokes.data(), strokes.size()).split(';')) {
      for (auto found = word.globalMatch(stroke); found.hasNext();) words << found.next().captured();
      // Taken without a check, so each stroke needs at least one word: a text must not be empty or
      // end with ";".
      const QString name = words.takeFirst();
      if (name.startsWith('@')) {
        DrawMotif(Named(name.mid(1), kMotifs));
      } else {
        DrawInked(Named(name, kInks));
      }
    }
  }

 private:
  // The last character decides, so that "-3" and "0.95" count as numbers while verbs, arrows and
  // names don't. This is how the loops below know where a list of coordinates ends.
  bool AtNumber() const { return !words.isEmpty() && (words.front().back().isDigit()); }
  double Number() {
    // value(0) gives an empty string when the stroke has run out of words, where front() would not
    // be allowed.
    if (!AtNumber()) qFatal("An icon lacks a number before %s", qUtf8Printable(words.value(0)));
    return words.takeFirst().toDouble();
  }
  // The braces matter: they fix the order of the two calls from left to right, so x is read before
  // y. With round brackets the compiler could swap them.
  QPointF Point() { return QPointF{Number(), Number()}; }

  // Takes either no numbers or exactly three. In "@folder 8 8 0.65" the folder's corner (1, 20)
  // goes to 8 + 0.65 = 8.65 and 8 + 13 = 21.
  void DrawMotif(const Motif &motif) {
    QTransform inner = place;
    if (AtNumber()) {
      const QPointF corner = Point();
      const double scale = Number();
      // QTransform puts new steps in front of those it has, so a point is scaled first, then moved
      // in the units of the surrounding figure, then mapped to pixels. Motifs inside motifs add up
      // the same way.
      inner.translate(corner.x(), corner.y()).scale(scale, scale);
    }
    // A new Pencil has its own queue, so the motif's words don't mix with those of the stroke that
    // called it. It gets the unscaled `unit`, which keeps lines as thick in a shrunken motif as
    // around it.
    Pencil(painter, inner, unit).Draw(motif.strokes);
  }

  void DrawInked(const Ink &ink) {
    while (AtNumber()) DrawPoint(Point(), ink.fill);
    // `figure` is the one being built and `path` collects the finished ones. They are kept apart
    // so that an arrow finds the ends of its own figure and not those of the whole stroke.
    QPainterPath path, figure;
    std::vector<std::pair<QPointF, QPointF>> heads;
    while (!words.isEmpty()) {
      const char verb = words.takeFirst().front().toLatin1();
      // These verbs begin a new figure, so the one before is moved into the path and an empty one
      // takes its place. L, Q, C and Z are missing from the list because they go on with the
      // current figure.
      if (std::string_view("MROEA").find(verb) != std::string_view::npos) path.addPath(std::exchange(figure, {}));
      if (verb == '>' || verb == '<') {
        // An arrow refers to the figure as built so far, so it belongs after the last coordinate.
        // For "<" the figure is turned round, which makes its start the end. The heads wait in
        // icon units until the path is painted, so that they lie on top of it.
        heads.push_back(EndOf(verb == '>' ? figure : figure.toReversed()));
      } else {
        Extend(verb, figure);
      }
    }
    // No verb follows the last figure to move it, so it is added here.
    path.addPath(figure);
    // Dashed lines get flat caps: the gap is 1.6 pen widths, and round caps would add half a width
    // at both sides and leave only 0.6.
    QPen pen(ink.line, weight * kBloom, ink.style, ink.style == Qt::SolidLine ? Qt::RoundCap : Qt::FlatCap,
             Qt::RoundJoin);
    if (ink.style != Qt::SolidLine) pen.setDashPattern({1.8, 1.6});
    painter.setPen(pen);
    painter.setBrush(ink.fill);
    // All figures of a stroke are painted as one path. With Qt's default odd-even rule an area
    // that two of them cover stays unfilled; figures that should hide each other need separate
    // strokes.
    painter.drawPath(Snapped(place.map(path)));
    for (const auto &[from, tip] : heads) DrawHead(place.map(from), place.map(tip), ink.line);
  }

  void Extend(char verb, QPainterPath &figure) {
    // Has to come first, as Z is the only verb here without numbers and reading a point would end
    // the program.
    if (verb == 'Z') return figure.closeSubpath();
    const QPointF first = Point();
    if (verb == 'M') figure.moveTo(first);
    if (verb == 'L') figure.lineTo(first);
    if (verb == 'Q') figure.quadTo(first, Point());
    if (verb == 'R') figure.addRect({first, Point()});
    if (verb == 'C') {
      // Read in a statement of its own, because the order in which arguments of a call are
      // evaluated isn't fixed and the two points could change places.
      const QPointF second = Point();
      figure.cubicTo(first, second, Point());
    }
    if (verb == 'O' || verb == 'E' || verb == 'A') AddRound(verb, first, figure);
    while (AtNumber()) figure.lineTo(Point());
  }

  // The centre has been read already; the numbers follow as one radius, as two for E, or as a
  // radius and two angles for A.
  void AddRound(char verb, QPointF centre, QPainterPath &figure) {
    const double radius = Number();
    const QPointF half(radius, verb == 'E' ? Number() : radius);
    const QRectF box(centre - half, centre + half);
    if (verb != 'A') return figure.addEllipse(box);
    const double from = Number();
    // Jumps to the start of the arc, as arcTo would otherwise draw a line to it from the current
    // position.
    figure.arcMoveTo(box, from);
    // Qt wants the sweep and not the end angle. From 0 to 180 is +180, counter-clockwise over the
    // top; from 20 to -290 is -310, so a smaller end angle runs clockwise.
    figure.arcTo(box, from, Number() - from);
  }

  // A point shortly before the end, and the end.
  static std::pair<QPointF, QPointF> EndOf(const QPainterPath &figure) {
    // Going back 3 units gives an arrow on a curve the direction of its last stretch. "M2 9 21 9"
    // is 19 long, so the point is at 16, which is (18, 9). On figures shorter than 3 the start is
    // used.
    const double before = std::max(figure.length() - 3, 0.0);
    return {figure.pointAtPercent(figure.percentAtLength(before)), figure.currentPosition()};
  }

  // A line of odd width is sharp when its middle is in the middle of a pixel, one of even width
  // when it is on the border between two. 10.7 becomes 10.5 for a width of 1 and 11 for a width of
  // 2.
  double OnPixel(double at, int width) const { return width % 2 == 1 ? std::floor(at) + 0.5 : std::round(at); }

  QPainterPath Snapped(QPainterPath path) const {
    // Holds the x of each upright line and the y of each level one. Exact comparison of doubles
    // works because equal coordinates have gone through the same mapping, as long as the painter
    // isn't rotated.
    std::set<double> uprights, levels;
    for (int i = 1; i < path.elementCount(); ++i) {
      const QPainterPath::Element from = path.elementAt(i - 1), to = path.elementAt(i);
      if (to.isLineTo() && from.x == to.x) uprights.insert(to.x);
      if (to.isLineTo() && from.y == to.y) levels.insert(to.y);
    }
    // Moves every point that shares such an x or y, also the ends and control points of curves, so
    // that a curve joined to a straight edge stays joined. Everything else keeps its place.
    for (int i = 0; i < path.elementCount(); ++i) {
      const QPointF at = path.elementAt(i);
      path.setElementPositionAt(i, uprights.contains(at.x()) ? OnPixel(at.x(), weight) : at.x(),
                                levels.contains(at.y()) ? OnPixel(at.y(), weight) : at.y());
    }
    return path;
  }

  void DrawPoint(QPointF at, const QColor &color) {
    // Adds an even number, so the side is odd exactly when the weight is, and the point is centred
    // on the lines that pass through it. With 1 pixel per unit it is 1 + 2 = 3, with 2 it is 2 + 6
    // = 8.
    const int side = weight + 2 * qRound(unit * 1.4);
    const QPointF middle(OnPixel(place.map(at).x(), side), OnPixel(place.map(at).y(), side));
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawEllipse(middle, side * 0.55 + 0.3, side * 0.55 + 0.3);
  }

  void DrawHead(QPointF from, QPointF tip, const QColor &color) {
    // `along` is one icon unit long in pixels and `across` is the same turned by a right angle.
    // The two points must differ, as their distance is the divisor. This is done before the tip is
    // snapped, because `from` isn't and the head would tilt.
    const QPointF along = (tip - from) / QLineF(from, tip).length() * unit, across(-along.y(), along.x());
    // Gives the tip the same shift as the upright or level line that it ends, so that the head
    // sits in the middle of it.
    if (from.x() == tip.x()) tip.setX(OnPixel(tip.x(), weight));
    if (from.y() == tip.y()) tip.setY(OnPixel(tip.y(), weight));
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawPolygon(
        QPolygonF{tip + along * 1.2, tip - along * 3.6 + across * 2.8, tip - along * 3.6 - across * 2.8});
  }

  // Slanted lines look thinner than they are.
  static constexpr double kBloom = 1.15;

  QPainter &painter;
  QTransform place;
  double unit;
  int weight;
  // The words of the current stroke that are still to be read. All reading methods take from the
  // front, so the order of their calls is the order of the text.
  QStringList words;
};

}  // namespace

void DrawStrokes(std::string_view strokes, QPainter &painter) {
  // The left transform is applied first, so the half is in icon units: whole coordinates mean the
  // middles of the 24 pixels. At scale 1, (2, 9) becomes (2.5, 9.5), where a line of 1 pixel is
  // sharp already.
  const QTransform toPixels = QTransform::fromTranslate(0.5, 0.5) * painter.transform();
  painter.save();
  // Must come after the transform has been read. From here on the Pencil's coordinates are device
  // pixels; restore() brings back the transform along with the caller's pen and brush.
  painter.resetTransform();
  // m11 is the horizontal scale and stands for both directions, so the painter has to be scaled
  // evenly and not rotated.
  Pencil(painter, toPixels, toPixels.m11()).Draw(strokes);
  painter.restore();
}
