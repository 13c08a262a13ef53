// The batch: a control file names a whole job, and the document does it without a user.
//
//   [Job]
//   PartFileName  := bracket.qxp
//   PostProcessor := IsoMill-mm
//   GenerateAll   := YES
//   PostAll       := YES
//   SaveFileName  := done/bracket.qxp
//
// Any key of the settings replaces that setting for this run; without an OutputFolder the program lands beside the
// control file. PostOutputFile may be a path, from that folder on, and have an extension. The steps come in a fixed
// order, whatever the file's: PartFileName, KnowledgeBaseName, ToolLibraryName, RegionsFileName,
// RegionAssociationFileName (with RegionAssociationDelete), GenerateAll, PostAll, SaveToFile (with SaveFileName). Each
// prints "KEY: done" or "KEY: failed: why", PostAll also the program's path, and the first that fails ends the batch.
// Relative paths start at the control file; folders that are missing are made. No step is done when a result would
// replace the other one or what the job reads, unless it is a part file over a part file. Nor is any when
// a known key lacks its ":=" or has an impossible value.
#pragma once

#include <cstdio>
#include <string>

class CLumDoc;

// As the program's exit code.
enum class BatchResult : int { Done = 0, StepFailed = 1, BadControlFile = 2 };

struct BatchConsole {
  std::FILE *out = stdout;
  std::FILE *errors = stderr;
};

// Messages go through the host table as ever.
BatchResult RunControlFile(const std::string &path, CLumDoc &doc, const BatchConsole &console = {});

// For a process that only runs a batch, once its host table is filled: SIGINT and SIGTERM cancel the batch, and end the
// process with 1 if that has not happened within a second. A write that the system refuses fails, and raises no signal.
void batch_WatchSignals();
