#include "CmdTargets/files/DrawnDirections.h"

#include <ranges>
#include <span>

#include "CmdTargets/files/SheetFrames.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/regions/TraceEnclosure.h"

namespace {

constexpr PerUnit<double> kGapOfClosed{0.00004, 0.001};
// Copies on several layers, and the heights of one sheet, differ by less.
constexpr PerUnit<double> kSamePlace{0.002, 0.05};

constexpr int kNone = -1;

struct Outline {
  Trace *curve = nullptr;
  BoundingBox box;
  double size = 0;      // larger than that of those in it
  int around = kNone;   // the smallest one that holds it
  bool isCopy = false;  // of that one
  int depth = 0;
};
using Outlines = std::vector<Outline>;

void Direct(Orientation wanted, Trace &curve) {
  if (trace_GetOrientation(curve) != wanted) ring_Reverse(curve);
}

Outlines LevelOutlinesOf(const TraceList &curves, double near) {
  Outlines outlines;
  for (const TraceListNode &node : curves) {
    double area = 0;
    if (trace_GetArea(*node.trace, area) != Status::Ok || trace_GetOrientation(*node.trace) == Orientation::None) {
      continue;
    }
    const BoundingBox box = trace_GetTightBox(*node.trace);
    const Vec3 size = bbox_Size(box);
    if (size.z <= near) outlines.push_back({node.trace.get(), box, area + size.x * size.y});
  }
  return outlines;
}

BoundingBox Reach(const Outline &outline, double near) {
  BoundingBox box = outline.box;
  bbox_ExpandBy(box, near);
  return box;
}

bool LiesOn(const Outline &outline, const Outline &other, double near) {
  return bbox_Contains2D(outline.box, Reach(other, near)) &&
         TraceEnclosure(*other.curve, near).Classify(*outline.curve) == Containment::OnBoundary;
}

// Most curves that cross another one have a point outside it, which is found much sooner than the crossings.
Containment Where(const Trace &curve, const TraceEnclosure &enclosure) {
  const auto isOutside = [&](const TracePoint &point) {
    return enclosure.Classify(point.position) == Containment::Outside;
  };
  return std::any_of(curve.begin(), curve.end(), isOutside) ? Containment::Outside : enclosure.Classify(curve);
}

void Surround(int outer, const std::vector<int> &found, double near, std::span<Outline> outlines) {
  if (found.empty()) return;
  const TraceEnclosure enclosure(*outlines[outer].curve, near);
  for (const int i : found) {
    const Containment where = Where(*outlines[i].curve, enclosure);
    if (where == Containment::Outside) continue;
    outlines[i].around = outer;
    outlines[i].isCopy = where == Containment::OnBoundary && LiesOn(outlines[outer], outlines[i], near);
  }
}

// From the smallest to the largest, each takes those in it that nothing is around yet. Only these are in the index.
void FindSurroundings(double near, std::span<Outline> outlines) {
  std::vector<BoundingBox> starts;
  for (const Outline &outline : outlines) {
    starts.push_back({trace_FirstPosition(*outline.curve), trace_FirstPosition(*outline.curve)});
  }
  BoxIndex loose(starts);
  for (int i = 0; i < std::ssize(outlines); ++i) loose.Replace(i, {});
  std::vector<int> found;
  for (int i = 0; i < std::ssize(outlines); ++i) {
    const BoundingBox reach = Reach(outlines[i], near);
    loose.FindOverlaps(reach, found);
    std::erase_if(found, [&](int inner) { return !bbox_Contains2D(outlines[inner].box, reach); });
    Surround(i, found, near, outlines);
    for (const int inner : found) {
      if (outlines[inner].around != kNone) loose.Replace(inner, {});
    }
    loose.Replace(i, starts[i]);
  }
}

// Of each circle a copy may stand here.
bool AreConcentric(const Trace &curve, const Trace &other, double near) {
  const std::optional<TraceCircle> circle = trace_FindCircle(curve), otherCircle = trace_FindCircle(other);
  return circle && otherCircle && DistanceXY(circle->centre, otherCircle->centre) <= 2 * near;
}

// A round opening round the same centre is a step of one hole, as a counterbore is.
bool IsOnOtherSide(const Outline &outline, const Outline &around, double near) {
  const bool isInOpening = around.depth % 2 != 0;
  return !outline.isCopy && !(isInOpening && AreConcentric(*outline.curve, *around.curve, near));
}

// All are at one height.
void DirectNest(double near, std::span<Outline> outlines) {
  std::ranges::stable_sort(outlines, {}, &Outline::size);
  FindSurroundings(near, outlines);
  for (Outline &outline : std::views::reverse(outlines)) {
    if (outline.around != kNone) {
      const Outline &around = outlines[outline.around];
      outline.depth = around.depth + IsOnOtherSide(outline, around, near);
    }
    Direct(outline.depth % 2 == 0 ? Orientation::CounterClockwise : Orientation::Clockwise, *outline.curve);
  }
}

void DirectByHeight(double near, Outlines outlines) {
  const auto heightOf = [](const Outline &outline) { return outline.box.min.z; };
  std::ranges::stable_sort(outlines, {}, heightOf);
  for (auto begin = outlines.begin(), end = begin; begin != outlines.end(); begin = end) {
    do {
      ++end;
    } while (end != outlines.end() && heightOf(*end) - heightOf(end[-1]) <= near);
    DirectNest(near, {begin, end});
  }
}

}  // namespace

void part_DirectDrawnCurves(const ImportAttributes &attributes, UnitMode units, TraceList &curves) {
  const double near = kSamePlace[units];
  trace_SnapClose3DTraceList(kGapOfClosed[units], curves);
  Outlines outlines = LevelOutlinesOf(curves, near);
  for (const Trace *frame : part_FindSheetFrames(curves, attributes, near)) {
    const auto found = std::ranges::find(outlines, frame, &Outline::curve);
    if (found == outlines.end()) continue;
    Direct(Orientation::CounterClockwise, *found->curve);
    outlines.erase(found);
  }
  DirectByHeight(near, std::move(outlines));
}
