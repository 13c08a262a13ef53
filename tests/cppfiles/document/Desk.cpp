/*
 * Sets up what document tests start from: the settings and output folder, a sample part on disk,
 * and sorted folder listings.
 */
#include "cppfiles/document/Desk.h"

#include <filesystem>

#include "CmdTargets/part/SamplePart.h"
#include "support/files.h"

DocumentSetup SetupForTests() {
  // Made beforehand, so that FilesIn can list it even when nothing was written; directory_iterator
  // throws for a missing folder.
  std::filesystem::create_directories(TempPath("out"));
  const auto read = [](const std::string &key) {
    return key == "OutputFolder" ? std::optional(TempPath("out")) : std::nullopt;
  };
  return {.installFolder = SourcePath("") + "/", .settings = {.read = read}};
}

std::string SaveSamplePart(std::string_view name) {
  PartModel part;
  FillSamplePart(part);
  if (CFileMan(part).WritePart(TempPath(name)) != Status::Ok) throw std::runtime_error("the sample can't be saved");
  return TempPath(name);
}

std::vector<std::string> FilesIn(const std::string &folder) {
  std::vector<std::string> names;
  for (const auto &entry : std::filesystem::directory_iterator(folder)) names.push_back(entry.path().filename());
  // The order of directory_iterator is unspecified.
  std::ranges::sort(names);
  return names;
}
