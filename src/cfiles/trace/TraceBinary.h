// Traces inside the part file, whose `version` decides the layout:
//
//   trace   int32 count, then for each point: double x, y, z and, from version 4 on, uint32 flags
//   list    int32 count, then the traces
//
// The other fields of a point are not stored; before version 4 an arc comes back as two lines.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/trace/trace.h"

Status trace_WriteBinary(double version, OutputFile &file, const Trace &trace);

// A count of 0 or less leaves `trace` as it is. A z that stands for "none" (-DBL_MAX, not a number) is read as 0.
// ReadFailed when the file ends early or a coordinate is not finite otherwise.
Status trace_ReadBinary(double version, InputFile &file, Owned<Trace> &trace);

// Closes the traces whose ends miss each other by rounding only. A count of 0 or less leaves `list` as it is.
// A trace without points leaves a node without a trace, for operations name their regions by their places.
Status trace_ReadBinaryList(double version, InputFile &file, TraceList &list);
