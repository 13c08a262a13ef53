/*
 * Draws the program's icon in code, so no picture file has to be found at run time, and shows it
 * in a small box beside the version and an OK button.
 */
#include "fennprint/AboutDlg.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLayout>
#include <QPainter>
#include <QStyle>

// An end mill in a slot, on a square of 16 units.
QIcon ProgramIcon() {
  constexpr int kUnits = 16, kPixels = 256;
  const QColor blue(0x2B, 0x5C, 0x9E), steel(0xC9, 0xD6, 0xE6);
  QPixmap picture(kPixels, kPixels);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  // From here on coordinates are in units, of which one is 16 pixels; a pen of 0.7 is about 11
  // pixels wide.
  painter.setWindow(0, 0, kUnits, kUnits);
  painter.setPen(Qt::NoPen);
  painter.setBrush(blue);
  painter.drawRoundedRect(0, 0, kUnits, kUnits, 3, 3);
  painter.setBrush(steel);
  // The slot lies between x 5 and 11 with its floor at y 12. The tool drawn next spans x 6 to 10
  // and ends at y 11, which leaves a gap of one unit around it.
  painter.drawPolygon(QPolygonF({{2, 9}, {5, 9}, {5, 12}, {11, 12}, {11, 9}, {14, 9}, {14, 14}, {2, 14}}));
  painter.fillRect(QRectF(6, 2, 4, 9), Qt::white);
  painter.setPen(QPen(blue, 0.7));
  for (const double y : {6.0, 8.0, 10.0}) painter.drawLine(QLineF(6, y + 0.8, 10, y - 0.8));
  // Painting has to end before the pixmap is turned into the icon.
  painter.end();
  return picture;
}

CAboutDlg::CAboutDlg(QWidget *parent) : QDialog(parent) {
  setWindowTitle(tr("About Pellora Print"));
  auto *icon = new QLabel, *version = new QLabel(tr("Version 1.0"));
  icon->setPixmap(ProgramIcon().pixmap(style()->pixelMetric(QStyle::PM_MessageBoxIconSize)));
  version->setAlignment(Qt::AlignCenter);
  version->setMinimumWidth(fontMetrics().horizontalAdvance(windowTitle()));
  auto *ok = new QDialogButtonBox(QDialogButtonBox::Ok);
  connect(ok, &QDialogButtonBox::accepted, this, &QDialog::accept);

  auto *row = new QHBoxLayout(this);
  // The window takes the size its contents ask for and can't be resized.
  row->setSizeConstraint(QLayout::SetFixedSize);
  for (QWidget *part : std::initializer_list<QWidget *>{icon, version, ok}) row->addWidget(part);
}
