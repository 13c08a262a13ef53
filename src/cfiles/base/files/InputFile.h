// InputFile: a file, or bytes in memory, being read. It knows its size, so a reader can check what a file claims
// against what it still holds. Binary forms are read with the routines of archive.h, text with ReadLine.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

#include "cfiles/base/status.h"

class InputFile {
 public:
  InputFile() = default;
  explicit InputFile(std::string bytes) : buffer(std::move(bytes)), size(std::ssize(buffer)) {}
  ~InputFile();
  InputFile(const InputFile &) = delete;
  InputFile &operator=(const InputFile &) = delete;

  // CannotOpenFile, also for what is no plain file: a folder, a device, a pipe.
  Status Open(const std::string &path);

  std::int64_t Size() const { return size; }
  std::int64_t Position() const { return bufferStart + static_cast<std::int64_t>(cursor); }
  std::int64_t Remaining() const { return size - Position(); }
  bool AtEnd() const { return Remaining() == 0; }

  // ReadFailed for a position outside 0..Size().
  Status Seek(std::int64_t position);

  // ReadFailed when fewer bytes are left.
  Status Read(void *bytes, std::size_t count) {
    if (count >= buffer.size() - cursor) return ReadAcrossBuffers(static_cast<char *>(bytes), count);
    std::memcpy(bytes, buffer.data() + cursor, count);
    cursor += count;
    return Status::Ok;
  }

  // The next line, of any length, without its LF or CR LF; the last needs none. The view is good until the next call
  // on this file. ReadFailed at the end: `while (!file.AtEnd()) { QX_TRY(file.ReadLine(line)); ... }`.
  // The byte order mark that some editors put at the start of a file is passed over.
  Status ReadLine(std::string_view &line);

 private:
  Status ReadAcrossBuffers(char *bytes, std::size_t count);
  Status ReadMore();

  int descriptor = -1;
  std::string buffer;
  std::size_t cursor = 0;        // in the buffer
  std::int64_t bufferStart = 0;  // in the file
  std::int64_t size = 0;
};

// The whole of a file.
Status file_Read(const std::string &path, std::string &bytes);
