// Post variables, the bracketed names of a definition's macros, with their values; and the table that holds them.
//
// A setter replaces kind, value and text and nothing else. A real number's text is made only when somebody asks for it:
// a post run sets far more numbers than it writes. No setter rounds; the text shows up to seven decimals.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "cfiles/base/containers/darray.h"
#include "cfiles/base/containers/owned.h"

enum class PostValueKind : std::uint32_t { None = 0, Integer = 1, Real = 2, Text = 4, SequenceInteger = 5 };

// What a modal word is left out by.
enum class PostOutputState : std::int32_t { NotSet = 0, Written = 1, Changed = 2 };

// How a number is written into a machine's program: 12.5 as "12.5", "12.500" or "+12.5".
struct PostNumberFormat {
  int decimals = 0;   // with none, a whole number has no point
  int keepZeros = 0;  // 1: zeros fill the decimals. Otherwise 2 is "2."; and 0 is "0." for 0, "0.0" for other values
  bool plusSign = false;
};

// A real number waiting for its text.
struct PostPendingText {
  enum Style : std::uint8_t { None, Plain, Trimmed, TrimmedInt, Output, Angle, Spindle };
  Style style = None;
  PostNumberFormat format;
};

struct PostVariable {
  PostValueKind kind = PostValueKind::None;
  PostOutputState outputState = PostOutputState::NotSet;
  int useCount = 0;  // how often Tab_Find has found it
  std::string name;  // with its brackets
  int intValue = 0;
  double realValue = 0;

  const std::string &Text() const {
    if (pending.style != PostPendingText::None) MakeText();
    return text;
  }

  // Only for the setters below.
  mutable std::string text;
  mutable PostPendingText pending;

 private:
  void MakeText() const;
};

struct PostVariableTable;
void Tab_FreeTable(PostVariableTable *&table);

// In the order of insertion. A variable never moves or goes.
struct PostVariableTable {
  static constexpr auto kFree = &Tab_FreeTable;
  DArray<PostVariable> variables;
  std::unordered_map<std::string_view, PostVariable *> byName;
};

Owned<PostVariableTable> Tab_CreateTable();
inline int Tab_Count(const PostVariableTable &table) { return table.variables.size(); }

// Finds a variable by its exact name; null when there is none.
PostVariable *Tab_Find(PostVariableTable &table, std::string_view name);

// Adds a copy; a variable of that name which is there already only takes the value.
void Tab_AddOrUpdate(PostVariableTable &table, const PostVariable &variable);

// Adds or updates `name` with the value of `working`, which is left with an empty text, and notes its place in a slot.
void Tab_Register(PostVariableTable &table, std::span<PostVariable *> slots, std::string_view name, int slot,
                  PostVariable &working);

void Tab_SetText(PostVariable &variable, std::string_view text);
void Tab_SetInt(PostVariable &variable, int value);
// The text is padded with zeros to so many characters.
void Tab_SetSequenceInt(PostVariable &variable, int value, int width = 0);
// With a "0" before every value below 10.
void Tab_SetIntTwoDigits(PostVariable &variable, int value);

namespace tab_detail {

inline void SetReal(PostVariable &variable, double value, PostPendingText pending) {
  variable.kind = PostValueKind::Real;
  variable.realValue = value;
  variable.pending = pending;
}

}  // namespace tab_detail

// Without trailing zeros or a bare point: "2", "2.5".
inline void Tab_SetReal(PostVariable &variable, double value) {
  tab_detail::SetReal(variable, value, {PostPendingText::Plain});
}

// "2.", "2.5"; with keepZeros 1 and three decimals "2.000".
inline void Tab_SetRealTrimmed(PostVariable &variable, double value, int keepZeros, int decimals) {
  tab_detail::SetReal(variable, value, {PostPendingText::Trimmed, {decimals, keepZeros}});
}

// The same, but with no decimals a whole number loses its point.
inline void Tab_SetRealTrimmedInt(PostVariable &variable, double value, int keepZeros, int decimals) {
  tab_detail::SetReal(variable, value, {PostPendingText::TrimmedInt, {decimals, keepZeros}});
}

// A number for the machine, with the decimal character. Zero has no sign; a plus sign takes the place of the "0" in
// "0.5".
inline void Tab_FormatReal(PostVariable &variable, double value, PostNumberFormat format) {
  tab_detail::SetReal(variable, value, {PostPendingText::Output, format});
}

// The same for angles and speeds: with no decimals what is behind the point is cut off. Speeds always have a ".".
inline void Tab_FormatAngle(PostVariable &variable, double value, PostNumberFormat format) {
  tab_detail::SetReal(variable, value, {PostPendingText::Angle, format});
}
inline void Tab_FormatSpindle(PostVariable &variable, double value, PostNumberFormat format) {
  tab_detail::SetReal(variable, value, {PostPendingText::Spindle, format});
}

inline void Tab_CopyValue(PostVariable &destination, const PostVariable &source) {
  destination.kind = source.kind;
  destination.intValue = source.intValue;
  destination.realValue = source.realValue;
  destination.pending = source.pending;
  if (source.pending.style == PostPendingText::None) destination.text = source.text;
}

// The decimal character of Tab_FormatReal, one for the process, "." at first: the first of `text`, unless that is
// empty.
void post_SetDecimalChar(std::string_view text);
char post_GetDecimalChar();
