#include "kits/documents/documents.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "kits/documents/CompoundFile.h"
#include "kits/documents/PackedFile.h"
#include "kits/documents/explode.h"
#include "kits/documents/inflate.h"

using namespace std::string_view_literals;

namespace {

constexpr int kFirstVersionWithLongPrefix = 2200, kFirstVersionWithPartitions = 2500;

Status OpenDocument(const std::string &path, std::unique_ptr<StreamFile> &file) {
  std::string bytes;
  QX_TRY(file_Read(path, bytes));
  if (PackedFile::Recognises(bytes)) {
    auto packed = std::make_unique<PackedFile>();
    packed->Open(std::move(bytes));
    file = std::move(packed);
    return Status::Ok;
  }
  auto compound = std::make_unique<CompoundFile>();
  QX_TRY(compound->Open(std::move(bytes)));
  file = std::move(compound);
  return Status::Ok;
}

bool StartsWith(std::string_view text, std::string_view start) {
  return MStr_EqualNoCase(text.substr(0, start.size()), start);
}

// The number in a text that consists of `before`, the number and `after`, be they in capitals or not.
std::optional<int> NumberWithin(std::string_view text, std::string_view before, std::string_view after) {
  if (!StartsWith(text, before)) return {};
  text.remove_prefix(before.size());
  if (text.empty() || text.front() < '0' || text.front() > '9') return {};
  const std::optional<int> number = text_TakeInt(text);
  return MStr_EqualNoCase(text, after) ? number : std::nullopt;
}

// Wrapped data.

constexpr std::string_view kWrapMark = "\x23\x1D\xD5\x71\xDA\x81\x48\xA2\xA8\x58\x98\xB2\x1B\x89\xEF\x99"sv;
constexpr std::size_t kWrapMarkPlace = 4;  // after a length

bool IsWrapped(std::string_view stored) {
  return stored.substr(std::min(stored.size(), kWrapMarkPlace)).starts_with(kWrapMark);
}

bool TakeNumber(std::string_view &bytes, std::uint32_t &number) {
  if (bytes.size() < sizeof number) return false;
  std::memcpy(&number, bytes.data(), sizeof number);
  bytes.remove_prefix(sizeof number);
  return true;
}

// How many bytes a text in 16-bit units takes together with its length, which stands in front of it: in one byte, or as
// 255 and two more.
std::size_t WideTextBytes(std::string_view bytes) {
  const auto byte = [&](std::size_t at) { return at < bytes.size() ? static_cast<unsigned char>(bytes[at]) : 0; };
  return byte(0) < 255 ? 1 + 2 * byte(0) : 3 + 2 * (byte(1) | byte(2) << 8);
}

// Takes the packed pieces that follow a mark off the front of `bytes`, up to an empty piece, and unpacks them into
// `data`. Lowers `most` by the unpacked bytes.
Status Unwrap(std::string_view &bytes, std::int64_t &most, std::string &data) {
  std::string unwrapped;
  for (;;) {
    std::uint32_t size = 0, packedSize = 0;
    if (!TakeNumber(bytes, size) || !TakeNumber(bytes, packedSize)) return Status::ReadFailed;
    if (size == 0 && packedSize == 0) break;
    most -= size;
    if (packedSize > bytes.size() || most < 0) return Status::ReadFailed;
    std::string_view packed = bytes.substr(0, packedSize);
    const std::size_t start = unwrapped.size();
    QX_TRY(inflate_Append(DeflateForm::Zlib, size, packed, unwrapped));
    if (unwrapped.size() - start != size) return Status::ReadFailed;
    bytes.remove_prefix(packedSize);
  }
  data = std::move(unwrapped);
  return Status::Ok;
}

// Imploded data.

// What stands before the part: beside the imploded data, or packed with it.
struct Prefix {
  std::size_t bytes = 4;
  bool isPacked = false;
};

Status Explode(std::string_view stored, Prefix prefix, std::string &data) {
  const std::int64_t most = unpack_MostBytes(stored.size());
  if (!prefix.isPacked) stored.remove_prefix(std::min(prefix.bytes, stored.size()));
  std::string unpacked;
  QX_TRY(explode_Unpack(stored, most, unpacked));
  if (prefix.isPacked) unpacked.erase(0, prefix.bytes);
  data = std::move(unpacked);
  return Status::Ok;
}

bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

}  // namespace

// PAR.

Status document_ReadPar(const std::string &path, std::string &data) {
  std::unique_ptr<StreamFile> file;
  QX_TRY(OpenDocument(path, file));
  for (const std::string_view suffix : {".p_b", ".x_b"}) {
    for (const StreamEntry &entry : file->Entries()) {
      if (!entry.isFolder && NumberWithin(entry.path, "PARASOLID/Stream", suffix)) return file->Read(entry, data);
    }
  }
  return Status::NoValidData;
}

// SLDPRT.

