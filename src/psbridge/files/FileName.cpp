/*
 * Makes the path of a kernel file from its key: a schema folder if one is set, the key, a suffix
 * for the kind and one for the form. An empty path means that the key or the result can't be used.
 * Writing takes the path as it is made, while reading also accepts an existing file whose name
 * differs only in case.
 */
#include "psbridge/files/FileName.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/util.h"
#include "kits/pskernel/pskernel.h"

namespace {

constexpr std::size_t kLongestPath = 255, kLongestSchemaPath = 254;

struct KindNames {
  int kind;
  std::string_view name, suffix;
  // The first is for reading, the second for writing. They differ for the debug report, which is
  // written as ".xml" but looked for with the form's suffix.
  bool hasFormSuffix = true, hasItWhenWritten = true;
};
constexpr KindNames kKinds[] = {
    {1, "rollback", ""},
    {2, "snapshot", ".n"},
    {kPkJournalFile, "journal", ".j"},
    {kPkTransmitFile, "transmit", ".x"},
    {5, "old_transmit", ".x", false, false},
    {kPkSchemaFile, "schema", ".s"},
    {7, "unknown", ".l"},
    {kPkPartitionFile, "transmit_partition", ".x"},
    {9, "transmit_deltas", ".d"},
    {10, "debug_report", ".xml", true, false},
};
constexpr KindNames kOtherKind{0, "unknown", ""};

const KindNames &NamesOf(int kind) {
  const auto *found = std::ranges::find(kKinds, kind, &KindNames::kind);
  return found == std::end(kKinds) ? kOtherKind : *found;
}

std::string_view FormSuffix(int form) {
  if (form == kPkBinaryFile) return "_b";
  return form == kPkTextFile ? "_t" : "";
}

bool IsSound(std::string_view path) {
  // The cast matters where char is signed: bytes from 128 up, as in UTF-8 names, would be negative
  // and count as control characters.
  const auto isControl = [](char character) { return static_cast<unsigned char>(character) < ' ' || character == 127; };
  return path.size() <= kLongestPath && !path.starts_with(' ') && std::ranges::none_of(path, isControl);
}

std::string PathOf(int kind, int form, bool hasFormSuffix, std::string_view key) {
  if (!IsSound(key)) return "";
  std::string path(key);
  if (const char *folder = std::getenv("P_SCHEMA"); folder && kind == kPkSchemaFile) {
    const std::string within = std::string(folder) + '/' + path;
    // If folder and key together are too long, the key is used without the folder.
    if (within.size() <= kLongestSchemaPath) path = within;
  }
  std::ranges::replace(path, '\\', '/');
  // Added after the slashes are settled: the key "a\b" for a transmit file in text form gives
  // "a/b.x_t".
  path += NamesOf(kind).suffix;
  if (hasFormSuffix) path += FormSuffix(form);
  // Checked again because the additions count too: a key of 253 characters passes at first, but
  // ".x_t" makes it 257.
  return IsSound(path) ? path : "";
}

// The file with this path, whatever the case of its name; empty if there is none. Of several, the one whose name before
// the extension is the same to the letter goes first.
std::string InAnyCase(const std::string &path) {
  const std::filesystem::path wanted(path);
  const std::filesystem::path folder = wanted.has_parent_path() ? wanted.parent_path() : ".";
  std::string found;
  std::error_code ignored;
  // An error, such as a missing folder, turns the iterator into the end, so the search just
  // finishes with what it has.
  for (std::filesystem::directory_iterator entry(folder, ignored), end; entry != end; entry.increment(ignored)) {
    const std::filesystem::path name = entry->path().filename();
    if (!MStr_EqualNoCase(name.string(), wanted.filename().string())) continue;
    // For "Part.x_t" a file "Part.X_T" is taken at once, while "PART.X_T" is only remembered in
    // case nothing better follows.
    if (name.stem() == wanted.stem()) return entry->path();
    found = entry->path();
  }
  return found;
}

}  // namespace

std::string_view filename_KindName(int kind) { return NamesOf(kind).name; }

std::string_view filename_FormName(int form) {
  if (form == kPkBinaryFile) return "binary";
  return form == kPkTextFile ? "text" : "unknown";
}

std::string filename_ForWriting(int kind, int form, std::string_view key) {
  return PathOf(kind, form, NamesOf(kind).hasItWhenWritten, key);
}

std::string filename_ForReading(int kind, int form, std::string_view key) {
  std::string path = PathOf(kind, form, NamesOf(kind).hasFormSuffix, key);
  if (path.empty() || util_FileExists(path)) return path;
  const std::string other = InAnyCase(path);
  // Without a match the path comes back as it was made, so a path that isn't empty doesn't mean
  // that the file exists.
  return other.empty() ? path : other;
}
