// swconv: the part of an SLDPRT document as a mesh archive.
#include <cstdlib>

#include "converters/Converter.h"
#include "psbridge/psbridge.h"

namespace {

constexpr int kNoDocument = 1;

// Only kNoDocument is blamed on the file; other errors count as the kernel's, so that its reason
// is shown.
Status Receive(const std::string &path, std::vector<KernelTag> &parts) {
  const PkPartReceiveOptions options{.form = kPkBinary};
  std::int32_t count = 0;
  KernelTag *bodies = nullptr;
  const int error = SW_ReadBodyFromDocument(path.c_str(), &options, &count, &bodies);
  if (error != 0) return error == kNoDocument ? Status::ReadFailed : Status::KernelFailed;
  parts.assign(bodies, bodies + count);
  // The tags are copied by now, and the array is released with free, not delete.
  std::free(bodies);
  return Status::Ok;
}

}  // namespace

int main(int argc, char **argv) { return converter_Main(argc, argv, "", Receive); }
