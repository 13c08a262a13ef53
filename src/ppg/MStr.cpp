/*
 * Cuts text into views without copying it, and reads codes and numbers from it. SplitAt is the
 * base of the enclosed and list splitters, which rely on its -1 to tell a missing character from
 * an empty piece.
 */
#include "ppg/MStr.h"

#include <algorithm>

#include "cfiles/base/text/text.h"

namespace {

// Subtracts 1 only when there is a character, as 0 - 1 would wrap around.
std::string_view WithoutLast(std::string_view text) { return text.substr(0, text.size() - !text.empty()); }

}  // namespace

void MStr_SuffixAfterLast(std::string_view text, char character, std::string &suffix) {
  const std::size_t place = text.rfind(character);
  if (place != text.npos) suffix = text.substr(place + 1);
}

std::string_view MStr_SkipLeading(std::string_view text, char character) {
  // When nothing else is found, npos becomes the size, giving an empty view where substr would
  // otherwise throw.
  return text.substr(std::min(text.find_first_not_of(character), text.size()));
}

// `text` is passed by value, so a caller may pass the same variable as an output, as
// MStr_SplitList does.
int MStr_SplitAt(std::string_view text, char character, std::string_view &before, std::string_view &after) {
  const std::size_t place = text.find(character);
  before = text.substr(0, place);
  after = place == text.npos ? std::string_view() : text.substr(place + 1);
  return place == text.npos ? -1 : static_cast<int>(place);
}

// Without "//" the count is npos and the whole line stays, its last character included.
void MStr_CutComment(std::string_view &text) { text = text.substr(0, WithoutLast(text).find("//")); }

void MStr_FirstWord(std::string_view &text) {
  std::string_view examined = WithoutLast(text);
  text = MStr_TakeWord(examined);
}

int MStr_SplitEnclosed(std::string_view text, char open, char close, std::string_view &inner, std::string_view &prefix,
                       std::string_view &suffix) {
  std::string_view rest;
  inner = {};
  if (MStr_SplitAt(text, open, prefix, rest) < 0) return kNoPair;
  const int length = MStr_SplitAt(rest, close, inner, suffix);
  // An empty pair such as "[]" gives 0, so success is tested with >= 0.
  if (length >= 0) return length;
  inner = {};
  // The first split had already cut the prefix at `open`; without a `close` that must be undone.
  prefix = text;
  return kNoPair;
}

int MStr_SplitEnclosedKeepBlanks(std::string_view text, char open, char close, std::string_view &inner,
                                 std::string_view &prefix, std::string_view &blanks, std::string_view &suffix) {
  const int length = MStr_SplitEnclosed(text, open, close, inner, prefix, suffix);
  // "X  [1]" gives prefix "X" and two blanks. If the prefix is all blanks, npos + 1 is 0 and all
  // of it moves to `blanks`.
  const std::size_t kept = length == kNoPair ? prefix.size() : prefix.find_last_not_of(' ') + 1;
  blanks = prefix.substr(kept);
  prefix = prefix.substr(0, kept);
  return length;
}

int MStr_SplitList(std::string_view text, char separator, ElemArray<std::string> &list) {
  // Runs at least once, so an empty text appends one empty piece; "a,,b" appends three.
  for (bool more = true; more;) {
    std::string_view piece;
    more = MStr_SplitAt(text, separator, piece, text) >= 0;
    array_Append(std::string(piece), list);
  }
  return list.size();
}

bool MStr_HasCode(std::string_view text, char letter, int first, int last) {
  const auto isIn = [](char c, char from, char to) { return c >= from && c <= to; };
  for (std::size_t place = 0; (place = text.find(letter, place)) != text.npos;) {
    // A letter before the code makes it part of a word: "COMM99" holds no M99, but "G1M99" does.
    const bool beginsWord = place == 0 || !isIn(MStr_Upper(text[place - 1]), 'A', 'Z');
    // Moving past the letter here lets every `continue` below make progress.
    std::string_view rest = text.substr(++place);
    if (!beginsWord || rest.empty() || !isIn(rest[0], '0', '9')) continue;
    if (const int number = MStr_LeadingInt(rest); number >= first && number <= last) return true;
  }
  return false;
}

double MStr_LeadingReal(std::string_view text) { return text_TakeDouble(text).value_or(0); }
int MStr_LeadingInt(std::string_view text) { return text_TakeInt(text).value_or(0); }
