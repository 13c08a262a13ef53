// Sketch: the pens and figures of all machining pictures, so that they speak one language.
//
// The part is grey and material still to be cut is sand. Cuts are blue, with arrows and a dot where they start; the
// move that a choice is about is orange; guides and ways back are dashed, the user's curves dark. Measures are thin and
// dark and carry the letter of their field. Coordinates are those of kPictureCanvas: 240 by 120, y down.
#pragma once

#include <QPainter>
#include <QPainterPath>
#include <functional>
#include <initializer_list>
#include <vector>

// The margins of what is drawn.
inline constexpr double kLeft = 14, kRight = 226, kSky = 8, kGround = 112;

enum class Material { Part, Stock, Gone, Steel };
enum class Stroke { Cut, CutBehind, Chosen, ChosenBehind, Guide, Curve };
enum class ToolTip { Flat, Ball, Drill, Vee };

QPolygonF Box(double left, double top, double right, double bottom);
// The points that `at` gives from 0 to 1.
QPolygonF Sampled(const std::function<QPointF(double)> &at, int pieces = 48);
QPolygonF Reversed(QPolygonF points);
QPainterPath Polyline(const QPolygonF &points);
// With every corner between the ends rounded.
QPainterPath Rounded(const QPolygonF &points, double radius);
QPainterPath RoundedBox(const QRectF &box, double radius);
QPainterPath Oval(QPointF centre, double radiusX, double radiusY);
// The point at an angle from a centre; degrees, counter-clockwise as seen.
QPointF Polar(QPointF centre, double radius, double degrees);
QPainterPath Arc(QPointF centre, double radius, double fromDegrees, double toDegrees);

class Sketch {
 public:
  explicit Sketch(QPainter &canvas) : painter(canvas) {}

  void Body(const QPainterPath &outline, Material material);
  void Body(const QPolygonF &corners, Material material) { Body(Polyline(corners), material); }
  // A pale area in a stroke's colour.
  void Tint(const QPainterPath &outline, Stroke stroke);
  // A facet of the part, without edges; `light` is 0 to 1.
  void Shade(const QPolygonF &corners, double light);
  // Seen from the side, up to the top of the picture. A ghost is where the tool was or will be.
  void Tool(QPointF tip, double width, ToolTip shape = ToolTip::Flat, bool ghost = false);
  // Seen from above, with the way that the spindle turns.
  void ToolFromAbove(QPointF centre, double radius);

  // With arrows at these shares of its length; 1 is its end.
  void Path(const QPainterPath &path, Stroke stroke, std::initializer_list<double> arrows = {});
  void Line(QPointF from, QPointF to, Stroke stroke, std::initializer_list<double> arrows = {});
  // In their order, from a dot. The tool cuts its way from one to the next, or else it is lifted.
  void Passes(const std::vector<QPolygonF> &passes, bool joined, std::initializer_list<double> arrows);
  void Arrow(QPointF at, QPointF direction, Stroke stroke);
  void Start(QPointF at, Stroke stroke);
  void Dot(QPointF at);

  // The letter stands `aside` from the middle of the line.
  void Measure(QPointF from, QPointF to, const QString &letter, QPointF aside);
  // A measure that stands `offset` away from its two points, with their witness lines. A word is written small.
  void Dimension(QPointF from, QPointF to, QPointF offset, const QString &name);
  void Radius(QPointF centre, QPointF rim, const QString &letter, QPointF aside);
  void Angle(QPointF apex, double radius, double fromDegrees, double toDegrees, const QString &letter);
  // Carries an edge out to its measure.
  void Witness(QPointF from, QPointF to);
  // Centred on the point.
  void Letter(QPointF at, const QString &letter);
  // A word or two, shrunk when wider than `room`; `side` is Qt::AlignLeft, AlignHCenter or AlignRight.
  void Caption(QPointF at, const QString &text, Qt::Alignment side, double room);
  // A place in an order.
  void Badge(QPointF at, int number);

 private:
  void Head(QPointF tip, QPointF direction, double length, const QColor &color);
  void Write(QPointF at, const QString &text, double height, bool bold, const QColor &color);

  QPainter &painter;
};
