// A picture of pixels, saved as PNG.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/color.h"
#include "cfiles/base/geometry/vec3.h"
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

// For heights seen from above: from blue at 0 to yellow at 1, lit from the upper left by the slope between neighbours,
// so that one wrong height shows.
RgbColor ReliefColour(double heightShare, const Vec3 &normal);
