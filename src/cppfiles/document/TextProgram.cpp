/*
 * Turns the desktop's choice of a text program into a list of words that can be started. The name
 * of the entry comes from xdg-mime, its file from the data folders, and its keys from CRegistry,
 * since a desktop entry has the form of an ini file. A step that fails hands on an empty text,
 * which ends as an empty command.
 */
#include "cppfiles/document/TextProgram.h"

#include <cstdlib>
#include <filesystem>
#include <utility>

#include "cfiles/base/files/ChildProcess.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/util.h"
#include "cppfiles/document/Registry.h"

namespace {

constexpr char kTerminal[] = "/usr/bin/x-terminal-emulator";

std::string FromEnvironment(const char *name, const std::string &usual) {
  const char *value = std::getenv(name);
  return value && *value ? value : usual;
}

// The name of the desktop entry of the program for plain text, as "org.gnome.TextEditor.desktop".
std::string NameOfEntry() {
  ChildProcess query;
  std::string answer;
  int exitCode = 0;
  const bool isAnswered = query.Start({"xdg-mime", "query", "default", "text/plain"}) == Status::Ok &&
                          query.ReadToEnd(answer) == Status::Ok && query.Wait(exitCode) == Status::Ok;
  return isAnswered ? std::string(MStr_Trimmed(answer)) : "";
}

std::string FindEntry(const std::string &name) {
  std::string folders = FromEnvironment("XDG_DATA_HOME", FromEnvironment("HOME", "") + "/.local/share") + ':' +
                        FromEnvironment("XDG_DATA_DIRS", "/usr/local/share:/usr/share");
  // The user's own folder comes first, so an entry there hides one of the same name in the
  // system's folders. Without a name the path would be the folder "applications" itself.
  for (std::string_view rest = folders; !name.empty() && !rest.empty();) {
    const std::string path = std::filesystem::path(MStr_TakeField(':', rest)) / "applications" / name;
    if (util_FileExists(path)) return path;
  }
  return {};
}

// Words may stand in double quotes, where a backslash makes the next character an ordinary one.
std::vector<std::string> WordsOf(std::string_view line) {
  std::vector<std::string> words;
  bool isQuoted = false, isOpen = false;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (line[i] == '"') isQuoted = !isQuoted;
    const bool isBlank = line[i] == ' ' && !isQuoted;
    // A quote opens a word as any other character does, so "" gives an empty word, and a"b c"d
    // gives the one word ab cd.
    if (!isBlank && !std::exchange(isOpen, true)) words.emplace_back();
    if (isBlank) isOpen = false;
    if (isBlank || line[i] == '"') continue;
    // Stepping over the backslash here keeps an escaped quote from reaching the test that ends the
    // quoted part.
    if (isQuoted && line[i] == '\\' && i + 1 < line.size()) ++i;
    words.back() += line[i];
  }
  return words;
}

}  // namespace

std::vector<std::string> desktop_CommandForText(const std::string &path) {
  const CRegistry entry({FindEntry(NameOfEntry())});
  // Only this section counts: an entry may have further ones for its actions, with an Exec of
  // their own.
  const auto valueOf = [&](const char *key) { return entry.ReadString("Desktop Entry", key).value_or(""); };
  std::vector<std::string> command;
  if (valueOf("Terminal") == "true") command = {kTerminal, "-e"};
  if (!command.empty() && !util_FileExists(kTerminal)) return {};
  const std::vector<std::string> words = WordsOf(valueOf("Exec"));
  for (const std::string &word : words) {
    const bool isFile = word == "%f" || word == "%F" || word == "%u" || word == "%U";
    if (isFile || !word.starts_with('%')) command.push_back(isFile ? path : word);
  }
  // Tested on the words, because the command may already hold the terminal and "-e". For "vim %F"
  // in a terminal and the file /tmp/a.nc it is the terminal, "-e", "vim", "/tmp/a.nc".
  return words.empty() ? words : command;
}
