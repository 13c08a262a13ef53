/*
 * Turns an area of field nodes into a border of walls and open sides, then takes out of the passes
 * laid inside it whatever can't be cut there as it is. The search places each border point, and
 * the class flag on the points later sorts the elements of the loops into the two kinds of
 * stretch. One splitter then edits the pass lists under three tests: along an open side, too deep,
 * or risen above the border. The border has to be traced and its region filled with passes first,
 * and those edits use the region without asking whether it is null.
 */
#include "cfiles/strategies/roughing/RoughBorder.h"

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/trace/TraceMake.h"

namespace {

constexpr double kLongestCorner = 8;  // field steps of a region's boundary between two points of the border
// About 0.985: unit directions within 10 degrees of each other count as parallel, whichever way
// each of them points.
const double kParallelCosine = std::cos(10 * kRadiansPerDegree);

// Places border points between a free node and a blocked one. The rules of a trace are bound to
// this object by pointer, so it must live until that trace is done.
class BorderSearch {
 public:
  BorderSearch(RoughWork &roughWork, const FieldArea &area)
      : work(roughWork),
        run(roughWork.run),
        level(area.level),
        height(area.height),
        crossings(run.boundaries),
        boundaries(run.boundaries) {}

  // What blocks the node decides the point: the part gives one on its wall, a region one on its
  // edge. Where neither blocks, the material ends, and the free node itself becomes an open point.
  Status Find(MapNode free, MapNode blocked, std::optional<BorderPoint> &found) const {
    const Vec3 p = path_PlaceOf(free, height, work.part), q = path_PlaceOf(blocked, height, work.part);
    const bool meetsPart = work.part.Height(blocked) > path_FreeLimit(run, height);
    if (meetsPart) QX_TRY(work.walls->Find(level, free, blocked, found));
    if (!work.inRegions[work.part.IndexOf(blocked)]) {
      const Vec3 edge = EdgeOfRegions(p, q);
      // When both block, the nearer wins: with the region's edge 0.3 from the free node and the
      // part's wall 0.5, the edge is taken. Where the part blocks but yields no point, the edge
      // doesn't stand in for it.
      if (!meetsPart || (found && DistanceXY(p, edge) < DistanceXY(p, found->point))) found = BorderPoint{edge};
    } else if (!meetsPart) {
      found = BorderPoint{.point = p, .pointClass = kPointClass2, .onNode = true};
    }
    return Status::Ok;
  }

  // Where a region is the wall, the border gets its corners.
  void AddRegionCorners(Trace &loop) const {
    const auto isOnRegion = [](const TracePoint &point) {
      return point.flags & kPointClass1 && point.vector == Vec3{};
    };
    for (TraceNode *node = loop.used.head; bslist_Next(node, loop.used); node = node->next) {
      if (!isOnRegion(node->data) || !isOnRegion(node->next->data)) continue;
      for (const Vec3 &corner : CornersBetween(node->data.position, node->next->data.position)) {
        // Stepping onto the new corner keeps the corners in order, and lets the outer loop go on
        // at the old next point.
        node = ring_InsertAfter(node, loop, {.flags = kPointClass1, .position = corner});
      }
    }
  }

 private:
  Vec3 EdgeOfRegions(const Vec3 &inside, const Vec3 &outside) const {
    ElemArray<TraceIntersection> found;
    crossings.FindIntersections(*trace_MakeLineNode(inside, outside)->trace, found);
    // The line may cross boundaries more than once. The crossing nearest the free node counts, so
    // 0.2 is taken before 0.7.
    const auto first = std::ranges::min_element(found, {}, [](const TraceIntersection &at) { return at.a.parameter; });
    return first == found.end() ? inside : Lerp(inside, outside, first->a.parameter);
  }

  // The corners of the boundary between two places on it; none where the boundary goes a long way round, or comes near
  // the part.
  std::vector<Vec3> CornersBetween(const Vec3 &from, const Vec3 &to) const {
    const MeasuredElement *first = boundaries.NearestTo(from).element, *last = boundaries.NearestTo(to).element;
    if (!first || first->trace != last->trace) return {};
    const double step = work.part.cellSize;
    std::vector<Vec3> corners;
    double length = 0;
    // Follows the boundary in one direction only. Two places on the same element give no corners;
    // if `to` lies behind `from`, the walk goes the other way round and is left to the length
    // limit, which is 4 for a cell size of 0.5.
    for (const TraceNode *node = first->startNode; node != last->startNode; node = node->next) {
      const Vec3 corner = InXY(node->next->data.position) + kAxisZ * height;
      length += DistanceXY(corners.empty() ? from : corners.back(), corner);
      if (length > kLongestCorner * step) return {};
      if (path_HighestNear(corner, corner, step, work.part) > path_FreeLimit(run, height)) return {};
      corners.push_back(corner);
    }
    return corners;
  }

  RoughWork &work;
  PathRun &run;
  const int level;
  const double height;
  const CrossingIndex crossings;
  const CurveIndex boundaries;
};

// Copies the element to the end of the trace, which ends where it starts or is empty.
void AppendElement(const TraceElement &element, Trace &trace) {
  // Later elements start at the point that is already last, so A-B and B-C give A, B, C without a
  // double point.
  if (trace.empty()) ring_Append(trace, element.startNode->data);
  for (const TraceNode *node = element.startNode; node != element.endNode; node = node->next) {
    ring_Append(trace, node->next->data);
  }
}

void SortStretches(const Trace &loop, RoughBorder &border) {
  TraceList *current = nullptr;
  for (const TraceElement &element : trace_Elements(loop)) {
    // Both ends must be open points; an element with just one open end counts as a wall.
    const bool isOpen = element.startNode->data.flags & element.endNode->data.flags & kPointClass2;
    TraceList &stretches = isOpen ? border.openSides : border.walls;
    // A change of kind starts a new stretch, and so does each loop, as `current` is null at first.
    if (std::exchange(current, &stretches) != &stretches) trace_AppendToList(ring_Create<TracePoint>(), stretches);
    AppendElement(element, *bslist_GetLast(stretches)->trace);
  }
}

bool IsCut(const TraceListNode &pass) { return pass.motionCode == kPassCut || pass.motionCode == kPassWall; }

// Takes elements out of pass lists, which fall apart there.
class PassSplitter {
 public:
  explicit PassSplitter(std::function<bool(const TraceElement &)> isToGo) : goes(std::move(isToGo)) {}

