// Where traces cross or touch, seen from above.
//
// A crossing counts when it lies on both elements, or beyond an end by less than 1e-6 of the element's length. Elements
// that run along each other cross at the two ends of the shared piece. Each side of a record has the height of its own
// element. Records are appended in the order of the elements of trace A, then of those of trace B; they point into the
// traces and are good until one of these changes. The time grows with the elements and crossings, not with their pairs.
#pragma once

#include <memory>
#include <vector>

#include "cfiles/base/containers/array.h"
#include "cfiles/trace/TraceElement.h"

// Two elements.

struct ElementCrossing {
  Vec3 pointA, pointB;              // the same in XY
  double paramA = -1, paramB = -1;  // 0..1 on the element; -1 in a slot that is not used
};

// `count` crossings lie on both elements, and these come first. A further slot may hold a place where the elements
// would meet if they were longer.
struct ElementCrossings {
  ElementCrossing crossings[2];
  int count = 0;
};

ElementCrossings trace_IntersectElements(const TraceElement &a, const TraceElement &b);

// One trace. Joints of neighbouring elements, and that of a closed trace's ends, are no crossings.

void trace_FindSelfIntersections(const Trace &trace, ElemArray<TraceIntersection> &records);
bool trace_HasSelfIntersection(const Trace &trace);

// Two traces.

// A crossing through a corner is recorded once for each element that has the corner.
void trace_FindIntersections(const Trace &a, const Trace &b, ElemArray<TraceIntersection> &records);
bool trace_Intersects(const Trace &a, const Trace &b);

// Leaves out the first and the last `margin` (a parameter) of each trace's first and last element that is at least
// that long. BadArgument when a trace has no such element.
Status trace_CrossesAwayFromEnds(double margin, const Trace &a, const Trace &b, bool &crosses);

// Many traces.

// Replaces the records by the crossings with all other traces of the list, each place once for a pair of traces. An
// empty list leaves the records as they are.
void trace_CollectCrossingsWithList(const Trace &trace, const TraceList &list, ElemArray<TraceIntersection> &records);

// The elements of many traces, measured once. It appends the same records in the same order as
// trace_FindIntersections would for one pair of traces after the other. The traces must stay as they are meanwhile.
class CrossingIndex {
 public:
  explicit CrossingIndex(const std::vector<const Trace *> &traces);
  explicit CrossingIndex(const TraceList &list);
  CrossingIndex(CrossingIndex &&) noexcept;
  ~CrossingIndex();

  // `trace` (side A) with each trace of the index (side B).
  void FindIntersections(const Trace &trace, ElemArray<TraceIntersection> &records) const;
  bool Intersects(const Trace &trace) const;
  // Each trace of the index (side A) with each later one (side B).
  void FindMutualIntersections(ElemArray<TraceIntersection> &records) const;

 private:
  std::unique_ptr<class ElementIndex> index;
};

// Records.

// Appends the two locations as they are.
void trace_AddSelfIntersection(const TraceLocation &a, const TraceLocation &b, ElemArray<TraceIntersection> &records);
// A location within 1e-9 of an end of its element becomes that very point, at parameter 0 of the element that starts
// there; at the end of the trace that is the last node, with the index after the last.
void trace_AddIntersection(const TraceLocation &a, const TraceLocation &b, ElemArray<TraceIntersection> &records);

// By element index, then parameter: -1, 0 or 1, for array_Sort.
int trace_CompareLocations(const TraceLocation &a, const TraceLocation &b);
