// CRawPrinter: one job for a printer queue of the print server (CUPS), whose bytes reach the device unchanged.
//
// A mill must never run half a program. So the job is held in the queue until Close has delivered the last byte, and
// one that ends in any other way, by Abort or by the end of the object, is cancelled.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "cfiles/base/status.h"

struct PrinterQueue {
  std::string name, description;
  bool isDefault = false;
};

class CRawPrinter {
 public:
  CRawPrinter();
  ~CRawPrinter();

  static std::vector<PrinterQueue> Queues();

  // CannotOpenFile when there is no such queue, or no server; WriteFailed when it refuses the job.
  Status Open(const std::string &printerName, const std::string &documentName);
  // These two need an open job. While the server keeps them waiting they poll appsup_CheckAbort. After WriteFailed or
  // Aborted the job is gone.
  Status Write(std::string_view bytes);
  Status Close();
  void Abort();

  // The server's words for the last failure.
  const std::string &ErrorText() const { return errorText; }

 private:
  struct Job;
  Status Fail();

  std::unique_ptr<Job> job;
  std::string errorText;
};
