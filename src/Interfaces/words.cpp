/*
 * Splits a text file into lines, lines into words and words into numbers, each step taking its
 * piece off the front of a view and reading on when that view is empty.
 */
#include "Interfaces/words.h"

#include <algorithm>
#include <cctype>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

bool Lines::ReadToLineFeed() {
  const std::int64_t start = file.Position();
  if (file.AtEnd() || (lastRead = file.ReadLine(unread)) != Status::Ok) return false;
  // A line end was passed if the file moved further than the text is long: "ab" with its line feed
  // takes 3 bytes for 2.
  hasEnd = file.Position() - start > std::ssize(unread);
  return true;
}

bool Lines::Next(std::string_view &line) {
  if (unread.empty() && !ReadToLineFeed()) return false;
  // What was read up to a line feed may hold several lines parted by CR; the rest waits in
  // `unread` for the next call.
  line = MStr_TakeField('\r', unread);
  return true;
}

std::string_view FileWords::Next() {
  std::string_view word = MStr_TakeWord(rest);
  while (word.empty() && lines.Next(rest)) {
    if (clean) rest = clean(rest);
    word = MStr_TakeWord(rest);
  }
  return word;
}

double ParseCoordinate(std::string_view word) {
  const std::optional<double> number = text_TakeDouble(word);
  // Looks at what text_TakeDouble left over. "1,5" leaves ",5" and is refused, while "2.5," leaves
  // a mere comma and passes.
  const bool isWhole = std::ranges::none_of(word, [](unsigned char c) { return c == '#' || std::isalnum(c); });
  return number && isWhole ? *number : kNotANumber;
}
