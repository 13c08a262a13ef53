// Numbers as text, and the two encodings. The decimal sign is "." whatever the user's locale: use these, never printf,
// scanf, strtod, std::to_string or a stream, for a real number in a file.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Ends the lines of text files for users, machines and other programs.
inline constexpr std::string_view kLineEnd = "\r\n";

// The digits of "%.*f", several times faster. `decimals` is kept within 0..30.
void text_AppendFixed(std::string &text, double value, int decimals = 6);
std::string text_Fixed(double value, int decimals = 6);

// As sprintf in the "C" locale.
[[gnu::format(printf, 1, 2)]] std::string text_Format(const char *format, ...);

// Takes a decimal number, and the white space before it, off the front of `text`. When none stands there, or it is not
// finite or too large, there is no result and `text` stays.
std::optional<double> text_TakeDouble(std::string_view &text);
std::optional<int> text_TakeInt(std::string_view &text);

// The number that is all of `text`, but for white space around it.
std::optional<double> text_ParseDouble(std::string_view text);
std::optional<int> text_ParseInt(std::string_view text);

// 8-bit texts in files and records are code page 1252; paths, the console and the log are UTF-8.
std::string text_Cp1252ToUtf8(std::string_view text);
// A character that the code page lacks becomes '?'.
std::string text_Utf8ToCp1252(std::string_view text);
