#include "kits/transmit/TransmitStore.h"

#include <algorithm>

namespace {

// The type of node to which a field must lead, for links within a part's structure. Geometry may be of several types,
// or of some that nobody can evaluate: for its links the result is None, and whoever follows them looks for itself.
XType TargetOf(XField field, XType owner) {
  switch (field) {
    case XField::Next: return owner;
    case XField::Transform: return XType::Transform;
    case XField::FirstInstance: return XType::Instance;
    case XField::FirstBody: return XType::Body;
    case XField::FirstRegion: return XType::Region;
    case XField::FirstShell: return XType::Shell;
    case XField::FirstFace: return XType::Face;
    case XField::FirstLoop:
    case XField::Loop: return XType::Loop;
    case XField::Fin:
    case XField::Forward:
    case XField::Other: return XType::Fin;
    case XField::Vertex: return XType::Vertex;
    case XField::Edge: return XType::Edge;
    case XField::Point: return XType::Point;
    default: return XType::None;
  }
}

}  // namespace

// The node with this index, or null. Indices differ, so a node has no more others before it than there are smaller
// indices, and mostly just as many: the search begins there.
const TransmitNode *TransmitStore::Find(std::int32_t index) const {
  if (nodes.empty() || index < nodes.front().index) return nullptr;
  std::size_t end = std::min<std::size_t>(nodes.size(), std::size_t(index) - nodes.front().index + 1);
  std::size_t begin = end - 1;
  for (std::size_t step = 1; begin > 0 && nodes[begin].index > index; step *= 2) {
    end = begin;
    begin -= std::min(begin, step);
  }
  const auto found =
      std::lower_bound(nodes.begin() + begin, nodes.begin() + end, index,
                       [](const TransmitNode &node, std::int32_t wanted) { return node.index < wanted; });
  return found != nodes.end() && found->index == index ? &*found : nullptr;
}

bool TransmitStore::Connect() {
  const auto byIndex = [](const TransmitNode &node) { return node.index; };
  if (!std::ranges::is_sorted(nodes, {}, byIndex)) std::ranges::sort(nodes, {}, byIndex);
  if (std::ranges::adjacent_find(nodes, {}, byIndex) != nodes.end()) return false;
  return std::ranges::all_of(nodes, [&](const TransmitNode &node) { return ConnectLinksOf(node); }) &&
         ChainsAreSound(XField::Next, false) && ChainsAreSound(XField::Forward, true);
}

// Whether the field leads to a node that was not written: a body without its partition still names the next one there.
bool TransmitStore::IsLeftBehind(const TransmitNode &node, XField field) const {
  return node.Type() == XType::Body && field == XField::Next && Find(rootIndex)->Type() != XType::Partition;
}

bool TransmitStore::ConnectLinksOf(const TransmitNode &node) {
  std::size_t place = node.firstLink;
  for (const TransmitField &field : node.layout->Fields()) {
    if (field.use == XField::None || field.code != 'p') continue;
    const XType wanted = TargetOf(field.use, node.Type());
    for (std::size_t last = place + node.Count(field.use); place < last; ++place) {
      if (IsLeftBehind(node, field.use)) links[place] = 0;
      if (links[place] == 0) continue;
      const TransmitNode *target = Find(links[place]);
      if (!target || (wanted != XType::None && target->Type() != wanted)) return false;
      links[place] = static_cast<std::int32_t>(target - nodes.data()) + 1;
    }
  }
  return true;
}

// Whether no two nodes lead to the same one by this field, so that each chain either has a first node or is a ring.
// There must be no ring unless `mayBeRings`.
bool TransmitStore::ChainsAreSound(XField field, bool mayBeRings) const {
  std::vector<bool> isFollower(nodes.size());
  for (const TransmitNode &node : nodes) {
    const TransmitNode *next = node.Link(field);
    if (!next) continue;
    if (isFollower[next - nodes.data()]) return false;
    isFollower[next - nodes.data()] = true;
  }
  if (mayBeRings) return true;
  std::size_t reached = 0;
  for (const TransmitNode &first : nodes) {
    if (isFollower[&first - nodes.data()]) continue;
    for (const TransmitNode *node = &first; node; node = node->Link(field)) ++reached;
  }
  return reached == nodes.size();
}
