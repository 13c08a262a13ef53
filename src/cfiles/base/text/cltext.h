// What the two readers of CL text, the engine's and the post's, must agree on.
#pragma once

#include <string_view>

// Without the "$$" comment, and without the blanks before that or at the end.
std::string_view cltext_WithoutComment(std::string_view text);

// Whether the word before a line's "/" is that of a move, an arc or a feed.
bool cltext_IsMotionWord(std::string_view word);

// Whether it was meant for such a word or for CYCLE, and is none: "GOTO ", " GOTO", "goto", "GOTO 1".
bool cltext_IsMisspeltMotionWord(std::string_view word);
