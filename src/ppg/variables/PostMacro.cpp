/*
 * Takes macro lines apart into words, each a bracketed name with the text before it, and keeps the
 * result for the next time the same line comes up. A line not met before is stored, split, matched
 * with the registered variables and classified by the slots it names. The variables must be
 * registered before the first lookup, since slots and motion codes are settled then and not
 * renewed.
 */
#include "ppg/variables/PostMacro.h"

#include <algorithm>

#include "ppg/MStr.h"

namespace {

using enum PostSlot;

// Without a match the distance is that of the end, Count, which is kUnknownName. Each place
// searched must hold a variable, as its name is read through the pointer.
PostSlot SlotOf(std::string_view name, const PostVariableSlots &slots) {
  const auto found = std::ranges::find(slots.places, name, &PostVariable::name);
  return static_cast<PostSlot>(found - slots.places.begin());
}

template <class... Slots>
bool NamesAny(const PostMacroLine &line, Slots... slots) {
  return std::ranges::any_of(line.words, [&](const PostMacroWord &word) { return post_IsOneOf(word.slot, slots...); });
}

// Finds the last place where the code is a word of its own: "G1" is not in "G17".
std::size_t PlaceOfCode(std::string_view text, std::string_view code) {
  std::size_t place = code.empty() ? text.npos : text.rfind(code);
  while (place != text.npos) {
    const std::size_t end = place + code.size();
    const bool goesOn = end < text.size() && text[end] >= '0' && text[end] <= '9';
    if (!goesOn) return place;
    // At 0 the search ends, as place - 1 would wrap around. In "G1 G17", "G1" is met at 3, refused
    // because of the 7, then found at 0.
    place = place > 0 ? text.rfind(code, place - 1) : text.npos;
  }
  return place;
}

// Codes in capitals and without leading zeros, so that G00 is found as G0, and as g0, too.
std::string PlainCodes(std::string_view text) {
  const auto isIn = [](char c, char from, char to) { return c >= from && c <= to; };
  std::string plain;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const bool beginsNumber = !plain.empty() && isIn(plain.back(), 'A', 'Z');
    const bool goesOn = i + 1 < text.size() && isIn(text[i + 1], '0', '9');
    // G00 loses its first zero but keeps the last, which no digit follows. G100 keeps both, as
    // they don't come right after the letter.
    if (text[i] != '0' || !beginsNumber || !goesOn) plain += MStr_Upper(text[i]);
  }
  return plain;
}

PostSlot OwnCodeOf(std::string_view source, const PostVariableSlots &slots) {
  const std::string line = PlainCodes(source);
  PostSlot last = kUnknownName;
  std::size_t lastPlace = 0;
  for (const PostSlot code : {Linear, Rapid, CwArc, CcwArc}) {
    const std::size_t place = PlaceOfCode(line, PlainCodes(slots[code]->Text()));
    // The rightmost code wins; at the same place, the one earlier in the list.
    if (place == line.npos || (last != kUnknownName && place <= lastPlace)) continue;
    last = code;
    lastPlace = place;
  }
  return last;
}

void Classify(PostMacroLine &line) {
  line.movesLinearAxis = NamesAny(line, NextX, NextY, NextZ, NextNonmdlX, NextNonmdlY, NextNonmdlZ) &&
                         !NamesAny(line, Angle, AbsAngle, RotationAxis, RotationMode, RotationDir, RotationFeedvalue);
  line.turnsAxis = NamesAny(line, Angle, AbsAngle);
  line.namesFeed = NamesAny(line, Feedrate, FeedrateBlk, RotationFeedvalue);
  line.namesSpindle = NamesAny(line, SpindleSpd, SpindleBlk);
}

std::string_view CodesOf(const PostMacroWord &word) {
  constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  // "G00 X" is cut to "G00 ", and below to "G00"; a lone "X" leaves nothing.
  const std::string_view codes = word.text.substr(0, word.text.find_last_not_of(kLetters) + 1);
  const bool hasAddress = word.blanks == 0 && codes.size() < word.text.size();
  return hasAddress ? codes.substr(0, codes.find_last_not_of(' ') + 1) : word.text;
}

}  // namespace

PostMacroLine PostMacroCache::Compile(std::string_view source) const {
  PostMacroLine line{.source = source, .tail = source};
  std::string_view inner, text, blanks, suffix;
  for (; MStr_SplitEnclosedKeepBlanks(line.tail, '[', ']', inner, text, blanks, suffix) > 0; line.tail = suffix) {
    const std::string_view name = line.tail.substr(text.size() + blanks.size(), inner.size() + 2);
    line.words.push_back({text, static_cast<int>(blanks.size()), name, SlotOf(name, slots)});
  }
  Classify(line);
  line.ownCode = OwnCodeOf(source, slots);
  return line;
}

const PostMacroLine &PostMacroCache::Line(std::string_view source) {
  if (const auto known = lines.find(source); known != lines.end()) return known->second;
  // Stored before compiling, so that the views point into the map's own key, which rehashing
  // doesn't move.
  auto &[kept, line] = *lines.emplace(source, PostMacroLine{}).first;
  return line = Compile(kept);
}

const PostMacroLine &PostMacroCache::TextOf(PostSlot slot) {
  const PostMacroLine *&last = lastTextOf[static_cast<int>(slot)];
  const std::string &text = slots[slot]->Text();
  // Spares the lookup while the variable's text stays the same.
  if (!last || last->source != text) last = &Line(text);
  return *last;
}

// With Both for NextX and Nothing for the others, "G01 X[NEXT_X] Y[NEXT_Y][EOB]" becomes "G01
// X[NEXT_X][EOB]".
std::string post_ReduceLine(const PostMacroLine &line, const std::function<PostKeep(PostSlot)> &keep) {
  std::string reduced;
  for (const PostMacroWord &word : line.words) {
    const PostKeep kept = keep(word.slot);
    if (kept == PostKeep::Codes) reduced.append(CodesOf(word));
    if (kept == PostKeep::Text || kept == PostKeep::Both) reduced.append(word.text).append(word.blanks, ' ');
    if (kept == PostKeep::Name || kept == PostKeep::Both || word.slot == Eob) reduced.append(word.name);
  }
  return reduced;
}
