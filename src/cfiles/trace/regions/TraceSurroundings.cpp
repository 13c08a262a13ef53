/*
 * Finds for each closed, level curve the smallest other one that holds it, and judges single
 * curves by their gap, centre or box. Curves are first reduced to outlines, then sorted into runs
 * of one height, and within a run by size. Each outline in turn claims the smaller ones in it that
 * are still unclaimed, which makes the first claim the nearest one. The outlines refer to each
 * other by address, so their vector must keep its order once a run has been worked through.
 */
#include "cfiles/trace/regions/TraceSurroundings.h"

#include <algorithm>
#include <ranges>
#include <span>

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/regions/TraceEnclosure.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

struct Outline {
  const Trace *curve = nullptr;
  int number = 0;
  Orientation direction = Orientation::None;
  BoundingBox box;
  double size = 0;                  // larger than that of those in it
  // Points into the vector that holds this outline too, and is turned into a place by
  // trace_FindSurroundings.
  const Outline *around = nullptr;  // the smallest one that holds it
  bool isCopy = false;              // of that one
};

std::vector<Outline> LevelOutlinesOf(const std::vector<const Trace *> &curves, double near) {
  std::vector<Outline> outlines;
  for (int i = 0; i < std::ssize(curves); ++i) {
    double area = 0;
    if (trace_GetArea(*curves[i], area) != Status::Ok) continue;
    const Orientation direction = trace_GetOrientation(*curves[i]);
    if (direction == Orientation::None) continue;
    const BoundingBox box = trace_GetTightBox(*curves[i]);
    const Vec3 size = bbox_Size(box);
    // Neither the area nor the box of a curve exceeds that of one around it, but for the
    // tolerance, so their sum sorts them: a square of side 2 has 4 + 4 = 8, one of side 3 round it
    // 9 + 9 = 18.
    if (size.z <= near) outlines.push_back({curves[i], i, direction, box, area + size.x * size.y});
  }
  return outlines;
}

BoundingBox Reach(const Outline &outline, double near) {
  BoundingBox box = outline.box;
  bbox_ExpandBy(box, near);
  return box;
}

// Most curves that cross another one have a point outside it, which is found much sooner than the crossings.
Containment Where(const Trace &curve, const TraceEnclosure &enclosure) {
  const auto isOutside = [&](const TracePoint &point) {
    return enclosure.Classify(point.position) == Containment::Outside;
  };
  // With all corners inside, a line or arc between them may still leave a hollow outline, so only
  // the full test can tell that a curve is held.
  return std::any_of(curve.begin(), curve.end(), isOutside) ? Containment::Outside : enclosure.Classify(curve);
}

void Surround(const Outline &outer, const std::vector<int> &found, double near, std::span<Outline> outlines) {
  // Spares building the enclosure, which measures the outer curve, when there is nothing to test.
  if (found.empty()) return;
  const TraceEnclosure enclosure(*outer.curve, near);
  for (const int i : found) {
    Outline &inner = outlines[i];
    const Containment where = Where(*inner.curve, enclosure);
    // It stays unclaimed, and a larger outline may take it later.
    if (where == Containment::Outside) continue;
    inner.around = &outer;
    // Lying on the outer curve is not enough for a copy: one lobe of a figure eight does so too,
    // but the other lobe has no match in it. The test for twins looks both ways.
    inner.isCopy = where == Containment::OnBoundary && trace_AreTwins(near, *inner.curve, *outer.curve);
  }
}

// From the smallest to the largest, each takes those in it that nothing is around yet. Only these are in the index.
// All are at one height.
void SurroundEach(double near, std::span<Outline> outlines) {
  // A single point stands for each outline, as what lies in another has its first point there too.
  std::vector<BoundingBox> starts;
  for (const Outline &outline : outlines) {
    starts.push_back({trace_FirstPosition(*outline.curve), trace_FirstPosition(*outline.curve)});
  }
  BoxIndex loose(starts);
  // Emptied at once, and filled as the outlines have had their turn. So a search finds smaller
  // ones, or equal ones that came earlier, and never the outline itself.
  for (int i = 0; i < std::ssize(outlines); ++i) loose.Replace(i, {});
  std::vector<int> found;
  for (int i = 0; i < std::ssize(outlines); ++i) {
    const BoundingBox reach = Reach(outlines[i], near);
    loose.FindOverlaps(reach, found);
    std::erase_if(found, [&](int inner) { return !bbox_Contains2D(outlines[inner].box, reach); });
    Surround(outlines[i], found, near, outlines);
    // Claimed outlines leave the index. Of nested squares with sides 1, 2 and 3, the second claims
    // the first, and the third then finds only the second.
    for (const int inner : found) {
      if (outlines[inner].around) loose.Replace(inner, {});
    }
    loose.Replace(i, starts[i]);
  }
}

