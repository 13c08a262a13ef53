// The drivers that finish inner corners, where the tool touches two faces at once. Both fail as path_Run and its steps
// do; NoToolpath for a part without such a corner.
//
//   ValleyLines.h  the search for them     ValleyChains.h  from its points to lines
#pragma once

#include "cfiles/strategies/PathRun.h"

// Makes one pass along each corner. FlatTool for a tool without a corner radius.
Status path_PencilTracing(const PathJob &job, ClsToolpath &toolpath);

// Clears the strips that a larger ball has left between its two contacts, and then the corners themselves. The job's
// projection must be built for that ball. It is rebuilt for the operation's own tool on the way.
Status path_ValleyReMachining(const PathJob &job, ClsToolpath &toolpath);
