// Everything that a sheet or dialog may store: the blocks of an operation, and the document's own records.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/machining/Machine.h"
#include "cfiles/machining/fields.h"

struct Blocks : MopBlocks {
  // The defaults of the type; the blocks that it lacks are zeros.
  explicit Blocks(MopType kind = MopType::HorizontalRoughing, bool metric = true);

  MopCutParams &cut() { return strategy->cut; }
  MopEntryExitParams &entry() { return strategy->entryExit; }
  bool Set(std::string_view assignment) { return SetField(assignment, *this); }
  // As ChangedFields, and then the names of the other records that differ. Ids don't count.
  std::string ChangesSince(const Blocks &before) const;

  MopType type;
  MopClearanceParams rotaryClearance;
  MachineRecord machine{.primaryAxis = kAxisX, .secondaryAxis = kAxisY};
  CoordFrame mcs;
  std::string name = "Pocket", partNumber = "%O1", comment;
};

template <class Block>
std::string BytesOf(const Block &block) {
  return {reinterpret_cast<const char *>(&block), sizeof block};
}
