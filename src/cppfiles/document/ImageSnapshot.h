// CImageSnapshot: a picture in memory, and its form as a JPEG stream: the preview in a part file.
#pragma once

#include <span>
#include <vector>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"

// The value is the number of bytes of a pixel.
enum class PixelFormat { Rgb = 3, Rgba = 4 };
// Only Jpeg is read and written.
enum class ImageType { Bmp = 1, Gif = 2, Jpeg = 3, Targa = 4 };

class CImageSnapshot {
 public:
  // -1 while it is empty.
  int GetWidth() const { return width; }
  int GetHeight() const { return height; }
  PixelFormat GetFormat() const { return format; }
  // Counted from the top; the rows follow each other without a gap.
  std::span<std::uint8_t> Row(int y);
  // What the JPEG library has said of the last failure.
  const std::string &GetMessage() const { return message; }

  void Clear() { *this = {}; }
  // Changes the size. All pixels become white, unless size and format stay the same. False, and the picture is empty,
  // for no pixels or more than 64 million.
  [[nodiscard]] bool Resize(int newWidth, int newHeight, PixelFormat newFormat);

  // Both begin where the file stands. When loading fails, the picture is empty.
  [[nodiscard]] bool SaveToFile(OutputFile &file, ImageType type);
  [[nodiscard]] bool LoadFromFile(InputFile &file, PixelFormat wanted, ImageType type);

 private:
  int width = -1, height = -1;
  PixelFormat format = PixelFormat::Rgb;
  std::vector<std::uint8_t> pixels;
  std::string message;
};
