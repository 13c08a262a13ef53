/*
 * Lets the kernel read a partition from memory as if it were a file. Receive registers static
 * callbacks and starts the receiving, during which the kernel calls OpenRead, Read and Close.
 * These get no object passed, so they find the data through the static pointer registered, which
 * allows one reader at a time and has no lock.
 */
#include "converters/MemoryPartitionReader.h"

#include "converters/A3dsDocument.h"

MemoryPartitionReader *MemoryPartitionReader::registered = nullptr;

// The key is ignored. Opening again after Close would go on where the reading stopped, as rest
// isn't set back.
int MemoryPartitionReader::OpenRead(const char *, int *stream) {
  if (!registered || registered->rest.empty() || registered->open) return kPkIfailTooManyFiles;
  registered->open = true;
  *stream = kStream;
  return 0;
}

int MemoryPartitionReader::Close(int stream) {
  if (stream != kStream || !registered || !registered->open) return kPkIfailClose;
  registered->open = false;
  return 0;
}

// Count is in items: 3 doubles take 24 bytes. A request beyond the rest fails whole and consumes
// nothing.
template <class Item>
int MemoryPartitionReader::Read(int stream, int count, Item *items) {
  const bool canRead = stream == kStream && registered && registered->open && count >= 0;
  const std::size_t bytes = canRead ? count * sizeof(Item) : 0;
  if (!canRead || bytes > registered->rest.size()) return kPkIfailRead;
  std::memcpy(items, registered->rest.data(), bytes);
  registered->rest.remove_prefix(bytes);
  return 0;
}

int MemoryPartitionReader::Receive(std::string_view data, KernelTag &partition) {
  if (registered) return kA3dsReaderTaken;
  constexpr auto refuseToWrite = [](auto...) -> int { return kPkIfailWrite; };
  constexpr PkApplio callbacks{OpenRead,
                               [](const char *, int *) -> int { return kPkIfailTooManyFiles; },
                               Read<unsigned char>,
                               Read<signed char>,
                               Read<std::int16_t>,
                               Read<std::int32_t>,
                               Read<double>,
                               refuseToWrite,
                               refuseToWrite,
                               refuseToWrite,
                               refuseToWrite,
                               refuseToWrite,
                               Close};
  // Comes before registered is set, so a refusal here doesn't block later readers.
  if (const int error = PK_SESSION_register_applio(&callbacks); error != kPkOk) return error;
  registered = this;
  rest = data;
  open = false;
  const PkPartitionReceiveOptions options{.version = 2, .form = kPkApplioPartition};
  const int error = PK_PARTITION_receive("XmitData", &options, &partition);
  // Cleared after a failure too, or each later Receive would give kA3dsReaderTaken.
  registered = nullptr;
  PK_SESSION_register_applio(nullptr);
  return error;
}
