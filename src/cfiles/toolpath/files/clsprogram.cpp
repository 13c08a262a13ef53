/*
 * Tells the user of program lines that the toolpath can't hold. A refused line is told at once, in
 * the log and in a remark; stops are gathered by Note() and come out together in Tell().
 */
#include "cfiles/toolpath/files/clsprogram.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

// A program may stop after each of its holes; a box has no room for all of them.
constexpr std::size_t kMostListed = 10;

std::string Readable(std::string_view line) { return text_Cp1252ToUtf8(MStr_Trimmed(line)); }

}  // namespace

void cls_TellRefusedLine(const char *kind, int number, std::string_view line) {
  appsup_LogWrite(text_Format("%s line %d is refused: ", kind, number) + Readable(line));
  remarks_Add({0, "Line %1 of the program can't be followed: %2", {std::to_string(number), Readable(line)}});
}

// Each entry brings its own line break, so Tell() can simply join them.
void ClsProgramStops::Note(int number, std::string_view line) {
  lines.push_back("\n" + std::to_string(number) + ": " + Readable(line));
}

// Of 12 stops the remark gives the number 12, lists ten and ends in dots. The list is not emptied,
// so a second call would tell it again.
void ClsProgramStops::Tell() const {
  if (lines.empty()) return;
  std::string listed;
  for (std::size_t i = 0; i < std::min(lines.size(), kMostListed); ++i) listed += lines[i];
  if (lines.size() > kMostListed) listed += "\n...";
  remarks_Add(
      {0, "The toolpath leaves out stops of the program: %1. Lines:%2", {std::to_string(lines.size()), listed}});
}
