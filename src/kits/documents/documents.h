// Where the documents of CAD systems keep their part, as transmit data: PAR and SLDPRT.
//
// All give CannotOpenFile, ReadFailed for a damaged document, and NoValidData for one that holds no part.
#pragma once

#include <memory>
#include <optional>

#include "kits/documents/StreamFile.h"

// Data may have a text header in front.
Status document_ReadPar(const std::string &path, std::string &data);

// The configurations of a document are variants of one part and lie in the same place, so only the active one counts.
class SldprtDocument {
 public:
  Status Open(const std::string &path);

  // Whether its part is a partition; documents before version 2500 have plain parts.
  bool HasPartition() const;
  Status ReadPart(std::string &data) const;
  // Imported bodies, each by itself. They count only where the partition has none; elsewhere they are earlier states.
  Status ReadLocalBodies(std::vector<std::string> &bodies) const;

 private:
  int Version() const;
  std::optional<int> MarkedConfiguration() const;
  const StreamEntry *FindBody() const;
  Status Read(const std::string &path, std::string &data) const;

  std::unique_ptr<StreamFile> file;
  std::optional<int> configuration;  // none in some old documents
};
