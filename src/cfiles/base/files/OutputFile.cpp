/*
 * Collects writes in a buffer and passes them on in chunks, normally to a temporary file in the
 * target's own folder, which Commit renames over the target. The first failure sets `failed`,
 * which stops further output and makes Commit delete the temporary file instead. Devices and pipes
 * are written directly, and without Open the bytes just stay in the buffer. The free functions
 * compare paths, clear away temporary files of dead processes and take stamps of files.
 */
#include "cfiles/base/files/OutputFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <utility>

#include "cfiles/base/files/diskname.h"
#include "cfiles/base/text/text.h"

namespace {

constexpr std::size_t kChunkBytes = 64 * 1024;

// Renaming onto a link would replace the link and leave its file old.
std::filesystem::path BehindLinks(const std::string &path) {
  std::error_code missing;
  const std::filesystem::path name = diskname_Find(path), real = std::filesystem::canonical(name, missing);
  return missing ? name : real;
}

// Writing and both ways of cleaning up share this form, such as .qx4711-0.tmp, so a change here
// must suit them all.
std::string TemporaryName(int process, int attempt) { return text_Format(".qx%d-%d.tmp", process, attempt); }

bool WriteAll(int descriptor, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t written = TEMP_FAILURE_RETRY(write(descriptor, bytes.data(), bytes.size()));
    // A write may take only part of the bytes, and the loop then sends the rest. Zero counts as
    // failure, or the loop might never end.
    if (written <= 0) return false;
    bytes.remove_prefix(written);
  }
  return true;
}

// Some file systems have nothing to sync and say so.
bool Sync(int descriptor) { return fsync(descriptor) == 0 || errno == EINVAL; }

}  // namespace

OutputFile::~OutputFile() {
  if (descriptor >= 0) close(descriptor);
  if (!temporary.empty()) unlink(temporary.c_str());
}

Status OutputFile::Open(const std::string &givenPath) {
  const std::string path = diskname_Find(givenPath);
  struct stat old;
  if (path.empty()) return Status::CannotOpenFile;
  if (stat(path.c_str(), &old) != 0) return OpenBeside(path);
  if (!S_ISREG(old.st_mode)) {
    descriptor = open(path.c_str(), O_WRONLY | O_CLOEXEC);
    return descriptor >= 0 ? Status::Ok : Status::CannotOpenFile;
  }
  // Renaming asks only for rights to the folder, so without this test a write-protected file would
  // be replaced.
  if (faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) != 0) return Status::CannotOpenFile;
  QX_TRY(OpenBeside(path));
  fchmod(descriptor, old.st_mode & ACCESSPERMS);  // a memory stick has no permissions to keep
  return Status::Ok;
}

Status OutputFile::OpenBeside(const std::string &path) {
  const std::filesystem::path real = BehindLinks(path);
  for (int attempt = 0;; ++attempt) {
    std::string name = real.parent_path() / TemporaryName(getpid(), attempt);
    // O_EXCL refuses a name that exists, so two files being written at once by one process get the
    // numbers 0 and 1. `temporary` is set only after success, so the destructor can't delete a
    // file that isn't ours.
    descriptor = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, DEFFILEMODE);
    if (descriptor < 0 && errno == EEXIST) continue;
    if (descriptor < 0) return Status::CannotOpenFile;
    temporary = std::move(name);
    target = real;
    return Status::Ok;
  }
}

void OutputFile::Write(std::string_view bytes) {
  // Compared by subtraction, since Position() plus the length could overflow when room is the
  // largest int64. A write that doesn't fit is dropped whole.
  if (std::ssize(bytes) > room - Position()) failed = true;
  if (failed) return;
  if (cursor == buffer.size()) {
    buffer.append(bytes);
  } else {
    // Reached only in memory, after a Seek back, as a file's Seek empties the buffer. With 8 bytes
    // held and cursor 6, writing 4 replaces the last 2 and grows the buffer to 10.
    buffer.replace(cursor, bytes.size(), bytes);
  }
  cursor += bytes.size();
  if (descriptor >= 0 && cursor >= kChunkBytes) Flush();
}

