/*
 * Makes the view's cursors from vector paths. CursorOf answers a few ids with Qt's own shapes; for
 * the rest FigureOf gives a path about (0, 0), with y running down, and CursorOf strokes it into a
 * transparent picture whose hot spot is that origin. Most figures are a crosshair with a small
 * sign from SignOf at its lower right, and an id without a sign gets the crosshair alone.
 */
#include "cppfiles/view/input/cursors.h"

#include <QPainter>
#include <QPainterPath>

namespace {

// Signs are drawn about the hot spot, in the middle.
constexpr int kSize = 32, kHot = 15;

QPainterPath Lines(std::initializer_list<QPolygonF> polylines) {
  QPainterPath path;
  for (const QPolygonF &polyline : polylines) path.addPolygon(polyline);
  return path;
}

QPolygonF Through(std::initializer_list<QPointF> points) { return QList<QPointF>(points); }

// The arms run from 3 to 10, which leaves the place aimed at open to view.
QPainterPath Crosshair() {
  return Lines({Through({{-10, 0}, {-3, 0}}), Through({{3, 0}, {10, 0}}), Through({{0, -10}, {0, -3}}),
                Through({{0, 3}, {0, 10}})});
}

QPainterPath Circle(QPointF centre, double radius) {
  QPainterPath path;
  path.addEllipse(centre, radius, radius);
  return path;
}

QPainterPath With(QPainterPath path, const QPainterPath &more) {
  path.addPath(more);
  return path;
}

// An arc on an ellipse 20 wide, running counterclockwise from 130 degrees by 290 to 420, that is
// 60, so that a gap of 70 degrees stays open at the top. A half height of 10 gives a circle, 5 a
// flat ring that seems to lie about an upright axis.
QPainterPath TurningArrow(double halfHeight) {
  const QRectF round(-10, -halfHeight, 20, 2 * halfHeight);
  QPainterPath path;
  // Without this move arcTo would first draw a line from (0, 0) to the start of the arc.
  path.arcMoveTo(round, 130);
  path.arcTo(round, 130, 290);
  const QPointF tip = path.currentPosition();
  return With(path, Lines({Through({tip + QPointF(2, 5), tip, tip + QPointF(5, -1.5)})}));
}

// The sign beside the crosshair, drawn about its own middle.
QPainterPath SignOf(CursorId id) {
  switch (id) {
    case CursorId::SnapEnd: return Lines({Through({{-4, -4}, {4, -4}, {4, 4}, {-4, 4}, {-4, -4}})});
    case CursorId::SnapMid: return Lines({Through({{0, -4}, {4, 4}, {-4, 4}, {0, -4}})});
    case CursorId::SnapIntersection: return Lines({Through({{-4, -4}, {4, 4}}), Through({{4, -4}, {-4, 4}})});
    case CursorId::SnapQuadrant: return Lines({Through({{0, -5}, {5, 0}, {0, 5}, {-5, 0}, {0, -5}})});
    case CursorId::SnapCentre: return Circle({}, 4);
    case CursorId::SnapGrid:
      return Lines({Through({{-2, -5}, {-2, 5}}), Through({{2, -5}, {2, 5}}), Through({{-5, -2}, {5, -2}}),
                    Through({{-5, 2}, {5, 2}})});
    case CursorId::SnapOrtho: return Lines({Through({{0, -4}, {0, 4}}), Through({{-4, 4}, {4, 4}})});
    case CursorId::SnapOrigin: return Lines({Through({{-2, -5}, {-2, 2}, {5, 2}}), Through({{-2, 2}, {-5, 5}})});
    case CursorId::PickRectangle: return Lines({Through({{-6, -3}, {5, -3}, {5, 4}, {-6, 4}, {-6, -3}})});
    case CursorId::PickPolygon: return Lines({Through({{-5, -2}, {1, -5}, {5, 0}, {2, 5}, {-4, 4}, {-5, -2}})});
    case CursorId::PickCircle: return Circle({}, 5);
    case CursorId::ZoomBox: return With(Circle({-1, -1}, 3), Lines({Through({{1.5, 1.5}, {5, 5}})}));
    default: return {};
  }
}

QPainterPath FigureOf(CursorId id) {
  switch (id) {
    case CursorId::Center: return With(Crosshair(), Circle({}, 7));
    case CursorId::Trackball: return TurningArrow(10);
    case CursorId::RotateAboutZ: return With(TurningArrow(5), Lines({Through({{0, -12}, {0, 12}})}));
    case CursorId::Zoom:
      return With(Circle({}, 7),
                  Lines({Through({{5, 5}, {12, 12}}), Through({{-3, 0}, {3, 0}}), Through({{0, -3}, {0, 3}})}));
    // Signs reach at most 5 to the right and down, so they end at 15.5 + 9 + 5 = 29.5. Half of the
    // white pen's width makes that 31, still within the 32 of the picture.
    default: return With(Crosshair(), SignOf(id).translated(9, 9));
  }
}

}  // namespace

QCursor CursorOf(CursorId id, qreal scale) {
  if (id == CursorId::Arrow) return Qt::ArrowCursor;
  if (id == CursorId::Busy) return Qt::BusyCursor;
  if (id == CursorId::Pan) return Qt::SizeAllCursor;
  // Sized in device pixels: a scale of 1.5 gives 48 by 48. With the ratio set below, painting
  // still counts in units of 32.
  QPixmap picture(QSize(kSize, kSize) * scale);
  picture.setDevicePixelRatio(scale);
  // A new pixmap has undefined content until it is filled.
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  // The hot pixel 15 reaches from 15 to 16, so its middle is at 15.5.
  painter.translate(kHot + 0.5, kHot + 0.5);
  // The wide white stroke goes under the thin black one and leaves a rim, so that the cursor shows
  // on dark and light ground alike.
  painter.strokePath(FigureOf(id), QPen(Qt::white, 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.strokePath(FigureOf(id), QPen(Qt::black, 1.2));
  painter.end();
  return QCursor(picture, kHot, kHot);
}
