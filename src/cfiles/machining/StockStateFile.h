// The simulated stock as it stood at some moment, kept in a temporary file: after an operation, or for undo.
// The file belongs to the record and goes with it, so the path is always one that this program chose.
#pragma once

#include <string>

#include "cfiles/base/containers/owned.h"
#include "cfiles/base/objectid.h"

struct StockStateFile;
// Deletes the file too.
void StockStateFile_Free(StockStateFile *&state);

struct StockStateFile {
  static constexpr auto kFree = &StockStateFile_Free;

  bool valid = false;  // a state was saved
  ObjectId id = 0;     // of the simulation that has saved it, or that had nothing to save
  std::string path;
  bool clashed = false;  // on the way there: the next operation may cut the marks away
};

Owned<StockStateFile> StockStateFile_Create();

// Whether a state was saved and its file is still there.
bool stock_StateFileExists(const StockStateFile &state);
// Deletes the file and forgets the state; the path stays for the next.
void stock_ClearStateFile(StockStateFile &state);
