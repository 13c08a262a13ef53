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

// Version 5. An operation that is read has no tool and no regions yet: look them up by `references`.
Status mop_WriteOp(OutputFile &file, Toolpaths toolpaths, const MopRecord &op, const MopReferences &references);
Status mop_ReadOp(InputFile &file, Toolpaths toolpaths, MopReferences &references, Owned<MopRecord> &op);

// With a filter, only operations of these types are kept.
using MopFilter = std::optional<std::span<const MopType>>;

// Reads a count and that many operations of versions 1 to 4; UnknownArchiveVersion for any other. `metric` chooses the
// defaults for values that these versions did not store. References that match nothing are dropped. If an operation
// can't be read, the ring gets the ones before it. Call mop_UpgradeParams for each operation afterwards.
Status mop_ReadOpList(double version, bool metric, InputFile &file, Toolpaths toolpaths, const ToolList &tools,
                      const TraceList &regions, OperationRing &ring, MopFilter filter = {});

// Converts the parameters of a milling operation of versions 1 to 4 to what they mean today. Call it only once for each
// operation: a second call would convert them again.
void mop_UpgradeParams(bool metric, MopRecord &op);
