// Region files (*.mrg): traces as text, in the part's unit.
//
//   VERSION 2.0
//   REGION START
//   0.000000,0.000000,0.000000
//   5.000000,5.000000,0.000000, 1      the interior point of an arc
//   10.000000,0.000000,0.000000
//   REGION END
//
// Older files have no version line and no arcs, and may say POLYLINE for REGION. Keywords are all upper or all lower
// case. Lines are written with LF and read with LF or CR LF; one that is neither a keyword nor a point is passed over.
#pragma once

#include <string>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/trace/trace.h"

// CannotOpenFile, or DiskFull when a write fails; the old file stays then.
Status trace_WriteRegionFile(const std::string &path, const TraceList &list);
Status trace_WriteRegionBlock(OutputFile &file, const Trace &trace);

// Appends a trace for each block, but only counts those whose positions are exactly those of a trace in the list.
//
// CannotOpenFile; ReadFailed for another version, a block that is cut or lacks its START or END, or a point that lacks
// a coordinate; BadFileFormat for a file that is not text, or a coordinate too large for a double. The blocks that were
// complete before a failure stay in the list.
Status trace_ReadRegionFile(const std::string &path, TraceList &list, int &duplicateCount);
Status trace_ReadRegionFile(InputFile &file, TraceList &list, int &duplicateCount);
