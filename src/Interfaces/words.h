// The lines, words and coordinates of a part file that is text, as all kinds of programs write them.
//
//   FileWords words(file);
//   for (std::string_view word = words.Next(); !word.empty(); word = words.Next()) ...
//   return words.status();
//
// A view is good until the next line is read.
#pragma once

#include <functional>
#include <limits>
#include <string_view>

#include "cfiles/base/files/InputFile.h"

// Lines of any length that end in LF, CR LF or CR alone. A byte order mark is passed over.
class Lines {
 public:
  explicit Lines(InputFile &source) : file(source) {}

  // False at the end, and when the file can't be read.
  bool Next(std::string_view &line);
  // Whether the file ends within the line last given, which may then have been cut.
  bool EndsAbruptly() const { return unread.empty() && !hasEnd; }
  Status status() const { return lastRead; }

 private:
  bool ReadToLineFeed();

  InputFile &file;
  std::string_view unread;
  bool hasEnd = true;
  Status lastRead = Status::Ok;
};

// The runs without white space, across the lines.
class FileWords {
 public:
  // Gives the text to be split in place of a line, and keeps it until it is called again.
  using Cleaner = std::function<std::string_view(std::string_view line)>;

  explicit FileWords(InputFile &file, Cleaner cleaner = {}) : lines(file), clean(std::move(cleaner)) {}

  // Empty at the end, and when the file can't be read.
  std::string_view Next();
  void SkipRestOfLine() { rest = {}; }
  // Whether nothing follows the last word, which may then have been cut.
  bool EndsAbruptly() const { return rest.empty() && lines.EndsAbruptly(); }
  Status status() const { return lines.status(); }

 private:
  Lines lines;
  Cleaner clean;
  std::string_view rest;
};

inline constexpr double kNotANumber = std::numeric_limits<double>::quiet_NaN();

// The number with which a word begins. What must not pass for a place gives kNotANumber: a word, "-inf", "1.#INF", a
// number beyond the range of a double, and one that would be read only in part, such as "1,5" or "1.5D+02".
double ParseCoordinate(std::string_view word);
