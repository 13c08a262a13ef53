// What the two readers of CL text, the engine's and the post's, must agree on.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/base/status.h"

// Without the "$$" comment, and without the blanks before that or at the end.
std::string_view cltext_WithoutComment(std::string_view text);

// Whether the word before a line's "/" is that of a move, an arc or a feed.
bool cltext_IsMotionWord(std::string_view word);

// Whether the word is another system's for a way of the tool that both readers don't know, such as GODLTA. What comes
// behind it would start from the wrong place.
bool cltext_IsForeignMotionWord(std::string_view word);

// Whether the machine is to wait there for its operator, always or on request. Neither reader has a record for it, and
// both tell.
bool cltext_IsStop(std::string_view line);

// Whether a statement goes on in the next line, as a single "$" at its end says. That and any comment are then taken
// off the line. Texts for people may end with a "$" of their own.
bool cltext_TakeContinuation(std::string_view &line);

// Whether it was meant for such a word or for CYCLE, and is none: "GOTO ", " GOTO", "goto", "GOTO 1".
bool cltext_IsMisspeltMotionWord(std::string_view word);

// Other systems load a tool by LOAD/TOOL,3 and say UNITS/INCHES; these become LOADTL/3 and MODE/UNIT,1.
void cltext_UseOwnWords(std::string &statement);

// The next line of an InputFile, with those in which it goes on, in our own words; `number` counts them.
template <class File>
Status cltext_ReadStatement(File &file, std::string &statement, int &number) {
  statement.clear();
  for (bool goesOn = true; goesOn && !file.AtEnd(); ++number) {
    std::string_view line;
    QX_TRY(file.ReadLine(line));
    goesOn = cltext_TakeContinuation(line);
    statement += line;
  }
  cltext_UseOwnWords(statement);
  return Status::Ok;
}
