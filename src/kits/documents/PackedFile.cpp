/*
 * Searches a file for marked stream heads, lists what it finds and unpacks a stream on demand.
 * Open keeps the whole file in memory; the place and packedSize of an entry refer to that copy, so
 * Read needs an entry from this same object. Opening tests only the shape of a head, while size
 * and checksum are left to Read.
 */
#include "kits/documents/PackedFile.h"

#include <algorithm>
#include <cstring>
#include <ranges>

#include "kits/documents/inflate.h"

using namespace std::string_view_literals;

namespace {

constexpr std::string_view kStreamMark = "\x14\0\x06\0\x08\0"sv;
constexpr std::size_t kLongestPath = 260;

// From the mark on; the path and the packed data follow.
struct Head {
  char mark[6], time[4];
  char numbers[16];
};

// Paths are stored with the two halves of each byte swapped: 0x34 stands for 0x43, a C.
char WithHalvesExchanged(char byte) {
  const auto bits = static_cast<unsigned char>(byte);
  return static_cast<char>(bits << 4 | bits >> 4);
}

bool IsControl(char character) { return static_cast<unsigned char>(character) < ' '; }

// The stream that begins at this place. If none begins there, its path is empty.
StreamEntry EntryAt(std::size_t place, std::string_view file) {
  std::uint32_t sum, packedSize, size, pathLength;
  const std::string_view head = file.substr(place, sizeof(Head));
  if (head.size() < sizeof(Head)) return {};
  const char *at = head.data() + offsetof(Head, numbers);
  for (std::uint32_t *number : {&sum, &packedSize, &size, &pathLength}) {
    std::memcpy(number, at, sizeof *number);
    at += sizeof *number;
  }
  const std::string_view rest = file.substr(place + sizeof(Head));
  // The order matters: the subtraction can't wrap once the path is known to fit.
  if (pathLength > kLongestPath || rest.size() < pathLength || rest.size() - pathLength < packedSize) return {};
  std::string path(rest.substr(0, pathLength));
  std::ranges::transform(path, path.begin(), WithHalvesExchanged);
  if (std::ranges::any_of(path, IsControl)) return {};
  const std::uint64_t dataPlace = place + sizeof(Head) + pathLength;
  return {.path = std::move(path), .size = size, .place = dataPlace, .packedSize = packedSize, .sum = sum};
}

}  // namespace

bool PackedFile::Recognises(std::string_view bytes) { return bytes.substr(0, 8).ends_with("\0\0\0\x04"sv); }

void PackedFile::Open(std::string bytes) {
  file = std::move(bytes);
  for (std::size_t place = 0; (place = file.find(kStreamMark, place)) != file.npos;) {
    StreamEntry entry = EntryAt(place, file);
    place += kStreamMark.size();
    if (entry.path.empty()) continue;
    // Goes on at the packed data, not behind it, so a false packedSize can't hide the streams that
    // follow.
    place = entry.place;
    entries.push_back(std::move(entry));
  }
}

Status PackedFile::Read(const StreamEntry &entry, std::string &data) const {
  std::string_view packed = std::string_view(file).substr(entry.place, entry.packedSize);
  std::string read;
  if (std::int64_t(entry.size) > unpack_MostBytes(entry.packedSize)) return Status::ReadFailed;
  QX_TRY(inflate_Append(DeflateForm::Raw, entry.size, packed, read));
  // inflate_Append refuses only what is too long, so a short result must be caught here.
  if (read.size() != entry.size || inflate_SumOf(read) != entry.sum) return Status::ReadFailed;
  data = std::move(read);
  return Status::Ok;
}
