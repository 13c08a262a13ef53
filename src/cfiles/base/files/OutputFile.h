// OutputFile: a file being written, whole or not at all; until Open is called, bytes in memory.
//
//   OutputFile file;
//   QX_TRY(file.Open(path));
//   file.WriteLine("FINI");
//   return file.Commit();
//
// The bytes go to a new file beside the old one, which Commit puts in its place. Without a successful Commit the old
// file stays and nothing else is left. The first write that fails is remembered and all later ones are dropped, so a
// routine that is handed a file writes on and ends with `return file.status();`.
#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

#include "cfiles/base/status.h"

// What crash a file is to outlive: that of the machine, for which it waits for the disk, or only that of the process.
enum class Outlives { Machine, Process };

class OutputFile {
 public:
  OutputFile() = default;
  // In memory, with room for so many bytes: a disk that fills up.
  explicit OutputFile(std::int64_t roomInBytes) : room(roomInBytes) {}
  ~OutputFile();
  OutputFile(const OutputFile &) = delete;
  OutputFile &operator=(const OutputFile &) = delete;

  // Once, before the first write. CannotOpenFile when the folder or the old file is not writable. A link is followed,
  // the old file's permissions are kept, and a device or pipe is written directly.
  Status Open(const std::string &path);

  void Write(std::string_view bytes);
  // Adds CR LF.
  void WriteLine(std::string_view line);

  std::int64_t Position() const { return bufferStart + static_cast<std::int64_t>(cursor); }
  // To a place written before, or back to the end: for a length that is known only afterwards.
  void Seek(std::int64_t position);

  // Ok or WriteFailed, so far.
  Status status() const { return failed ? Status::WriteFailed : Status::Ok; }
  Status Commit(Outlives crash = Outlives::Machine);

  // What a file in memory holds.
  const std::string &Bytes() const { return buffer; }

 private:
  Status OpenBeside(const std::string &path);
  void Flush();

  int descriptor = -1;
  std::string target, temporary;  // empty for memory and devices
  std::string buffer;
  std::size_t cursor = 0;        // in the buffer
  std::int64_t bufferStart = 0;  // in the file
  std::int64_t room = std::numeric_limits<std::int64_t>::max();
  bool failed = false;
};

// Whether writing to one path would replace the file of the other, however they are spelled. Neither need exist.
bool file_IsSame(const std::string &a, const std::string &b);

// Makes `bytes` the whole of a file.
Status file_Write(const std::string &path, std::string_view bytes);

// Deletes what a process that was killed while it wrote `path` has left beside it.
void file_RemoveLeftovers(const std::string &path, int process);
// The same of any process, when it is older than a day.
void file_RemoveOldLeftovers(const std::string &path);

// Tells whether somebody else has written a file meanwhile.
struct FileStamp {
  std::int64_t time = 0, size = -1;  // -1: there is no such file
  bool operator==(const FileStamp &) const = default;
};
FileStamp file_StampOf(const std::string &path);
