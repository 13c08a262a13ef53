// alibconv: the parts of an A3DS document as a mesh archive.
#include "converters/A3dsDocument.h"
#include "converters/Converter.h"

namespace {

// Negative errors are those of A3dsError, positive ones the kernel's. The parts are then asked of
// the whole session, so the partitions' tags aren't needed.
Status Receive(const std::string &path, std::vector<KernelTag> &parts) {
  std::vector<KernelTag> partitions;
  const std::int32_t error = a3ds_ReadDocument(path, partitions);
  if (error != 0) return error < 0 ? Status::ReadFailed : Status::KernelFailed;
  std::int32_t count = 0;
  KernelTag *all = nullptr;
  if (PK_SESSION_ask_parts(&count, &all) != kPkOk) return Status::KernelFailed;
  parts.assign(all, all + count);
  // The array is the kernel's, so it goes back once copied.
  PK_MEMORY_free(all);
  return Status::Ok;
}

}  // namespace

int main(int argc, char **argv) { return converter_Main(argc, argv, "alibconvJournal", Receive); }
