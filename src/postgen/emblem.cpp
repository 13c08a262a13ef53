/*
 * Paints two vector pictures at fixed coordinates: an emblem of a screen, an arrow and a machine,
 * and a small rounded mark with a G in it. DrawGeneratorEmblem runs three helpers on the caller's
 * painter; each sets the pen it needs, so the helpers don't depend on each other, but the painter
 * comes back with a changed pen, brush and font. Shapes painted later cover earlier ones, so the
 * order of calls within a helper is the stacking order.
 */
#include "postgen/emblem.h"

#include <QPainter>

#include "classlib/look/Look.h"

namespace {

constexpr QColor kSteel{0xC5, 0xCD, 0xD6}, kDarkSteel{0x8C, 0x97, 0xA4}, kSand{0xEC, 0xD9, 0xA8};

void Block(QPainter &painter, const QRectF &box, const QColor &fill, double radius = 2) {
  painter.setPen(QPen(kQuietTextColor, 1));
  painter.setBrush(fill);
  painter.drawRoundedRect(box, radius, radius);
}

void DrawScreen(QPainter &painter) {
  // The stand goes first, because the screen body, which reaches down to y 88, has to hide its top
  // edge at y 86.
  Block(painter, {48, 86, 12, 18}, kSteel, 0);
  Block(painter, {32, 102, 44, 6}, kSteel);
  Block(painter, {8, 20, 92, 68}, kTextColor, 5);
  QFont font("monospace");
  font.setPixelSize(9);
  painter.setFont(font);
  painter.setPen(kPressedColor);
  painter.drawText(QRectF(15, 26, 82, 60), "T1 M06\nS5000 M03\nG00 X0. Y0.\nG01 Z-2. F300\nG02 X8. I4.");
}

void DrawMill(QPainter &painter) {
  // Neighbouring blocks overlap a little so that no gap shows between them. The white block, for
  // one, ends at y 78, 3 units below the top of the sand block at 75, and is painted after it to
  // stay visible there.
  Block(painter, {206, 12, 22, 90}, kSteel);
  Block(painter, {146, 98, 86, 10}, kDarkSteel);
  Block(painter, {142, 88, 68, 10}, kSteel);
  Block(painter, {156, 75, 38, 13}, kSand, 1);
  Block(painter, {172, 56, 6, 22}, Qt::white, 0.5);
  Block(painter, {168, 46, 14, 12}, kDarkSteel, 1);
  Block(painter, {160, 16, 50, 32}, kAccentColor, 4);
}

void DrawWay(QPainter &painter) {
  painter.setPen(QPen(kWarningColor, 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.drawLine(QLineF(112, 54, 140, 54));
  painter.drawPolyline(QPolygonF{{133, 47}, {140, 54}, {133, 61}});
}

}  // namespace

void DrawGeneratorEmblem(QPainter &painter) {
  DrawScreen(painter);
  DrawWay(painter);
  DrawMill(painter);
}

void DrawGeneratorMark(QPainter &painter) {
  painter.setPen(Qt::NoPen);
  painter.setBrush(kTextColor);
  painter.drawRoundedRect(QRectF(1, 1, 22, 22), 5, 5);
  painter.setPen(QPen(Qt::white, 2.6, Qt::SolidLine, Qt::RoundCap));
  // Qt counts angles in sixteenths of a degree, counterclockwise from three o'clock. Starting at
  // 50 and sweeping 310 ends at 360, which leaves the gap at the upper right and the end of the
  // arc at (18.5, 12), where the bar of the G meets it.
  painter.drawArc(QRectF(5.5, 5.5, 13, 13), 50 * 16, 310 * 16);
  painter.setPen(QPen(kWarningColor, 2.6, Qt::SolidLine, Qt::RoundCap));
  painter.drawLine(QLineF(12.5, 12, 18.5, 12));
}
