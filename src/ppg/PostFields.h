// PostFields: the comma-separated fields of a CL statement, taken from the front. Empty fields don't count.
#pragma once

#include <string_view>

#include "cfiles/base/vec3.h"
#include "ppg/MStr.h"

class PostFields {
 public:
  explicit PostFields(std::string_view text) : rest(text) {}

  bool AtEnd() const { return MStr_SkipLeading(rest, ',').empty(); }
  // Whether every field that was asked for was there. One that was not is empty, or 0.
  bool Complete() const { return complete; }
  // All after the comma that ended the last field.
  std::string_view Rest() const { return rest; }

  std::string_view Word() {
    std::string_view word;
    MStr_SplitAt(MStr_SkipLeading(rest, ','), ',', word, rest);
    complete = complete && !word.empty();
    return word;
  }
  double Real() { return MStr_LeadingReal(Word()); }
  int Int() { return MStr_LeadingInt(Word()); }
  Vec3 Point() { return {Real(), Real(), Real()}; }

  // Takes the next field only if it is this word.
  bool Take(std::string_view word) {
    PostFields ahead = *this;
    if (ahead.Word() != word) return false;
    *this = ahead;
    return true;
  }

 private:
  std::string_view rest;
  bool complete = true;
};
