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
  MillWriter(const char *ending, Write write);
};
