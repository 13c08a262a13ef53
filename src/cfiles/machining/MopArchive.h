// Operations in a part file. A record that is cut off, or whose counts the file can't hold, gives ReadFailed.
//
// Tools and regions are stored by reference. In the newest form the caller makes and resolves those references; the
// older forms name them by their place in the lists that the file holds before its operations.
#pragma once

#include <span>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/machining/mop.h"
#include "cfiles/toolpath/tools/Tool.h"

enum class Toolpaths { Without, With };

struct MopReferences {
  std::int32_t tool = -1;               // its place in the tool list; -1 for none
  std::vector<std::int32_t> regionIds;  // of the curves in the geometry database
};

// Version 5. The operation that is read has no tool and no regions yet.
Status mop_WriteOp(OutputFile &file, Toolpaths toolpaths, const MopRecord &op, const MopReferences &references);
Status mop_ReadOp(InputFile &file, Toolpaths toolpaths, MopReferences &references, Owned<MopRecord> &op);

// With a filter, only operations of these types are kept.
using MopFilter = std::optional<std::span<const MopType>>;

// Versions 1 to 4 (else UnknownArchiveVersion): a count and that many operations. `metric` chooses the defaults of what
// they did not store. A reference that matches nothing is dropped. Where one can't be read, the ring gets those before
// it. Each operation then needs mop_UpgradeParams.
Status mop_ReadOpList(double version, bool metric, InputFile &file, Toolpaths toolpaths, const ToolList &tools,
                      const TraceList &regions, OperationRing &ring, MopFilter filter = {});

// Turns the parameters of a milling operation of versions 1 to 4 into what they mean today. Only once.
void mop_UpgradeParams(bool metric, MopRecord &op);