  // Puts the kept lists in place of the given ones. A list of which no cut remains disappears, and
  // one split in the middle becomes two.
  void Split(List<TraceListHolder> &passLists) {
    for (TraceListHolder &list : passLists) Take(list.traces);
    passLists = std::move(kept);
  }

  TraceList taken;  // each stretch is a pass

 private:
  void Take(TraceList &passes) {
    while (!passes.empty()) {
      Owned<TraceListNode> pass = bslist_PopHead(passes);
      if (IsCut(*pass)) {
        TakeCut(*pass);
      } else {
        bslist_Append(std::move(pass), current);
      }
    }
    EndList();
  }

  // Elements that stay, stay, go, stay become a pass of two, a taken pass, and a pass of one in a
  // new list. Each piece keeps the motion code of its pass.
  void TakeCut(const TraceListNode &pass) {
    TraceList *into = nullptr;
    for (const TraceElement &element : trace_Elements(*pass.trace)) {
      // Also keeps elements without length from the tests: RunsAlong would divide by a count of
      // zero.
      if (trace_ElementLength(element) <= kZeroTolerance) continue;
      TraceList &list = goes(element) ? taken : current;
      if (std::exchange(into, &list) != &list) {
        if (&list == &taken) EndList();
        bslist_Append(pass_Make(pass.motionCode, ring_Create<TracePoint>()), list);
      }
      AppendElement(element, *bslist_GetLast(list)->trace);
    }
  }

  // Ends a pass list, without the connections that led to what has been taken out.
  void EndList() {
    while (!current.empty() && !IsCut(*bslist_GetLast(current))) bslist_Remove(bslist_GetLast(current), current);
    if (!current.empty()) bslist_Append(MakeOwned<TraceListHolder>(), kept)->traces = std::move(current);
  }

  const std::function<bool(const TraceElement &)> goes;
  List<TraceListHolder> kept;
  TraceList current;
};

// Whether all of an element runs along an open side: a long cut may touch a hole in the stock with just its middle.
bool RunsAlong(const CurveIndex &openSides, double tolerance, double step, const TraceElement &element) {
  const FittedCurveXY curve = trace_FitElementXY(element);
  const CurvePoint middle = curve.Evaluate(0.5);
  const CurveIndex::Nearest side = openSides.NearestTo(middle.point);
  // The tangents turn down a cut that merely crosses the open side at its middle.
  if (side.distance > tolerance || std::abs(DotXY(middle.tangent, side.foot.tangent)) < kParallelCosine) return false;
  // A length of 2.5 with a step of 1 gives 3 parts, so 4 points are tested, both ends among them.
  const double count = std::ceil(trace_ElementLength(element) / step);
  for (int i = 0; i <= count; ++i) {
    if (openSides.NearestTo(curve.PointAt(i / count)).distance > tolerance) return false;
  }
  return true;
}

}  // namespace

Status path_TraceRoughBorder(RoughWork &work, const FieldArea &area, RoughBorder &border) {
  const BorderSearch search(work, area);
  const BorderRules rules{.find = std::bind_front(&BorderSearch::Find, &search),
                          .regions = &work.run.regions,
                          .amend = std::bind_front(&BorderSearch::AddRegionCorners, &search)};
  TraceList loops;
  QX_TRY(path_TraceArea(work.run, area, work.part, rules, loops));
  // Assigning the whole border also empties the stretches and deep passes of an earlier trace.
  border = {path_RegionOf(loops, area.height)};
  for (const TraceListNode &loop : border.boundaries) SortStretches(*loop.trace, border);
  return Status::Ok;
}

void path_CutOpenStretches(const RoughWork &work, RoughBorder &border) {
  if (border.openSides.empty()) return;
  const CurveIndex openSides(border.openSides);
  PassSplitter splitter([&](const TraceElement &element) {
    return RunsAlong(openSides, work.run.tolerance, work.part.cellSize, element);
  });
  splitter.Split(border.Region()->passLists);
}

// Comes before the passes are lifted over the part, for deep passes are lifted separately at each
// height they are written at.
void path_TakeDeepPasses(const RoughWork &work, RoughBorder &border) {
  if (!work.steps) return;
  PassSplitter splitter([&](const TraceElement &element) { return work.steps->IsTooDeep(element); });
  splitter.Split(border.Region()->passLists);
  border.deepPasses = std::move(splitter.taken);
}

bool path_TakeRisesOut(const RoughWork &work, RoughBorder &border) {
  // The border's height with some play: at -5 and a tolerance of 0.01, an element goes when either
  // end is above -4.98. The passes must have been lifted over the part before this.
  const double highest = trace_FirstPosition(*border.Region()->boundary).z + 2 * work.run.tolerance;
  PassSplitter splitter(
      [&](const TraceElement &element) { return std::max(element.Start().z, element.End().z) > highest; });
  splitter.Split(border.Region()->passLists);
  return !splitter.taken.empty();
}
