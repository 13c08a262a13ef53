#include "CmdTargets/files/NearEnds.h"

#include <map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

using LooseCurves = std::vector<LooseCurve>;

constexpr PerUnit<double> kWidestGap{0.0002, 0.005}, kWidestBridge{0.006, 0.15};
constexpr int kNone = -1;

// Curve i begins at end 2i, and stops at end 2i + 1.
struct End {
  TracePoint *point = nullptr;
  TraceElement element;
  bool isLast = false;

  const Vec3 &Position() const { return point->position; }
  Vec3 PointWithin(double distance) const {
    const FittedCurve curve = trace_FitElement(element);
    const double share = distance / curve.Length();
    return curve.PointAt(isLast ? 1 - share : share);
  }
};

End EndOf(const LooseCurves &curves, int number) {
  Trace &trace = *curves[number / 2].node->trace;
  if (number % 2 == 0) return {&trace.front(), trace_ElementAtNode(trace.used.head)};
  return {&trace.back(), trace_FindLastElement(0, trace), true};
}

// Whether two elements that are about to be joined are a line that was drawn twice, and not quite in one place. They
// would become a loop there and back.
bool LieOnEachOther(const End &a, const End &b, double gap) {
  const double half = std::min(trace_ElementLength(a.element), trace_ElementLength(b.element)) / 2;
  return Distance(a.PointWithin(half), b.PointWithin(half)) <= std::min(2 * gap, half / 4);
}

// Moves one of two ends to the other, and returns the place of both. Arcs keep their shape where they can, and short
// elements their direction.
Vec3 MoveTogether(const End &a, const End &b) {
  const auto stiffness = [](const End &end) {
    return std::pair(end.element.IsCurved(), -trace_ElementLength(end.element));
  };
  const bool aStays = stiffness(a) > stiffness(b);
  const End &still = aStays ? a : b, &moved = aStays ? b : a;
  moved.point->position = still.Position();
  return still.Position();
}

struct Search {
  double reach = 0;
  bool acrossLayers = false;
};

// Which two ends belong together.
class Mates {
 public:
  Mates(double widestGap, const LooseCurves &all) : gap(widestGap), curves(all), mates(2 * all.size(), kNone) {}

  void PairNear(Search search) {
    const int count = std::ssize(mates);
    PointHash places(search.reach, PointMatch::Distance, count);
    std::vector<std::vector<int>> endsAt;
    for (int end = 0; end < count; ++end) {
      if (trace_GetGap(*curves[end / 2].node->trace) <= search.reach) continue;
      const std::size_t place = places.FindOrAdd(EndOf(curves, end).Position());
      if (place == endsAt.size()) endsAt.emplace_back();
      endsAt[place].push_back(end);
    }
    for (const std::vector<int> &ends : endsAt) {
      if (ends.size() > 1) PairAtPlace(search, ends);
    }
  }

  // Pairs ends of one layer that are no farther apart than the widest gap, and have no third one near. Ends that meet
  // already are paired, too, since a crumb or another layer may have kept them apart, but not where a third curve has
  // its corner: there panels touch.
  void PairLone() {
    std::map<std::string_view, std::vector<int>> layers;
    for (int end = 0; end < std::ssize(mates); ++end) layers[curves[end / 2].layer].push_back(end);
    for (const auto &[layer, ends] : layers) {
      const std::vector<int> others = OnlyOthersNear(ends);
      const PointHash corners = CornersOf(ends);
      for (int i = 0; i < std::ssize(ends); ++i) {
        if (i >= others[i] || others[others[i]] != i) continue;
        const bool isFree = corners.Find(EndOf(curves, ends[i]).Position()) == PointHash::kNone;
        if (isFree || !Meet(ends[i], ends[others[i]])) Pair(gap, ends[i], ends[others[i]]);
      }
    }
  }

  int operator[](int end) const { return mates[end]; }

  // The chain of joined curves through `curve`: the ends at which its curves begin, in their order.
  std::vector<int> ChainThrough(int curve) const {
    const int start = StartOfChain(curve);
    std::vector<int> chain;
    for (int end = start; end != kNone && (chain.empty() || end != start); end = mates[end ^ 1]) chain.push_back(end);
    return chain;
  }

 private:
  // The end at which the chain through `curve` begins. A chain that closes begins where `curve` does.
  int StartOfChain(int curve) const {
    int end = 2 * curve;
    do {
      if (mates[end] == kNone) return end;
      end = mates[end] ^ 1;
    } while (end != 2 * curve);
    return end;
  }

