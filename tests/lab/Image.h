// A picture of pixels, saved as PNG.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/color.h"
#include "cfiles/base/status.h"

class Image {
 public:
  Image(int columns, int rows, RgbColor background)
      : width(columns), height(rows), pixels(std::size_t(columns) * rows, background) {}

  // From the top left corner.
  RgbColor &At(int x, int y) { return pixels[std::size_t(y) * width + x]; }
  Status Save(const std::string &path) const;

  const int width, height;

 private:
  std::string Scanlines() const;

  std::vector<RgbColor> pixels;
};
