/*
 * Paints two pictures directly with QPainter calls rather than from stroke text: the program's
 * mark, and a wider emblem that shows the mark beside a hill covered with lines. The emblem gets
 * the points of its lines from a small height function, paints them from back to front, and then
 * shifts and shrinks the painter to reuse the mark. Both leave the painter's pen and brush
 * changed, and the emblem also its transform, so a caller that goes on painting has to save and
 * restore the painter itself.
 */
#include "ui/icons/emblem.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "classlib/look/Look.h"
#include "classlib/look/icons.h"

namespace {

// A wave seen from above its edge: `along` and `across` run from 0 to 1.
QPointF OnSurface(double along, double across) {
  // A bell that is 1 in the middle (0.5, 0.5) and falls off on all sides, faster along than across
  // because 4.2 is larger than 2.6. At the middle of the left edge it is exp(-4.41), about 0.01,
  // so the lines start and end almost flat.
  const double hill = std::exp(-std::pow((along - 0.5) * 4.2, 2) - std::pow((across - 0.5) * 2.6, 2));
  // A slanted projection: going across moves a point right and up, and the hill lifts it by up to
  // 40, since y points down. The middle lands at x = 96 + 52 + 18 = 166 and y = 104 - 22 + 4 - 40
  // = 46.
  return {96 + along * 104 + across * 36, 104 - across * 44 + along * 8 - 40 * hill};
}

}  // namespace

void DrawProgramMark(QPainter &painter) {
  painter.setPen(Qt::NoPen);
  painter.setBrush(kAccentColor);
  painter.drawRoundedRect(QRectF(1, 1, 22, 22), 5, 5);
  painter.setBrush(Qt::NoBrush);
  painter.setPen(QPen(Qt::white, 2.6));
  painter.drawEllipse(QPointF(11.5, 11.5), 6, 6);
  const QLineF cutter(12.6, 12.6, 18.6, 18.6);
  // The same line is drawn twice. This wide one has the colour of the tile, so it shows only where
  // it cuts through the white ring; the narrower one over it then keeps a gap of (5.2 - 3) / 2 =
  // 1.1 on each side.
  painter.setPen(QPen(kAccentColor, 5.2, Qt::SolidLine, Qt::RoundCap));
  painter.drawLine(cutter);
  painter.setPen(QPen(QColor(0xFF, 0xA6, 0x4D), 3, Qt::SolidLine, Qt::RoundCap));
  painter.drawLine(cutter);
}

// The mark, and beside it the passes that finish a hill.
void DrawProgramEmblem(QPainter &painter) {
  constexpr int kPasses = 14, kSteps = 60;
  // Counts down because a larger pass lies further back and higher in the picture. Nearer passes
  // have to be painted later, so that they can cover what the hill hides.
  for (int pass = kPasses; pass >= 0; --pass) {
    QPolygonF line;
    // The factor 1.0 keeps the divisions out of whole numbers, which would give 0 for every step
    // but the last. Both ends are included, so a line has 61 points.
    for (int step = 0; step <= kSteps; ++step) line << OnSurface(1.0 * step / kSteps, 1.0 * pass / kPasses);
    painter.setPen(Qt::NoPen);
    painter.setBrush(kHoverColor);
    // Fills the area between the line and a base 4 below its ends, which wipes out the parts of
    // earlier passes behind the hill. The last point comes first in the added pair, so that the
    // outline runs back without crossing itself.
    painter.drawPolygon(line + QPolygonF{line.back() + QPointF(0, 4), line.front() + QPointF(0, 4)});
    // 14 / 3 is 4 in whole numbers, so the pass at 4/14 of the depth is the one that stands out.
    painter.setPen(QPen(pass == kPasses / 3 ? kChosenColor : kAccentColor, 0.9));
    painter.drawPolyline(line);
  }
  // Has to follow the passes, because it moves everything painted afterwards. With the shift
  // before the scale, 4 and 24 are still picture units, and the icon canvas fills the square from
  // (4, 24) to (80, 100), left of the surface that starts at x = 96.
  painter.translate(4, 24);
  painter.scale(76 / kIconCanvas.width(), 76 / kIconCanvas.height());
  DrawProgramMark(painter);
}
