/*
 * Draws lines and dots straight into the pixels of a copied picture. CopyFrom comes first, as it
 * sizes both the image and the record of flips; DrawLine and DrawDot then turn logical places into
 * device pixels and hand each to an Ink, which clips it and overwrites or flips it. A pixel
 * flipped twice in one run stays flipped, and drawing the same again after BeginFlips restores it.
 */
#include "cppfiles/view/front/ScreenPicture.h"

#include <cstring>
#include <utility>

namespace {

// Sets or flips the pixels of an image.
class Ink {
 public:
  Ink(QImage &image, const Pen &pen, std::vector<std::uint32_t> &flippedIn, std::uint32_t flipRun)
      : pixels(reinterpret_cast<QRgb *>(image.bits())), width(image.width()), height(image.height()), run(flipRun) {
    if (pen.flips) lastRun = flippedIn.data();
    // Flipping with full white would turn 127 into 128, which nobody sees; 128 turns it into 255.
    const RgbColor color = pen.flips && pen.color == Pen{}.color ? RgbColor{128, 128, 128} : pen.color;
    // One expression in Put serves both pens: a flipping pen keeps the old bits and XORs onto
    // them, the other keeps just the alpha and XORs onto zeros, which writes the colour.
    kept = pen.flips ? ~0u : ~RGB_MASK;
    flipped = qRgb(color.red, color.green, color.blue) & RGB_MASK;
  }

  void Put(int x, int y) const {
    if (x < 0 || y < 0 || x >= width || y >= height) return;
    const std::size_t place = std::size_t(y) * width + x;
    if (lastRun && std::exchange(lastRun[place], run) == run) return;
    QRgb &pixel = pixels[place];
    pixel = (pixel & kept) ^ flipped;
  }

 private:
  QRgb *pixels;
  int width, height;
  std::uint32_t *lastRun = nullptr, run;
  QRgb kept, flipped;
};

// Forgives the rounding of a point that was made from a pixel.
double PixelAt(double place) { return std::floor(place + 1e-3); }

}  // namespace

void ScreenPicture::CopyFrom(const QImage &source) {
  if (image.size() != source.size()) image = QImage(source.size(), source.format());
  image.setDevicePixelRatio(source.devicePixelRatio());
  // New entries are 0 and runs start at 1, so a new pixel counts as not yet turned.
  flippedIn.resize(std::size_t(image.width()) * image.height());
  if (!image.isNull()) std::memcpy(image.bits(), source.constBits(), source.sizeInBytes());
}

// Draws the line in steps along the axis on which it is longer, over no more than the picture.
void ScreenPicture::DrawLine(const ScreenPoint &from, const ScreenPoint &to, const Pen &pen) {
  const double scale = image.devicePixelRatio();
  const Vec3 start{PixelAt(from.x * scale), PixelAt(from.y * scale)}, end{PixelAt(to.x * scale), PixelAt(to.y * scale)};
  if (start == end || !IsFinite(end - start)) return;
  const int along = std::abs(end.x - start.x) >= std::abs(end.y - start.y) ? 0 : 1, across = 1 - along;
  const Vec3 size{double(image.width()), double(image.height())};
  const int thickness = std::max(1, qRound(pen.width * scale));
  const double slope = (end[across] - start[across]) / (end[along] - start[along]);
  // The start is drawn and the end is not, in either direction: 2 to 5 gives 2, 3, 4, and 5 to 2
  // gives 3, 4, 5. Clamping also keeps far-off ends within an int.
  const int first = std::clamp(std::min(start[along], end[along] + 1), 0.0, size[along]);
  const int behind = std::clamp(std::max(start[along] + 1, end[along]), 0.0, size[along]);
  const Ink ink(image, pen, flippedIn, flipRun);
  for (int i = first; i < behind; ++i) {
    const double side = std::floor(start[across] + slope * (i - start[along]) + 0.5) - (thickness - 1) / 2;
    // This test is made on the double, before a far-off side would overflow the int below.
    if (side < -thickness || side > size[across]) continue;
    for (int j = side; j < side + thickness; ++j) ink.Put(along == 0 ? i : j, along == 0 ? j : i);
  }
}

void ScreenPicture::DrawDot(const ScreenPoint &centre, const Pen &pen) {
  const double scale = image.devicePixelRatio(), radius = pen.width * scale / 2;
  const double x = PixelAt(centre.x * scale), y = PixelAt(centre.y * scale);
  // Written as a negation so that a NaN is turned away as well.
  if (!(x > -radius && y > -radius && x < image.width() + radius && y < image.height() + radius)) return;
  const Ink ink(image, pen, flippedIn, flipRun);
  const int reach = radius;
  for (int dy = -reach; dy <= reach; ++dy) {
    for (int dx = -reach; dx <= reach; ++dx) {
      // The added 1 rounds out small dots: at radius 2 the offset (2, 1) gives 5 and is drawn, (2,
      // 2) gives 8 and is not.
      if (dx * dx + dy * dy <= radius * radius + 1) ink.Put(x + dx, y + dy);
    }
  }
}
