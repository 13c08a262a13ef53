/*
 * Brings the bodies of CAD documents into the kernel, either by setting up callbacks for the
 * caller or by running the whole receive. The receives go through document_Receive with a reader
 * that fetches the data from the document. For the SW documents the way depends on whether they
 * have a partition: without one the kernel receives a part, with one ReceiveConfiguration collects
 * the bodies. The tags found are then copied into an array for the caller.
 */
#include "kits/documents/documents.h"

#include <algorithm>
#include <cstdlib>

#include "cfiles/base/ErrorHook.h"
#include "psbridge/DocumentFrustrum.h"
#include "psbridge/files/deltas.h"
#include "psbridge/psbridge.h"

namespace {

constexpr int kNoDocument = 1;

using Tags = std::vector<KernelTag>;

Status Check(std::int32_t error) { return error == kPkOk ? Status::Ok : Status::KernelFailed; }

// Opens the document anew each time the kernel asks, so it needs only the path and can stay in use
// after SW_setup_frustrum returns.
Status ReadSldprt(const std::string &path, std::string &data) {
  SldprtDocument document;
  QX_TRY(document.Open(path));
  return document.ReadPart(data);
}

// Receives the file into a new partition, and appends its bodies.
Status ReceiveBodies(const char *path, DocumentReader reader, Tags &bodies) {
  KernelTag partition = 0;
  const PkPartitionReceiveOptions options;
  QX_TRY(Check(document_Receive(std::move(reader), [&] { return PK_PARTITION_receive(path, &options, &partition); })));
  std::int32_t count = 0;
  KernelTag *found = nullptr;
  QX_TRY(Check(PK_PARTITION_ask_bodies(partition, &count, &found)));
  // The tags are copied because the array belongs to the kernel and is given back on the next
  // line.
  bodies.insert(bodies.end(), found, found + count);
  PK_MEMORY_free(found);
  return Status::Ok;
}

// Receives the bodies of the document's configuration. If the part was only imported, they are outside the partition.
Status ReceiveConfiguration(const char *path, const SldprtDocument &document, Tags &bodies) {
  FRU__delta_init(kStartDeltas);  // the store then stays, for whoever changes the partitions
  QX_TRY(Check(PK_DELTA_register_callbacks(&kDeltaCallbacks)));
  // Holds the document by reference, which is enough: document_Receive drops the reader before it
  // returns.
  const auto readPart = [&](const std::string &, std::string &data) { return document.ReadPart(data); };
  QX_TRY(ReceiveBodies(path, readPart, bodies));
  // The local bodies are the second choice, read only when the partition gave none.
  if (!bodies.empty()) return Status::Ok;
  std::vector<std::string> localBodies;
  const Status status = document.ReadLocalBodies(localBodies);
  // No local bodies either means an empty part, which is a success without bodies.
  if (status == Status::NoValidData) return Status::Ok;
  // The kernel keeps the reasons, so it is told of this failure too.
  const auto fail = [&](const std::string &, std::string &) { return status; };
  // Runs a receive whose reader just returns the status, so that OpenDocument explains it to the
  // kernel and the receive fails.
  if (status != Status::Ok) return ReceiveBodies(path, fail, bodies);
  for (std::string &body : localBodies) {
    const auto readBody = [&](const std::string &, std::string &data) {
      // Each body goes into a receive of its own and is read once there, so it can be moved out.
      data = std::move(body);
      return Status::Ok;
    };
    QX_TRY(ReceiveBodies(path, readBody, bodies));
  }
  return Status::Ok;
}

// The array comes from malloc and passes to the caller. Without tags the count is 0 and the array
// null.
Status HandOver(const Tags &tags, std::int32_t *count, KernelTag **array) {
  *count = static_cast<std::int32_t>(tags.size());
  *array = nullptr;
  if (tags.empty()) return Status::Ok;
  *array = static_cast<KernelTag *>(std::malloc(tags.size() * sizeof(KernelTag)));
  if (!*array) return Status::OutOfMemory;
  std::ranges::copy(tags, *array);
  return Status::Ok;
}

}  // namespace

void SE_setup_frustrum(const PkFrustrum *current, PkFrustrum *document) {
  *document = document_Frustrum(*current, document_ReadPar);
}

void SW_setup_frustrum(const PkFrustrum *current, PkFrustrum *document) {
  *document = document_Frustrum(*current, ReadSldprt);
}

int SE_ReadBodyFromDocument(const char *path, KernelTag *partition) {
  KernelTag received = 0;
  const PkPartitionReceiveOptions options;
  const int error = document_Receive(document_ReadPar, [&] { return PK_PARTITION_receive(path, &options, &received); });
  // The caller's partition is untouched after an error, and may be null if the tag isn't wanted.
  if (error == kPkOk && partition) *partition = received;
  return error;
}

int SW_ReadBodyFromDocument(const char *path, const PkPartReceiveOptions *options, std::int32_t *count,
                            KernelTag **bodies) {
  SldprtDocument document;
  // Opened here first to learn whether there is a partition; ReadSldprt opens the file again by
  // itself.
  if (status_Guard([&] { return document.Open(path); }) != Status::Ok) return kNoDocument;
  std::int32_t partCount = 0;
  KernelTag *parts = nullptr;
  if (!document.HasPartition()) {
    const int error = document_Receive(ReadSldprt, [&] { return PK_PART_receive(path, options, &partCount, &parts); });
    // A kernel error from this way goes out with its own number, unlike those below.
    if (error != kPkOk) return error;
  }
  const Status status = ErrorHook(status_Guard([&] {
    // With a partition nothing was received above, so the list starts empty, as
    // ReceiveConfiguration needs it for its test.
    Tags found(parts, parts + partCount);
    if (document.HasPartition()) QX_TRY(ReceiveConfiguration(path, document, found));
    return HandOver(found, count, bodies);
  }));
  PK_MEMORY_free(parts);
  // Only these two keep their numbers; all other failures become KernelFailed.
  if (status == Status::Ok || status == Status::OutOfMemory) return static_cast<int>(status);
  return static_cast<int>(Status::KernelFailed);
}
