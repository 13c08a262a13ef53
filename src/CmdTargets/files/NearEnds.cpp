#include "CmdTargets/files/NearEnds.h"

#include <map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

using LooseCurves = std::vector<LooseCurve>;

constexpr PerUnit<double> kWidestGap{0.0002, 0.005};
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

// A line that was drawn twice, and not quite in one place, would become a loop there and back.
bool LieOnEachOther(const End &a, const End &b, double gap) {
  const double half = std::min(trace_ElementLength(a.element), trace_ElementLength(b.element)) / 2;
  return Distance(a.PointWithin(half), b.PointWithin(half)) <= std::min(2 * gap, half / 4);
}

// Arcs keep their shape where they can, and short elements their direction. Gives the place.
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
  Mates(Search wanted, double widestGap, const LooseCurves &all)
      : search(wanted), gap(widestGap), curves(all), mates(2 * all.size(), kNone) {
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
      if (ends.size() > 1) PairAtPlace(ends);
    }
  }

  int operator[](int end) const { return mates[end]; }

  // Where the chain through a curve begins; one that closes does so where the curve does.
  int StartOfChain(int curve) const {
    int end = 2 * curve;
    do {
      if (mates[end] == kNone) return end;
      end = mates[end] ^ 1;
    } while (end != 2 * curve);
    return end;
  }

 private:
  void PairAtPlace(const std::vector<int> &ends) {
    std::map<std::string_view, std::vector<int>> layers;
    for (const int end : ends) layers[curves[end / 2].layer].push_back(end);
    std::vector<int> others;
    for (const auto &[layer, own] : layers) {
      if (own.size() == 2) {
        Pair(own[0], own[1]);
      } else {
        std::ranges::copy_if(own, std::back_inserter(others), [&](int end) { return !curves[end / 2].isCopy; });
      }
    }
    if (search.acrossLayers && others.size() == 2) Pair(others[0], others[1]);
  }

  void Pair(int i, int j) {
    const End a = EndOf(curves, i), b = EndOf(curves, j);
    const double distance = Distance(a.Position(), b.Position());
    if (distance <= kPointTolerance || distance > search.reach || LieOnEachOther(a, b, gap)) return;
    mates[i] = j;
    mates[j] = i;
  }

  Search search;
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
    const Mates mates(search, gap, curves);
    const int count = std::ssize(curves);
    for (int end = 0; end < 2 * count; ++end) {
      if (end < mates[end]) joints.FindOrAdd(MoveTogether(EndOf(curves, end), EndOf(curves, mates[end])));
    }
    for (int i = 0; i < count; ++i) {
      const bool isJoined = mates[2 * i] != kNone || mates[2 * i + 1] != kNone;
      if (isJoined && curves[i].node) JoinChain(i, mates);
    }
    std::erase_if(curves, [](const LooseCurve &curve) { return !curve.node; });
  }

  void CloseCurves() {
    for (const TraceListNode &node : list) {
      const bool hasGap = trace_GetGap(*node.trace) > kPointTolerance;
      if (hasGap && ClosesByItself(*node.trace)) joints.FindOrAdd(trace_FirstPosition(*node.trace));
    }
    trace_SnapClose3DTraceList(gap, list);
  }

  // What is as short as the gaps, and now lies beside a joint.
  void RemoveCrumbs() {
    const auto isCrumb = [&](const TraceListNode &node) {
      if (joints.Find(trace_FirstPosition(*node.trace)) == PointHash::kNone) return false;
      const double length = trace_GetLength(*node.trace);
      return length > kPointTolerance && length <= 2 * gap;
    };
    bslist_RemoveIf(isCrumb, list);
  }

 private:
  bool ClosesByItself(const Trace &trace) const {
    return trace_GetGap(trace) <= gap && trace_GetLength(trace) > 2 * gap;
  }

  // Into its first curve; the nodes of the others go.
  void JoinChain(int first, const Mates &mates) {
    const std::uint64_t spare = curves[first].node->trace->front().spare;
    Owned<Trace> joined = ring_Create<TracePoint>();
    const int start = mates.StartOfChain(first);
    int end = start;
    do {
      LooseCurve &curve = curves[end / 2];
      if (end % 2 != 0) ring_Reverse(*curve.node->trace);
      ring_Concat(std::move(curve.node->trace), *joined);
      if (curve.isCopy) curves[first].isCopy = true;
      if (end / 2 != first) bslist_Remove(std::exchange(curve.node, nullptr), list);
      end = mates[end ^ 1];
    } while (end != kNone && end != start);
    trace_RemoveDegenerateElements(joined);
    joined->front().spare = spare;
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
  closer.CloseCurves();
  closer.RemoveCrumbs();
}
