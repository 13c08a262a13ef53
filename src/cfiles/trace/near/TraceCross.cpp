/*
 * Finds the places where lines and arcs of traces meet in XY and turns them into records with a
 * height for each side. A pair of elements first has to pass a box test; then the full lines or
 * circles that carry them are intersected, and what lies too far beyond an end is dropped. The
 * search templates share this path and hand each crossing to a callback, which ends the search by
 * returning true or lets it run on by returning false. Crossings between traces are held as
 * pointers to measured elements, sorted by partner and only then written as records, so the
 * elements must outlive that step.
 */
#include "cfiles/trace/near/TraceCross.h"

#include <array>

#include "cfiles/curves/cvX.h"
#include "cfiles/trace/near/ElementIndex.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

using Records = ElemArray<TraceIntersection>;

// Largest distance in space, height included, at which trace_CollectCrossingsWithList takes two
// crossings with the same partner for one place.
constexpr double kSamePlace = 1e-7;

// Two elements.

bool IsBetween(double parameter, double low, double high) {
  return parameter > low - kCrossingWindow && parameter < high + kCrossingWindow;
}

bool IsInWindow(const Crossing &crossing) { return IsBetween(crossing.s, 0, 1) && IsBetween(crossing.t, 0, 1); }

// Also the places where lines would meet if they were longer, and arcs if they were whole circles.
Crossings IntersectCarriers(const FittedCurveXY &a, const FittedCurveXY &b) {
  if (a.straight && b.straight) {
    const SegmentCrossings found = cvX_IntersectSegments2D(a.start, a.end, b.start, b.end);
    return found.kind == SegmentRelation::Parallel ? Crossings{} : Crossings(found);
  }
  Crossings found = a.straight   ? cvX_IntersectSegmentCircle(a.start, a.end, b.arc.centre, b.arc.radius)
                    : b.straight ? cvX_IntersectSegmentCircle(b.start, b.end, a.arc.centre, a.arc.radius)
                                 : cvX_IntersectCircles(a.arc.centre, a.arc.radius, b.arc.centre, b.arc.radius);
  // Coinciding circles have no separate crossing points, so here the curves themselves, with their
  // ends, have to be compared.
  if (found.sameCircle) return cvX_IntersectCurves(a, b);
  for (Crossing &crossing : std::span(found.at, found.count)) {
    // The segment's parameter arrives in s even when the segment is `b`. So t must take it over
    // before the next line replaces s by the parameter on `a`; in the other order a line `b` would
    // get the parameter of the arc `a`.
    crossing.t = b.straight ? crossing.s : b.ParamOf(crossing.point);
    if (!a.straight) crossing.s = a.ParamOf(crossing.point);
  }
  if (found.count == 0 || std::ranges::any_of(found, IsInWindow)) return found;
  // At a grazing angle rounding slides the crossing of the whole circles off an end that does lie on the other curve.
  const Crossings touching = cvX_IntersectCurves(a, b);
  // If the curves don't touch either, the places beyond the ends are still returned:
  // trace_IntersectElements reports them in its further slots, and SearchPair drops them.
  return touching.count > 0 ? touching : found;
}

bool IsOnBoth(const Crossing &crossing) { return cv_IsInRange(crossing.s) && cv_IsInRange(crossing.t); }

// Those that lie on both elements come first.
Crossings IntersectInOrder(const MeasuredElement &a, const MeasuredElement &b) {
  Crossings found = IntersectCarriers(a.curve, b.curve);
  // Swapping is enough because only two crossings need an order. When both or neither lie on the
  // elements they stay as they were found.
  if (found.count == 2 && !IsOnBoth(found.at[0]) && IsOnBoth(found.at[1])) std::swap(found.at[0], found.at[1]);
  return found;
}

// Takes x and y from the crossing and only the height from the element, so both sides of a record
// agree in XY. The parameter is clamped first: on a line rising from 0 to 10, a crossing at
// 1.0000005 gets the height 10 and not a little more.
Vec3 OnElement(const Vec3 &point, const MeasuredElement &element, double parameter) {
  const FittedCurveXY &curve = element.curve;
  const double t = std::clamp(parameter, 0.0, 1.0);
  const bool level =
      curve.start.z == element.Position(1).z && curve.start.z == element.Position(curve.straight ? 1 : 2).z;
  // An arc whose three positions have one height can be treated like a line here, which saves
  // fitting it in space. Other arcs need that fit, because their height doesn't follow from the
  // two ends alone.
  const bool linear = curve.straight || level;
  return {point.x, point.y, linear ? std::lerp(curve.start.z, curve.end.z, t) : trace_FitElement(element).PointAt(t).z};
}

