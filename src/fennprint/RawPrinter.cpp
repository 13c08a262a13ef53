/*
 * Delivers one document to a CUPS queue as a job that is created on hold and released only when
 * complete. Open creates the job, Write starts the document with the first bytes and goes on with
 * it, and Close finishes it and lets the job go. The member job stands for a held job on the
 * server: while it is set, that job still has to be released or cancelled. Failures of the server
 * after a job was asked for go through Fail, which keeps the reason and then cancels.
 */
#include "fennprint/RawPrinter.h"

#include <cups/cups.h>

#include <cerrno>
#include <cstring>

#include "cfiles/base/host/appsup.h"

namespace {

using Connection = std::unique_ptr<http_t, void (*)(http_t *)>;

// Gives up after ten seconds and then holds null, for which the pointer never calls httpClose.
Connection Connect() {
  constexpr int kBlocking = 1, kMillisecondsAllowed = 10000;
  return {httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), kBlocking, kMillisecondsAllowed,
                       nullptr),
          httpClose};
}

// For a server that doesn't answer: wait as long as the user likes, or so many seconds.
void WaitUntilCancelled(http_t *connection) {
  constexpr double kSecondsBetweenLooks = 0.04;
  // CUPS calls this whenever the connection has been silent for the interval; 0 makes it give up,
  // anything else makes it wait on.
  const http_timeout_cb_t goOn = [](http_t *, void *) -> int { return !appsup_CheckAbort(); };
  httpSetTimeout(connection, kSecondsBetweenLooks, goOn, nullptr);
}
void WaitAtMost(double seconds, http_t *connection) { httpSetTimeout(connection, seconds, nullptr, nullptr); }

// IPP has several kinds of success, and their codes come before those of the errors.
bool Succeeded(ipp_status_t status) { return status <= IPP_STATUS_OK_EVENTS_COMPLETE; }

bool HasQueue(http_t *connection, const std::string &printerName) {
  cups_dest_t *queue = cupsGetNamedDest(connection, printerName.c_str(), nullptr);
  if (queue) cupsFreeDests(1, queue);
  return queue != nullptr;
}

// The library reports a connection that broke as an internal error, often with the words "Success".
std::string WhatWentWrong(http_t *connection) {
  // A refusal by the server has useful words of its own. For a broken connection the HTTP status
  // is looked at instead.
  const bool refused = !Succeeded(cupsLastError()) && cupsLastError() != IPP_STATUS_ERROR_INTERNAL;
  if (refused || !connection) return cupsLastErrorString() ? cupsLastErrorString() : "";
  // The server may have answered before it hung up. A wait of 0 only looks whether something has
  // arrived, and httpUpdate reads it so that the status below is the latest.
  if (httpWait(connection, 0)) httpUpdate(connection);
  const http_status_t answer = httpGetStatus(connection);
  return answer >= HTTP_STATUS_BAD_REQUEST ? httpStatus(answer) : std::strerror(ECONNRESET);
}

int CreateHeldJob(http_t *connection, const std::string &printerName, const std::string &title) {
  cups_option_t *options = nullptr;
  // Each call may move the array and returns the new count, so both have to be carried on to the
  // next call and to the freeing.
  int count = cupsAddOption("job-hold-until", "indefinite", 0, &options);
  count = cupsAddOption("job-sheets", "none", count, &options);  // a mill would take a banner page for commands
  const int id = cupsCreateJob(connection, printerName.c_str(), title.c_str(), count, options);
  cupsFreeOptions(count, options);
  return id;
}

// Not to be cancelled: once the request is out, the machine may be running.
bool ReleaseJob(http_t *connection, int id) {
  constexpr double kSecondsAllowed = 60;
  // Replaces the waiting that polls for a cancel, which Open has set on this connection.
  WaitAtMost(kSecondsAllowed, connection);
  const std::string uri = "ipp://localhost/jobs/" + std::to_string(id);
  ipp_t *request = ippNewRequest(IPP_OP_RELEASE_JOB);
  ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "job-uri", nullptr, uri.c_str());
  ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
  // cupsDoRequest frees the request itself, so only its answer is left to delete; that may be
  // null, which ippDelete accepts.
  ippDelete(cupsDoRequest(connection, request, "/jobs/"));
  return Succeeded(cupsLastError());
}

