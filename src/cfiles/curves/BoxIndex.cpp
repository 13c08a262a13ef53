/*
 * Builds and updates a tree of rectangles that lies in two flat arrays. The constructor drops
 * empty boxes, and Build splits the rest with Halve until each group fits in a leaf, placing a
 * parent before its two subtrees. Searching and Refit both rely on that order, so nodes and items
 * must not be rearranged afterwards. Replace alters one item and has Refit renew the rectangles
 * above it.
 */
#include "cfiles/curves/BoxIndex.h"

namespace {

using Rect = BoxIndex::Rect;

constexpr int kLeafSize = 8;
constexpr Rect kEmptyRect{DBL_MAX, DBL_MAX, -DBL_MAX, -DBL_MAX};

Rect Union(const Rect &a, const Rect &b) {
  return {std::min(a.minX, b.minX), std::min(a.minY, b.minY), std::max(a.maxX, b.maxX), std::max(a.maxY, b.maxY)};
}

// Finite whatever the box, so that centres can be ordered.
double Centre(double low, double high) {
  // Halving before adding keeps two sides at DBL_MAX from overflowing. Clamping keeps -infinity
  // and infinity from adding up to NaN, which would spoil the ordering in nth_element.
  return std::clamp(low, -DBL_MAX, DBL_MAX) / 2 + std::clamp(high, -DBL_MAX, DBL_MAX) / 2;
}

}  // namespace

BoxIndex::BoxIndex(std::span<const BoundingBox> boxes) {
  std::vector<Key> keys;
  keys.reserve(boxes.size());
  for (int i = 0; i < std::ssize(boxes); ++i) {
    const auto &[low, high] = boxes[i];
    if (low.x <= high.x && low.y <= high.y) keys.push_back({Centre(low.x, high.x), Centre(low.y, high.y), i});
  }
  items.reserve(keys.size());
  nodes.reserve(2 * keys.size() / kLeafSize + 2);
  if (!keys.empty()) Build(keys, boxes);
}

// Halves the boxes across the direction in which their centres spread most; the first half fills whole leaves.
std::size_t BoxIndex::Halve(std::span<Key> keys) {
  Rect spread = kEmptyRect;
  for (const Key &key : keys) spread = Union(spread, {key.x, key.y, key.x, key.y});
  const double Key::*axis = spread.maxX - spread.minX >= spread.maxY - spread.minY ? &Key::x : &Key::y;
  // Rounds up to whole leaves but stays below the number of keys, so neither half is empty: 20
  // keys give 16 and 4, 9 give 8 and 1.
  const std::size_t half = (keys.size() / 2 + kLeafSize - 1) / kLeafSize * kLeafSize;
  std::nth_element(keys.begin(), keys.begin() + half, keys.end(),
                   [axis](const Key &a, const Key &b) { return a.*axis < b.*axis; });
  return half;
}

Rect BoxIndex::Build(std::span<Key> keys, std::span<const BoundingBox> boxes) {
  // An index and not a reference, because the recursive calls append to `nodes` and may move its
  // elements.
  const std::size_t place = nodes.size();
  nodes.emplace_back();
  Node node{kEmptyRect, 0, static_cast<int>(items.size()), 0};
  if (keys.size() > kLeafSize) {
    const std::size_t half = Halve(keys);
    node.rect = Build(keys.first(half), boxes);
    node.rect = Union(node.rect, Build(keys.subspan(half), boxes));
  } else {
    for (const Key &key : keys) {
      const auto &[low, high] = boxes[key.index];
      items.push_back({{low.x, low.y, high.x, high.y}, key.index});
      node.rect = Union(node.rect, items.back().rect);
      ++node.itemCount;
    }
  }
  node.skipTo = static_cast<int>(nodes.size());
  nodes[place] = node;
  return node.rect;
}

void BoxIndex::FindOverlaps(const BoundingBox &window, std::vector<int> &found) const {
  found.clear();
  ForEachOverlap(window, [&](int index) { found.push_back(index); });
  std::sort(found.begin(), found.end());
}

void BoxIndex::Replace(int index, const BoundingBox &box) {
  if (itemOfBox.empty()) {
    for (int i = 0; i < std::ssize(items); ++i) {
      if (items[i].index >= std::ssize(itemOfBox)) itemOfBox.resize(items[i].index + 1, -1);
      itemOfBox[items[i].index] = i;
    }
  }
  // Boxes that were left out as empty when building have no item, so nothing happens for them.
  if (index >= std::ssize(itemOfBox) || itemOfBox[index] < 0) return;
  items[itemOfBox[index]].rect = {box.min.x, box.min.y, box.max.x, box.max.y};
  Refit(0, itemOfBox[index]);
}

void BoxIndex::Refit(int node, int changedItem) {
  Rect rect = kEmptyRect;
  for (int i = 0; i < nodes[node].itemCount; ++i) rect = Union(rect, items[nodes[node].firstItem + i].rect);
  if (nodes[node].itemCount == 0) {
    // The first child follows its parent directly, and the second begins where the first one's
    // subtree ends. Items lie in the same order, so the second child's firstItem tells which side
    // holds the changed one.
    const int first = node + 1, second = nodes[first].skipTo;
    Refit(changedItem < nodes[second].firstItem ? first : second, changedItem);
    rect = Union(nodes[first].rect, nodes[second].rect);
  }
  nodes[node].rect = rect;
}
