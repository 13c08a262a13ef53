/*
 * Keeps variables in a table that is searched by name, and turns their values into text. Whole
 * numbers and texts are stored as text at once, while a real number only notes its style and
 * format, and MakeText works out the characters at the first call of Text(). There the number is
 * written with seven decimals, trimmed, and, if it is meant for the machine, given its sign and
 * decimal character.
 */
#include "ppg/variables/Tab.h"

#include <algorithm>
#include <utility>

#include "cfiles/base/text/text.h"
#include "ppg/postmath.h"

namespace {

constexpr int kShownDecimals = 7;

// Read when a text is made, not when the number is set, so a change also reaches numbers that
// still wait for their text.
char decimalChar = '.';

// Gives how many zeros it took away.
int TrimZeros(std::string &text, int most) {
  int trimmed = 0;
  // The limit of at most seven keeps this from going past the point into the whole part, as in
  // "100.0000000".
  for (; trimmed < most && text.back() == '0'; ++trimmed) text.pop_back();
  return trimmed;
}

void TrimPoint(std::string &text) {
  if (text.back() == '.') text.pop_back();
}

void Trim(std::string &text, const PostNumberFormat &format) {
  // With keepZeros 1 and three decimals at most four zeros go: "2.5000000" becomes "2.500".
  // Otherwise all seven may go, which leaves "2." of a 2.
  TrimZeros(text, kShownDecimals - (format.keepZeros == 1 ? format.decimals : 0));
}

// Trims a number to the format. Without decimals its point goes too; of a value that was not rounded, the last two
// characters go.
void TrimInt(std::string &text, const PostNumberFormat &format) {
  if (format.decimals != 0) return Trim(text, format);
  // "12.0000000" loses seven zeros and then the point; "12.5000000" loses six and then ".5". Both
  // end as "12".
  const bool whole = TrimZeros(text, kShownDecimals) == kShownDecimals;
  text.erase(text.size() - (whole ? 1 : 2));
}

void Dress(std::string &text, const PostNumberFormat &format) {
  if (format.decimals == 0) TrimPoint(text);
  // '-' and '.' sort below '0', so "-0.0" counts as zero too and loses its sign.
  const bool zero = std::ranges::none_of(text, [](char c) { return c > '0'; });
  if (zero) {
    if (text[0] == '-') text.erase(0, 1);
    if (format.keepZeros != 0 && text == "0.") text += '0';
  } else if (format.plusSign && text[0] != '-') {
    // With decimals the plus replaces a leading "0", so "0.5" becomes "+.5"; "12.5" becomes
    // "+12.5".
    text.replace(0, format.decimals != 0 && text[0] == '0', "+");
  }
}

void UseDecimalChar(std::string &text) {
  if (decimalChar == '.') return;
  std::ranges::replace(text, '.', decimalChar);
  if (text.back() == ',') text.pop_back();
}

void SetWhole(PostVariable &variable, int value, std::string_view text, PostValueKind kind) {
  // Must come first, because it sets the kind to Text.
  Tab_SetText(variable, text);
  variable.intValue = value;
  variable.kind = kind;
}

}  // namespace

void PostVariable::MakeText() const {
  // Clearing the note means the text is made once. It also means that reading a const variable can
  // write to it.
  auto [style, format] = std::exchange(pending, {});
  format.decimals = postmath_UsableDecimals(format.decimals);
  text.clear();
  text_AppendFixed(text, realValue, kShownDecimals);
  // Depends on the order of the styles: Output, Angle and Spindle must stay last in the enum.
  const bool isOutput = style >= PostPendingText::Output;
  const bool dropsPoint = style == PostPendingText::TrimmedInt || style > PostPendingText::Output;
  dropsPoint ? TrimInt(text, format) : Trim(text, format);
  if (style == PostPendingText::Plain) TrimPoint(text);
  if (isOutput) Dress(text, format);
  // Comes after Dress, which looks for a '.' and wouldn't recognise another character.
  if (isOutput && style != PostPendingText::Spindle) UseDecimalChar(text);
}

Owned<PostVariableTable> Tab_CreateTable() { return MakeOwned<PostVariableTable>(); }

void Tab_FreeTable(PostVariableTable *&table) { delete std::exchange(table, nullptr); }

PostVariable *Tab_Find(PostVariableTable &table, std::string_view name) {
  const auto found = table.byName.find(name);
  if (found == table.byName.end()) return nullptr;
  ++found->second->useCount;
  return found->second;
}

void Tab_AddOrUpdate(PostVariableTable &table, const PostVariable &variable) {
  if (PostVariable *known = Tab_Find(table, variable.name)) return Tab_CopyValue(*known, variable);
  PostVariable &added = darray_Append(variable, table.variables);
  // The key is a view of the stored copy's name, so that copy must neither move nor be renamed.
  table.byName.emplace(added.name, &added);
}

void Tab_Register(PostVariableTable &table, std::span<PostVariable *> slots, std::string_view name, int slot,
                  PostVariable &working) {
  working.name = name;
  Tab_AddOrUpdate(table, working);
  // Only now, as the table has taken the value. The numbers and the outputState of `working` carry
  // over to the next name.
  Tab_SetText(working, "");
  slots[slot] = Tab_Find(table, name);
}

void Tab_SetText(PostVariable &variable, std::string_view text) {
  variable.kind = PostValueKind::Text;
  // Without this, a number still waiting would replace the new text at the next call of Text().
  variable.pending = {};
  variable.text = text;
}

void Tab_SetInt(PostVariable &variable, int value) {
  SetWhole(variable, value, std::to_string(value), PostValueKind::Integer);
}

void Tab_SetSequenceInt(PostVariable &variable, int value, int width) {
  std::string text = std::to_string(value);
  // Zeros go behind a minus sign: -7 with width 4 gives "-007". A longer number isn't cut.
  if (std::ssize(text) < width) text.insert(value < 0, width - text.size(), '0');
  SetWhole(variable, value, text, PostValueKind::SequenceInteger);
}

void Tab_SetIntTwoDigits(PostVariable &variable, int value) {
  SetWhole(variable, value, (value < 10 ? "0" : "") + std::to_string(value), PostValueKind::Integer);
}

void post_SetDecimalChar(std::string_view text) {
  if (!text.empty()) decimalChar = text[0];
}

char post_GetDecimalChar() { return decimalChar; }
