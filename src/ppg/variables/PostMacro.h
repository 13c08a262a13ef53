// Macro lines, taken apart once into literal text and variables, so that a million blocks need no search by name.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "ppg/variables/PostSlot.h"

inline constexpr PostSlot kUnknownName = PostSlot::Count;

// A bracketed name and what stands before it.
struct PostMacroWord {
  std::string_view text;
  int blanks;  // between the text and the name; they go when the name comes to nothing
  std::string_view name;
  PostSlot slot;  // or kUnknownName
};

struct PostMacroLine {
  std::string_view source;
  std::vector<PostMacroWord> words;
  std::string_view tail;  // after the last name; "[]" and an open bracket begin it too
  bool movesLinearAxis = false, turnsAxis = false, namesFeed = false, namesSpindle = false;
  PostSlot ownCode = kUnknownName;  // whose motion code stands in the text, in place of the variable
};

// Whether a line names one of X, Y and Z and no rotary axis: such a line takes pending words along.
inline bool post_HasLinearAxisMacro(const PostMacroLine &line) { return line.movesLinearAxis; }

// The lines that a run has met. Each stays valid as long as the cache.
class PostMacroCache {
 public:
  explicit PostMacroCache(const PostVariableSlots &variables) : slots(variables) {}

  const PostMacroLine &Line(std::string_view source);
  // The present text of a variable.
  const PostMacroLine &TextOf(PostSlot slot);

 private:
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  PostMacroLine Compile(std::string_view source) const;

  const PostVariableSlots &slots;
  std::unordered_map<std::string, PostMacroLine, Hash, std::equal_to<>> lines;
  std::array<const PostMacroLine *, static_cast<int>(PostSlot::Count)> lastTextOf{};
};

// Which parts of a word stay in a reduced line. Codes: the text, but for the address of the value: the "G00" of
// "G00 X[NEXT_NONMDL_X]".
enum class PostKeep { Nothing, Codes, Text, Name, Both };

// A line for a move that needs only some of its words. The tail goes, [EOB] always stays.
std::string post_ReduceLine(const PostMacroLine &line, const std::function<PostKeep(PostSlot)> &keep);

template <class... Slots>
constexpr bool post_IsOneOf(PostSlot slot, Slots... others) {
  return ((slot == others) || ...);
}
