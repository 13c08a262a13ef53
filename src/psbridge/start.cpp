/*
 * Starts the kernel for the process: first the environment, then the callbacks for files, errors
 * and deltas, and last the session itself. The delta callbacks registered here all refuse.
 * Deleting the session's parts stands apart from this sequence.
 */
#include <clocale>
#include <cstdlib>
#include <string>

#include "cfiles/base/ErrorHook.h"
#include "psbridge/files/frustrum.h"
#include "psbridge/psbridge.h"

namespace {

constexpr int kRefused = 99;

// Takes arguments of any types, so that one template fits all six differently typed members of
// PkDelta.
template <class... Arguments>
int Refuse(Arguments...) {
  return kRefused;
}

Status Check(std::int32_t error) { return error == kPkOk ? Status::Ok : Status::KernelFailed; }

Status SetVariable(std::string assignment) {
  const std::size_t sign = assignment.find('=');
  // Splits at the first sign, so "A=b=c" sets A to "b=c". An assignment without a sign or without
  // a name fails.
  if (sign == assignment.npos || sign == 0) return Status::KernelFailed;
  const std::string name = assignment.substr(0, sign), value = assignment.substr(sign + 1);
  return setenv(name.c_str(), value.c_str(), 1) == 0 ? Status::Ok : Status::KernelFailed;
}

// The kernel needs neither rollback files nor places in a file for what it does here.
Status RegisterFiles() {
  PkFrustrum frustrum = fru_Callbacks();
  frustrum.abort = nullptr;
  frustrum.openRollback = nullptr;
  frustrum.seek = nullptr;
  frustrum.tell = nullptr;
  return Check(PK_SESSION_register_frustrum(&frustrum));
}

Status StartKernel(const char *journalKey) {
  PkStartOptions options;
  if (*journalKey) options.journal = journalKey;
  QX_TRY(Check(PK_SESSION_start(&options)));
  PkError pending{};
  QX_TRY(Check(PK_ERROR_ask_last(&pending)));
  // Even when the start itself returns kPkOk, an error that the kernel still holds makes it fail.
  return Check(pending.code);
}

Status Start(const char *assignment, const char *journalKey) {
  // Makes the C library read and write numbers with a decimal point, whatever the user's locale.
  // It holds for the whole process.
  std::setlocale(LC_NUMERIC, "C");
  QX_TRY(SetVariable(assignment));
  QX_TRY(RegisterFiles());
  QX_TRY(Check(PK_ERROR_register_callbacks([](const PkError *error) { return error->code; })));
  QX_TRY(Check(SE_RollbackFrustrumRegistration()));
  return StartKernel(journalKey);
}

}  // namespace

int PSIFInitFrustrum(const char *assignment, const char *journalKey) {
  const Status status = ErrorHook(status_Guard([&] { return Start(assignment, journalKey); }));
  return static_cast<int>(status == Status::Ok ? status : Status::KernelFailed);
}

// Both results are cleared first, so they are defined even if the query fails.
void PSIFDeleteParts(std::int32_t *count, KernelTag **parts) {
  *count = 0;
  *parts = nullptr;
  if (PK_SESSION_ask_parts(count, parts) != kPkOk || *count == 0) return;
  PK_ENTITY_delete(*count, *parts);
  PK_MEMORY_free(*parts);
}

int SE_RollbackFrustrumRegistration() {
  constexpr PkDelta kRefusing{Refuse, Refuse, Refuse, Refuse, Refuse, Refuse};
  return PK_DELTA_register_callbacks(&kRefusing);
}

int SW_RollbackFrustrumRegistration() { return SE_RollbackFrustrumRegistration(); }
