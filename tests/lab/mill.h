// lab mill JOB.txt OUT...: computes a job (cfiles/strategies/job/MillJob.h) and writes it in as many forms as are asked
// for. A form is a function and one line that announces it, in any file of this folder:
//
//   const MillWriter kClWriter{".cls", WriteText};
//
// Of two endings that fit, the longer counts.
#pragma once

#include "cfiles/strategies/job/MillJob.h"
#include "lab/lab.h"

struct MillWriter {
  using Write = void (*)(MillJob &job, const std::string &path);
  // Runs before anything is written, and once however many forms name it.
  using Prepare = void (*)(MillJob &job);
  MillWriter(const char *ending, Write writeForm, Prepare prepareForm = nullptr);

  Write write;
  Prepare prepare;
};
