/*
 * Sets up the style, palette and font of the application, and paints the small shapes that widgets
 * share. ApplyLook needs a living QApplication and has to come before sizes are taken from Em,
 * since these follow the current font and a stored one does not change with it.
 */
#include "classlib/look/Look.h"

#include <QApplication>
#include <QFontDatabase>
#include <QPainter>

#include "classlib/look/FlatStyle.h"

namespace {

constexpr char kFontFamily[] = "Open Sans";
constexpr double kCornerRadius = 4;

QPalette LightPalette() {
  QPalette palette(Qt::white, kWindowColor);
  palette.setColor(QPalette::Base, Qt::white);
  palette.setColor(QPalette::AlternateBase, kPaperColor);
  palette.setColor(QPalette::Highlight, kAccentColor);
  palette.setColor(QPalette::HighlightedText, Qt::white);
  palette.setColor(QPalette::PlaceholderText, kQuietTextColor);
  for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
    palette.setColor(role, kTextColor);
    // After the line above, which sets the role for every group, disabled included.
    palette.setColor(QPalette::Disabled, role, kDisabledTextColor);
  }
  return palette;
}

// A desktop's own font stays; ours only takes the place of Qt's last resort.
void ChooseFont() {
  QFont font = QApplication::font();
  if (font.family() != "Sans Serif" || !QFontDatabase::hasFamily(kFontFamily)) return;
  font.setFamilies({kFontFamily});
  QApplication::setFont(font);
}

}  // namespace

void ApplyLook() {
  QApplication::setStyle(new FlatStyle);
  // After setStyle, which may install the style's own palette.
  QApplication::setPalette(LightPalette());
  ChooseFont();
}

int Em(double lines) { return qRound(lines * QFontMetricsF(QApplication::font()).height()); }

void DrawPanel(QPainter &painter, const QRectF &box, const QColor &fill, const QColor &outline) {
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(outline);
  painter.setBrush(fill);
  // The half pixel puts the middle of the one-pixel line in the outermost pixels, so it stays
  // inside the box.
  painter.drawRoundedRect(box.adjusted(0.5, 0.5, -0.5, -0.5), kCornerRadius, kCornerRadius);
  painter.restore();
}

void DrawGrip(QPainter &painter, const QRect &box, Qt::Orientation along) {
  const QPoint step = along == Qt::Horizontal ? QPoint(4, 0) : QPoint(0, 4);
  // Five dots of 2 pixels, 4 apart, make a row of 18.
  for (int dot = -2; dot <= 2; ++dot) painter.fillRect(QRect(box.center() + step * dot, QSize(2, 2)), kOutlineColor);
}

void DrawChevron(QPainter &painter, const QRectF &box, Qt::ArrowType direction, bool enabled) {
  // With an Em of 22, `half` is 4 and `rise` 2; for an up arrow a negative rise flips the points.
  const double half = Em(1) / 5.5, rise = direction == Qt::UpArrow ? -half / 2 : half / 2;
  const QPointF middle = box.center();
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(
      QPen(enabled ? kQuietTextColor : kHairlineColor, half * 0.42, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.drawPolyline(
      QPolygonF{middle + QPointF(-half, -rise), middle + QPointF(0, rise), middle + QPointF(half, -rise)});
  painter.restore();
}
