/*
 * Splits a mask into connected areas, links the areas of two levels that overlap, and puts them in
 * cutting order. Finding works on runs of nodes within a column: they are collected in order,
 * joined with those of the column before, and gathered into areas by their set. Relating walks the
 * sorted runs of both levels side by side and fills `above` and `below`. Ordering relies on these
 * links, so the areas must be related first; an area without links above counts as free to cut at
 * once.
 */
#include "cfiles/strategies/field/FieldAreas.h"

#include <map>
#include <numeric>
#include <set>
#include <unordered_set>

namespace {

// Finding.

class SpanSets {
 public:
  explicit SpanSets(std::size_t count) : parents(count) { std::iota(parents.begin(), parents.end(), 0); }

  // The first span of its set.
  std::size_t Root(std::size_t span) {
    while (parents[span] != span) span = parents[span] = parents[parents[span]];
    return span;
  }
  void Unite(std::size_t a, std::size_t b) {
    const std::size_t rootA = Root(a), rootB = Root(b);
    // The lower index stays the root, which is what makes Root give the first span of a set.
    parents[std::max(rootA, rootB)] = std::min(rootA, rootB);
  }

 private:
  std::vector<std::size_t> parents;
};

// The spans come out by column, then by row, and the later steps depend on that order. Two spans
// of one column may touch if the rule separates their nodes.
std::vector<FieldSpan> CollectSpans(const FieldMask &mask, const HeightMap &field, const AreaRules &rules) {
  std::vector<FieldSpan> spans;
  for (int i = 1; i + 1 < field.nx; ++i) {
    const std::size_t column = field.IndexOf({i, 0});
    const auto goesOn = [&](int j) {
      return j + 2 < field.ny && mask[column + j + 1] &&
             (!rules.together || rules.together(column + j, column + j + 1));
    };
    for (int j = 1; j + 1 < field.ny; ++j) {
      if (!mask[column + j]) continue;
      const int first = j;
      while (goesOn(j)) ++j;
      spans.push_back({i, first, j});
    }
  }
  return spans;
}

// Whether two spans in neighbouring columns, whose rows meet, belong to the same area.
bool BelongTogether(const FieldSpan &a, const FieldSpan &b, const HeightMap &field, const AreaRules &rules) {
  if (!rules.together) return true;
  for (int row = std::max(a.firstRow, b.firstRow); row <= std::min(a.lastRow, b.lastRow); ++row) {
    if (rules.together(field.IndexOf({a.column, row}), field.IndexOf({b.column, row}))) return true;
  }
  return false;
}

SpanSets JoinSpans(const std::vector<FieldSpan> &spans, const HeightMap &field, const AreaRules &rules) {
  const int slack = rules.neighbours == Neighbours::Eight ? 1 : 0;
  SpanSets sets(spans.size());
  // The first span that can still meet the current one. It only moves forward, since the spans are
  // sorted. Neither loop below needs a check for the end: the span `own` itself is not in the left
  // column and stops both.
  std::size_t behind = 0;
  for (std::size_t own = 0; own < spans.size(); ++own) {
    const FieldSpan &span = spans[own];
    const int left = span.column - 1;
    while (std::pair(spans[behind].column, spans[behind].lastRow + slack) < std::pair(left, span.firstRow)) ++behind;
    for (std::size_t k = behind; spans[k].column == left && spans[k].firstRow <= span.lastRow + slack; ++k) {
      if (BelongTogether(spans[k], span, field, rules)) sets.Unite(k, own);
    }
  }
  return sets;
}

void AddSpan(const FieldSpan &span, FieldArea &area) {
  if (area.spans.empty()) area.low = area.high = {span.column, span.firstRow};
  area.spans.push_back(span);
  area.nodeCount += span.lastRow - span.firstRow + 1;
  area.low.j = std::min(area.low.j, span.firstRow);
  // Spans must arrive by column: the newest one then holds the highest column, and the first one
  // has set the lowest.
  area.high = {span.column, std::max(area.high.j, span.lastRow)};
}

// Relating.

struct OwnedSpan : FieldSpan {
  FieldArea *area;
};

std::vector<OwnedSpan> SortedSpansOf(FieldAreas &areas) {
  std::vector<OwnedSpan> spans;
  for (FieldArea &area : areas) {
    for (const FieldSpan &span : area.spans) spans.push_back({span, &area});
  }
  std::ranges::sort(spans, {}, [](const OwnedSpan &span) { return std::pair(span.column, span.firstRow); });
  return spans;
}

// Ordering.

class AreaOrder {
 public:
  explicit AreaOrder(FieldAreas &areas) {
    for (FieldArea &area : areas) levels[area.level].push_back(&area);
  }

