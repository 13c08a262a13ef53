/*
 * Tells DWG from DXF and passes the file to its reader, and turns raw codes of a drawing into
 * database values: units, aligned text, colours and UTF-8. The functions share no state, so they
 * can be called in any order. Failures leave as OdError, and so does a cancelled run, with the
 * status Aborted.
 */
#include "kits/drawing/OdDb.h"

#include <iconv.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/WideString.h"
#include "cfiles/base/text/text.h"
#include "kits/drawing/Placement.h"
#include "kits/drawing/reading.h"

namespace {

bool IsAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char byte) { return byte >= 0; });
}

std::string ToUtf8(std::string bytes, int codePage) {
  const iconv_t converter = iconv_open("UTF-8//IGNORE", text_Format("CP%d", codePage).c_str());
  if (converter == reinterpret_cast<iconv_t>(-1)) return text_Cp1252ToUtf8(bytes);
  // Three bytes of UTF-8 for each byte of input are set aside; `room` ends as the unused rest,
  // which is cut off.
  std::string text(3 * bytes.size(), '\0');
  char *from = bytes.data(), *to = text.data();
  std::size_t left = bytes.size(), room = text.size();
  iconv(converter, &from, &left, &to, &room);
  iconv_close(converter);
  return text.erase(text.size() - room);
}

// Turns \U+00B0 into a degree sign. An escape without four hexadecimal digits stays as it is. The
// search goes on one byte further, so a backslash that was just produced can't begin another
// escape.
void ReplaceEscapes(std::string &text) {
  constexpr std::string_view kEscape = "\\U+";
  constexpr std::size_t kLength = kEscape.size() + 4;
  for (std::size_t at = text.find(kEscape); at != text.npos && at + kLength <= text.size();
       at = text.find(kEscape, at + 1)) {
    std::uint16_t unit = 0;
    const char *end = text.data() + at + kLength;
    if (std::from_chars(end - 4, end, unit, 16).ptr == end)
      text.replace(at, kLength, WideString(std::u16string(1, unit)).GetUtf8());
  }
}

// How much of a primary colour is in the hue `step`, from 0 to 1; at the hue `peak` it is 1. The 24 steps lead from red
// through yellow, green, cyan, blue and magenta.
double ShareAtHue(int step, int peak) {
  // The distance goes the short way round the circle: step 20 and peak 0 give 56 % 24 - 12 = -4,
  // so 4 steps. The share is 1 up to 4 steps away, 0.5 at 6, and 0 from 8 on.
  const int distance = std::abs((step - peak + 36) % 24 - 12);
  return std::clamp(2 - distance / 4.0, 0.0, 1.0);
}

// Which share of a text's width lies before the point at which it is aligned, and which share of its height below that
// point.
struct Shares {
  double before = 0, below = 0;
};

// None for a text that begins at its position, for one that is fitted between two points, and for unknown codes.
std::optional<Shares> SharesOf(const TextCodes &codes) {
  constexpr int kMiddleOfBoth = 4;
  constexpr double kBefore[] = {0, 0.5, 1}, kBelow[] = {0, 0, 0.5, 1};
  const auto [generation, horizontal, vertical] = codes;
  // This code centres the text both ways, whatever the vertical code says.
  if (horizontal == kMiddleOfBoth) return Shares{0.5, 0.5};
  const bool isKnown =
      horizontal >= 0 && horizontal < std::ssize(kBefore) && vertical >= 0 && vertical < std::ssize(kBelow);
  if (!isKnown || (horizontal == 0 && vertical == 0)) return {};
  return Shares{kBefore[horizontal], kBelow[vertical]};
}

}  // namespace

void ThrowDamaged() { throw OdError("The drawing is damaged or incomplete."); }

void PollForCancel() {
  if (appsup_CheckAbort()) throw OdError("", Status::Aborted);
}

