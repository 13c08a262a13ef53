/*
 * Turns a drawing function into a QIcon whose pixmaps are made on demand. The engine runs the
 * drawing on a transparent square image, fades it for a disabled icon, and keeps the result by
 * side and disabled state, so that a repeated request draws nothing. Painting takes its pixmap
 * from the same store.
 */
#include "classlib/look/icons.h"

#include <QIconEngine>
#include <QPainter>
#include <map>

#include "classlib/look/Look.h"

namespace {

constexpr double kDisabledOpacity = 0.42;

void Fade(QImage &image) {
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) {
      const QRgb pixel = image.pixel(x, y);
      // Alpha shrinks with the colour: 255 becomes 107, and 0 stays 0, so the background stays
      // clear.
      image.setPixel(x, y, qRgba(qGray(pixel), qGray(pixel), qGray(pixel), qRound(qAlpha(pixel) * kDisabledOpacity)));
    }
  }
}

class DrawnIcon : public QIconEngine {
 public:
  explicit DrawnIcon(Drawing iconDrawing) : drawing(std::move(iconDrawing)) {}

  QIconEngine *clone() const override { return new DrawnIcon(drawing); }

  QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State) override {
    const int side = std::min(size.width(), size.height());
    QPixmap &kept = pixmaps[{side, mode == QIcon::Disabled}];
    // A side of 0 or less is not rendered and gives a null pixmap.
    if (kept.isNull() && side > 0) kept = Render(side, mode == QIcon::Disabled);
    return kept;
  }

  void paint(QPainter *painter, const QRect &box, QIcon::Mode mode, QIcon::State state) override {
    // Asks in device pixels: a box of 16 at ratio 2 gets a pixmap of 32, which is fitted back into
    // the box.
    painter->drawPixmap(box, pixmap(box.size() * painter->device()->devicePixelRatio(), mode, state));
  }

 private:
  QPixmap Render(int side, bool disabled) const {
    QImage image(side, side, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // The canvas size is floating point, so a side of 16 scales by 0.667 and not by 0.
    painter.scale(side / kIconCanvas.width(), side / kIconCanvas.height());
    drawing(painter);
    painter.end();
    if (disabled) Fade(image);
    return QPixmap::fromImage(image);
  }

  Drawing drawing;
  std::map<std::pair<int, bool>, QPixmap> pixmaps;
};

}  // namespace

QIcon IconOf(Drawing drawing) { return QIcon(new DrawnIcon(std::move(drawing))); }

QIcon SwatchIcon(const QColor &color) {
  return IconOf([color](QPainter &painter) { DrawPanel(painter, {3, 3, 18, 18}, color, color.darker(150)); });
}
