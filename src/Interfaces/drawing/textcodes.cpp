/*
 * Strips the codes from the texts of a drawing, in two passes that don't depend on each other.
 * DwgText_RemoveFormats walks a multi-line text and leaves what follows a backslash to TakeCode;
 * DwgText_ReplaceSpecials leaves what follows a double percent sign to TakeSpecial. Both helpers
 * eat what they use from the front of the caller's view, so the caller goes on behind it and a
 * pass doesn't scan its own result again.
 */
#include "Interfaces/drawing/textcodes.h"

#include <algorithm>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

constexpr std::string_view kSwitches = "LlOoKk", kCodesWithValue = "ACcFfHQTWp";

bool Holds(std::string_view letters, char letter) { return letters.find(letter) != letters.npos; }

std::string_view TakeValue(std::string_view &text) { return MStr_TakeField(';', text); }

// "Arial|b1|i0|c0|p34"
void TakeFont(std::string_view value, FontTextParams &params) {
  // Without a name the face set before, such as that of the style, stays; bold and italic are set
  // either way.
  if (const std::string_view face = value.substr(0, value.find('|')); !face.empty()) params.faceName = face;
  params.bold = value.find("|b1") != value.npos;
  params.italic = value.find("|i1") != value.npos;
}

std::string Unstacked(std::string_view value) {
  std::string text(value);
  // The blank after a caret belongs to the mark: "1^ 2" and "1#2" both give "1/2".
  if (const std::size_t bar = text.find_first_of("^/#"); bar != text.npos)
    text.replace(bar, text.substr(bar, 2) == "^ " ? 2 : 1, "/");
  return text;
}

void TakeCode(std::string_view &rest, std::string &plain, FontTextParams &params) {
  const char code = rest.front();
  rest.remove_prefix(1);
  // Braces write nothing, so a font just inside an opening brace still counts as the start. Later
  // on, 'f' is one of the codes whose value is dropped.
  if (code == 'f' && plain.empty()) {
    TakeFont(TakeValue(rest), params);
  } else if (Holds(kCodesWithValue, code)) {
    TakeValue(rest);
  } else if (code == 'S') {
    plain += Unstacked(TakeValue(rest));
  } else if (!Holds(kSwitches, code)) {
    // An escaped brace or backslash comes out as itself here.
    plain += Holds("PXN", code) ? '\n' : code == '~' ? ' ' : code;
  }
}

// What follows "%%": a letter, or the number of a character in three digits.
std::string TakeSpecial(std::string_view &text) {
  constexpr std::string_view kLetters = "cdp%uok", kCharacters[] = {"Ø", "°", "±", "%", "", "", ""};
  // Setting the bit of the blank turns C into c and leaves % as it is. The index found serves both
  // tables, which must keep the same order.
  if (const std::size_t special = kLetters.find(text[0] | ' '); special != kLetters.npos) {
    text.remove_prefix(1);
    return std::string(kCharacters[special]);
  }
  const int number = text.size() < 3 ? 0 : text_ParseInt(text.substr(0, 3)).value_or(0);
  // Nothing is consumed in this case: the signs are put back as plain text and the scan goes on
  // right behind them.
  if (number < ' ' || number > 255) return "%%";
  text.remove_prefix(3);
  return text_Cp1252ToUtf8(std::string(1, static_cast<char>(number)));
}

}  // namespace

std::string DwgText_ReplaceSpecials(std::string_view text) {
  std::string plain;
  // TakeSpecial reads the first character unasked, so one must follow; "%%" at the very end stays
  // as it is.
  for (std::size_t at = text.find("%%"); at != text.npos && at + 2 < text.size(); at = text.find("%%")) {
    plain += text.substr(0, at);
    text.remove_prefix(at + 2);
    plain += TakeSpecial(text);
  }
  return plain.append(text);
}

std::string DwgText_RemoveFormats(std::string_view text, FontTextParams &params) {
  std::string plain;
  while (!text.empty()) {
    const char character = text.front();
    text.remove_prefix(1);
    if (character == '\\' && !text.empty()) {
      TakeCode(text, plain, params);
    } else if (!Holds("{}\\", character)) {
      plain += character;
    }
  }
  return plain;
}
