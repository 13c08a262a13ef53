// The operations on parts, assemblies and partitions.
#include <algorithm>

#include "kits/pskernel/FacetProgram.h"
#include "kits/pskernel/KernelInput.h"
#include "kits/pskernel/KernelParts.h"

namespace {

constexpr std::size_t kHeadBytes = 1 << 14;  // holds a text header and the schema key

PkCode HandOut(const std::vector<KernelTag> &tags, std::int32_t *count, KernelTag **items) {
  // Checked before the array is made, which would have no owner otherwise.
  if (!count || !items) return kPkBadArgument;
  *items = kernel_NewArray(tags);
  *count = static_cast<std::int32_t>(tags.size());
  return kPkOk;
}

PkCode Explained(Status status, const TransmitData &data) {
  if (status == Status::Ok) return kPkOk;
  // The decoder's own words become the reason, unless a callback has explained the failure
  // already.
  return kernel_Fail(status == Status::Unsupported ? kPkTooOld : kPkDamaged, data.Problem());
}

PkCode Receive(const KernelInput &input, std::vector<KernelTag> &parts) {
  // Shared so that the bytes can outlive this receive with the bodies that need them. The amount
  // npos below means reading to the end.
  auto data = std::make_shared<std::string>();
  if (const PkCode code = kernel_Read(input, std::string::npos, *data); code != kPkOk) return code;
  TransmitData graph;
  if (const PkCode code = Explained(graph.Decode(*data), graph); code != kPkOk) return code;
  return kernel_AddParts(graph, data, parts);
}

// Receives parts and hands them to `finish`, with a line in the journal.
std::int32_t RunReceive(const KernelInput &input, const std::function<PkCode(std::vector<KernelTag> &parts)> &finish) {
  // `finish` runs within kernel_Run as well, so a bad argument or a lack of memory there is
  // reported like a failed read.
  const std::int32_t error = kernel_Run(KernelNeed::Time, [&] {
    std::vector<KernelTag> parts;
    const PkCode code = Receive(input, parts);
    return code == kPkOk ? finish(parts) : code;
  });
  // Asked for after kernel_Run, which forgets the old failure first and stores the new reason
  // last. Receiving the key knob writes "receive knob: done", or the reason in place of "done".
  PkError last{};
  PK_ERROR_ask_last(&last);
  kernel_WriteJournal("receive " + std::string(input.key ? input.key : "") + ": " +
                      (error == 0 ? "done" : last.reason) + "\n");
  return error;
}

}  // namespace

std::int32_t PK_SESSION_ask_parts(std::int32_t *count, KernelTag **parts) {
  return kernel_Run(KernelNeed::Session, [&] {
    std::vector<KernelTag> tags;
    // The map goes by rising tags, so parts come in the order in which they were added.
    for (const auto &[tag, entity] : kernel_Session().entities) {
      if (entity.isPart) tags.push_back(tag);
    }
    return HandOut(tags, count, parts);
  });
}

std::int32_t PK_ENTITY_delete(std::int32_t count, const KernelTag *entities) {
  return kernel_Run(KernelNeed::Session, [&] {
    const std::span<const KernelTag> tags(entities, entities ? count : 0);
    const auto isKnown = [](KernelTag tag) { return kernel_Session().entities.contains(tag); };
    // One unknown tag refuses the whole list before anything is deleted.
    if (!std::ranges::all_of(tags, isKnown)) return kPkBadArgument;
    // A tag that is listed twice, or that went with the partition holding it, is gone when its
    // turn comes; kernel_Delete passes over it.
    std::ranges::for_each(tags, kernel_Delete);
    const auto isPart = [](const auto &entity) { return entity.second.isPart; };
    if (std::ranges::none_of(kernel_Session().entities, isPart)) facetprogram_Stop();
    return kPkOk;
  });
}

std::int32_t PK_ENTITY_ask_class(KernelTag entity, std::int32_t *entityClass) {
  return kernel_Run(KernelNeed::Session, [&] {
    // Looks in the map itself because kernel_Find has to be told the class.
    const auto found = kernel_Session().entities.find(entity);
    if (found == kernel_Session().entities.end() || !entityClass) return kPkBadArgument;
    *entityClass = found->second.kind;
    return kPkOk;
  });
}

std::int32_t PK_BODY_ask_kind(KernelTag body, std::int32_t *kind) {
  return kernel_Run(KernelNeed::Session, [&] {
    const KernelEntity *entity = kernel_Find(body, kPkBodyClass);
    if (!entity || !kind) return kPkBadArgument;
    *kind = entity->bodyKind;
    return kPkOk;
  });
}

std::int32_t PK_PART_receive(const char *key, const PkPartReceiveOptions *options, std::int32_t *count,
                             KernelTag **parts) {
  // Of the options only the form is used; null ones ask for text.
  const KernelInput input{key, kPkTransmitFile, (options ? *options : PkPartReceiveOptions{}).form};
  return RunReceive(input, [&](std::vector<KernelTag> &received) { return HandOut(received, count, parts); });
}

std::int32_t PK_PART_receive_version(const char *key, std::int32_t form, std::int32_t *version) {
  return kernel_Run(KernelNeed::Time, [&] {
    std::string start;
    if (!version) return kPkBadArgument;
    // Reading stops with the block that reaches 16384 bytes, so a large file is not read whole,
    // and nothing is added to the session.
    if (const PkCode code = kernel_Read({key, kPkTransmitFile, form}, kHeadBytes, start); code != kPkOk) return code;
    TransmitData data;
    return Explained(data.DecodeVersion(start, *version), data);
  });
}

std::int32_t PK_PARTITION_receive(const char *key, const PkPartitionReceiveOptions *options, KernelTag *partition) {
  const KernelInput input{key, kPkPartitionFile, (options ? *options : PkPartitionReceiveOptions{}).form};
  // The partition takes over the tags as members, so deleting it deletes them too. Its isPart is
  // false to keep it out of PK_SESSION_ask_parts.
  return RunReceive(input, [&](std::vector<KernelTag> &received) {
    if (!partition) return kPkBadArgument;
    *partition = kernel_Add({.kind = kPkPartitionClass, .isPart = false, .members = std::move(received)});
    return kPkOk;
  });
}

std::int32_t PK_PARTITION_ask_bodies(KernelTag partition, std::int32_t *count, KernelTag **bodies) {
  return kernel_Run(KernelNeed::Session, [&] {
    const KernelEntity *entity = kernel_Find(partition, kPkPartitionClass);
    if (!entity) return kPkBadArgument;
    std::vector<KernelTag> tags;
    // An assembly gives its placed bodies in place of itself: members 1 and 2, where 2 is an
    // assembly of 3 and 4, give 1, 3 and 4.
    for (const KernelTag part : entity->members) {
      if (kernel_Find(part, kPkBodyClass)) tags.push_back(part);
      const KernelEntity *assembly = kernel_Find(part, kPkAssemblyClass);
      if (assembly) tags.insert(tags.end(), assembly->members.begin(), assembly->members.end());
    }
    return HandOut(tags, count, bodies);
  });
}

std::int32_t PK_ASSEMBLY_ask_parts(KernelTag assembly, std::int32_t *count, KernelTag **parts) {
  return kernel_Run(KernelNeed::Session, [&] {
    const KernelEntity *entity = kernel_Find(assembly, kPkAssemblyClass);
    // HandOut copies the list, so the caller's array doesn't depend on the assembly staying in the
    // session.
    return entity ? HandOut(entity->members, count, parts) : kPkBadArgument;
  });
}
