// Finds, among many boxes, the few that matter. Seen from above: z plays no part.
//
//   const BoxIndex index(boxes);
//   index.ForEachOverlap(window, [&](int i) { ... boxes[i] ... });
//
// Building takes n log n steps, a question about log n plus one for each answer.
#pragma once

#include <span>
#include <type_traits>
#include <vector>

#include "cfiles/base/geometry/bbox.h"

class BoxIndex {
 public:
  struct Rect {
    double minX, minY, maxX, maxY;
  };

  BoxIndex() = default;
  // A box is known by its place in `boxes`, which need not outlive the index. An empty one is never found.
  explicit BoxIndex(std::span<const BoundingBox> boxes);

  // Calls visit(i), in no particular order, for every box for which matters(Rect) holds; that must also hold for
  // every rectangle around such a box. A visitor that returns a bool ends the search with false; one that takes
  // (i, Rect) is also given the box.
  template <class Matters, class Visit>
  void Search(Matters &&matters, Visit &&visit) const {
    for (std::size_t n = 0; n < nodes.size();) {
      const Node &node = nodes[n];
      if (!matters(node.rect)) {
        n = node.skipTo;
        continue;
      }
      for (const Item &item : std::span(items).subspan(node.firstItem, node.itemCount)) {
        if (matters(item.rect) && !GoesOn(visit, item)) return;
      }
      ++n;
    }
  }

  // Touching counts. A side of the window may be at DBL_MAX.
  template <class Visit>
  void ForEachOverlap(const BoundingBox &window, Visit &&visit) const {
    const auto overlaps = [&](const Rect &r) {
      return r.minX <= window.max.x && r.maxX >= window.min.x && r.minY <= window.max.y && r.maxY >= window.min.y;
    };
    Search(overlaps, visit);
  }

  // The same in ascending order, in which a plain loop would meet them. Empties `found` first.
  void FindOverlaps(const BoundingBox &window, std::vector<int> &found) const;

  // Changes a box that was not empty when the index was built, in log n steps; an empty one hides it. Searches stay
  // fast while the boxes stay near their first places.
  void Replace(int index, const BoundingBox &box);

 private:
  struct Item {
    Rect rect;
    int index;
  };
  // The centre of a box, while building.
  struct Key {
    double x, y;
    int index;
  };
  // A node is followed by its subtree, which ends before `skipTo`. Only leaves have items.
  struct Node {
    Rect rect;
    int skipTo, firstItem, itemCount;
  };

  template <class Visit>
  static bool GoesOn(Visit &visit, const Item &item) {
    if constexpr (std::is_invocable_v<Visit &, int, const Rect &>) {
      visit(item.index, item.rect);
      return true;
    } else if constexpr (std::is_void_v<decltype(visit(item.index))>) {
      visit(item.index);
      return true;
    } else {
      return visit(item.index);
    }
  }
  static std::size_t Halve(std::span<Key> keys);
  Rect Build(std::span<Key> keys, std::span<const BoundingBox> boxes);
  void Refit(int node, int changedItem);

  std::vector<Item> items;
  std::vector<Node> nodes;
  std::vector<int> itemOfBox;  // made by the first Replace
};
