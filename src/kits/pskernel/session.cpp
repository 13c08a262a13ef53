// The session, its callbacks, and failures.
#include <algorithm>
#include <cstddef>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "kits/pskernel/FacetProgram.h"
#include "kits/pskernel/KernelSession.h"

namespace {

constexpr double kPrecision = 1e-8;

const char *UsualReason(PkCode code) {
  switch (code) {
    case kPkOk: return "";
    case kPkNotStarted: return "The modelling kernel is not running, or is running already.";
    case kPkBadArgument: return "The modelling kernel was asked for something that does not exist.";
    case kPkCannotOpen: return "The file can't be opened.";
    case kPkReadFailed: return "The file can't be read.";
    case kPkNoMemory: return "There is not enough memory.";
    case kPkDamaged: return "The file is damaged.";
    case kPkTooOld: return "The file's format is too old. Please export the part as STEP.";
    case kPkFacesFailed: return "Faces could not be built. Please export the part as STEP.";
    case kPkCancelled: return "";
  }
  return "";
}

std::int32_t Report(PkCode code) {
  KernelSession &session = kernel_Session();
  session.lastCode = code;
  // An explanation given during the operation wins over the usual text. It is cleared at once, or
  // the next failure would carry it too.
  session.lastReason = session.explanation.empty() ? UsualReason(code) : session.explanation;
  session.explanation.clear();
  const PkError error{code, session.lastReason.c_str()};
  // The handler gets a pointer into lastReason, so that is filled first. For code 3, an answer of
  // 0 gives 3 and an answer of 42 gives 42.
  const std::int32_t answer = session.errorHandler ? session.errorHandler(&error) : 0;
  return answer == 0 ? code : answer;
}

void ForgetFailure() {
  KernelSession &session = kernel_Session();
  session.lastCode = kPkOk;
  session.lastReason.clear();
  // A callback may have explained something in an operation that succeeded all the same; that must
  // not become the reason of a later failure.
  session.explanation.clear();
}

// Lets long work ask the session whether to cancel. This library has a host table of its own.
void ListenForCancel() {
  host_Table().pumpMessages = [] {
    const auto isCancelled = kernel_Session().isCancelled;
    if (isCancelled && isCancelled()) appsup_RequestAbort();
  };
}

template <class Callbacks>
std::int32_t Copy(const Callbacks *from, Callbacks *to) {
  // The operations that use this don't go through kernel_Run, so it reports for them, and they
  // work before the start.
  if (!from || !to) return Report(kPkBadArgument);
  *to = *from;
  return kPkOk;
}

void OpenJournal(const char *key) {
  KernelSession &session = kernel_Session();
  if (!key || !session.frustrum.openWrite || !session.frustrum.write) return;
  int ifail = 0;
  session.frustrum.openWrite(kPkJournalFile, kPkTextFile, key, static_cast<int>(std::strlen(key)), "", 0,
                             &session.journal, &ifail);
  if (ifail != 0) session.journal = 0;
}

void CloseJournal() {
  KernelSession &session = kernel_Session();
  int ifail = 0;
  if (session.journal != 0 && session.frustrum.close)
    session.frustrum.close(kPkJournalFile, session.journal, 0, &ifail);
  session.journal = 0;
}

}  // namespace

KernelSession &kernel_Session() {
  static KernelSession session;
  return session;
}

KernelTag kernel_Add(KernelEntity entity) {
  KernelSession &session = kernel_Session();
  // Tags begin at 1, as 0 means none. PK_SESSION_stop doesn't set lastTag back, so tags from
  // before a restart are not given out again.
  session.entities.emplace(++session.lastTag, std::move(entity));
  return session.lastTag;
}

KernelEntity *kernel_Find(KernelTag tag, PkClass kind) {
  const auto found = kernel_Session().entities.find(tag);
  // The pointer holds until the entity is deleted, since a map leaves its elements in place when
  // others are added.
  return found != kernel_Session().entities.end() && found->second.kind == kind ? &found->second : nullptr;
}

void kernel_Delete(KernelTag tag) {
  // Takes the entity out of the map before going through its members: their list stays alive in
  // `found`, and a tag that is met again is no longer there. Unknown tags are passed over.
  const auto found = kernel_Session().entities.extract(tag);
  if (!found.empty()) std::ranges::for_each(found.mapped().members, kernel_Delete);
}

// Operations.

std::int32_t kernel_Run(KernelNeed need, const std::function<PkCode()> &work) {
  KernelSession &session = kernel_Session();
  if (need == KernelNeed::Time) ForgetFailure();
  const Abortable busy;
  PkCode code = kPkNotStarted;
  try {
    if (need == KernelNeed::Nothing || session.isRunning) code = work();
  } catch (const std::bad_alloc &) {
    code = kPkNoMemory;
  }
  // Success leaves lastCode alone, so an earlier failure can still be asked for after short
  // operations.
  return code == kPkOk ? kPkOk : Report(code);
}

