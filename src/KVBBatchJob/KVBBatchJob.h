// The partner's job (*.prj): a parameter file (paramfile.h) that names a part, a stock, one tool, one horizontal
// roughing or pencil tracing, and its regions (aims_fsls_io.h). All is in millimetres. KVBBlocks.h reads the
// operation's keys.
#pragma once

#include "cfiles/contact/stock/stock.h"
#include "cfiles/machining/mop.h"
#include "cfiles/toolpath/tools/Tool.h"

inline constexpr Status kJobHasNoPart{-40}, kJobHasNoTool{-43}, kJobHasNoOperation{-45};

struct KVBBatchJob {
  Owned<Geom> part;
  TraceList regions;
  Owned<StockRecord> stock;         // null for a pencil tracing, and when the file describes none; it has no file yet
  Status stockStatus = Status::Ok;  // else why the stock that the file describes is missing; the job goes on without it
  Owned<ToolEntry> tool;
  Owned<MopRecord> operation;  // without a toolpath; it points to that tool and those regions
};

// kJobHasNoOperation also when its levels or its regions can't be read.
Status KVBBatchJob_Run(const std::string &path, KVBBatchJob &job);
