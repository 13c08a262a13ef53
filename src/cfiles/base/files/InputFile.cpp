/*
 * Reads a regular file through one buffer, which holds an unbroken stretch of it from bufferStart
 * on; the place being read is bufferStart + cursor. Seek moves within that stretch or empties the
 * buffer, and the reading methods call ReadMore when it runs out. Bytes in memory are all in the
 * buffer from the start, so they never need ReadMore or a descriptor.
 */
#include "cfiles/base/files/InputFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "cfiles/base/files/diskname.h"

namespace {
constexpr std::int64_t kChunkBytes = 64 * 1024;
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
}  // namespace

InputFile::~InputFile() {
  if (descriptor >= 0) close(descriptor);
}

Status InputFile::Open(const std::string &path) {
  const std::string name = diskname_Find(path);
  int opened = open(name.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // without O_NONBLOCK a pipe would hang here
  struct stat found;
  const bool plain = opened >= 0 && fstat(opened, &found) == 0 && S_ISREG(found.st_mode);
  if (plain) {
    // After the swap `opened` is the descriptor of an earlier file, closed below. If the new file
    // isn't plain, it is closed instead and the object keeps the earlier one.
    std::swap(descriptor, opened);
    buffer.clear();
    cursor = bufferStart = 0;
    size = found.st_size;
  }
  if (opened >= 0) close(opened);
  return plain ? Status::Ok : Status::CannotOpenFile;
}

Status InputFile::Seek(std::int64_t position) {
  if (position < 0 || position > size) return Status::ReadFailed;
  if (position < bufferStart || position > bufferStart + std::ssize(buffer)) {
    buffer.clear();
    bufferStart = position;
  }
  cursor = position - bufferStart;
  return Status::Ok;
}

// Drops what has been read from the buffer and adds the file's next chunk to the rest.
Status InputFile::ReadMore() {
  buffer.erase(0, cursor);
  bufferStart += std::exchange(cursor, 0);
  // With a size of 100000 and the first 65536 bytes used up, bufferStart is 65536, kept 0 and
  // wanted 34464.
  const std::int64_t kept = std::ssize(buffer), wanted = std::min(kChunkBytes, size - bufferStart - kept);
  buffer.resize(kept + wanted);
  const std::int64_t got = TEMP_FAILURE_RETRY(pread(descriptor, buffer.data() + kept, wanted, bufferStart + kept));
  buffer.resize(kept + std::max<std::int64_t>(got, 0));
  // No bytes, as when the file has shrunk since Open, must be a failure: the callers would loop
  // forever on Ok.
  return got > 0 ? Status::Ok : Status::ReadFailed;
}

Status InputFile::ReadAcrossBuffers(char *bytes, std::size_t count) {
  if (count > static_cast<std::uint64_t>(Remaining())) return Status::ReadFailed;
  while (count > 0) {
    if (cursor == buffer.size()) QX_TRY(ReadMore());
    const std::size_t copied = buffer.copy(bytes, count, cursor);
    cursor += copied;
    bytes += copied;
    count -= copied;
  }
  return Status::Ok;
}

Status InputFile::ReadLine(std::string_view &line) {
  if (AtEnd()) return Status::ReadFailed;
  std::size_t end = buffer.find('\n', cursor);
  while (end == buffer.npos && bufferStart + std::ssize(buffer) < size) {
    // ReadMore moves the unread bytes to the front, so the search resumes behind those already
    // looked through.
    const std::size_t searched = buffer.size() - cursor;
    QX_TRY(ReadMore());
    end = buffer.find('\n', searched);
  }
  // Without an LF `end` is npos, and substr stops at the end of the buffer.
  line = std::string_view(buffer).substr(cursor, end - cursor);
  if (Position() == 0 && line.starts_with(kByteOrderMark)) line.remove_prefix(kByteOrderMark.size());
  cursor = end == buffer.npos ? buffer.size() : end + 1;
  while (line.ends_with('\r')) line.remove_suffix(1);
  return Status::Ok;
}

Status file_Read(const std::string &path, std::string &bytes) {
  InputFile file;
  QX_TRY(file.Open(path));
  std::string whole(file.Size(), '\0');
  QX_TRY(file.Read(whole.data(), whole.size()));
  bytes = std::move(whole);
  return Status::Ok;
}
