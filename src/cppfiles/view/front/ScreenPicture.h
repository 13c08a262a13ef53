// ScreenPicture: a copy of the scene on which lines and dots are drawn pixel by pixel, so that flipping is exact.
// Places and widths are in logical pixels, and may lie any distance outside.
#pragma once

#include <QImage>
#include <vector>

#include "objects/Viewport.h"

struct Pen {
  RgbColor color{255, 255, 255};
  double width = 1;
  // XOR; white then flips only the top bit of each channel, which shows on any grey. Lines that fall onto each other
  // turn a pixel only once, up to the next BeginFlips.
  bool flips = false;
};

class ScreenPicture {
 public:
  void CopyFrom(const QImage &source);
  QImage &Image() { return image; }

  void BeginFlips() { ++flipRun; }

  // Without its last pixel, which is the first of the next line.
  void DrawLine(const ScreenPoint &from, const ScreenPoint &to, const Pen &pen);
  // The dot is as wide as the pen.
  void DrawDot(const ScreenPoint &centre, const Pen &pen);

 private:
  QImage image;
  std::vector<std::uint32_t> flippedIn;  // the run in which each pixel was turned last
  std::uint32_t flipRun = 1;
};
