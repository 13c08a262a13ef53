#include "Interfaces/drawing/textcodes.h"

#include <algorithm>

namespace {

constexpr std::string_view kSwitches = "LlOoKk", kCodesWithValue = "ACcFfHQTWp";

bool Holds(std::string_view letters, char letter) { return letters.find(letter) != letters.npos; }

// Up to the ";", which goes too.
std::string_view TakeValue(std::string_view &text) {
  const std::string_view value = text.substr(0, text.find(';'));
  text.remove_prefix(std::min(value.size() + 1, text.size()));
  return value;
}

// "Arial|b1|i0|c0|p34"
void TakeFont(std::string_view value, FontTextParams &params) {
  if (const std::string_view face = value.substr(0, value.find('|')); !face.empty()) params.faceName = face;
  params.bold = value.find("|b1") != value.npos;
  params.italic = value.find("|i1") != value.npos;
}

std::string Unstacked(std::string_view value) {
  std::string text(value);
  if (const std::size_t bar = text.find_first_of("^/#"); bar != text.npos)
    text.replace(bar, text.substr(bar, 2) == "^ " ? 2 : 1, "/");
  return text;
}

void TakeCode(std::string_view &rest, std::string &plain, FontTextParams &params) {
  const char code = rest.front();
  rest.remove_prefix(1);
  if (code == 'f' && plain.empty()) {
    TakeFont(TakeValue(rest), params);
  } else if (Holds(kCodesWithValue, code)) {
    TakeValue(rest);
  } else if (code == 'S') {
    plain += Unstacked(TakeValue(rest));
  } else if (!Holds(kSwitches, code)) {
    plain += Holds("PXN", code) ? '\n' : code == '~' ? ' ' : code;
  }
}

}  // namespace

std::string DwgText_ReplaceSpecials(std::string_view text) {
  constexpr std::string_view kLetters = "cdp%uo", kCharacters[] = {"Ø", "°", "±", "%", "", ""};
  std::string plain;
  while (!text.empty()) {
    const std::size_t special =
        text.size() > 2 && text.starts_with("%%") ? kLetters.find(text[2] | ' ') : kLetters.npos;
    plain += special == kLetters.npos ? text.substr(0, 1) : kCharacters[special];
    text.remove_prefix(special == kLetters.npos ? 1 : 3);
  }
  return plain;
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
