// The words of a statement, taken from the front. What is missing or wrong is thrown as a std::runtime_error.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <utility>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

class Words {
 public:
  explicit Words(std::string_view statement) : rest(statement) {}

  [[noreturn]] static void Fail(const std::string &why) { throw std::runtime_error(why); }

  bool AtEnd() const { return MStr_Trimmed(rest).empty(); }
  void End() {
    if (!AtEnd()) Fail("\"" + Word() + "\" is one word too many");
  }

  std::string Word() {
    if (AtEnd()) Fail("a word is missing");
    return std::string(MStr_TakeWord(rest));
  }
  // All that is left: a path may have blanks.
  std::string Rest() {
    if (AtEnd()) Fail("a word is missing");
    return std::string(MStr_Trimmed(std::exchange(rest, {})));
  }
  // Takes the next word if it is this one.
  bool Take(std::string_view word) {
    std::string_view after = rest;
    if (MStr_TakeWord(after) != word) return false;
    rest = after;
    return true;
  }

  bool AtNumber() const { return !AtEnd() && text_ParseDouble(Words(rest).Word()); }
  double Number() {
    if (!AtNumber()) Fail(AtEnd() ? "a number is missing" : "\"" + Word() + "\" is no number");
    return *text_ParseDouble(Word());
  }
  // "NAME NUMBER", if it stands next.
  std::optional<double> Named(std::string_view name) { return Take(name) ? std::optional(Number()) : std::nullopt; }
  Vec3 PointXY() { return {Number(), Number(), 0}; }
  Vec3 Point() { return {Number(), Number(), Number()}; }
  BoundingBox Box() { return {Point(), Point()}; }

 private:
  std::string_view rest;
};
