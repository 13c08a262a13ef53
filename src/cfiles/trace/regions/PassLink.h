// Parallel passes over a region, linked along its boundaries into as few moves as the region allows.
//
//   PassPieces boundaryPieces, passPieces;
//   QX_TRY(tracegraph_ClipPassesByRegion(region, crossings, passes, boundaryPieces, passPieces));
//   tracegraph_LinkPassesZigzag(passPieces, boundaryPieces, chains);
//
// The passes must all run the same way and come in the order in which they lie side by side.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/trace/regions/tracenest.h"

// The pieces of each pass that has any; or those of the outer boundary, then of each island.
using PassPieces = ElemArray<TraceList>;

// Its traces are machined one after the other. The motion code of a node is Cut for a piece of a pass, and kMotionLink
// for a piece of boundary between two of them.
using PassChain = TraceListHolder;
inline constexpr MotionCode kMotionLink = MotionCode::Unnamed103;

// Uses up the passes. What is kept of them lies in the region or on its boundaries and is longer than
// Tolerance::General. The boundaries are cut wherever a pass meets them; where none does, there are no boundary pieces.
// `crossings` is work space. BadArgument without a pass.
Status tracegraph_ClipPassesByRegion(const NestNode &region, ElemArray<TraceIntersection> &crossings, TraceList &passes,
                                     PassPieces &boundaryPieces, PassPieces &passPieces);

// Whether the point at half its length is in the region or on a boundary; false when shorter than kPointTolerance.
bool tracegraph_IsMidpointInRegion(const Trace &trace, const RegionClassifier &region);

// Both append to the chains, and move the points there: the pieces that were used are left as empty traces.

// Every second pass runs backwards, and pieces of boundary lead from one to the next, so a chain has no gaps.
void tracegraph_LinkPassesZigzag(PassPieces &passPieces, PassPieces &boundaryPieces, List<PassChain> &chains);
// A chain is a run of neighbouring passes that all keep their direction, or are all reversed; nothing joins them.
void tracegraph_LinkPassesOneWay(bool reverseAll, PassPieces &passPieces, PassPieces &boundaryPieces,
                                 List<PassChain> &chains);
