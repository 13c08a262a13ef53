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

// $INSUNITS, which is 0 when it names none. Millimetres hold over what the drawing says elsewhere.
void TakeInsertionUnits(int code, OdDbDatabase &drawing);

// Black for "by block", "by layer" and what is no index.
RgbColor ColorOfIndex(int index);
RgbColor TrueColor(std::uint32_t packed);

// To UTF-8, with \U+XXXX as its character. A code page is a number such as 1252.
inline constexpr int kUtf8 = 65001, kUsualCodePage = 1252;
std::string DecodeText(std::string_view bytes, int codePage);