  // The corners within the curves that have these ends.
  PointHash CornersOf(const std::vector<int> &ends) const {
    PointHash corners(kPointTolerance, PointMatch::Distance);
    for (const int end : ends) {
      const Trace &trace = *curves[end / 2].node->trace;
      if (end % 2 != 0) continue;
      for (const TracePoint &point : trace) {
        if (&point != &trace.front() && &point != &trace.back()) corners.Add(point.position);
      }
    }
    return corners;
  }

  // For each of the ends, the index in `ends` of the only other one near it; kNone if there is none, or more than one.
  std::vector<int> OnlyOthersNear(const std::vector<int> &ends) const {
    std::vector<BoundingBox> places;
    for (const int end : ends) places.push_back({EndOf(curves, end).Position(), EndOf(curves, end).Position()});
    const BoxIndex index(places);
    std::vector<int> others;
    for (int i = 0; i < std::ssize(ends); ++i) {
      BoundingBox around = places[i];
      bbox_ExpandBy(around, gap);
      int count = 0, other = kNone;
      index.ForEachOverlap(around, [&](int k) {
        if (k == i || Distance(places[k].min, places[i].min) > gap) return true;
        other = k;
        return ++count < 2;
      });
      others.push_back(count == 1 ? other : kNone);
    }
    return others;
  }

  void PairAtPlace(Search search, const std::vector<int> &ends) {
    std::map<std::string_view, std::vector<int>> layers;
    for (const int end : ends) layers[curves[end / 2].layer].push_back(end);
    std::vector<int> others;
    for (const auto &[layer, own] : layers) {
      if (own.size() == 2) {
        if (!Meet(own[0], own[1])) Pair(search.reach, own[0], own[1]);
      } else {
        std::ranges::copy_if(own, std::back_inserter(others), [&](int end) { return !curves[end / 2].isCopy; });
      }
    }
    if (search.acrossLayers && others.size() == 2 && !Meet(others[0], others[1])) {
      Pair(search.reach, others[0], others[1]);
    }
  }

  bool Meet(int i, int j) const {
    return Distance(EndOf(curves, i).Position(), EndOf(curves, j).Position()) <= kPointTolerance;
  }

  void Pair(double reach, int i, int j) {
    const End a = EndOf(curves, i), b = EndOf(curves, j);
    if (Distance(a.Position(), b.Position()) > reach || LieOnEachOther(a, b, gap)) return;
    mates[i] = j;
    mates[j] = i;
  }

  double gap;
  const LooseCurves &curves;
  std::vector<int> mates;
};

class GapCloser {
 public:
  GapCloser(double widestGap, LooseCurves loose, TraceList &all)
      : gap(widestGap), curves(std::move(loose)), list(all), joints(2 * gap, PointMatch::Distance) {}

  void JoinCurves(Search search) {
    std::erase_if(curves, [&](const LooseCurve &curve) { return ClosesByItself(*curve.node->trace); });
    Mates mates(gap, curves);
    mates.PairNear(search);
    const int count = std::ssize(curves);
    for (int end = 0; end < 2 * count; ++end) {
      if (end < mates[end]) joints.FindOrAdd(MoveTogether(EndOf(curves, end), EndOf(curves, mates[end])));
    }
    for (int i = 0; i < count; ++i) {
      const bool isJoined = mates[2 * i] != kNone || mates[2 * i + 1] != kNone;
      if (!isJoined || !curves[i].node) continue;
      const std::vector<int> chain = mates.ChainThrough(i);
      Replace(chain, i, Joined(chain));
    }
    std::erase_if(curves, [](const LooseCurve &curve) { return !curve.node; });
  }

  // Wider gaps get a line where that makes a ring of several curves. No end moves, or short sides would tilt.
  void BridgeRings(double widest) {
    std::erase_if(curves, [&](const LooseCurve &curve) {
      return ClosesByItself(*curve.node->trace) || trace_GetLength(*curve.node->trace) <= widest;
    });
    Mates mates(widest, curves);
    mates.PairLone();
    std::vector<const Trace *> outlines;
    std::vector<bool> isSeen(curves.size());
    for (int i = 0; i < std::ssize(curves); ++i) {
      if (isSeen[i]) continue;
      const std::vector<int> chain = mates.ChainThrough(i);
      for (const int end : chain) isSeen[end / 2] = true;
      const bool isRing = chain.size() > 1 && mates[chain[0]] != kNone;
      Owned<Trace> outline = isRing ? OutlineOf(chain, widest) : nullptr;
      if (!outline) continue;
      outlines.push_back(outline.get());
      Replace(chain, i, std::move(outline));
    }
    const CurveIndex index(outlines);
    RemoveCrumbs(widest, [&](const Trace &crumb) {
      return std::ranges::any_of(index.CurvesNearer(crumb, widest), [&](int i) {
        return trace_FindClosestPoint(trace_FirstPosition(crumb), *outlines[i]).distance <= widest;
      });
    });
  }

