// CompoundFile: a compound file (structured storage), with folders and streams in chains of sectors.
//
// The members of a folder come with the shorter names first, then by their upper-cased characters; folders deeper than
// any document has them are left out.
#pragma once

#include <string_view>

#include "kits/documents/StreamFile.h"

class CompoundFile : public StreamFile {
 public:
  static bool Recognises(std::string_view bytes);

  // ReadFailed when it is damaged: a chain that leads nowhere or into a ring, a size that lies.
  Status Open(std::string bytes);

  // The class of the root, as its 16 bytes stand in the file.
  const std::string &ClassId() const { return classId; }
  Status Read(const StreamEntry &entry, std::string &data) const override;

 private:
  // Sectors of one size, and which one follows which.
  struct Sectors {
    std::string bytes;
    std::size_t size = 0;
    std::vector<std::uint32_t> next;

    Status Read(std::uint32_t sector, std::string &data) const;
    Status ReadChain(std::uint32_t first, std::string &data) const;
  };
  struct Header;
  struct Record;

  Status ReadSectorTable(const Header &header);
  Status ListFolders(const std::vector<Record> &records);
  Status ListFolder(const std::vector<Record> &records, std::uint32_t top, const std::string &folder,
                    std::vector<bool> &listed);
  StreamEntry EntryOf(const Record &record, const std::string &folder) const;

  Sectors sectors, smallSectors;
  std::uint32_t smallestInSectors = 0;  // smaller streams are in small sectors
  std::string classId;
};