void kernel_Explain(const std::string &reason) {
  KernelSession &session = kernel_Session();
  // A callback speaks before the kernel code that called it, so its words hold against those of
  // kernel_Fail. An empty reason leaves the place free.
  if (session.explanation.empty()) session.explanation = reason;
}

PkCode kernel_Fail(PkCode code, const std::string &reason) {
  kernel_Explain(reason);
  return code;
}

void kernel_WriteJournal(const std::string &line) {
  KernelSession &session = kernel_Session();
  if (session.journal == 0) return;
  int ifail = 0;
  session.frustrum.write(kPkJournalFile, session.journal, static_cast<int>(line.size()), line.data(), &ifail);
}

// Memory. The frustrum wants to know the size again when it frees.

namespace {
// Room for the size in front of each array. Being the strictest usual alignment, it leaves the
// array aligned as well as the block itself.
constexpr std::size_t kSizeRoom = alignof(std::max_align_t);
}

void *kernel_Allocate(std::size_t size) {
  void *memory = nullptr;
  int ifail = 0;
  // Where the room is 16 bytes, an array of 100 takes 116, and the caller gets the address 16
  // bytes in.
  kernel_Session().frustrum.allocate(size + kSizeRoom, &memory, &ifail);
  if (ifail != 0 || !memory) throw std::bad_alloc();
  std::memcpy(memory, &size, sizeof size);
  return static_cast<char *>(memory) + kSizeRoom;
}

std::int32_t PK_MEMORY_free(void *memory) {
  if (!memory) return kPkOk;
  void *start = static_cast<char *>(memory) - kSizeRoom;
  std::size_t size = 0;
  std::memcpy(&size, start, sizeof size);
  int ifail = 0;
  // Only memory from kernel_Allocate has a size in front of it. It goes back through the frustrum
  // registered now, so one exchanged in the meantime must be able to free what the earlier one
  // allocated.
  kernel_Session().frustrum.free(size + kSizeRoom, start, &ifail);
  return kPkOk;
}

// The session.

std::int32_t PK_SESSION_register_frustrum(const PkFrustrum *frustrum) {
  return Copy(frustrum, &kernel_Session().frustrum);
}

std::int32_t PK_SESSION_ask_frustrum(PkFrustrum *frustrum) {
  return Copy<PkFrustrum>(&kernel_Session().frustrum, frustrum);
}

std::int32_t PK_DELTA_register_callbacks(const PkDelta *delta) { return delta ? kPkOk : Report(kPkBadArgument); }

std::int32_t PK_SESSION_register_applio(const PkApplio *applio) {
  // Withdrawing leaves all callbacks null, and a receive through them then ends with
  // kPkBadArgument.
  kernel_Session().applio = applio ? *applio : PkApplio{};
  return kPkOk;
}

std::int32_t PK_SESSION_register_cancel(bool (*isCancelled)()) {
  kernel_Session().isCancelled = isCancelled;
  return kPkOk;
}

std::int32_t PK_SESSION_start(const PkStartOptions *options) {
  KernelSession &session = kernel_Session();
  return kernel_Run(KernelNeed::Nothing, [&] {
    if (session.isRunning) return kPkNotStarted;
    // kernel_Allocate and PK_MEMORY_free call these two without testing them.
    if (!session.frustrum.allocate || !session.frustrum.free) return kPkBadArgument;
    int ifail = 0;
    if (session.frustrum.start) session.frustrum.start(&ifail);
    if (ifail != 0) return kPkNotStarted;
    // kernel_Run forgets the last failure only for work that needs time, so the start does it
    // itself.
    ForgetFailure();
    session.isRunning = true;
    ListenForCancel();
    OpenJournal(options ? options->journal : nullptr);
    return kPkOk;
  });
}

std::int32_t PK_SESSION_stop() {
  return kernel_Run(KernelNeed::Session, [] {
    KernelSession &session = kernel_Session();
    facetprogram_Stop();
    // Comes before the frustrum's stop, as closing needs its callbacks. They stay registered, so
    // the session can start again.
    CloseJournal();
    session.entities.clear();
    session.isRunning = false;
    int ifail = 0;
    if (session.frustrum.stop) session.frustrum.stop(&ifail);
    return ifail == 0 ? kPkOk : kPkNotStarted;
  });
}

std::int32_t PK_SESSION_ask_precision(double *precision) {
  if (!precision) return Report(kPkBadArgument);
  *precision = kPrecision;
  return kPkOk;
}

// Failures.

std::int32_t PK_ERROR_register_callbacks(std::int32_t (*handler)(const PkError *)) {
  kernel_Session().errorHandler = handler;
  return kPkOk;
}

std::int32_t PK_ERROR_ask_last(PkError *error) {
  if (!error) return Report(kPkBadArgument);
  *error = {kernel_Session().lastCode, kernel_Session().lastReason.c_str()};
  return kPkOk;
}

std::int32_t PK_ERROR_explain(const char *reason) {
  // A null reason becomes an empty one, which kernel_Explain treats as none given.
  kernel_Explain(reason ? reason : "");
  return kPkOk;
}
