// PostFields: the comma-separated fields of a CL statement, taken from the front. Empty fields don't count, nor
// do the blanks around one.
#pragma once

#include <string_view>

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/text/text.h"
#include "ppg/MStr.h"

class PostFields {
 public:
  explicit PostFields(std::string_view text) : rest(text) {}

  bool AtEnd() const { return MStr_SkipLeading(rest, ',').empty(); }
  // Whether every field that was asked for was there. One that was not is empty, or 0.
  bool Complete() const { return complete; }
  // Whether every field that was taken as a number was wholly one. Another counts as the number it begins with, or 0.
  bool NumbersWereWhole() const { return numbersWereWhole; }
  // All after the comma that ended the last field.
  std::string_view Rest() const { return rest; }

  std::string_view Word() {
    std::string_view word;
    MStr_SplitAt(MStr_SkipLeading(rest, ','), ',', word, rest);
    word = MStr_Trimmed(word);
    complete = complete && !word.empty();
    return word;
  }
  double Real() { return RealIn(Word()); }
  int Int() {
    const std::string_view word = Word();
    RealIn(word);
    return MStr_LeadingInt(word);
  }
  Vec3 Point() { return {Real(), Real(), Real()}; }

  // Takes the next field only if it is this word.
  bool Take(std::string_view word) {
    PostFields ahead = *this;
    if (ahead.Word() != word) return false;
    *this = ahead;
    return true;
  }

 private:
  double RealIn(std::string_view word) {
    if (const std::optional<double> number = text_ParseDouble(word)) return *number;
    numbersWereWhole = numbersWereWhole && word.empty();
    return MStr_LeadingReal(word);
  }

  std::string_view rest;
  bool complete = true, numbersWereWhole = true;
};
