// The data of a part, as they come through the application's callbacks.
#pragma once

#include <string>

#include "kits/pskernel/pskernel.h"

struct KernelInput {
  const char *key = nullptr;
  PkFileKind kind = kPkTransmitFile;
  std::int32_t form = kPkText;  // a PkForm
};

// All of them, or at least the first `wanted` bytes. Data that can't be transmit data are refused by their first bytes.
PkCode kernel_Read(const KernelInput &input, std::size_t wanted, std::string &bytes);
