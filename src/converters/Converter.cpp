/*
 * Carries a document from the command line to a mesh archive. JobOf checks the arguments, and
 * Convert starts the kernel, lets the program's own receive function load the parts, facets their
 * bodies and writes the result. The first failure ends the chain as a Status, which converter_Main
 * turns into a message and an exit code.
 */
#include "converters/Converter.h"

#include <cstdio>
#include <filesystem>
#include <optional>

#include "Interfaces/ParaInt.h"
#include "cfiles/base/ErrorHook.h"
#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/GeomArchive.h"
#include "psbridge/psbridge.h"

namespace {

struct Job {
  std::string document;
  bool metric = true;
  double tolerance = 0;
  std::string archive;
};

std::optional<Job> JobOf(int argc, char **argv) {
  // Words after the fourth argument are ignored.
  if (argc < 5) return {};
  const std::optional<double> units = text_ParseDouble(argv[2]), tolerance = text_ParseDouble(argv[3]);
  if (!units || !tolerance || *tolerance <= 0) return {};
  // The units are cut to a whole number before the test, so 0.5 also means inches.
  return Job{argv[1], static_cast<int>(*units) != 0, *tolerance, argv[4]};
}

// The schema is sought beside the program itself, whatever the working directory: /a/b/prog gives
// /a/b/Schema. Should the link be unreadable, the path is empty and "Schema" becomes relative.
Status StartKernel(const std::string &journalName) {
  std::error_code ignored;
  const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", ignored);
  const std::string schema = "P_SCHEMA=" + (program.parent_path() / "Schema").string();
  std::string journal;
  if (!journalName.empty()) {
    QX_TRY(tempdir_ProcessFolder(journal));
    journal += journalName;
  }
  return Status{PSIFInitFrustrum(schema.c_str(), journal.c_str())};
}

Status MakeMeshes(const Job &job, ReceiveDocument receive, Owned<Geom> &geom, int &sheetsLeftOut) {
  std::vector<KernelTag> parts, bodies;
  QX_TRY(receive(job.document, parts));
  QX_TRY(ParaInt_BodiesOf(parts, bodies));
  // Done before the faceting, so that no time goes into sheets that are left out.
  QX_TRY(ParaInt_LeaveOutSheets(bodies, sheetsLeftOut));
  QX_TRY(ParaInt_FacetBodies(job.metric, job.document, job.tolerance, bodies, geom));
  return geom && !geom->meshes.empty() ? Status::Ok : Status::NoValidData;
}

Status WriteArchive(const std::string &path, const Geom &geom) {
  OutputFile file;
  QX_TRY(file.Open(path));
  QX_TRY(GeomArchive_Write(kConverterArchiveVersion, file, &geom));
  return file.Commit();
}

Status Convert(const Job &job, const std::string &journalName, ReceiveDocument receive) {
  // Opened only as a test, so a missing document fails before the kernel is started.
  QX_TRY(InputFile().Open(job.document));
  // Writing the archive would otherwise replace the document.
  if (file_IsSame(job.document, job.archive)) return Status::WriteFailed;
  QX_TRY(StartKernel(journalName));
  Owned<Geom> geom;
  int sheetsLeftOut = 0;
  QX_TRY(MakeMeshes(job, receive, geom, sheetsLeftOut));
  QX_TRY(WriteArchive(job.archive, *geom));
  // Printed last: a number on the standard output means that the archive is written.
  if (sheetsLeftOut > 0) std::printf("%d\n", sheetsLeftOut);
  return Status::Ok;
}

std::string ReasonOf(Status status) {
  if (status == Status::NoValidData) return kPkReasonNoBody;
  if (status == Status::ReadFailed) return "The file is damaged.";
  const std::string reason = status == Status::KernelFailed ? ParaInt_Reason() : "";
  return reason.empty() ? std::string(status_Message(status).text) : reason;
}

}  // namespace

int converter_Main(int argc, char **argv, const std::string &journalName, ReceiveDocument receive) {
  const std::optional<Job> job = JobOf(argc, argv);
  if (!job) {
    std::fprintf(stderr, "usage: %s DOCUMENT UNITS TOLERANCE ARCHIVE\n", argv[0]);
    return 1;
  }
  const Status status = ErrorHook(status_Guard([&] { return Convert(*job, journalName, receive); }));
  // Comes before the session is stopped, as ReasonOf may ask for the kernel's reason.
  if (status != Status::Ok) std::fprintf(stderr, "%s\n", ReasonOf(status).c_str());
  PK_SESSION_stop();
  return status == Status::Ok ? 0 : 1;
}