ElementCrossing WithHeights(const Crossing &crossing, const MeasuredElement &a, const MeasuredElement &b) {
  return {OnElement(crossing.point, a, crossing.s), OnElement(crossing.point, b, crossing.t), crossing.s, crossing.t};
}

// Compares only x and y, so elements far apart in height still count as near. Widening one of the
// boxes keeps pairs that miss each other by no more than rounding.
bool AreBoxesNear(const MeasuredElement &a, const MeasuredElement &b) {
  BoundingBox widened = b.box;
  bbox_ExpandBy(widened, kPointTolerance);
  return bbox_Overlaps2D(a.box, widened);
}

// Searches. Each calls stopAt(a, b, crossing) for one crossing after the other, and tells whether that said true.

template <class StopAt>
bool SearchPair(const MeasuredElement &a, const MeasuredElement &b, StopAt &&stopAt) {
  if (!AreBoxesNear(a, b)) return false;
  for (const Crossing &crossing : IntersectInOrder(a, b)) {
    // The window test is needed here because IntersectInOrder also returns places where only the
    // extended elements meet.
    if (IsInWindow(crossing) && stopAt(a, b, crossing)) return true;
  }
  return false;
}

// `elements` against those of the index from place `first` on.
template <class StopAt>
bool Search(std::span<const MeasuredElement> elements, const ElementIndex &index, int first, StopAt &&stopAt) {
  std::vector<int> candidates;
  for (const MeasuredElement &element : elements) {
    index.FindCandidates(element, first, candidates);
    for (const int place : candidates) {
      if (SearchPair(element, index.Elements()[place], stopAt)) return true;
    }
  }
  return false;
}

std::vector<MeasuredElement> Measure(const Trace &trace) { return trace_MeasureElements(std::array{&trace}); }

// Where elements follow each other they meet without crossing.
class Joints {
 public:
  // Shorter elements at the ends of the trace do not count as its first and last.
  Joints(double minEndLength, const std::vector<MeasuredElement> &elements) {
    // Keeps pointers into `elements`, so the vector must outlive this object and must not grow
    // meanwhile. Has also compares addresses, so it has to be given elements of this same vector,
    // not copies.
    for (const MeasuredElement &element : elements) {
      if (element.length < minEndLength) continue;
      if (!first) first = &element;
      last = &element;
    }
  }

  bool HasEnds() const { return first; }

  // `a` comes before `b` in the trace.
  bool Has(const MeasuredElement &a, const MeasuredElement &b, const Crossing &crossing) const {
    // The second case is the joint that closes a trace. There the last element comes before the
    // first, so the two change places: in a closed square, sides 0 and 3 meet at s = 0 and t = 1,
    // which IsJoint sees as the end of side 3 and the start of side 0.
    return (IsJoint(a, crossing.s, b, crossing.t) && trace_IsNextElement(kPointTolerance, *a.trace, a, b)) ||
           (&a == first && &b == last && IsJoint(b, crossing.t, a, crossing.s));
  }

 private:
  // Where a large arc leaves a short line almost tangentially, rounding moves the place where they touch along both. It
  // is then beyond the joint on one of them, so that one parameter is enough if the two really hang together.
  static bool IsJoint(const MeasuredElement &before, double s, const MeasuredElement &after, double t) {
    const bool atEnd = bs_IsEqualTol(s, 1, kCrossingWindow), atStart = bs_IsEqualTol(t, 0, kCrossingWindow);
    if (atEnd && atStart) return true;
    // The limit of 0.5 separates a joint that has slipped from an arc that comes back. With s = 1,
    // a crossing at t = 0.001 is still the joint if the ends meet, while one at t = 0.9 is a real
    // crossing.
    return ((atEnd && t < 0.5) || (atStart && s > 0.5)) && DistanceXY(before.End(), after.Start()) <= kPointTolerance;
  }

  const MeasuredElement *first = nullptr, *last = nullptr;
};

// Neighbouring lines can't cross, but an arc can come back to its neighbour.
bool CanCross(const MeasuredElement &earlier, const MeasuredElement &later) {
  // Relies on `earlier` having the lower index; with the two exchanged, lines further apart would
  // be ruled out as well.
  return later.index > earlier.index + 1 || earlier.kind == ElementKind::Arc || later.kind == ElementKind::Arc;
}

