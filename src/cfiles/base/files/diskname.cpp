/*
 * Translates between the program's UTF-8 paths and names on disk in code page 1252, one path
 * component at a time, since a single path may mix both.
 */
#include "cfiles/base/files/diskname.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "cfiles/base/text/anytext.h"
#include "cfiles/base/text/text.h"

namespace {

bool IsThere(const std::filesystem::path &path) { return access(path.c_str(), F_OK) == 0; }

}  // namespace

std::string diskname_ToPath(std::string_view bytes) {
  std::string path;
  while (!bytes.empty()) {
    // Takes the '/' along: "a/b" gives "a/", then "b", where npos is cut to the last byte.
    const std::size_t end = std::min(bytes.find('/'), bytes.size() - 1) + 1;
    path += anytext_ToUtf8(bytes.substr(0, end));
    bytes.remove_prefix(end);
  }
  return path;
}

std::string diskname_Find(const std::string &path) {
  if (IsThere(path)) return path;
  std::filesystem::path found;
  for (const std::filesystem::path &name : std::filesystem::path(path)) {
    const std::string old = text_Utf8ToCp1252(name.string());
    // The old name is taken only if the UTF-8 one is absent, the conversion loses nothing and the
    // old one exists. Otherwise the given name stays, so new files get UTF-8 names.
    const bool isOld = !IsThere(found / name) && text_Cp1252ToUtf8(old) == name && IsThere(found / old);
    found /= isOld ? std::filesystem::path(old) : name;
  }
  return found;
}

std::vector<std::string> diskname_ListOld(const std::string &folder) {
  std::vector<std::string> names;
  std::error_code error;
  for (std::filesystem::directory_iterator entry(diskname_Find(folder), error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string bytes = entry->path().filename(), name = diskname_ToPath(bytes);
    std::error_code unknown;
    // A name that the conversion leaves unchanged is not an old one.
    if (name != bytes && entry->is_regular_file(unknown)) names.push_back(name);
  }
  std::ranges::sort(names);
  return names;
}
