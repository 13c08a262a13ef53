// A cut pattern for every region of a level's tree, and the ramp along a trace.
//
//   QX_TRY(tahcutpat_OffsetPattern(offset, tool, curveTree, offsetDistance));
//   traceoffset_TakeOffsets(curveTree, borders);  // then make their tree
//   QX_TRY(tahcutpat_ZigzagPattern(values, borderTree));
//
// All stop at the first region that fails; the passes of those before it stay.
#pragma once

#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/passes/patterns/PatternValues.h"

struct LineProjector;

// traceoffset_OffsetRegionNode; the regions inside islands are pockets. The distance is that of the last top-level one.
Status tahcutpat_OffsetPattern(const RegionOffset &offset, const MillToolRecord &tool, NestTree &tree,
                               double &offsetDistance);

// Each replaces the pass lists of the regions. A step-over below kPointTolerance makes no offsets, and is BadArgument
// for lines.

Status tahcutpat_ZigzagPattern(const PatternValues &values, NestTree &tree);
Status tahcutpat_HatchNode(const PatternValues &values, NestNode &region);
Status tahcutpat_FacingPattern(const PatternValues &values, NestTree &tree);
// All the steps of tracepocket.h. With `cleanup`, what is farther than `reach` from every pass gets a spur.
Status tahcutpat_LinkedPocketPattern(const PatternValues &values, double reach, NestTree &tree);
// Only the first step of tracepocket.h, which leaves the passes in the regions' `subTree`.
Status tahcutpat_PocketPattern(const PatternValues &values, NestTree &tree);

// Down to the trace's point nearest to `start`: round a closed trace the way it runs, to and fro on an open one. It is
// cut off at the ceiling. The angle is in radians, and the length measured along the slope. Arcs are followed within a
// tenth of the general tolerance. Null on a trace that would have to be run a thousand times: that is a plunge.
Owned<Trace> tahcutpat_RampAlongTrace(double ceiling, const Vec3 &start, const Trace &trace, double length,
                                      double angle);

// The flag word of the first point of a pass that may start earlier.
inline constexpr std::uint32_t kPointExtendable = 4;
// Moves that point back along the pass's direction, unless the projector, if any, finds the part in the way.
Status tahcutpat_ExtendFlaggedPasses(LineProjector *projector, double distance, NestNode &region);