template <class StopAt>
bool SearchSelf(const Trace &trace, double minEndLength, StopAt &&stopAt) {
  const ElementIndex index(std::array{&trace});
  const std::vector<MeasuredElement> &elements = index.Elements();
  const Joints joints(minEndLength, elements);
  // Without an element of at least minEndLength there is nothing to search. The callers choose
  // different limits, so a trace made only of tiny elements can end here for one of them and not
  // for the other.
  if (!joints.HasEnds()) return false;
  const auto stopUnlessJoint = [&](const MeasuredElement &a, const MeasuredElement &b, const Crossing &crossing) {
    return !joints.Has(a, b, crossing) && stopAt(a, b, crossing);
  };
  std::vector<int> candidates;
  for (int place = 0; place < std::ssize(elements); ++place) {
    const MeasuredElement &element = elements[place];
    // Starting at the next place meets each pair once, never pairs an element with itself, and
    // keeps `a` before `b`, as Joints and CanCross require.
    index.FindCandidates(element, place + 1, candidates);
    for (const int other : candidates) {
      if (CanCross(element, elements[other]) && SearchPair(element, elements[other], stopUnlessJoint)) return true;
    }
  }
  return false;
}

// Ends a search at the first crossing, which turns it into a yes-or-no question.
bool AtOnce(const MeasuredElement &, const MeasuredElement &, const Crossing &) { return true; }

// Records.

TraceLocation Locate(const Vec3 &point, const MeasuredElement &element, double parameter) {
  // Only the height uses the clamped parameter. The location keeps the parameter as found, which
  // may lie slightly outside 0..1.
  return {element.trace, element.startNode, OnElement(point, element, parameter), parameter, element.index};
}

TraceLocation SnappedToEnds(const TraceLocation &location) {
  const TraceElement element = trace_ElementAtNode(location.node);
  const bool atStart = DistanceXY(location.point, element.Start()) <= kTouchTolerance;
  const bool atEnd = DistanceXY(location.point, element.End()) <= kTouchTolerance || bs_IsEqual(location.parameter, 1);
  // On a very short element, or one that returns to its start, both ends can be near the point,
  // and then the parameter decides. An end becomes the start of the next element: index 2 at
  // parameter 1 turns into index 3 at parameter 0, so that a corner has one location whichever
  // element reached it.
  if (atEnd && (!atStart || location.parameter > 0.5)) {
    return {location.trace, element.endNode, element.End(), 0, location.index + 1};
  }
  return atStart ? TraceLocation{location.trace, location.node, element.Start(), 0, location.index} : location;
}

// The elements of one trace against the index, partner by partner.
void AppendCrossings(std::span<const MeasuredElement> elements, const ElementIndex &index, int first,
                     Records &records) {
  struct Found {
    const MeasuredElement *a, *b;
    Crossing crossing;
  };
  std::vector<Found> found;
  Search(elements, index, first, [&](const MeasuredElement &a, const MeasuredElement &b, const Crossing &crossing) {
    found.push_back({&a, &b, crossing});
    return false;
  });
  // The search runs through the elements of side A, so the hits of several partners are mixed.
  // Sorting by partner must be stable to keep A's order within each: (a0, trace 1), (a0, trace 0),
  // (a1, trace 0) becomes (a0, trace 0), (a1, trace 0), (a0, trace 1).
  std::ranges::stable_sort(found, {}, [](const Found &f) { return f.b->traceNumber; });
  for (const auto &[a, b, crossing] : found) {
    trace_AddIntersection(Locate(crossing.point, *a, crossing.s), Locate(crossing.point, *b, crossing.t), records);
  }
}

// A trace but for a margin at both ends.
struct InnerPart {
  double margin;
  TraceElement first, last;

  Status Find(const Trace &trace) {
    QX_TRY(trace_FirstElementAtLeast(margin, trace, first));
    return trace_LastElementAtLeast(margin, trace, last);
  }

  bool Holds(const TraceElement &element, double parameter) const {
    if (trace_ElementsEqual(element, first)) return IsBetween(parameter, margin, 1);
    return IsBetween(parameter, 0, trace_ElementsEqual(element, last) ? 1 - margin : 1);
  }
};

}  // namespace

ElementCrossings trace_IntersectElements(const TraceElement &a, const TraceElement &b) {
  const auto isCurve = [](const TraceElement &e) { return e.kind == ElementKind::Line || e.IsCurved(); };
  if (!isCurve(a) || !isCurve(b)) return {};
  const MeasuredElement first(a), second(b);
  ElementCrossings result;
  int slot = 0;
  for (const Crossing &crossing : IntersectInOrder(first, second)) {
    // Every place found takes a slot, but only those on both elements are counted.
    // IntersectInOrder has put these first, so `count` also tells how many slots from the front
    // are real crossings.
    result.crossings[slot++] = WithHeights(crossing, first, second);
    result.count += IsOnBoth(crossing);
  }
  return result;
}

void trace_FindSelfIntersections(const Trace &trace, Records &records) {
  SearchSelf(trace, kPointTolerance, [&](const MeasuredElement &a, const MeasuredElement &b, const Crossing &crossing) {
    trace_AddSelfIntersection(Locate(crossing.point, a, crossing.s), Locate(crossing.point, b, crossing.t), records);
    return false;
  });
}