void TakeUnits(std::optional<bool> measurement, int insertionUnits, OdDbDatabase &drawing) {
  constexpr int kMillimetres = 4;
  // Each factor is the unit's length in millimetres if it is metric, otherwise in inches.
  constexpr struct {
    int code;
    bool metric;
    OdUnit unit;
  } kScaled[] = {
      {2, false, {"feet", 12}},         {3, false, {"miles", 63360}},     {5, true, {"centimetres", 10}},
      {6, true, {"metres", 1e3}},       {7, true, {"kilometres", 1e6}},   {8, false, {"microinches", 1e-6}},
      {9, false, {"mils", 1e-3}},       {10, false, {"yards", 36}},       {11, true, {"angstroms", 1e-7}},
      {12, true, {"nanometres", 1e-6}}, {13, true, {"microns", 1e-3}},    {14, true, {"decimetres", 100}},
      {15, true, {"decametres", 1e4}},  {16, true, {"hectometres", 1e5}}, {21, false, {"US survey feet", 12.000024}}};
  drawing.metric = measurement;
  // Without insertion units the measurement stands, even if it is unknown. With them the answer is
  // definite: code 1 and no measurement give false. The units in the table then overrule both.
  if (insertionUnits != 0) drawing.metric = measurement.value_or(false) || insertionUnits == kMillimetres;
  for (const auto &[code, metric, unit] : kScaled) {
    if (code != insertionUnits) continue;
    drawing.metric = metric;
    drawing.unit = unit;
  }
}

void AlignText(const TextCodes &codes, const Vec3 &point, OdDbText &text) {
  constexpr int kBackwards = 2;
  constexpr double kPlausible = 0.4;
  const std::optional<Shares> shares = SharesOf(codes);
  if (!shares) return;
  const double expected = -shares->below * text.height;
  // How far the stored position lies above the alignment point, once the rotation is undone. For
  // text of height 10 centred vertically -5 is expected, and anything from -9 to -1 is believed.
  const double stored = OdTurnedAt({}, -text.rotation)(text.position - point).y;
  // Letters that hang below the base line lift it, but some files have no true position.
  const bool isTrue = std::abs(stored - expected) <= kPlausible * text.height;
  // Only the height above the alignment point is taken over. Along the line the text now starts
  // from that point, and shareBefore says how much of its width lies before it.
  const Vec3 base = OdTurnedAt(point, text.rotation)({0, isTrue ? stored : expected});
  text.position = {base.x, base.y, text.position.z};
  // Backward text runs the other way, so the shares before and behind the point change places.
  text.shareBefore = codes.generation & kBackwards ? 1 - shares->before : shares->before;
}

RgbColor ColorOfIndex(int index) {
  constexpr RgbColor kFirst[] = {{0, 0, 0},   {255, 0, 0},   {255, 255, 0},   {0, 255, 0},     {0, 255, 255},
                                 {0, 0, 255}, {255, 0, 255}, {255, 255, 255}, {128, 128, 128}, {192, 192, 192}};
  constexpr std::uint8_t kValues[] = {255, 165, 127, 76, 38}, kGreys[] = {51, 91, 132, 173, 214, 255};
  if (index < 0 || index > 255) return kFirst[0];
  if (index < 10) return kFirst[index];
  if (index >= 250) return {kGreys[index - 250], kGreys[index - 250], kGreys[index - 250]};
  // From 10 to 249 the tens give the hue, and the last digit the brightness, in pairs; an odd
  // digit mixes in white. Index 30 is hue 2 with shares 1, 0.5 and 0, thus 255, 127, 0; index 31
  // becomes 255, 191, 127.
  const auto channel = [&](int peak) -> std::uint8_t {
    const double share = ShareAtHue(index / 10 - 1, peak);
    return kValues[index % 10 / 2] * (index % 2 ? (1 + share) / 2 : share);
  };
  return {channel(0), channel(8), channel(16)};
}

// Red is in bits 16 to 23, then green, then blue; the casts drop whatever is above.
RgbColor TrueColor(std::uint32_t packed) {
  return {static_cast<std::uint8_t>(packed >> 16), static_cast<std::uint8_t>(packed >> 8),
          static_cast<std::uint8_t>(packed)};
}

std::string DecodeText(std::string_view bytes, int codePage) {
  std::string text(bytes);
  if (codePage != kUtf8 && !IsAscii(text)) text = ToUtf8(text, codePage);
  // Must come after the conversion: the escapes yield UTF-8, which a code page would garble.
  ReplaceEscapes(text);
  return text;
}

OdDbDatabase OdDb_Read(InputFile &file) {
  char start[2] = {};
  // The signature is only peeked at; the reader chosen below gets the file from its start.
  RequireSound(file.Read(start, sizeof start) == Status::Ok && file.Seek(0) == Status::Ok);
  const std::string_view signature(start, sizeof start);
  // There is no third case: whatever lacks both signatures is read as DXF.
  return signature == "AC" || signature == "MC" ? ReadDwg(file) : ReadDxf(file);
}
