/*
 * Writes the text header that goes before a kernel file's data, and passes over one when a file is
 * read. Both directions share the constants for the first and last line, so a change to them also
 * decides which existing files are seen as having a header.
 */
#include "psbridge/files/FileHeader.h"

#include "psbridge/files/FileName.h"

namespace {

constexpr int kDebugReport = 10;
constexpr std::string_view kFirstLine =
    "**ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz**************************";
constexpr std::string_view kSecondLine =
    "**PARASOLID !\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~0123456789**************************";
constexpr std::string_view kLastLine = "**END_OF_HEADER";
// With the 15 characters of the last line's text this makes 80.
constexpr int kStarsAfterLastLine = 65;

// Without its LF or CR LF; false at the end of the file.
bool ReadLine(std::FILE *file, std::string &line) {
  line.clear();
  int character = EOF;
  while ((character = std::getc(file)) != EOF && character != '\n') line += static_cast<char>(character);
  if (line.ends_with('\r')) line.pop_back();
  // A last line without a line feed still counts, as long as it has characters; false comes with
  // the call after it.
  return character != EOF || !line.empty();
}

bool HasFirstLine(std::FILE *file) {
  std::string start(kFirstLine.size(), '\0'), end;
  // Cut to what was really read, so a file shorter than the line can't match.
  start.resize(std::fread(start.data(), 1, start.size(), file));
  // The rest of the line must be empty, which allows both LF and CR LF.
  return start == kFirstLine && ReadLine(file, end) && end.empty();
}

}  // namespace

std::string fileheader_Text(int kind, int form, std::string_view key, std::string_view path, std::string_view data) {
  // A debug report gets just its XML declaration, without a line feed.
  if (kind == kDebugReport) return "<?xml version=\"1.0\" ?>";
  std::string text;
  const auto add = [&](std::string_view line) { text.append(line) += '\n'; };
  const auto addValue = [&](std::string_view name, std::string_view value) {
    text.append(name).append("=").append(value).append(";\n");
  };
  add(kFirstLine);
  add(kSecondLine);
  add("**PART1;");
  for (const char *name : {"MC", "MC_MODEL", "MC_ID", "OS", "OS_RELEASE"}) addValue(name, "unknown");
  addValue("FRU", "sdl_parasolid_customer_support");
  addValue("APPL", "parasolid_acceptance_tests");
  addValue("SITE", "unknown");
  addValue("USER", "unknown");
  addValue("FORMAT", filename_FormName(form));
  addValue("GUISE", filename_KindName(kind));
  addValue("KEY", key);
  addValue("FILE", path);
  addValue("DATE", "unknown");
  add("**PART2;");
  // "A=1;B=2;C" gives the lines "A=1;" and "B=2;". What follows the last ';' is left out.
  for (std::size_t end; (end = data.find(';')) != data.npos; data.remove_prefix(end + 1)) add(data.substr(0, end + 1));
  add("**PART3;");
  text.append(kLastLine).append(kStarsAfterLastLine, '*') += '\n';
  return text;
}

bool fileheader_Skip(std::FILE *file) {
  if (HasFirstLine(file)) {
    std::string line;
    // Stops behind the last line, where the data begin. If that line is missing, the file is left
    // at its end.
    while (ReadLine(file, line) && !line.starts_with(kLastLine)) {
    }
  } else {
    // The bytes read for the comparison belong to the data, so reading has to begin again at the
    // start.
    std::rewind(file);
  }
  return !std::ferror(file);
}
