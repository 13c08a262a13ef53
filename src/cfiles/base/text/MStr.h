// Small routines on 8-bit text. None depends on the user's locale: letters are A to Z.
#pragma once

#include <string>
#include <string_view>

// Copies what stands before the first `character`; false, and `before` unchanged, when there is none.
bool MStr_CopyBefore(std::string_view text, char character, std::string &before);

// Removes all carriage returns and line feeds from the end.
void MStr_TrimNewline(std::string &text);

char MStr_Upper(char c);
void MStr_ToUpper(std::string &text);
bool MStr_EqualNoCase(std::string_view a, std::string_view b);

// Without the white space at both ends.
std::string_view MStr_Trimmed(std::string_view text);

// Takes the next word, a run without white space, off the front of `text`; empty when there is none.
std::string_view MStr_TakeWord(std::string_view &text);
// Takes what stands before the first separator, and that too, off the front of `text`; all when there is none.
std::string_view MStr_TakeField(char separator, std::string_view &text);

// The length of a path up to and including its last '/' or '\'.
int bs_DirPartLength(std::string_view path);

// Whether a path ends in `extension` (".stl"), in either case.
bool bs_HasExtension(std::string_view path, std::string_view extension);
