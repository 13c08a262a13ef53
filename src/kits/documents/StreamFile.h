// StreamFile: a file that holds named streams, as the documents of CAD systems do. CompoundFile and PackedFile are its
// two kinds; documents.h knows where parts are in them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "cfiles/base/status.h"

struct StreamEntry {
  std::string path;  // "Contents/CMgrHdr2", in UTF-8
  bool isFolder = false;
  std::uint64_t size = 0;

  // For the file itself.
  std::uint64_t place = 0, packedSize = 0;
  std::uint32_t sum = 0;
};

class StreamFile {
 public:
  virtual ~StreamFile() = default;

  // In the order of the file. Several may have one path.
  const std::vector<StreamEntry> &Entries() const { return entries; }
  // ReadFailed when it is damaged, or a folder.
  virtual Status Read(const StreamEntry &entry, std::string &data) const = 0;

 protected:
  std::vector<StreamEntry> entries;
};