bool trace_HasSelfIntersection(const Trace &trace) { return SearchSelf(trace, kZeroTolerance, AtOnce); }

void trace_FindIntersections(const Trace &a, const Trace &b, Records &records) {
  // Both temporaries live until the end of this statement, past the last use of the element
  // pointers that AppendCrossings collects.
  AppendCrossings(Measure(a), ElementIndex(std::array{&b}), 0, records);
}

bool trace_Intersects(const Trace &a, const Trace &b) {
  return Search(Measure(a), ElementIndex(std::array{&b}), 0, AtOnce);
}

Status trace_CrossesAwayFromEnds(double margin, const Trace &a, const Trace &b, bool &crosses) {
  InnerPart innerA{margin}, innerB{margin};
  // With an empty trace there are no end elements to look for, and that is no error: the search
  // then has nothing to compare and `crosses` becomes false.
  if (!a.empty() && !b.empty()) {
    QX_TRY(innerA.Find(a));
    QX_TRY(innerB.Find(b));
  }
  crosses = Search(Measure(a), ElementIndex(std::array{&b}), 0,
                   [&](const MeasuredElement &onA, const MeasuredElement &onB, const Crossing &crossing) {
                     return innerA.Holds(onA, crossing.s) && innerB.Holds(onB, crossing.t);
                   });
  return Status::Ok;
}

void trace_CollectCrossingsWithList(const Trace &trace, const TraceList &list, Records &records) {
  if (list.empty()) return;
  std::vector<const Trace *> others = trace_TracesOf(list);
  // Removes the trace by its address, so a copy with the same geometry remains a partner.
  std::erase(others, &trace);
  Records all;
  CrossingIndex(others).FindIntersections(trace, all);

  array_Clear(records);
  // AppendCrossings leaves the records grouped by partner, so a change of b.trace is enough to
  // find the end of a group. Each group gets a fresh PointHash, and a place shared by two partners
  // is kept for both.
  for (const TraceIntersection *record = all.begin(); record != all.end();) {
    PointHash seen(kSamePlace, PointMatch::Distance);
    for (const Trace *partner = record->b.trace; record != all.end() && record->b.trace == partner; ++record) {
      if (seen.Find(record->a.point) == PointHash::kNone) array_Append(*record, records);
      // Dropped points are added too, so near points form a chain: of three along a line at 0,
      // 0.8e-7 and 1.6e-7 only the first is kept, although the third is further than kSamePlace
      // from it. Find has to come before Add, or each point would find itself.
      seen.Add(record->a.point);
    }
  }
}

CrossingIndex::CrossingIndex(const std::vector<const Trace *> &traces)
    : index(std::make_unique<ElementIndex>(traces)) {}
CrossingIndex::CrossingIndex(const TraceList &list) : CrossingIndex(trace_TracesOf(list)) {}
// This and the destructor are defaulted here, where ElementIndex is a complete type; the header
// only declares it, and unique_ptr can't delete it there. An object that has been moved from has
// no index left to search.
CrossingIndex::CrossingIndex(CrossingIndex &&) noexcept = default;
CrossingIndex::~CrossingIndex() = default;

void CrossingIndex::FindIntersections(const Trace &trace, Records &records) const {
  AppendCrossings(Measure(trace), *index, 0, records);
}

bool CrossingIndex::Intersects(const Trace &trace) const { return Search(Measure(trace), *index, 0, AtOnce); }

void CrossingIndex::FindMutualIntersections(Records &records) const {
  const std::span<const MeasuredElement> elements = index->Elements();
  for (int begin = 0, end = 0; begin < std::ssize(elements); begin = end) {
    while (end < std::ssize(elements) && elements[end].traceNumber == elements[begin].traceNumber) ++end;
    // Elements of one trace stand together, and partners are taken only from `end` on, so each
    // pair of traces is met once. With traces of 3, 2 and 4 elements the runs start at 0, 3 and 5,
    // and their partners at 3, 5 and 9, which leaves none for the last.
    AppendCrossings(elements.subspan(begin, end - begin), *index, end, records);
  }
}

void trace_AddSelfIntersection(const TraceLocation &a, const TraceLocation &b, Records &records) {
  array_Append({.a = a, .b = b}, records);
}

void trace_AddIntersection(const TraceLocation &a, const TraceLocation &b, Records &records) {
  array_Append({.a = SnappedToEnds(a), .b = SnappedToEnds(b)}, records);
}

int trace_CompareLocations(const TraceLocation &a, const TraceLocation &b) {
  if (a.index != b.index) return a.index < b.index ? -1 : 1;
  // The difference of the two tests is -1, 0 or 1. The traces themselves are not compared, so the
  // order means something only within one trace.
  return (a.parameter > b.parameter) - (a.parameter < b.parameter);
}
