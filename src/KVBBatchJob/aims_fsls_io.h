// The partner's binary path file, in either byte order: a header of 28 bytes, then records of
//
//   int32 (unused), int32 type, doubles as the type has them, two int32 (unused)
//
// up to the type -2 or the end of the file. Type 0 begins a boundary, 2 is a line, 3 an arc, and any other ends it.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/trace/trace.h"

// The boundaries that were ended, with their arcs stroked. BadFileFormat for another kind of file or a number that is
// not finite; Degenerate for an arc that can't be built; NoValidData when none was ended of those that were begun.
Status aims_fsls_io_ReadBoundaries(InputFile &file, double arcTolerance, TraceList &boundaries);
