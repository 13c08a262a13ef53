// PackedFile: the container that SLDPRT documents have been since about 2014, a row of packed streams. It has no table,
// so the streams are searched for. Their packed data may look like further streams, which then fail to read.
#pragma once

#include <string_view>

#include "kits/documents/StreamFile.h"

class PackedFile : public StreamFile {
 public:
  static bool Recognises(std::string_view bytes);

  void Open(std::string bytes);

  Status Read(const StreamEntry &entry, std::string &data) const override;

 private:
  std::string file;
};
