// lab mill JOB.txt OUT.qxp: the job as a part file, for quarrix.
#include "CmdTargets/files/PartFile.h"
#include "CmdTargets/part/JobAsPart.h"
#include "lab/mill.h"

namespace {

void WritePart(MillJob &job, const std::string &path) {
  PartModel part;
  CopyJobIntoPart(job, part);
  OutputFile file;
  lab_Check(file.Open(path), path);
  lab_Check(partfile_WritePart(file, kWholePart, part), path);
  lab_Check(file.Commit(), path);
}

const MillWriter kPartWriter{".qxp", WritePart};

}  // namespace
