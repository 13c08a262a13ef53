/*
 * Shows a numbered picture, scaled to fit its widget and centred on a panel. ShowChoice asks the
 * rule for the number and hands it to the view, which repaints itself. Painting takes the pixmap
 * from QPixmapCache or makes it: from the language file's PNG if that loads, else by running the
 * drawing. Create must run before ShowChoice, and the site must outlive the view, which keeps a
 * reference to it.
 */
#include "classlib/controls/Picture.h"

#include <QPainter>
#include <QPixmapCache>

#include "classlib/Application.h"
#include "classlib/forms/Description.h"
#include "classlib/look/Look.h"

namespace {

constexpr double kWidthInEm = 14, kSmallWidthInEm = 11.5, kLargeWidthInEm = 21;

QPixmap TranslatedPicture(int number, QSize pixels) {
  QPixmap image;
  // The null pixmap tells the caller to fall back on the drawing.
  if (!image.loadFromData(Application::Get().language().PictureFile(number), "PNG")) return {};
  return image.scaled(pixels, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

}  // namespace

Picture &Picture::Large() {
  large = true;
  return *this;
}

QWidget *Picture::Create(ControlSite &site) {
  const double usualWidth = site.Description().smallPictures ? kSmallWidthInEm : kWidthInEm;
  view = new PictureView(site, Em(large ? kLargeWidthInEm : usualWidth));
  view->setSizePolicy(large ? QSizePolicy::Minimum : QSizePolicy::Fixed, QSizePolicy::Minimum);
  site.Register(id, *view);
  return view;
}

void Picture::ShowChoice() { view->SetNumber(rule()); }

PictureView::PictureView(const ControlSite &pictureSource, int pixelsWide)
    : source(pictureSource), wantedWidth(pixelsWide) {}

void PictureView::SetNumber(int pictureNumber) {
  shown = pictureNumber;
  update();
}

// Keeps the canvas ratio: a wanted width of 480 gives 480 by 240.
QSize PictureView::sizeHint() const { return (kPictureCanvas * wantedWidth / kPictureCanvas.width()).toSize(); }

void PictureView::paintEvent(QPaintEvent *) {
  QPainter painter(this);
  DrawPanel(painter, rect(), kPaperColor, kPaperColor);
  if (shown == kNoPicture) return;
  const qreal ratio = devicePixelRatioF();
  // The pixmap is made in device pixels and drawn in logical ones, which keeps it sharp on scaled
  // screens. A 300 by 200 widget at ratio 2 gets a pixmap of 600 by 300, drawn as 300 by 150 and
  // 25 below the top.
  QPixmap pixmap = Pixmap((kPictureCanvas.scaled(size(), Qt::KeepAspectRatio) * ratio).toSize());
  const QSizeF drawn = QSizeF(pixmap.size()) / ratio, spare = size() - drawn;
  painter.drawPixmap(QRectF(QPointF(spare.width() / 2, spare.height() / 2).toPoint(), drawn), pixmap, pixmap.rect());
}

QPixmap PictureView::Pixmap(QSize pixels) const {
  // The width is enough for the key, since the height follows from the fixed canvas ratio.
  const QString key = QString("picture %1 %2").arg(shown).arg(pixels.width());
  QPixmap pixmap;
  if (QPixmapCache::find(key, &pixmap)) return pixmap;
  pixmap = TranslatedPicture(shown, pixels);
  if (pixmap.isNull()) pixmap = RenderDrawing(source.FindPicture(shown), pixels);
  QPixmapCache::insert(key, pixmap);
  return pixmap;
}

QPixmap RenderDrawing(const Drawing &drawing, QSize pixels) {
  QPixmap pixmap(pixels);
  pixmap.fill(Qt::transparent);
  QPainter painter(&pixmap);
  painter.setRenderHint(QPainter::Antialiasing);
  // Lets drawings work in canvas units: 600 by 300 pixels give a scale of 2.5 both ways. An empty
  // drawing leaves the pixmap transparent.
  painter.scale(pixels.width() / kPictureCanvas.width(), pixels.height() / kPictureCanvas.height());
  if (drawing) drawing(painter);
  return pixmap;
}
