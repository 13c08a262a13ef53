// The trace, the engine's curve: a chain of lines and arcs in space, kept as a ring of points.
//
//   P Q        a line from P to Q
//   P i Q      an arc from P through i to Q; i carries kPointArcInterior
//   P i j P    a full circle from P through i and j
//   P          alone: a point
//
// A trace has at least one point, and neither its first nor its last is an interior point. It is closed when its last
// point repeats its first. TraceElement.h reads it element by element, TraceMake.h builds one.
#pragma once

#include <cstdint>
#include <vector>

#include "cfiles/base/MotionCode.h"
#include "cfiles/base/containers/ring.h"
#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/objectid.h"

// The bits of TracePoint::flags. The others are free for callers, and are carried along.
inline constexpr std::uint32_t kPointClass1 = 0x01;  // from which of two sources a point came
inline constexpr std::uint32_t kPointClass2 = 0x02;
inline constexpr std::uint32_t kPointMark = 0x08;  // handed to the pass projector
inline constexpr std::uint32_t kPointArcInterior = 0x10;
inline constexpr std::uint32_t kPointSplit = 0x40;  // made where a trace was cut

struct TracePoint {
  std::uint32_t flags = 0;
  Vec3 position;
  std::uint64_t spare = 0;  // the strategies'
  Vec3 secondPosition;      // moves with the position: the contact point of a tool position
  Vec3 thirdPosition;       // moves with the position
  Vec3 vector;              // turns with the trace: the normal of a tool outline
  Vec3 furtherTriple;       // the strategies'; only scaled

  bool IsArcInterior() const { return flags & kPointArcInterior; }
};

using Trace = Ring<TracePoint>;
using TraceNode = RingNode<TracePoint>;

inline const Vec3 &trace_FirstPosition(const Trace &trace) { return trace.front().position; }
inline const Vec3 &trace_LastPosition(const Trace &trace) { return trace.back().position; }

// Unset in a new trace and in a copy.
inline MotionCode trace_GetMotionCode(const Trace &trace) { return static_cast<MotionCode>(trace.userWord); }
inline void trace_SetMotionCode(MotionCode code, Trace &trace) { trace.userWord = static_cast<std::int32_t>(code); }

// What the builders of passes note about a trace of a list.
struct TraceListData {
  ObjectId objectId = 0;         // of the head: tells caches that the list has changed
  Trace *linkedTrace = nullptr;  // borrowed: the boundary that a pass was taken from, say
  std::int32_t reserved[4] = {};
  MotionCode motionCode = MotionCode::Unset;  // of the pass
  std::int32_t mark = 0;                      // also the cutter compensation of a pass
};

struct TraceListNode : ListNode<TraceListNode>, TraceListData {
  Owned<Trace> trace;
};

// Owns its nodes, and they their traces: for (TraceListNode &node : list) Use(*node.trace);
using TraceList = List<TraceListNode>;

// An entry of a list of trace lists.
struct TraceListHolder : ListNode<TraceListHolder> {
  TraceList traces;
};

// Null for a null trace.
Owned<TraceListNode> trace_MakeListNode(Owned<Trace> trace);
// In a new node, which it returns; a null trace adds nothing.
TraceListNode *trace_AppendToList(Owned<Trace> trace, TraceList &list);
// Borrowed, in order.
std::vector<const Trace *> trace_TracesOf(const TraceList &list);

// For every routine that changes a whole list in place: gives its head a new object id.
void trace_MarkListChanged(TraceList &list);
// -1 when there is none above that.
ObjectId trace_GetMaxId(const TraceList &list);
// Of the traces, not of their nodes.
void trace_SetMotionCodeTraceList(MotionCode code, TraceList &list);

// To free early. Linked traces stay.
inline void trace_FreeTraceList(TraceList &list) { bslist_FreeAll(list); }
inline void trace_FreeTraceListHolder(Owned<TraceListHolder> &holder) { holder.reset(); }
inline void trace_FreeListOfTraceLists(List<TraceListHolder> &lists) { bslist_FreeAll(lists); }

// A place on a trace. It is good until a point of the trace is removed.
struct TraceLocation {
  const Trace *trace = nullptr;
  TraceNode *node = nullptr;  // where its element starts
  Vec3 point;
  double parameter = 0;  // 0 at the start of the element, 1 at its end
  int index = 0;         // of the element
};

// A crossing of two traces, or of one with itself.
struct TraceIntersection {
  std::int32_t tag = 1;
  TraceLocation a, b;
};

// Hands out the positions of a trace one by one, interior points too.
struct TracePointSource {
  const Trace *trace = nullptr;
  const TraceNode *current = nullptr;  // the next to be handed out; null after the last

  TracePointSource() = default;
  explicit TracePointSource(const Trace &source) : trace(&source), current(source.used.head) {}
};

// True with every point, then false.
bool trace_NextPoint(TracePointSource &source, Vec3 &point);
// True while another point follows: the last one comes together with false. `marked` is its kPointMark.
bool trace_NextPointWithMark(TracePointSource &source, Vec3 &point, bool &marked);
