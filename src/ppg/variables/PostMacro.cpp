#include "ppg/variables/PostMacro.h"

#include <algorithm>

#include "ppg/MStr.h"

namespace {

using enum PostSlot;

PostSlot SlotOf(std::string_view name, const PostVariableSlots &slots) {
  const auto found = std::ranges::find(slots.places, name, &PostVariable::name);
  return static_cast<PostSlot>(found - slots.places.begin());
}

template <class... Slots>
bool NamesAny(const PostMacroLine &line, Slots... slots) {
  return std::ranges::any_of(line.words, [&](const PostMacroWord &word) { return post_IsOneOf(word.slot, slots...); });
}

void Classify(PostMacroLine &line) {
  line.movesLinearAxis = NamesAny(line, NextX, NextY, NextZ, NextNonmdlX, NextNonmdlY, NextNonmdlZ) &&
                         !NamesAny(line, Angle, AbsAngle, RotationAxis, RotationMode, RotationDir, RotationFeedvalue);
  line.namesFeed = NamesAny(line, Feedrate, FeedrateBlk);
  line.namesSpindle = NamesAny(line, SpindleSpd, SpindleBlk);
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
  return line;
}

const PostMacroLine &PostMacroCache::Line(std::string_view source) {
  if (const auto known = lines.find(source); known != lines.end()) return known->second;
  auto &[kept, line] = *lines.emplace(source, PostMacroLine{}).first;
  return line = Compile(kept);
}

const PostMacroLine &PostMacroCache::TextOf(PostSlot slot) {
  const PostMacroLine *&last = lastTextOf[static_cast<int>(slot)];
  const std::string &text = slots[slot]->Text();
  if (!last || last->source != text) last = &Line(text);
  return *last;
}

std::string post_ReduceLine(const PostMacroLine &line, const std::function<PostKeep(PostSlot)> &keep) {
  std::string reduced;
  for (const PostMacroWord &word : line.words) {
    const PostKeep kept = keep(word.slot);
    if (kept == PostKeep::Text || kept == PostKeep::Both) reduced.append(word.text).append(word.blanks, ' ');
    if (kept == PostKeep::Name || kept == PostKeep::Both || word.slot == Eob) reduced.append(word.name);
  }
  return reduced;
}