void OutputFile::WriteLine(std::string_view line) {
  Write(line);
  Write(kLineEnd);
}

void OutputFile::Flush() {
  failed = failed || !WriteAll(descriptor, buffer);
  bufferStart += std::exchange(cursor, 0);
  buffer.clear();
}

void OutputFile::Seek(std::int64_t position) {
  if (descriptor >= 0) {
    // The buffered bytes belong at the old place, so they must go out before lseek.
    Flush();
    failed = failed || lseek(descriptor, position, SEEK_SET) < 0;
    bufferStart = position;
  } else {
    failed = failed || position < 0 || position > std::ssize(buffer);
    if (!failed) cursor = position;
  }
}

Status OutputFile::Commit(Outlives crash) {
  if (descriptor < 0) return status();
  Flush();
  // Synced before the rename, so that after a crash of the machine the target's name doesn't stand
  // for data that never reached the disk.
  failed = failed || (crash == Outlives::Machine && !Sync(descriptor));
  // close stands first so that it runs even after a failure; the -1 keeps the destructor from
  // closing again.
  failed = close(std::exchange(descriptor, -1)) != 0 || failed;
  room = 0;  // nothing can follow
  if (temporary.empty()) return status();
  failed = failed || std::rename(temporary.c_str(), target.c_str()) != 0;
  if (failed) unlink(temporary.c_str());
  temporary.clear();
  return status();
}

bool file_IsSame(const std::string &a, const std::string &b) {
  std::error_code unknown;
  if (std::filesystem::equivalent(diskname_Find(a), diskname_Find(b), unknown)) return true;
  // For files that don't exist yet: in /work, both new.txt and ./new.txt become /work/new.txt. An
  // error gives an empty path, which must not count as a match.
  const auto place = [&](const std::string &path) {
    return std::filesystem::weakly_canonical(std::filesystem::absolute(diskname_Find(path), unknown), unknown);
  };
  return !place(a).empty() && place(a) == place(b);
}

Status file_Write(const std::string &path, std::string_view bytes) {
  OutputFile file;
  QX_TRY(file.Open(path));
  file.Write(bytes);
  return file.Commit();
}

void file_RemoveLeftovers(const std::string &path, int process) {
  const std::filesystem::path folder = BehindLinks(path).parent_path();
  // Counts up from 0 as OpenBeside does, and stops at the first name that can't be deleted.
  for (int attempt = 0; unlink((folder / TemporaryName(process, attempt)).c_str()) == 0;) ++attempt;
}

void file_RemoveOldLeftovers(const std::string &path) {
  constexpr std::chrono::hours kOld{24};
  std::error_code error;
  for (std::filesystem::directory_iterator entry(BehindLinks(path).parent_path(), error), end; !error && entry != end;
       entry.increment(error)) {
    int process = 0, attempt = 0;
    const std::string name = entry->path().filename();
    // sscanf reports 2 even if the ending differs, as in .qx12-0.tmpx; building the name anew and
    // comparing rules that out.
    if (std::sscanf(name.c_str(), ".qx%d-%d.tmp", &process, &attempt) != 2 || name != TemporaryName(process, attempt))
      continue;
    std::error_code gone;
    const auto written = entry->last_write_time(gone);
    if (!gone && std::filesystem::file_time_type::clock::now() - written > kOld) unlink(entry->path().c_str());
  }
}

FileStamp file_StampOf(const std::string &path) {
  struct stat now;
  if (path.empty() || stat(diskname_Find(path).c_str(), &now) != 0) return {};
  // Nanoseconds: 2 s and 5 ns give 2000000005.
  return {now.st_mtim.tv_sec * 1'000'000'000 + now.st_mtim.tv_nsec, now.st_size};
}
