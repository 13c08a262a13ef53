// Curves and regions moved sideways, seen from above: arcs stay arcs, and no result comes nearer to any part of its
// curves than the distance. The geometry is that of VRONI/vor.h.
//
// A region, as a list, is closed traces with the region on their left: outer boundaries counter-clockwise, holes
// clockwise. The points of its border tell walls (kPointClass1), which limit the tool, from open sides (kPointClass2 at
// both ends of an element), beyond which there is no material. Results inherit the classes.
//
// All routines append to their last argument, and leave it as it was when they fail. To find nothing is no failure.
// They give BadArgument for a tolerance that is not above 0 and for a negative distance where none is allowed, and
// Aborted when the user cancels.
#pragma once

#include <optional>

#include "cfiles/trace/regions/tracenest.h"

struct MillToolRecord;

// Curves.

// Looking along the curve.
enum class OffsetSide { Right = 0, Left = 1 };

// The results run the curve's way, at its height, and end square to its ends. Pieces of an open curve come as they
// follow along it; closed ones longest first, each starting nearest to the curve's start.
Status traceoffset_OffsetTrace(OffsetSide side, double distance, double tolerance,
                               std::optional<double> simplifyTolerance, const Trace &trace, TraceList &list);
inline constexpr auto &traceoffset_OffsetOpenTrace = traceoffset_OffsetTrace;
// Each by itself. A trace that fails is passed over; only Aborted ends the call.
Status traceoffset_OffsetTraceList(OffsetSide side, double distance, double tolerance, const TraceList &traces,
                                   TraceList &list);

// Regions. The results are regions at the height of the first trace.

// Borrowed traces: trace_TracesOf(list), or {&trace}.
using Traces = std::vector<const Trace *>;

// What lies inside the boundaries, outside every island, and at least the distance from all of them; a negative
// distance makes the region grow. The boundaries are a region, or one trace of either sense. The islands may have
// either sense and may overlap each other and the boundaries.
Status traceoffset_OffsetRegion(double distance, double tolerance, const Traces &boundaries, const Traces &islands,
                                TraceList &list);
// The same for a node with its children, the islands.
Status traceoffset_OffsetRegion(double distance, double tolerance, const NestNode &region, TraceList &list);
// All points within the distance of the traces.
Status traceoffset_TubeOfTraces(double distance, double tolerance, const Traces &traces, TraceList &list);
// `a` without `b`. What is thinner than the tolerance disappears.
Status traceoffset_SubtractRegions(double tolerance, const TraceList &a, const TraceList &b, TraceList &list);

// Islands of either sense, grown by the distance: a region with walls all round.
Status traceoffset_GrowIslands(double distance, double tolerance, const Traces &islands, TraceList &list);
// The boundary grown by the margin, an open side, less those.
Status traceoffset_OffsetFace(double margin, double distance, double tolerance, const NestNode &region,
                              TraceList &list);
// Makes all of a border a wall (kPointClass1) or an open side (kPointClass2).
void traceoffset_SetClass(std::uint32_t pointClass, TraceList &list);

// The boundary moved inward, starting nearest to the point; null when it leaves no room.
Status TraceUncut_StartOnBoundaryOffset(double distance, const Vec3 &point, const Trace &boundary, Owned<Trace> &trace);

// Where the centre of a tool may go in a region.

enum class OffsetMode {
  Pocket = 0,  // it keeps clear of the boundary and the islands
  Face = 1,    // it keeps clear of the islands, and passes over the boundary, which becomes an open side
};

struct RegionOffset {
  OffsetMode mode = OffsetMode::Pocket;
  double levelZ = 0;  // of the tip; the tool is as wide as it is at the height of the region's boundary
  double tolerance = 0;
  double stock = 0;      // left on the walls
  double extension = 0;  // of a face: how far the tool goes on when it has left it
};

// The radius of the tool at the height of the curve's start, when its tip is at the level.
Status traceoffset_CutRadius(const MillToolRecord &tool, double levelZ, const Trace &curve, double &radius);

// A tenth of the tolerance less than the distance, so that a slot exactly as wide as the tool is still cut.
double traceoffset_SlotDistance(double distance, double tolerance);
// traceoffset_SubtractRegions, so finely that the room in such a slot stays.
Status traceoffset_SubtractKeepingSlots(double tolerance, const TraceList &a, const TraceList &b, TraceList &list);

// Appends the border, a region at the level, to the node's `passes`. `offsetDistance` is cut radius plus stock, for a
// face plus the extension.
Status traceoffset_OffsetRegionNode(const RegionOffset &offset, const MillToolRecord &tool, NestNode &region,
                                    double &offsetDistance);
// Moves the `passes` of all nodes, in the order of the tree.
void traceoffset_TakeOffsets(NestTree &tree, TraceList &list);
