/*
 * Builds the bytes of a document in two streams, Contents and XmitData, and packs them into a
 * compound file. File writes the signature at the head of both, then adds the blocks that the
 * chosen versions call for, using the small Put helpers for the nested parts of Contents. Filler
 * bytes stand where a test needs the length but not the values.
 */
#include "converters/a3dsfiles.h"

#include <zlib.h>

#include "cfiles/base/files/archive.h"
#include "kits/documents/writers.h"

using namespace std::string_view_literals;

namespace {

// The length goes into a single byte, so text must not be longer than 255 bytes.
void PutText(std::string_view text, OutputFile &file) {
  archive_Write(static_cast<std::uint8_t>(text.size()), file);
  file.Write(text);
}

void PutVersion(OutputFile &file) { archive_Write(std::uint8_t{0}, file); }

void PutHistory(OutputFile &file) {
  PutVersion(file);
  archive_WriteCount(2, file);
  for (const char *text : {"made", "changed"}) {
    archive_WriteCount(7, file);
    PutText(text, file);
    PutVersion(file);
    file.Write(std::string(19, '\x01'));
  }
}

void PutFileInfos(OutputFile &file) {
  PutVersion(file);
  archive_WriteCount(1, file);
  PutVersion(file);
  PutText("name", file);
  file.Write(std::string(28, '\x02'));
}

}  // namespace

std::string A3dsWriter::File(const std::vector<A3dsRecord> &records) const {
  OutputFile contents, data;
  archive_WriteAll(contents, signature[0], signature[1], static_cast<std::uint8_t>(contentVersion));
  if (contentVersion >= 2) contents.Write(std::string(20, '\x03'));
  if (contentVersion >= 1) {
    // Content version 0 has no place for this flag, so a test that asks for version 0 also turns
    // compression off.
    archive_Write(static_cast<std::uint8_t>(compressed), contents);
    PutHistory(contents);
  }
  if (contentVersion >= 3) PutFileInfos(contents);

  archive_WriteAll(data, signature[0], signature[1], static_cast<std::uint8_t>(dataVersion));
  archive_WriteCount(records.size(), data);
  for (const A3dsRecord &record : records) {
    if (dataVersion > 0) archive_Write(static_cast<std::uint8_t>(record.wanted), data);
    archive_WriteCount(record.partition.size(), data);
    data.Write(record.partition);
  }
  std::string stored = data.Bytes();
  if (compressed) {
    OutputFile tail;
    // Sum and length describe the bytes before deflating, so both are taken before stored is
    // overwritten. wrongSum adds 1 to the sum and leaves the rest intact.
    const std::uint32_t sum = crc32_z(0, reinterpret_cast<const Bytef *>(stored.data()), stored.size());
    archive_WriteAll(tail, sum + wrongSum, static_cast<std::uint32_t>(stored.size()));
    stored = "\xB5\x07\x0A\x09\x27\xEE\xE3\x13\x88\x90\xF0\x52\xD4\xC8\x31\x18" + Deflated(stored, true) + tail.Bytes();
  }
  return CompoundWriter{.classId = classId}.File({{"Contents", contents.Bytes()}, {"XmitData", stored}});
}