// Should this fail, the job stays held and harms nobody.
void CancelJob(const std::string &printerName, int id) {
  constexpr double kSecondsAllowed = 5;
  // A connection of its own, because the job's may be broken or halfway through a document.
  const Connection connection = Connect();
  if (!connection) return;
  WaitAtMost(kSecondsAllowed, connection.get());
  cupsCancelJob2(connection.get(), printerName.c_str(), id, false);
}

// The server takes names of at most 255 bytes of whole characters; of a path the end says most.
std::string JobTitle(std::string name) {
  constexpr std::size_t kMaxBytes = 255;
  // A path of 300 bytes loses its first 45. If the cut falls inside a UTF-8 character, the loop
  // below drops the rest of that character.
  if (name.size() > kMaxBytes) name.erase(0, name.size() - kMaxBytes);
  while (!name.empty() && (name[0] & 0xC0) == 0x80) name.erase(0, 1);
  return name;
}

}  // namespace

struct CRawPrinter::Job {
  Connection connection;
  std::string printerName, title;
  int id = 0;
  bool hasDocument = false;
};

CRawPrinter::CRawPrinter() = default;
// Defined here because destroying the pointer needs the complete type Job.
CRawPrinter::~CRawPrinter() { Abort(); }

std::vector<PrinterQueue> CRawPrinter::Queues() {
  cups_dest_t *all = nullptr;
  const Connection connection = Connect();
  const int count = connection ? cupsGetDests2(connection.get(), &all) : 0;
  std::vector<PrinterQueue> queues;
  for (const cups_dest_t *queue = all; queue != all + count; ++queue) {
    const char *description = cupsGetOption("printer-info", queue->num_options, queue->options);
    // An instance is a saved set of options for a queue that is listed anyway, so it is left out.
    if (!queue->instance) queues.push_back({queue->name, description ? description : "", queue->is_default != 0});
  }
  cupsFreeDests(count, all);
  return queues;
}

Status CRawPrinter::Open(const std::string &printerName, const std::string &documentName) {
  Abort();
  Connection connection = Connect();
  if (!connection || !HasQueue(connection.get(), printerName)) return Status::CannotOpenFile;
  const std::string title = JobTitle(documentName);
  const int id = CreateHeldJob(connection.get(), printerName, title);
  // No job is set yet, so there is nothing to cancel and the reason comes from the library's last
  // error.
  if (id <= 0) return Fail();
  WaitUntilCancelled(connection.get());
  job = std::make_unique<Job>(Job{std::move(connection), printerName, title, id});
  return Status::Ok;
}

Status CRawPrinter::Write(std::string_view bytes) {
  constexpr int kLastDocument = 1;
  if (!job) return Status::BadFileHandle;
  if (bytes.empty()) return Status::Ok;
  http_t *connection = job->connection.get();
  // The document starts with the first bytes that aren't empty, so hasDocument also tells Close
  // whether there is anything to deliver.
  if (!job->hasDocument) {
    job->hasDocument = cupsStartDocument(connection, job->printerName.c_str(), job->id, job->title.c_str(),
                                         CUPS_FORMAT_RAW, kLastDocument) == HTTP_STATUS_CONTINUE;
  }
  const bool written =
      job->hasDocument && cupsWriteRequestData(connection, bytes.data(), bytes.size()) == HTTP_STATUS_CONTINUE;
  return written ? Status::Ok : Fail();
}

Status CRawPrinter::Close() {
  if (!job) return Status::BadFileHandle;
  if (job->hasDocument) {
    http_t *connection = job->connection.get();
    const bool complete = Succeeded(cupsFinishDocument(connection, job->printerName.c_str()));
    // The order matters: the document must be complete, then comes the last chance to cancel, and
    // only then is the job released.
    if (!complete || appsup_IsAbortRequested() || !ReleaseJob(connection, job->id)) return Fail();
    job.reset();
  }
  Abort();  // the server takes no empty document, and there is nothing to deliver
  return Status::Ok;
}

void CRawPrinter::Abort() {
  if (!job) return;
  job->connection.reset();  // it may be in the middle of the document
  CancelJob(job->printerName, job->id);
  job.reset();
}

Status CRawPrinter::Fail() {
  // The reason has to be read first, as Abort closes the connection that is asked for it.
  errorText = WhatWentWrong(job ? job->connection.get() : nullptr);
  Abort();
  // A cancel breaks the waiting and looks like a write error, so the request is checked to tell
  // them apart.
  return appsup_IsAbortRequested() ? Status::Aborted : Status::WriteFailed;
}
