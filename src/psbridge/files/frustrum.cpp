/*
 * Serves the kernel's file calls from a table of open records, each known to the kernel by its id.
 * All three ways of opening pass through OpenNext, which stores a record only after its opener has
 * succeeded. Later calls look the record up by id, and all but closing also demand the kind it was
 * opened with. Starts are counted, and the last stop closes whatever is still open.
 */
#include "psbridge/files/frustrum.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <utility>

#include "cfiles/base/util.h"
#include "psbridge/files/FileHeader.h"
#include "psbridge/files/FileName.h"

namespace {

constexpr int kDone = 0, kMostFiles = 32, kRollbackKind = 1, kDebugReportKind = 10;
constexpr int kDropWhatWasWritten = 2;

// Owns its stream: a record that is dropped, by a failed opening or by the last stop, closes it.
// Whoever closes the stream earlier must set it to null.
struct OpenFileRecord {
  int kind = 0, form = 0;
  bool canRead = false, canWrite = false;
  std::string path;
  std::FILE *stream = nullptr;
  std::string text;  // read ahead, for lines
  std::size_t taken = 0;

  ~OpenFileRecord() {
    if (stream) std::fclose(stream);
  }
};

int startCount = 0;
std::array<std::unique_ptr<OpenFileRecord>, kMostFiles> files;  // a file's id is its place plus 1

OpenFileRecord *Find(int file) {
  const bool isOpen = startCount > 0 && file >= 1 && file <= kMostFiles;
  return isOpen ? files[file - 1].get() : nullptr;
}

// An id that belongs to a file of another kind counts as not found.
OpenFileRecord *Find(int kind, int file) {
  OpenFileRecord *record = Find(file);
  return record && record->kind == kind ? record : nullptr;
}

// Gives the lowest free id, or 0.
int FreeId() {
  for (int id = 1; id <= kMostFiles; ++id) {
    if (!files[id - 1]) return id;
  }
  return 0;
}

// Start and stop.

void fru_Start(int *ifail) {
  ++startCount;
  *ifail = kDone;
}

void fru_Abort(int *ifail) { *ifail = kDone; }

void fru_Stop(int *ifail) {
  *ifail = startCount > 0 ? kDone : kPkIfailRefused;
  // Only the stop that matches the first start empties the table; after two starts, the first stop
  // leaves the files open.
  if (startCount > 0 && --startCount == 0) files = {};
}

// Memory.

void fru_Allocate(std::size_t size, void **memory, int *ifail) {
  *ifail = kPkIfailRefused;
  if (startCount == 0) return;
  *memory = std::malloc(size);
  *ifail = *memory || size == 0 ? kDone : kPkIfailNoMemory;
}

void fru_Free(std::size_t, void *memory, int *ifail) {
  std::free(memory);
  *ifail = kDone;
}

// Opening.

// Nothing is left of a file whose header fails.
int OpenForReading(OpenFileRecord &record, std::string_view key, bool skipHeader) {
  record.path = filename_ForReading(record.kind, record.form, key);
  record.canRead = true;
  if (record.path.empty()) return kPkIfailBadName;
  // The stream stays null both when there is no file and when it can't be opened, so one test
  // below covers both. The e in the mode keeps the descriptor from passing to programs that the
  // process executes.
  if (util_FileExists(record.path)) record.stream = std::fopen(record.path.c_str(), "rbe");
  if (!record.stream) return kPkIfailNotOpened;
  return skipHeader && !fileheader_Skip(record.stream) ? kPkIfailRead : kDone;
}

int OpenForWriting(OpenFileRecord &record, std::string_view key, std::string_view headerData) {
  record.path = filename_ForWriting(record.kind, record.form, key);
  record.canWrite = true;
  if (record.path.empty()) return kPkIfailBadName;
  record.stream = std::fopen(record.path.c_str(), "wbe");
  if (!record.stream) return kPkIfailNotCreated;
  const std::string header = fileheader_Text(record.kind, record.form, key, record.path, headerData);
  // The header goes out before the kernel gets the id, so the kernel's own data follows it. A
  // short write fails the opening.
  return std::fwrite(header.data(), 1, header.size(), record.stream) == header.size() ? kDone : kPkIfailWrite;
}

int OpenForRollback(OpenFileRecord &record) {
  record.path = "rollback.001";
  // Being both readable and writable is also what marks the file as temporary for fru_Close.
  record.canRead = record.canWrite = true;
  record.stream = std::fopen(record.path.c_str(), "w+be");
  return record.stream ? kDone : kPkIfailTooManyFiles;
}

// Sets the id only on success. On failure the record goes out of scope, which closes any stream it
// had, and its place in the table stays free. Running out of memory is reported as too many files.
template <class Open>
int OpenNext(int kind, int form, int *file, Open &&open) try {
  if (startCount == 0) return kPkIfailRefused;
  const int id = FreeId();
  if (id == 0) return kPkIfailTooManyFiles;
  // The temporary is copied while its stream is still null, so its destructor closes nothing.
  auto record = std::make_unique<OpenFileRecord>(OpenFileRecord{kind, form});
  const int failure = open(*record);
  if (failure != kDone) return failure;
  files[id - 1] = std::move(record);
  *file = id;
  return kDone;
} catch (const std::bad_alloc &) {
  return kPkIfailTooManyFiles;
}

void fru_OpenRead(int kind, int form, const char *key, int keyLength, int skipHeader, int *file, int *ifail) {
  const std::string_view name(key, keyLength);
  *ifail = OpenNext(kind, form, file, [&](auto &record) { return OpenForReading(record, name, skipHeader == 1); });
}

void fru_OpenWrite(int kind, int form, const char *key, int keyLength, const char *header, int headerLength, int *file,
                   int *ifail) {
  const std::string_view name(key, keyLength), data(header, headerLength);
  *ifail = OpenNext(kind, form, file, [&](auto &record) { return OpenForWriting(record, name, data); });
}

void fru_OpenRollback(int kind, int, int sizeAsked, int *sizeGranted, int *file, int *ifail) {
  *ifail = kind == kRollbackKind ? OpenNext(kind, kPkBinaryFile, file, OpenForRollback) : kPkIfailRefused;
  // The size is granted as asked, without reserving any space, and is left alone on failure.
  if (*ifail == kDone) *sizeGranted = sizeAsked;
}

// Reading and writing.

bool ReadAhead(OpenFileRecord &record) {
  constexpr std::size_t kBlock = 1 << 16;
  record.text.resize(kBlock);
  // The text shrinks to what was really read, so an empty one means the end of the file or an
  // error.
  record.text.resize(std::fread(record.text.data(), 1, kBlock, record.stream));
  record.taken = 0;
  return !record.text.empty();
}

// A line with its line feed, or so much of it.
int ReadLine(OpenFileRecord &record, int maxLength, char *buffer) {
  // With "ab\ncd\n" and room for 10, the first call gives the 3 bytes "ab\n" and the next starts
  // at "cd". With room for 2 it gives "ab", and the line feed comes with the next call. The loop
  // joins a line that runs over the end of a block. No terminating null is added.
  std::size_t length = 0;
  bool isWhole = false;
  while (!isWhole && std::cmp_less(length, maxLength)) {
    if (record.taken == record.text.size() && !ReadAhead(record)) break;
    const std::string_view next = std::string_view(record.text).substr(record.taken, maxLength - length);
    const std::size_t lineFeed = next.find('\n');
    isWhole = lineFeed != next.npos;
    const std::size_t count = isWhole ? lineFeed + 1 : next.size();
    next.copy(buffer + length, count);
    record.taken += count;
    length += count;
  }
  return static_cast<int>(length);
}

void fru_Read(int kind, int file, int maxLength, char *buffer, int *length, int *ifail) {
  OpenFileRecord *record = Find(kind, file);
  *length = 0;
  *ifail = kPkIfailRefused;
  // A negative length would turn into a huge unsigned one in fread.
  if (!record || !record->canRead || maxLength < 0) return;
  const bool isText = record->form == kPkTextFile;
  *length = isText ? ReadLine(*record, maxLength, buffer) : std::fread(buffer, 1, maxLength, record->stream);
  *ifail = kDone;
  // A last piece that is shorter than asked still counts as done; the end is reported by the next
  // call, which gets nothing.
  if (*length == 0) *ifail = std::feof(record->stream) ? kPkIfailEndOfFile : kPkIfailRead;
}

void fru_Write(int kind, int file, int length, const char *data, int *ifail) {
  const OpenFileRecord *record = Find(kind, file);
  *ifail = kPkIfailRefused;
  if (!record || !record->canWrite || length < 0) return;
  const bool isWritten = std::fwrite(data, 1, length, record->stream) == static_cast<std::size_t>(length);
  // Flushing hands the bytes to the system at once; for other kinds they may wait in the stream's
  // buffer until it is closed.
  const bool staysReadable = kind == kPkJournalFile || kind == kDebugReportKind;  // also after a crash
  *ifail = isWritten && (!staysReadable || std::fflush(record->stream) == 0) ? kDone : kPkIfailWrite;
}

void fru_Seek(int kind, int file, int position, int *ifail) {
  const OpenFileRecord *record = kind == kRollbackKind ? Find(kind, file) : nullptr;
  *ifail = record && std::fseek(record->stream, position, SEEK_SET) == 0 ? kDone : kPkIfailRefused;
}

void fru_Tell(int kind, int file, int *position, int *ifail) {
  const OpenFileRecord *record = kind == kRollbackKind ? Find(kind, file) : nullptr;
  const long place = record ? std::ftell(record->stream) : -1;
  *ifail = place >= 0 ? kDone : kPkIfailRefused;
  if (place >= 0) *position = static_cast<int>(place);
}

void fru_Close(int, int file, int action, int *ifail) {
  *ifail = startCount > 0 ? kPkIfailClose : kPkIfailRefused;
  if (!Find(file)) return;
  // Taking the record out first frees the id, even if closing or removing then fails.
  const std::unique_ptr<OpenFileRecord> record = std::move(files[file - 1]);
  // Removed are rollback files, whatever the action, and written files when the action is 2. A
  // file opened only for reading is never removed.
  const bool isTemporary = record->canWrite && (record->canRead || action == kDropWhatWasWritten);
  // The exchange leaves null behind, so the record's destructor does not close the stream again.
  if (std::fclose(std::exchange(record->stream, nullptr)) != 0) return;
  if (!isTemporary || std::remove(record->path.c_str()) == 0) *ifail = kDone;
}

}  // namespace

PkFrustrum fru_Callbacks() {
  // The entries go by place and must follow the order of the members of PkFrustrum.
  return {fru_Start, fru_Abort, fru_Stop,  fru_Allocate,     fru_Free, fru_OpenRead, fru_OpenWrite,
          fru_Close, fru_Read,  fru_Write, fru_OpenRollback, fru_Seek, fru_Tell};
}
