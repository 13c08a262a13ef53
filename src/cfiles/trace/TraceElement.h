// A trace read as lines, arcs and circles.
//
//   for (const TraceElement &element : trace_Elements(trace)) {
//     const FittedCurve curve = trace_FitElement(element);  // once, for any number of questions
//   }
//
// An element points into its trace: writing through it edits the trace, which is only for those who may change it.
// Adding or removing points spoils the elements and cursors there.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/curves/FittedCurve.h"
#include "cfiles/trace/trace.h"

enum class ElementKind { None = 0, Point = 1, Line = 2, Arc = 3, Circle = 4 };

struct TraceElement {
  ElementKind kind = ElementKind::None;
  int index = 0;
  TraceNode *startNode = nullptr;
  TraceNode *endNode = nullptr;
  TracePoint *points[4] = {};  // the start, the interior points, the end; a point element has its point twice

  const Vec3 &Start() const { return startNode->data.position; }
  const Vec3 &End() const { return endNode->data.position; }
  const Vec3 &Position(int i) const { return points[i]->position; }
  bool IsCurved() const { return kind == ElementKind::Arc || kind == ElementKind::Circle; }
  ArcSpan Span() const { return kind == ElementKind::Circle ? ArcSpan::Circle : ArcSpan::Arc; }
};

// Walking. The cursor is null before the first call, and then stands where the next element begins (backwards: ends).
// Hand in the same element each time: its index is counted on. An arc that the trace leaves unfinished is left out.

bool trace_NextElement(const Trace &trace, TraceNode *&cursor, TraceElement &element);
// The elements themselves still run forwards. The first call counts them all.
bool trace_PrevElement(const Trace &trace, TraceNode *&cursor, TraceElement &element);

class TraceElements {
 public:
  struct End {};

  TraceElements(const Trace &walked, TraceNode *from) : trace(&walked), cursor(from) {
    element.index = -1;
    ++*this;
  }
  TraceElements begin() const { return *this; }
  End end() const { return {}; }
  const TraceElement &operator*() const { return element; }
  void operator++() { more = trace_NextElement(*trace, cursor, element); }
  bool operator==(End) const { return !more; }

 private:
  const Trace *trace;
  TraceNode *cursor;
  TraceElement element;
  bool more = false;
};

// For a range-for: all elements, or those from a node on, which are then counted from 0.
inline TraceElements trace_Elements(const Trace &trace, TraceNode *from = nullptr) { return {trace, from}; }

int trace_CountElements(const Trace &trace);
bool trace_HasArcs(const Trace &trace);

// The element that starts at the node, or holds it as an interior point; its index is 0. At the last node of a trace
// that is the line back to the first.
TraceElement trace_ElementAtNode(TraceNode *node);

// BadArgument when no element is that long.
Status trace_FirstElementAtLeast(double minLength, const Trace &trace, TraceElement &element);
Status trace_LastElementAtLeast(double minLength, const Trace &trace, TraceElement &element);
// The same without counting the elements, so in constant time; the index is 0, the kind None when there is none.
TraceElement trace_FindLastElement(double minLength, const Trace &trace);

// Whether only elements shorter than `minLength` lie between the two.
bool trace_IsNextElement(double minLength, const Trace &trace, const TraceElement &after,
                         const TraceElement &candidate);
bool trace_ElementsEqual(const TraceElement &a, const TraceElement &b);

// One element.

FittedCurve trace_FitElement(const TraceElement &element);
FittedCurveXY trace_FitElementXY(const TraceElement &element);

double trace_ElementLength(const TraceElement &element);
Vec3 trace_ElementMidpoint(const TraceElement &element);
// Empty for a point; that of an arc or circle is widened as by cvArc_BoxThrough3Points.
BoundingBox trace_ElementBox(const TraceElement &element);
// Those of the points at 0, 90, 180 and 270 degrees of its own frame that lie on an arc or circle.
ElemArray<Vec3> trace_ElementQuadrantPoints(const TraceElement &element);

// The same from the first three points of an arc or circle. AlgorithmFailed unless p2 is an interior point.
Status trace_ArcElementMidpoint(const TracePoint &p1, const TracePoint &p2, const TracePoint &p3, Vec3 &point);
Status trace_ArcQuadrantPoints(const TracePoint &p1, const TracePoint &p2, const TracePoint &p3,
                               ElemArray<Vec3> &points);

// What an element adds to the sums round a closed trace, seen from above; counter-clockwise counts positive. They are
// exact for arcs and circles, and hold for lines too.

// The sum is the area.
double trace_ArcAreaTerm(const TraceElement &element);
// The sum is twice the area.
double trace_ArcShoelaceTerm(const TraceElement &element);

// Of a fan from one apex. The centroid is moment / (3 area).
struct CentroidSums {
  double area = 0;  // twice the area
  Vec3 moment;
};
void trace_ArcCentroidTerms(const TraceElement &element, const Vec3 &apex, CentroidSums &sums);
