// MopDraft: an operation while it is being made, edited or regenerated. Changing a draft changes nothing in the part.
#pragma once

#include <functional>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/machining/MopSheetRequest.h"
#include "cfiles/machining/mop.h"

// Shows the sheet for an operation of this type, which edits the blocks. A modeless sheet answers Open and keeps a copy
// of the request, which is later handed to OnMopGenerate or OnMopSave. The blocks live as long as a copy of the request
// does.
using OperationSheet = std::function<SheetOutcome(MopType, MopBlocks &, const MopSheetRequest &)>;

struct MopDraft {
  MopRecord record;                // copies of the blocks; a toolpath once one is computed
  MopRecord *edited = nullptr;     // the operation of the ring that it stands for; null for a new one
  MopRecord *reference = nullptr;  // of a re-roughing: the operation whose leavings it cuts
  UnitMode units{};                // of its numbers
  OperationSheet sheet;            // none when it is regenerated
  std::vector<Remark> remarks;     // of its last computation
};
