// Until the batch is built, every control file is refused.
#include "cppfiles/document/ControlFile.h"

[[gnu::weak]] BatchResult RunControlFile(const std::string &, CLumDoc &, const BatchConsole &) {
  return BatchResult::BadControlFile;
}
[[gnu::weak]] void batch_WatchSignals() {}
