// Passes as CL motion. Every writer appends to the toolpath, and where a pass does not start above or below the tool's
// last position it first puts a placeholder at the transfer height, for the linker (pathoutput.h).
//
// Arcs stay arcs, but for those too flat to have a circle. The time does not depend on what the toolpath holds already.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/contact/drop/TPOS.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/trace/regions/tracenest.h"

// The moves alone, from a GOTO to its start on: no marker, no link.
void passlink_WriteTraceMotion(const Trace &trace, ClsToolpath &toolpath);

// Writes a trace as a cut if it is the first or needs a link. A trace that starts above or below the tool's last
// position goes on under the marker in force.
void passlink_AppendTrace(double transferHeight, const Trace &trace, ClsToolpath &toolpath);

// Each under the marker of its pass code.
void passlink_WriteTracesWithLinks(double transferHeight, const TraceList &passes, ClsToolpath &toolpath);

// The same with the passes' cutter compensation, behind `marker` unless that is None. Passes without length are left
// out. With QRX_ZTRANS_FFACTOR between 0 and 100, the way to a pass above or below is marked as a Z translation.
void passlink_WritePassWithCutcom(MotionCode marker, double transferHeight, const List<TraceListHolder> &passLists,
                                  ClsToolpath &toolpath);
// The pass lists of every region, also of those inside islands.
void passlink_WritePassTree(MotionCode marker, const NestTree &regions, double transferHeight, ClsToolpath &toolpath);

// Switches the compensation off if the records after `since` have left it on: a pass's way out may have had no room.
void passlink_EndCompensation(const ClsRecord *since, ClsToolpath &toolpath);

// For engraving, where a node's boundary is a pass and its level: the boundaries and `passes` of each tree, from its
// higher end to its lower.
void passlink_WriteNestList(double transferHeight, const NestTree &nests, ClsToolpath &toolpath);

// A stream of tool positions, handed over in any portions. A run of invalid ones becomes a placeholder.
struct PositionStream {
  double transferHeight = 0;
  bool broken = true;  // set it to begin another pass
};
void passlink_WritePosition(const ToolPosition &position, PositionStream &stream, ClsToolpath &toolpath);
void passlink_WritePositions(const ElemArray<ToolPosition> &positions, PositionStream &stream, ClsToolpath &toolpath);
void passlink_WritePositionRing(const Ring<ToolPosition> &positions, PositionStream &stream, ClsToolpath &toolpath);
