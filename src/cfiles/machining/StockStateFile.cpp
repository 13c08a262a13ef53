/*
 * Ties a file on disk to its record: freeing or clearing the record removes the file, too.
 */
#include "cfiles/machining/StockStateFile.h"

#include "cfiles/base/util.h"

Owned<StockStateFile> StockStateFile_Create() { return MakeOwned<StockStateFile>(); }

// Accepts null. The file goes first because its path is in the record; the caller's pointer ends
// up null.
void StockStateFile_Free(StockStateFile *&state) {
  if (state) util_RemoveFile(state->path);
  delete std::exchange(state, nullptr);
}

bool stock_StateFileExists(const StockStateFile &state) { return state.valid && util_FileExists(state.path); }

void stock_ClearStateFile(StockStateFile &state) {
  util_RemoveFile(state.path);
  state.valid = state.clashed = false;
  state.id = 0;
}