void SurroundByHeight(double near, std::vector<Outline> &outlines) {
  const auto heightOf = [](const Outline &outline) { return outline.box.min.z; };
  std::ranges::stable_sort(outlines, {}, heightOf);
  for (auto begin = outlines.begin(), end = begin; begin != outlines.end(); begin = end) {
    do {
      // The first step is taken without a test, so a run has at least one outline and `end[-1]`
      // exists. Each height is compared with the one before: with 0.05 allowed, 0, 0.04 and 0.08
      // make one run.
      ++end;
    } while (end != outlines.end() && heightOf(*end) - heightOf(end[-1]) <= near);
    // Must come before SurroundEach, which stores addresses in this run. Equal sizes keep their
    // order, so of two exact copies at one height the later given holds the earlier.
    std::stable_sort(begin, end, [](const Outline &a, const Outline &b) { return a.size < b.size; });
    SurroundEach(near, {begin, end});
  }
}

}  // namespace

std::vector<SurroundedCurve> trace_FindSurroundings(const std::vector<const Trace *> &curves) {
  const double near = trace_MostBetweenCopies();
  std::vector<Outline> outlines = LevelOutlinesOf(curves, near);
  SurroundByHeight(near, outlines);
  std::vector<SurroundedCurve> surrounded;
  for (const Outline &outline : std::views::reverse(outlines)) {
    // Reversing puts the holder before what it holds. Of three outlines the last gets place 0, and
    // one at index 0 that it holds gets place 2 with `around` = 2 - 2 = 0.
    const int around = outline.around ? static_cast<int>(&outlines.back() - outline.around) : -1;
    surrounded.push_back({outline.number, around, outline.isCopy, outline.direction, trace_FindCircle(*outline.curve)});
  }
  return surrounded;
}

std::vector<SurroundedCurve> trace_FindSurroundingsFromAbove(const std::vector<const Trace *> &curves) {
  TraceList level;
  for (const Trace *curve : curves) trace_AppendToList(trace_Copy(*curve), level);
  trace_SetZTraceList(0, level);
  // The copies are in the order of `curves`, so the numbers fit those too. The results hold no
  // pointers and may outlive the copies.
  return trace_FindSurroundings(trace_TracesOf(level));
}

bool trace_HasSmallGap(const Trace &curve) {
  constexpr double kWidest = 0.02;
  if (trace_IsClosed(curve)) return false;
  const double gap = trace_GetGap(curve), length = trace_GetLength(curve);
  // For a length of 100 the gap may be 2, and the area must then reach 200. A U with sides of 49
  // and a base of 2 has only 98, and fails.
  if (gap > kWidest * length) return false;
  const Owned<Trace> closed = trace_Copy(curve);
  trace_CloseXY(*closed);
  double area = 0;  // a slim U, and a line there and back, are only as wide as their gap
  return trace_GetArea(*closed, area) == Status::Ok && area >= gap * length;
}

bool trace_AreConcentric(const std::optional<TraceCircle> &circle, const std::optional<TraceCircle> &other) {
  // Twice the distance, since both circles may have been measured on a copy that is off.
  return circle && other && DistanceXY(circle->centre, other->centre) <= 2 * trace_MostBetweenCopies();
}

bool trace_FillsBox(const Trace &curve) {
  constexpr double kRounding = 1e-5;
  const Vec3 size = bbox_Size(trace_GetTightBox(curve));
  double area = 0;
  // Only a rectangle along the axes fills its own box. One of 100 by 50 needs an area of 4999.95
  // out of 5000.
  return trace_GetArea(curve, area) == Status::Ok && area >= (1 - kRounding) * size.x * size.y;
}