  std::vector<FieldArea *> Make(bool depthFirst) {
    // The map runs from level 0 down, so what lies above an area has had its turn before the
    // area's own level comes up.
    for (const auto &[level, areas] : levels) {
      while (FieldArea *top = TakeNearestReady(areas)) {
        if (depthFirst) TakeAllBelow(top);
      }
    }
    return ordered;
  }

 private:
  // Goes down from the area last taken as long as something below it is ready, and else back up
  // one step. An area under both A and B is passed over below A while B is not taken, and is taken
  // below B.
  void TakeAllBelow(FieldArea *top) {
    for (std::vector<FieldArea *> stack{top}; !stack.empty();) {
      if (FieldArea *next = TakeNearestReady(stack.back()->below)) {
        stack.push_back(next);
      } else {
        stack.pop_back();
      }
    }
  }

  bool IsReady(const FieldArea *area) const {
    const auto isTaken = [&](const FieldArea *other) { return taken.contains(other); };
    return !isTaken(area) && std::ranges::all_of(area->above, isTaken);
  }

  // Measured in nodes between the centres of the boxes. It is 0 for all areas at the start, so the
  // first ready one in the list begins.
  double DistanceFromLast(const FieldArea &area) const {
    const auto centre = [](const FieldArea &of) {
      return Vec3{0.5 * (of.low.i + of.high.i), 0.5 * (of.low.j + of.high.j)};
    };
    return ordered.empty() ? 0 : DistanceXY(centre(*ordered.back()), centre(area));
  }

  FieldArea *TakeNearestReady(const std::vector<FieldArea *> &areas) {
    FieldArea *nearest = nullptr;
    double least = DBL_MAX;
    for (FieldArea *area : areas) {
      const double distance = DistanceFromLast(*area);
      if (distance >= least || !IsReady(area)) continue;
      nearest = area;
      least = distance;
    }
    if (!nearest) return nullptr;
    taken.insert(nearest);
    return ordered.emplace_back(nearest);
  }

  std::map<int, std::vector<FieldArea *>> levels;
  std::unordered_set<const FieldArea *> taken;
  std::vector<FieldArea *> ordered;
};

}  // namespace

FieldAreas path_FindAreas(const FieldMask &mask, const HeightMap &field, const AreaRules &rules) {
  const std::vector<FieldSpan> spans = CollectSpans(mask, field, rules);
  SpanSets sets = JoinSpans(spans, field, rules);
  FieldAreas areas;
  std::vector<FieldArea *> areaOfRoot(spans.size());
  for (std::size_t span = 0; span < spans.size(); ++span) {
    // The sets are complete by now, so a root no longer changes. An area is made at the first span
    // of its set, and the spans reach it in sorted order, as AddSpan needs.
    FieldArea *&area = areaOfRoot[sets.Root(span)];
    if (!area)
      area = bslist_Append(MakeOwned<FieldArea>(ListNode<FieldArea>{}, rules.level, rules.height, rules.neighbours),
                           areas);
    AddSpan(spans[span], *area);
  }
  return areas;
}

bool path_ReachesRim(const FieldArea &area, const HeightMap &field) {
  // CollectSpans leaves out the outermost nodes, so an area that runs up to the rim ends at index
  // 1 or at the last but one.
  return area.low.i <= 1 || area.low.j <= 1 || area.high.i >= field.nx - 2 || area.high.j >= field.ny - 2;
}

void path_RelateAreas(FieldAreas &upper, FieldAreas &lower) {
  const std::vector<OwnedSpan> uppers = SortedSpansOf(upper), lowers = SortedSpansOf(lower);
  std::set<std::pair<const FieldArea *, const FieldArea *>> related;
  for (auto a = uppers.begin(), b = lowers.begin(); a != uppers.end() && b != lowers.end();) {
    const bool share = a->column == b->column && a->firstRow <= b->lastRow && b->firstRow <= a->lastRow;
    if (share && related.emplace(a->area, b->area).second) {
      a->area->below.push_back(b->area);
      b->area->above.push_back(a->area);
    }
    // The span that ends first can meet nothing further on the other side. With rows 2 to 9 above
    // and 1 to 3 and 5 to 6 below, the lower side moves on and both pairs are seen. This needs
    // spans that don't overlap within one side.
    ++(std::pair(a->column, a->lastRow) < std::pair(b->column, b->lastRow) ? a : b);
  }
}

std::vector<FieldArea *> path_OrderAreas(bool depthFirst, FieldAreas &areas) {
  return AreaOrder(areas).Make(depthFirst);
}
