// The two parameter blocks of a milling operation, reached by byte offset as the part file has them.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/machining/MopDefaults.h"

struct Blocks {
  MopCutParams cut = mop_CutDefaults(MopType::HorizontalRoughing, true);
  MopEntryExitParams entry = mop_EntryExitDefaults(MopType::HorizontalRoughing, true);

  // "cut 280 1" or "entry 384 0.5": the field at that offset says whether it takes a double or an int32.
  // False when no field there takes the value.
  bool Set(std::string_view assignment);
  // The assignments, separated by "; ", that would make these blocks of `before`. Bits count, not values.
  std::string ChangesSince(const Blocks &before) const;
};

template <class Block>
std::string BytesOf(const Block &block) {
  return {reinterpret_cast<const char *>(&block), sizeof block};
}
