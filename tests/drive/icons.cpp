/*
 * Draws the family's icons into one picture, a cell for each id with its number below.
 */
#include "drive/icons.h"

#include <QPainter>

#include "classlib/look/Look.h"
#include "ui/icons/IconFamily.h"

QImage IconSheet() {
  constexpr int kColumns = 18, kWidth = 104, kHeight = 70;
  const std::vector<int> ids = FamilyIconIds();
  // The division rounds down and one row is added, so the last icons always fit: 20 ids get 2
  // rows, and 18 get an empty second one.
  QImage sheet(kColumns * kWidth, (static_cast<int>(ids.size()) / kColumns + 1) * kHeight, QImage::Format_RGB32);
  sheet.fill(kWindowColor);
  QPainter painter(&sheet);
  painter.setFont({painter.font().family(), 7});
  for (int i = 0; i < std::ssize(ids); ++i) {
    // Icon 20 stands in column 2 of row 1, with its corner at (2 * 104 + 4, 70 + 4) = (212, 74).
    const QPoint corner(i % kColumns * kWidth + 4, i / kColumns * kHeight + 4);
    const QIcon icon = FamilyIcon(ids[i]);
    painter.drawPixmap(corner, icon.pixmap(48));
    painter.drawPixmap(corner + QPoint(52, 0), icon.pixmap(24));
    painter.drawPixmap(corner + QPoint(80, 4), icon.pixmap(16));
    painter.drawPixmap(corner + QPoint(52, 26), icon.pixmap(24, QIcon::Disabled));
    painter.drawText(corner + QPoint(8, 60), QString::number(ids[i]));
  }
  return sheet;
}
