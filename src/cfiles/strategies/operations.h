// The kinds of operation, a row each, and the one way from an operation to its toolpath.
//
//   Workpiece workpiece{.metric = true, .part = part.get()};
//   Owned<ClsToolpath> toolpath;
//   QX_TRY(operations_Compute(workpiece, operation, toolpath));
//
// Job.h has what a row hands to its driver. The drivers are in the subfolders: planar/ for 2.5 axes.
#pragma once

#include <span>
#include <string_view>

#include "cfiles/strategies/Job.h"

// A plain mill is any that cuts along its whole side, so no thread mill.
enum class ToolNeed { None, Any, Mill, PlainMill, Drill, Tap, Bore, ReverseBore };

struct OperationKind {
  MopType type;
  std::string_view key;   // one word, for files and probes
  std::string_view name;  // that of a new operation
  ToolNeed tool;
  Status (*compute)(Job &job);
};

std::span<const OperationKind> operations_Kinds();
// Null when there is none.
const OperationKind *operations_Find(MopType type);

bool operations_AcceptsTool(const OperationKind &kind, const ToolEntry *tool);

// Computes a new toolpath, header records included. BadArgument for a type without a row, a tool of another kind or a
// missing block; else the status of the driver.
Status operations_Compute(Workpiece &workpiece, const MopRecord &operation, Owned<ClsToolpath> &toolpath);
