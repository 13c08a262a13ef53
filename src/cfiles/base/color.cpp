/*
 * Limits the shares of a material to 0..1 and looks up palette colours, which it packs with red in
 * the lowest byte. Both functions work from their arguments and constants alone, so calls need no
 * order.
 */
#include "cfiles/base/color.h"

#include <algorithm>
#include <iterator>

namespace {

// The position is the index, so a reordering changes what callers get. Index 1 packs to 0x80FFFF.
// Indices 38 and 46 hold the same colour, so a colour does not always lead back to one index.
constexpr RgbColor kPalette[] = {
    {255, 128, 128}, {255, 255, 128}, {128, 255, 128}, {0, 255, 128},   {128, 255, 255}, {0, 128, 255},
    {255, 128, 192}, {255, 128, 255}, {255, 0, 0},     {255, 255, 0},   {128, 255, 0},   {0, 255, 64},
    {0, 255, 255},   {0, 128, 192},   {128, 128, 192}, {255, 0, 255},   {128, 64, 64},   {255, 128, 64},
    {0, 255, 0},     {0, 128, 128},   {0, 64, 128},    {128, 128, 255}, {128, 0, 64},    {255, 0, 128},
    {128, 0, 0},     {255, 128, 0},   {0, 128, 0},     {0, 128, 64},    {0, 0, 255},     {0, 0, 160},
    {128, 0, 128},   {128, 0, 255},   {64, 0, 0},      {128, 64, 0},    {0, 64, 0},      {0, 64, 64},
    {0, 0, 128},     {0, 0, 64},      {64, 0, 64},     {64, 0, 128},    {0, 0, 0},       {128, 128, 0},
    {128, 128, 64},  {128, 128, 128}, {64, 128, 128},  {192, 192, 192}, {64, 0, 64},     {255, 255, 255},
};
constexpr PackedColor kWhite = 0xFFFFFF;

}  // namespace

RgbaColor bs_SetRgbaClamped(double red, double green, double blue, double alpha) {
  const auto clamped = [](double share) { return std::clamp(share, 0.0, 1.0); };
  return {clamped(red), clamped(green), clamped(blue), clamped(alpha)};
}

PackedColor bs_PaletteColor(int index) {
  return index >= 0 && index < std::ssize(kPalette) ? bs_RgbToColor(kPalette[index]) : kWhite;
}
