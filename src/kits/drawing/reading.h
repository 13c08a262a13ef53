// What the two readers share.
#pragma once

#include "kits/drawing/OdDb.h"

OdDbDatabase ReadDxf(InputFile &file);
OdDbDatabase ReadDwg(InputFile &file);

// Each throws OdError.
[[noreturn]] void ThrowDamaged();
inline void RequireSound(bool condition) {
  if (!condition) ThrowDamaged();
}
void PollForCancel();

// Sets the drawing's unit by $MEASUREMENT, none when it is missing, and $INSUNITS, 0 when that names none. If one of
// them names millimetres and the other inches, millimetres hold. Any other unit of $INSUNITS holds alone.
void TakeUnits(std::optional<bool> measurement, int insertionUnits, OdDbDatabase &drawing);

// Moves a text to the point at which it is aligned. Before, its position is where its base line begins in the fonts of
// the program that wrote it; that of a left-aligned or fitted one stays.
struct TextCodes {
  int generation = 0, horizontal = 0, vertical = 0;
};
void AlignText(const TextCodes &codes, const Vec3 &point, OdDbText &text);

// Black for "by block", "by layer" and what is no index.
RgbColor ColorOfIndex(int index);
RgbColor TrueColor(std::uint32_t packed);

// To UTF-8, with \U+XXXX as its character. A code page is a number such as 1252.
inline constexpr int kUtf8 = 65001, kUsualCodePage = 1252;
std::string DecodeText(std::string_view bytes, int codePage);
