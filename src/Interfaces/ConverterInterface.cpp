/*
 * Has another program turn a document into a mesh archive, and reads that archive back.
 * ConverterInterface_ReadFile chooses the archive's path, Run starts the program and tidies up
 * after a failure, and Await gathers the output and the exit code. The one output string serves
 * twice: it holds the reason after a failure, and the number of sheets left out after a success.
 */
#include "Interfaces/ConverterInterface.h"

#include <filesystem>

#include "cfiles/base/files/ChildProcess.h"
#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/GeomArchive.h"

namespace {

Status Await(ChildProcess &converter, std::string &output) {
  int exitCode = 0;
  // Read before waiting: a program that has filled its pipe stands still until someone empties it,
  // and Wait would never return.
  QX_TRY(converter.ReadToEnd(output));
  QX_TRY(converter.Wait(exitCode));
  return exitCode == 0 ? Status::Ok : Status::TranslationFailed;
}

// Gives its output, and leaves nothing else of a program that had to be killed.
Status Run(const std::vector<std::string> &command, const std::string &archive, std::string &output) {
  ChildProcess converter;
  if (converter.Start(command, ChildErrors::WithOutput) != Status::Ok) {
    output = "The program " + std::filesystem::path(command.front()).filename().string() + " is missing.";
    return Status::TranslationFailed;
  }
  const int process = converter.ProcessId();
  const Status status = Await(converter, output);
  // Also the way of a program that ended by itself with a nonzero code.
  if (status != Status::Ok) {
    converter.Kill();
    file_RemoveLeftovers(archive, process);
    tempdir_RemoveDeadFolders();
  }
  return status;
}

}  // namespace

Status ConverterInterface_ReadFile(const char *program, const std::string &path, bool metric, double tolerance,
                                   ConvertedPart &converted) {
  std::string folder, output;
  QX_TRY(tempdir_ProcessFolder(folder));
  const TemporaryFile archive(folder + program + "Temp.qxp");
  const std::vector<std::string> command{process_ProgramPath(program), path, metric ? "1" : "0", text_Fixed(tolerance),
                                         archive.path};
  const Status status = Run(command, archive.path, output);
  if (status != Status::Ok) {
    converted.reason = MStr_Trimmed(output);
    return status;
  }
  InputFile file;
  if (file.Open(archive.path) != Status::Ok) return Status::TranslationFailed;
  // A program that prints nothing has left nothing out, so no number counts as 0.
  converted.sheetsLeftOut = text_ParseInt(MStr_Trimmed(output)).value_or(0);
  return GeomArchive_Read(kConverterArchiveVersion, file, converted.geom);
}
