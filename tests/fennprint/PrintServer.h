// A private print server in the test's folder, reached through CUPS_SERVER while it lives. Its queues are "mill", the
// default, "router", and "closed", which accepts no jobs. Their device is a folder: one file for each job.
#pragma once

#include <sys/types.h>

#include <string>
#include <vector>

class PrintServer {
 public:
  // `settings` are more lines for cupsd.conf.
  explicit PrintServer(const std::string &settings = "");
  ~PrintServer();

  void Stop();
  // While it is paused it neither reads nor answers.
  void Pause(bool paused) const;
  // How many jobs wait, are held or are being printed.
  int OpenJobs() const;
  // Waits until only `heldJobs` are open, then gives the bytes of every job that a queue's device got.
  std::vector<std::string> Delivered(const std::string &queue = "mill", int heldJobs = 0) const;

 private:
  std::string folder;
  pid_t process = 0;
};
