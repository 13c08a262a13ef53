// The parameter file, in which the partner's jobs and our control files are written:
//
//   # or ; begins a comment
//   [Section]
//   Key := a value
//
// Names are compared exactly. A line without a section, a key or a value is passed over; a section may be opened again,
// and of two lines for one key the later counts. Texts are handed out as the bytes that they are.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "cfiles/base/files/InputFile.h"

struct ParamSection {
  std::string name;
  std::map<std::string, std::string, std::less<>> values;

  std::optional<std::string> GetText(std::string_view key) const;
  // The number with which the text begins.
  std::optional<int> GetInt(std::string_view key) const;
  std::optional<double> GetNumber(std::string_view key) const;
};

struct ParamStore {
  std::vector<ParamSection> sections;   // in the order of the file
  std::vector<std::string> passedOver;  // the lines that gave no key, without comments

  // An empty one when there is none.
  const ParamSection &operator[](std::string_view section) const;
  // From the first section that has the key.
  std::optional<std::string> FindText(std::string_view key) const;
};

Status paramstore_Restore(InputFile &file, ParamStore &store);
// CannotOpenFile.
Status paramstore_Restore(const std::string &path, ParamStore &store);

// A file name as a parameter file has it: "\" separates as "/" does, a relative one starts at the folder of that file,
// and what is not UTF-8 is code page 1252.
std::string paramfile_ResolvePath(const std::string &paramFile, std::string name);
