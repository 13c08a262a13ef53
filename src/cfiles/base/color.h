// Colours of objects and materials, and the palette of 48 from which the user picks.
#pragma once

#include <cstdint>

// 0x00BBGGRR, as files and settings hold a colour.
using PackedColor = std::uint32_t;

struct RgbColor {
  std::uint8_t red = 0, green = 0, blue = 0;
  friend bool operator==(const RgbColor &, const RgbColor &) = default;
};

// A display material; every share lies in 0..1.
struct RgbaColor {
  double red = 0, green = 0, blue = 0, alpha = 0;
};

constexpr RgbColor bs_SetRgb(std::uint8_t red, std::uint8_t green, std::uint8_t blue) { return {red, green, blue}; }
RgbaColor bs_SetRgbaClamped(double red, double green, double blue, double alpha);

constexpr RgbColor bs_ColorToRgb(PackedColor packed) {
  return bs_SetRgb(packed & 0xFF, packed >> 8 & 0xFF, packed >> 16 & 0xFF);
}
constexpr PackedColor bs_RgbToColor(RgbColor rgb) { return rgb.red | rgb.green << 8 | rgb.blue << 16; }

// The palette has six rows of eight; an index outside it gives white.
PackedColor bs_PaletteColor(int index);
