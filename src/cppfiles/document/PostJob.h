// PostJob: one run of QXPostC, which ends with either a good program under the output's name or the old one.
//
//   PostJob job(outputPath);
//   QX_TRY(job.LockFolder(whileWaiting));
//   QX_TRY(WriteCl(job.ClPath()));
//   QX_TRY(job.Start(definition, listing));
//   QX_TRY(job.Finish(complaint));
//
// A job that ends without Finish kills the process and brings the old program back.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "cfiles/base/files/ChildProcess.h"

class PostJob {
 public:
  explicit PostJob(std::string outputPath) : output(std::move(outputPath)) {}
  ~PostJob();

  const std::string &OutputPath() const { return output; }
  // The path of the CL text for QXPostC. All jobs in a folder use the same name, so only the holder of the lock may
  // write the file. It is deleted with the job.
  std::string ClPath() const;

  // Locks the output's folder, after waiting for other processes and jobs that post into it. Aborted when the user
  // cancels the wait; WriteFailed when there is no such folder.
  Status LockFolder(const std::function<void()> &whileWaiting);
  // CannotOpenFile without QXPostC.
  Status Start(const std::string &definition, bool withListing);
  // Whether Finish would return at once.
  bool HasEnded() const { return process.HasClosedOutput(); }

  // Waits for the end of QXPostC.
  // - Aborted: the user has cancelled the wait. The job runs on, and this may be called again.
  // - Interrupted: the process was killed.
  // - WriteFailed: it has made no good program, and its words are in `complaint`. A program with errors is kept as
  //   NAME.failed.
  Status Finish(std::string &complaint);
  // After Ok: what the user should know of the program, one fact each.
  std::vector<std::string> Notes() const;

 private:
  Status KeepOldProgram();
  void RestoreOldProgram();

  std::string output;
  std::string target, backup;  // the file behind the output's name, and its copy while that is in danger
  int folderLock = -1;
  int processId = 0;
  bool outputInDoubt = false;
  std::string console;
  ChildProcess process;
};
