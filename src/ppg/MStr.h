// The text routines of the post library, beside those of the engine. A view that comes back points into the text given.
#pragma once

#include <climits>
#include <string>
#include <string_view>

#include "cfiles/base/containers/array.h"
#include "cfiles/base/text/MStr.h"

// What stands before the first, or after the last, `character`; the out-parameter stays when there is none.
inline void MStr_PrefixBefore(std::string_view text, char character, std::string &prefix) {
  MStr_CopyBefore(text, character, prefix);
}
void MStr_SuffixAfterLast(std::string_view text, char character, std::string &suffix);

// From the first character that is not `character`.
std::string_view MStr_SkipLeading(std::string_view text, char character);

// Splits at the first `character` and gives its index. Without one: -1, and all of the text is `before`.
int MStr_SplitAt(std::string_view text, char character, std::string_view &before, std::string_view &after);

// These two are made for a line that still has its line break: they never look at the last character.
// Ends the text at its first "//".
void MStr_CutComment(std::string_view &text);
// Keeps only the first word.
void MStr_FirstWord(std::string_view &text);

// Splits "prefix[inner]suffix" at the first `open` and the first `close` after it, and gives the length of `inner`.
// Without such a pair: kNoPair, and all of the text is the prefix.
inline constexpr int kNoPair = -2;
int MStr_SplitEnclosed(std::string_view text, char open, char close, std::string_view &inner, std::string_view &prefix,
                       std::string_view &suffix);
// The same, with the blanks that end the prefix set apart.
int MStr_SplitEnclosedKeepBlanks(std::string_view text, char open, char close, std::string_view &inner,
                                 std::string_view &prefix, std::string_view &blanks, std::string_view &suffix);

// Appends every piece between separators, empty ones too, and gives the list's new length.
int MStr_SplitList(std::string_view text, char separator, ElemArray<std::string> &list);

// Nothing, or nothing but blanks.
inline bool MStr_IsBlank(std::string_view text) { return text.find_first_not_of(' ') == text.npos; }

inline bool MStr_Holds(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

// Whether a code such as M99 stands in the text, with a number from `first` to `last`; leading zeros don't count.
bool MStr_HasCode(std::string_view text, char letter, int first = 0, int last = INT_MAX);

// The decimal number with which a text begins; 0 when there is none or it is not finite.
double MStr_LeadingReal(std::string_view text);
int MStr_LeadingInt(std::string_view text);
