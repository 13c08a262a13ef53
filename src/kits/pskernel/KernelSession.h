// What the kernel's one session holds, and how its operations end. pskernel.h is the way in: session.cpp, parts.cpp and
// facets.cpp have its operations.
#pragma once

#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "cfiles/base/geometry/Affine.h"
#include "kits/pskernel/pskernel.h"

struct KernelEntity {
  PkClass kind = kPkBodyClass;
  bool isPart = true;              // stands by itself: no partition, and not placed by an assembly
  std::vector<KernelTag> members;  // parts of a partition, placed bodies of an assembly

  // Only bodies have these.
  std::shared_ptr<const std::string> data;  // what it came from; the program that builds its faces needs the bytes
  int node = 0;
  int faceCount = 0;
  std::int32_t bodyKind = 0;  // a PkBodyKind
  int copies = 1;             // that assemblies place
  Affine place;
};

struct KernelSession {
  bool isRunning = false;
  PkFrustrum frustrum{};
  PkApplio applio{};
  bool (*isCancelled)() = nullptr;
  std::int32_t (*errorHandler)(const PkError *) = nullptr;
  int journal = 0;  // the file; 0 for none

  std::map<KernelTag, KernelEntity> entities;
  KernelTag lastTag = 0;

  PkCode lastCode = kPkOk;
  std::string lastReason, explanation;
};

KernelSession &kernel_Session();

KernelTag kernel_Add(KernelEntity entity);
// Null when there is none of that class.
KernelEntity *kernel_Find(KernelTag tag, PkClass kind);
void kernel_Delete(KernelTag tag);

// Operations.

enum class KernelNeed { Nothing, Session, Time };  // who needs time can be cancelled, and forgets the last failure

// Every operation is run by this. It turns whatever goes wrong into a code, and keeps the reason.
std::int32_t kernel_Run(KernelNeed need, const std::function<PkCode()> &work);
// The reason of the failure with which the operation is about to end. The first one given holds.
void kernel_Explain(const std::string &reason);
PkCode kernel_Fail(PkCode code, const std::string &reason);  // with that reason, and gives the code

void kernel_WriteJournal(const std::string &line);

// Arrays that are handed out.

void *kernel_Allocate(std::size_t size);  // or std::bad_alloc

template <class Item>
Item *kernel_NewArray(const std::vector<Item> &items) {
  if (items.empty()) return nullptr;
  void *memory = kernel_Allocate(items.size() * sizeof(Item));
  std::memcpy(memory, items.data(), items.size() * sizeof(Item));
  return static_cast<Item *>(memory);
}
