// The batch: a control file names a whole job, and the document does it without a user.
//
//   [Job]
//   PartFileName  := bracket.qxp
//   PostProcessor := IsoMill-mm
//   GenerateAll   := YES
//   PostAll       := YES
//   SaveFileName  := done/bracket.qxp
//
// Settings: any key of the settings replaces that setting for this run. Without an OutputFolder the program goes beside
// the control file. PostOutputFile may be a path, from that folder on, and have an extension.
//
// Steps: whatever their order in the file, they are done in this one: PartFileName, KnowledgeBaseName, ToolLibraryName,
// RegionsFileName, RegionAssociationFileName (with RegionAssociationDelete), GenerateAll, PostAll, SaveToFile (with
// SaveFileName). Each prints "KEY: done" or "KEY: failed: why", PostAll also the program's path. The first that fails
// ends the batch.
//
// Paths: a relative path starts at the control file. Folders that are missing are made.
//
// Refusals: no step is done when a known key lacks its ":=" or has an impossible value. Nor is any when a result would
// replace the other result or something that the job reads; only a part file may replace a part file.
#pragma once

#include <cstdio>
#include <string>

class CLumDoc;

// How a batch ended. The values are the program's exit codes.
enum class BatchResult : int { Done = 0, StepFailed = 1, BadControlFile = 2 };

struct BatchConsole {
  std::FILE *out = stdout;
  std::FILE *errors = stderr;
};

// Messages go through the host table as ever.
BatchResult RunControlFile(const std::string &path, CLumDoc &doc, const BatchConsole &console = {});

// Makes SIGINT and SIGTERM cancel the batch, and end the process with 1 if that has not happened within a second. A
// write that the system refuses then fails, and raises no signal. Call this in a process that only runs a batch, once
// its host table is filled.
void batch_WatchSignals();
