/*
 * Looks up one value in a list of ini files, reading line by line and stopping at the first match.
 * Nothing is kept between calls: a lookup opens the files again, in the order of the list. That
 * order alone decides which file wins.
 */
#include "cppfiles/document/Registry.h"

#include <cstdlib>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/text/MStr.h"

namespace {

std::string_view Within(char open, char close, std::string_view text) {
  // Two characters at least, or a lone quote would count as both the opening and the closing one.
  const bool enclosed = text.size() >= 2 && text.front() == open && text.back() == close;
  return enclosed ? text.substr(1, text.size() - 2) : text;
}

std::optional<std::string> Find(InputFile &file, std::string_view section, std::string_view key) {
  bool inSection = false;
  for (std::string_view line; file.ReadLine(line) == Status::Ok;) {
    line = MStr_Trimmed(line.substr(0, line.find('\0')));
    const std::size_t equals = line.find('=');
    if (line.starts_with('[')) {
      inSection = MStr_EqualNoCase(MStr_Trimmed(Within('[', ']', line)), section);
    } else if (inSection && equals != line.npos && MStr_EqualNoCase(MStr_Trimmed(line.substr(0, equals)), key)) {
      // Only the first equals sign divides, so "A=b=c" gives "b=c". "A=" gives an empty text and
      // not nullopt, which keeps ReadString from going on to the next file.
      return std::string(Within('"', '"', MStr_Trimmed(line.substr(equals + 1))));
    }
  }
  return std::nullopt;
}

}  // namespace

CRegistry::CRegistry() {
  const std::string name = "/quarrix/quarrix-programs.ini";
  const char *configuration = std::getenv("XDG_CONFIG_HOME"), *home = std::getenv("HOME");
  // An empty variable counts as one that is not set.
  if (configuration && *configuration) {
    files.push_back(configuration + name);
  } else if (home) {
    files.push_back(home + ("/.config" + name));
  }
  files.push_back("/etc/xdg" + name);
}

std::optional<std::string> CRegistry::ReadString(std::string_view section, std::string_view key) const {
  for (const std::string &path : files) {
    InputFile file;
    if (file.Open(path) != Status::Ok) continue;
    if (std::optional<std::string> text = Find(file, section, key)) return text;
  }
  return std::nullopt;
}
