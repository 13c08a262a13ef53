// MopDraft: an operation while it is being made, edited or regenerated. Nothing of the part changes with it.
#pragma once

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/machining/mop.h"

struct MopDraft {
  MopRecord record;                // copies of the blocks; a toolpath once one is computed
  MopRecord *edited = nullptr;     // the operation of the ring that it stands for; null for a new one
  MopRecord *reference = nullptr;  // of a re-roughing: the operation whose leavings it cuts
  UnitMode units{};                // of its numbers
};