  void CloseCurves() {
    for (const TraceListNode &node : list) {
      const bool hasGap = trace_GetGap(*node.trace) > kPointTolerance;
      if (hasGap && ClosesByItself(*node.trace)) joints.FindOrAdd(trace_FirstPosition(*node.trace));
    }
    RemoveCrumbs(2 * gap,
                 [&](const Trace &crumb) { return joints.Find(trace_FirstPosition(crumb)) != PointHash::kNone; });
    trace_SnapClose3DTraceList(gap, list);
  }

 private:
  bool ClosesByItself(const Trace &trace) const {
    return trace_GetGap(trace) <= gap && trace_GetLength(trace) > 2 * gap;
  }

  // What is as short as the gaps, and begins where one was closed. A closed one is a small hole.
  template <class IsClosedThere>
  void RemoveCrumbs(double longest, IsClosedThere &&isClosedThere) {
    const auto isCrumb = [&](const TraceListNode &node) {
      const double length = trace_GetLength(*node.trace);
      return length > kPointTolerance && length <= longest && !trace_IsClosed(*node.trace) &&
             isClosedThere(*node.trace);
    };
    bslist_RemoveIf(isCrumb, list);
  }

  // Null for two tracks that run side by side, for a ring without any gap, as in a wire frame, and where a gap is a
  // good part of it: that is a bridge which holds what lies within, of a drawing in inches that names no unit.
  Owned<Trace> OutlineOf(const std::vector<int> &ring, double widest) const {
    constexpr double kMostOfLength = 0.01;
    const double widestGap = WidestGapOf(ring);
    if (widestGap <= kPointTolerance) return nullptr;
    Owned<Trace> outline = Joined(ring);
    trace_CloseXY(*outline);
    DropLoops(widest, outline);
    if (IsNarrow(widest, *outline) || widestGap > kMostOfLength * trace_GetLength(*outline)) outline.reset();
    return outline;
  }

  double WidestGapOf(const std::vector<int> &ring) const {
    double widestGap = 0;
    int last = ring.back();
    for (const int end : ring) {
      widestGap = std::max(widestGap, Distance(EndOf(curves, last ^ 1).Position(), EndOf(curves, end).Position()));
      last = end;
    }
    return widestGap;
  }

  static bool IsNarrow(double width, const Trace &ring) {
    double area = 0;
    return trace_GetArea(ring, area) != Status::Ok || area <= width * trace_GetLength(ring);
  }

  // Sides that run past their corner cross there, and no tool would have room in what is behind.
  static void DropLoops(double width, Owned<Trace> &ring) {
    TraceList pieces = trace_SplitAtSelfIntersections(*ring);
    const auto isLoop = [&](const TraceListNode &piece) {
      return trace_IsClosed(*piece.trace) && IsNarrow(width, *piece.trace);
    };
    bslist_RemoveIf(isLoop, pieces);
    if (pieces.empty()) return;
    ring.reset();
    for (TraceListNode &piece : pieces) trace_JoinCleaned(std::move(piece.trace), ring);
    trace_SetPointFlags(0, *ring);
  }

  Owned<Trace> Joined(const std::vector<int> &chain) const {
    Owned<Trace> joined = ring_Create<TracePoint>();
    for (const int end : chain) {
      Owned<Trace> piece = trace_Copy(*curves[end / 2].node->trace);
      if (end % 2 != 0) ring_Reverse(*piece);
      ring_Concat(std::move(piece), *joined);
    }
    trace_RemoveDegenerateElements(joined);
    return joined;
  }

  // The joined curve takes the place of the first; the nodes of the others go.
  void Replace(const std::vector<int> &chain, int first, Owned<Trace> joined) {
    joined->front().spare = curves[first].node->trace->front().spare;
    for (const int end : chain) {
      LooseCurve &curve = curves[end / 2];
      if (curve.isCopy) curves[first].isCopy = true;
      if (end / 2 != first) bslist_Remove(std::exchange(curve.node, nullptr), list);
    }
    curves[first].node->trace = std::move(joined);
  }

  double gap;
  LooseCurves curves;
  TraceList &list;
  PointHash joints;
};

}  // namespace

void part_CloseGaps(UnitMode units, std::vector<LooseCurve> curves, TraceList &list) {
  const double gap = kWidestGap[units];
  GapCloser closer(gap, std::move(curves), list);
  for (const bool acrossLayers : {false, true}) {
    for (const double share : {0.002, 0.02, 0.2, 1.0}) closer.JoinCurves({share * gap, acrossLayers});
  }
  closer.BridgeRings(kWidestBridge[units]);
  closer.CloseCurves();
}
