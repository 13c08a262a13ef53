// The connected areas of a mask, which of them lie over which on the next level, and the order in which to cut them.
#pragma once

#include "cfiles/strategies/field/Field.h"

enum class Neighbours { Four, Eight };  // with eight, nodes that meet at a corner belong together

// Both rows are part of it.
struct FieldSpan {
  int column = 0, firstRow = 0, lastRow = 0;
};

struct FieldArea : ListNode<FieldArea> {
  int level = 0;  // 0 is the highest
  double height = 0;
  Neighbours neighbours = Neighbours::Four;
  std::vector<FieldSpan> spans;  // by column, then by row
  int nodeCount = 0;
  MapNode low, high;                      // the corners of its box
  std::vector<FieldArea *> above, below;  // those of the next levels that share a node with it

  template <class Visit>
  void ForEachNode(Visit &&visit) const {
    for (const FieldSpan &span : spans) {
      for (int row = span.firstRow; row <= span.lastRow; ++row) visit(MapNode{span.column, row});
    }
  }
};

using FieldAreas = List<FieldArea>;

struct AreaRules {
  Neighbours neighbours = Neighbours::Four;
  int level = 0;
  double height = 0;
  // May be empty. Whether two neighbours of the mask belong together; it is given their indices.
  std::function<bool(std::size_t a, std::size_t b)> together;
};

// The nodes on the field's rim belong to none, so that every border is closed.
FieldAreas path_FindAreas(const FieldMask &mask, const HeightMap &field, const AreaRules &rules = {});
// Whether only the rim has stopped it.
bool path_ReachesRim(const FieldArea &area, const HeightMap &field);

// Fills `below` of the upper areas and `above` of the lower ones. None of them may be freed while the others are used.
void path_RelateAreas(FieldAreas &upper, FieldAreas &lower);

// The areas of all levels in cutting order, each near the one before it. Depth first, the tool stays in one pocket
// until that is finished, but no area comes before those above it.
std::vector<FieldArea *> path_OrderAreas(bool depthFirst, FieldAreas &areas);
