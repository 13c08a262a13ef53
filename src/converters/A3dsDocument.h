// A3DS documents: compound files whose stream "Contents" tells how "XmitData" is stored, and "XmitData" holds
// partitions of the kernel. *.a3mod, *.a3drw, *.a3des, *.a3dmt and *.a3prf.
#pragma once

#include <string>
#include <vector>

#include "kits/pskernel/pskernel.h"

// What a3ds_ReadDocument gives besides the kernel's errors, which are positive.
enum A3dsError : std::int32_t {
  kA3dsNotOpened = INT32_MIN + 1,  // or not of the kind that its extension tells
  kA3dsBadContents,
  kA3dsNoData,
  kA3dsDamagedData,
  kA3dsBadSignature,
  kA3dsReaderTaken,  // another partition is being received
};

// Receives the document's partitions into the kernel's session. After a failure the tags are those of the partitions
// before it.
std::int32_t a3ds_ReadDocument(const std::string &path, std::vector<KernelTag> &partitions);
