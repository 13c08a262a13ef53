// Joining the open traces of a list whose ends meet. Ends meet when they are nearer than the tolerance; a gap between
// them becomes a line. Of equally near partners the earliest in the list wins. All give BadArgument for an empty list.
#pragma once

#include "cfiles/trace/trace.h"

// Each trace in turn takes up the later traces that meet either of its ends (3D), nearest first, reversing them where
// needed; it keeps its own direction and node. A trace whose own ends are within the tolerance takes no part.
Status trace_JoinTracesInList(double tolerance, TraceList &list);

// Each open trace in turn takes up the trace that starts nearest to its end (XY), again and again. None is reversed.
Status trace_ChainTracesByNearestStart(double tolerance, TraceList &list);

// Joins the trace of `node` to the open traces of the list that end at its start and start at its end (3D). If there
// is such a trace, `node` is used up and null afterwards.
Status trace_MergeIntoList(double tolerance, Owned<TraceListNode> &node, TraceList &list);