Status SldprtDocument::Open(const std::string &path) {
  QX_TRY(OpenDocument(path, file));
  configuration = MarkedConfiguration();
  if (configuration) return Status::Ok;
  for (const StreamEntry &entry : file->Entries()) {
    const std::optional<int> number = NumberWithin(entry.path, "Contents/Config-", "-Partition");
    if (number) configuration = std::min(*number, configuration.value_or(*number));
  }
  return Status::Ok;
}

// Finds the number by which the streams of the marked configuration are named. It stands behind a class name, or a
// reference back to the class, a 1 and a text.
std::optional<int> SldprtDocument::MarkedConfiguration() const {
  constexpr std::string_view kTextMark = "\x01\0\0\0\xFF\xFE\xFF"sv;
  std::string header;
  if (Read("Contents/CMgrHdr2", header) != Status::Ok) return {};
  for (std::size_t place = 0; (place = header.find(kTextMark, place)) != header.npos; ++place) {
    const std::string_view before(header.data(), place);
    if (!before.ends_with("dmConfigHeader_c") && !before.ends_with("\x03\x80")) continue;
    std::string_view rest = std::string_view(header).substr(place + kTextMark.size());
    rest.remove_prefix(std::min(WideTextBytes(rest), rest.size()));
    std::uint32_t number = 0;
    if (TakeNumber(rest, number) && number < std::numeric_limits<int>::max()) return number;
  }
  return {};
}

// The version of the document, or -1 if it can't be told.
int SldprtDocument::Version() const {
  constexpr int kFewestMembers = 4, kMostMembers = 64;
  // A PackedFile is younger than any version that matters.
  if (!dynamic_cast<const CompoundFile *>(file.get())) return std::numeric_limits<int>::max();
  std::vector<std::string_view> members;
  for (const StreamEntry &entry : file->Entries()) {
    if (entry.path.find('/') == entry.path.npos && members.size() < kMostMembers) members.push_back(entry.path);
  }
  if (members.size() < kFewestMembers) return -1;
  for (const std::string_view name : members) {
    if (name.find("_MO_VERSION_") != name.npos) return text_ParseInt(name.substr(name.rfind('_') + 1)).value_or(-1);
  }
  return -1;
}

bool SldprtDocument::HasPartition() const { return Version() >= kFirstVersionWithPartitions; }

// Reads the first stream with this path that can be read: in a PackedFile other data may look like a stream.
Status SldprtDocument::Read(const std::string &path, std::string &data) const {
  Status status = Status::NoValidData;
  for (const StreamEntry &entry : file->Entries()) {
    if (entry.isFolder || entry.size == 0 || !MStr_EqualNoCase(entry.path, path)) continue;
    status = file->Read(entry, data);
    if (status == Status::Ok) break;
  }
  return status;
}

// Finds the body. An old document may have several; then the last one counts, unless a configuration is marked.
const StreamEntry *SldprtDocument::FindBody() const {
  const StreamEntry *found = nullptr;
  for (const StreamEntry &entry : file->Entries()) {
    if (entry.isFolder || !StartsWith(entry.path, "Contents/")) continue;
    const std::string_view name = std::string_view(entry.path).substr(std::string_view("Contents/").size());
    const bool isBody = (Contains(name, "Config") && Contains(name, "Body")) || Contains(name, "Default__Zip");
    if (!isBody || Contains(name, "/")) continue;
    found = &entry;
    if (configuration && StartsWith(name, "Config-" + std::to_string(*configuration) + '-')) break;
  }
  return found;
}

Status SldprtDocument::ReadPart(std::string &data) const {
  std::string stored;
  Prefix prefix;
  Status status = Read("Contents/Config-" + std::to_string(configuration.value_or(0)) + "-Partition", stored);
  if (const StreamEntry *body = FindBody(); status == Status::NoValidData && body) {
    status = file->Read(*body, stored);
    prefix.isPacked = Contains(body->path, "__Zip");
    if (Contains(body->path, "Body") && Version() >= kFirstVersionWithLongPrefix) prefix.bytes = 5;
  }
  QX_TRY(status);
  if (!IsWrapped(stored)) return Explode(stored, prefix, data);
  std::string_view rest = std::string_view(stored).substr(kWrapMarkPlace + kWrapMark.size());
  std::int64_t most = unpack_MostBytes(rest.size());
  return Unwrap(rest, most, data);
}

Status SldprtDocument::ReadLocalBodies(std::vector<std::string> &bodies) const {
  std::string stored;
  QX_TRY(Read("Config-" + std::to_string(configuration.value_or(0)) + "-FeatureBodies/LocalBodies", stored));
  std::vector<std::string> found;
  std::string_view rest = stored;
  std::int64_t most = unpack_MostBytes(rest.size());
  for (std::size_t mark; (mark = rest.find(kWrapMark)) != rest.npos;) {
    rest.remove_prefix(mark + kWrapMark.size());
    QX_TRY(Unwrap(rest, most, found.emplace_back()));
  }
  if (found.empty()) return Status::NoValidData;
  bodies = std::move(found);
  return Status::Ok;
}
