#include "cfiles/machining/StockStateFile.h"

#include <cstdio>

#include "cfiles/base/util.h"

namespace {

// A scanner or indexer may hold a new file for a moment, hence the second try. A file that stays is only litter.
void RemoveFile(const std::string &path) {
  if (!path.empty() && std::remove(path.c_str()) != 0) std::remove(path.c_str());
}

}  // namespace

Owned<StockStateFile> StockStateFile_Create() { return MakeOwned<StockStateFile>(); }

void StockStateFile_Free(StockStateFile *&state) {
  if (state) RemoveFile(state->path);
  delete std::exchange(state, nullptr);
}

bool stock_StateFileExists(const StockStateFile &state) { return state.valid && util_FileExists(state.path); }

void stock_ClearStateFile(StockStateFile &state) {
  RemoveFile(state.path);
  state.valid = false;
  state.id = 0;
}
