/*
 * Reads text made of sections and keys into a ParamStore and answers look-ups on it. The reader
 * keeps one current section: a heading changes it, and other lines are split into a key and a
 * value for its map. The store is built aside and replaces the caller's after the last line, so a
 * failed read changes nothing. A missing key gives an empty optional and a missing section an
 * empty section, so look-ups can be chained without checks.
 */
#include "KVBBatchJob/paramfile.h"

#include <algorithm>
#include <filesystem>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/anytext.h"
#include "cfiles/base/text/text.h"

namespace {

// The reference holds only until the next section is added, since emplace_back may move the
// elements. The reader therefore takes a new one at each heading.
ParamSection &OpenSection(std::string_view name, ParamStore &store) {
  const auto found = std::ranges::find(store.sections, name, &ParamSection::name);
  return found == store.sections.end() ? store.sections.emplace_back(ParamSection{std::string(name)}) : *found;
}

// False for a line without a key or a value.
bool ReadKeyLine(std::string_view line, ParamSection &section) {
  // The first sign splits the line, so a value may contain more of them: "A := b := c" gives the
  // key A and the value "b := c".
  const std::size_t sign = line.find(":=");
  if (sign == line.npos) return false;
  const std::string_view key = MStr_Trimmed(line.substr(0, sign)), value = MStr_Trimmed(line.substr(sign + 2));
  if (key.empty() || value.empty()) return false;
  section.values[std::string(key)] = value;
  return true;
}

}  // namespace

std::optional<std::string> ParamSection::GetText(std::string_view key) const {
  const auto found = values.find(key);
  return found == values.end() ? std::nullopt : std::optional(found->second);
}

std::optional<int> ParamSection::GetInt(std::string_view key) const {
  // The text needs a variable of its own, because rest is only a view into it.
  const std::string text = GetText(key).value_or("");
  std::string_view rest = text;
  return text_TakeInt(rest);
}

std::optional<double> ParamSection::GetNumber(std::string_view key) const {
  const std::string text = GetText(key).value_or("");
  std::string_view rest = text;
  return text_TakeDouble(rest);
}

const ParamSection &ParamStore::operator[](std::string_view section) const {
  // Static, because a reference to it is handed out.
  static const ParamSection kEmpty;
  const auto found = std::ranges::find(sections, section, &ParamSection::name);
  return found == sections.end() ? kEmpty : *found;
}

std::optional<std::string> ParamStore::FindText(std::string_view key) const {
  for (const ParamSection &section : sections) {
    if (section.values.contains(key)) return section.GetText(key);
  }
  return std::nullopt;
}

Status paramstore_Restore(InputFile &file, ParamStore &store) {
  ParamStore read;
  ParamSection *section = nullptr;
  for (std::string_view line; !file.AtEnd();) {
    QX_TRY(file.ReadLine(line));
    if (line.starts_with('[')) {
      const std::size_t end = line.find(']');
      // For "[Ab]" end is 3, and the two characters from index 1 are the name.
      if (end != line.npos) section = &OpenSection(MStr_Trimmed(line.substr(1, end - 1)), read);
    } else if (!line.starts_with('#') && !line.starts_with(';')) {
      if (!section || !ReadKeyLine(line, *section)) read.passedOver.emplace_back(line);
    }
  }
  store = std::move(read);
  return Status::Ok;
}

Status paramstore_Restore(const std::string &path, ParamStore &store) {
  InputFile file;
  QX_TRY(file.Open(path));
  return paramstore_Restore(file, store);
}

std::string paramfile_ResolvePath(const std::string &paramFile, std::string name) {
  std::ranges::replace(name, '\\', '/');
  // An absolute name replaces the folder altogether, as the path operator / has it.
  return std::filesystem::path(paramFile).parent_path() / anytext_ToUtf8(name);
}
