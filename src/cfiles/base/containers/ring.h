// Ring<T>: the engine's sequence of values. An element stays at its address while others are added and removed, and
// nodes pass between rings without being copied.
//
//   Ring<Vec3> points;                        // or Owned<Ring<Vec3>> from ring_Create<Vec3>()
//   ring_Append(points, {1, 2, 3});
//   for (Vec3 &point : points) ...            // the elements
//   for (RingNode<Vec3> &node : points.used)  // the nodes; every bslist routine works on `used`
//
// A removed node waits as a spare and is the first to be used again, oldest first, so a ring that is cleared and
// refilled allocates nothing. A node given with a ring must be one of its used nodes unless the routine searches.
#pragma once

#include <cstdint>
#include <type_traits>

#include "cfiles/base/containers/bslist.h"
#include "cfiles/base/containers/pool.h"
#include "cfiles/base/status.h"

template <class T>
struct RingNode : ListNode<RingNode<T>>, Pooled<RingNode<T>> {
  T data{};
};

template <class Node, class T>
struct RingIterator {
  using value_type = std::remove_const_t<T>;
  using difference_type = std::ptrdiff_t;
  using reference = T &;
  using pointer = T *;
  using iterator_category = std::forward_iterator_tag;

  ListIterator<Node> place;

  T &operator*() const { return place->data; }
  T *operator->() const { return &place->data; }
  RingIterator &operator++() {
    ++place;
    return *this;
  }
  RingIterator operator++(int) { return {place++}; }
  bool operator==(const RingIterator &) const = default;
};

template <class T>
struct Ring;

template <class T>
void ring_Free(Ring<T> *&ring) {
  delete std::exchange(ring, nullptr);
}

template <class T>
struct Ring {
  using Element = T;
  using Node = RingNode<T>;
  static constexpr void (*kFree)(Ring *&) = &ring_Free<T>;

  List<Node> used;
  List<Node> spare;
  std::int32_t userWord = 0;  // the owner's; no ring routine reads, writes or copies it

  bool empty() const { return used.empty(); }
  T &front() { return used.head->data; }
  T &back() { return used.head->prev->data; }
  const T &front() const { return used.head->data; }
  const T &back() const { return used.head->prev->data; }
  RingIterator<Node, T> begin() { return {used.begin()}; }
  RingIterator<Node, T> end() { return {}; }
  RingIterator<const Node, const T> begin() const { return {used.begin()}; }
  RingIterator<const Node, const T> end() const { return {}; }
};

namespace ring_detail {

template <class T>
Owned<RingNode<T>> NodeFor(T &&element, Ring<T> &ring) {
  Owned<RingNode<T>> node = ring.spare.empty() ? MakeOwned<RingNode<T>>() : bslist_PopHead(ring.spare);
  node->data = std::move(element);
  return node;
}

// An element that owns something lets go of it now, not when its node is used again.
template <class T>
void Retire(List<RingNode<T>> nodes, Ring<T> &ring) {
  if constexpr (!std::is_trivially_destructible_v<T>) {
    for (RingNode<T> &node : nodes) node.data = T{};
  }
  bslist_AppendList(std::move(nodes), ring.spare);
}

}  // namespace ring_detail

// Making.

template <class T>
Owned<Ring<T>> ring_Create() {
  return MakeOwned<Ring<T>>();
}

template <class T>
Owned<Ring<T>> ring_CreateWithSpares(List<RingNode<T>> pool) {
  Owned<Ring<T>> ring = ring_Create<T>();
  ring->spare = std::move(pool);
  return ring;
}

// BadArgument for a negative count.
template <class T>
Status ring_CreatePreallocated(int count, Owned<Ring<T>> &ring) {
  if (count < 0) return Status::BadArgument;
  List<RingNode<T>> pool;
  while (count-- > 0) bslist_Append(MakeOwned<RingNode<T>>(), pool);
  ring = ring_CreateWithSpares(std::move(pool));
  return Status::Ok;
}

// The elements only: no spares, and user word 0.
template <class T>
Owned<Ring<T>> ring_Copy(const Ring<T> &ring) {
  Owned<Ring<T>> copy = ring_Create<T>();
  for (const T &element : ring) ring_Append(*copy, element);
  return copy;
}

// Adding. Each returns the new element's node.

template <class T>
RingNode<T> *ring_Append(Ring<T> &ring, std::type_identity_t<T> element) {
  return bslist_Append(ring_detail::NodeFor(std::move(element), ring), ring.used);
}

template <class T>
RingNode<T> *ring_Prepend(Ring<T> &ring, std::type_identity_t<T> element) {
  return bslist_Prepend(ring_detail::NodeFor(std::move(element), ring), ring.used);
}

template <class T>
RingNode<T> *ring_InsertAfter(RingNode<T> *anchor, Ring<T> &ring, std::type_identity_t<T> element) {
  return bslist_InsertAfter(ring_detail::NodeFor(std::move(element), ring), *anchor);
}

template <class T>
void ring_SetNodeData(RingNode<T> *node, std::type_identity_t<T> element) {
  node->data = std::move(element);
}

// Looking. All three walk the ring: not for the inside of a loop.

template <class T>
int ring_Count(const Ring<T> &ring) {
  return bslist_Count(ring.used);
}

// An index below 0 gives the first element, one past the end null.
template <class T>
T *ring_GetAt(const Ring<T> &ring, int index) {
  RingNode<T> *node = bslist_GetAt(ring.used, std::max(index, 0));
  return node ? &node->data : nullptr;
}

// -1 when the node is not in the ring.
template <class T>
int ring_IndexOf(const RingNode<T> *node, const Ring<T> &ring) {
  int index = 0;
  for (const RingNode<T> &candidate : ring.used) {
    if (&candidate == node) return index;
    ++index;
  }
  return -1;
}

// Removing.

template <class T>
void ring_Clear(Ring<T> &ring) {
  ring_detail::Retire(std::move(ring.used), ring);
}

template <class T>
void ring_RemoveNode(RingNode<T> *node, Ring<T> &ring) {
  ring_detail::Retire(bslist_detail::ListOf(bslist_Remove(node, ring.used)), ring);
}

// Asks `doomed(element)` once for each element, in order, and removes those for which it holds.
template <class T, class Predicate>
void ring_RemoveIf(Predicate &&doomed, Ring<T> &ring) {
  ring_detail::Retire(bslist_RemoveIf([&](RingNode<T> &node) { return doomed(node.data); }, ring.used), ring);
}

// Searches; a node of another ring is left alone.
template <class T>
void ring_Recycle(RingNode<T> *node, Ring<T> &ring) {
  if (ring_IndexOf(node, ring) >= 0) ring_RemoveNode(node, ring);
}

// Searches, and hands the node over; null for a node of another ring.
template <class T>
Owned<RingNode<T>> ring_FindAndUnlink(RingNode<T> *node, Ring<T> &ring) {
  return ring_IndexOf(node, ring) >= 0 ? bslist_Remove(node, ring.used) : nullptr;
}

// Moving nodes, in constant time but for ring_Reverse.

template <class T>
Owned<RingNode<T>> ring_Unlink(RingNode<T> *node, List<RingNode<T>> &list) {
  return bslist_Remove(node, list);
}

template <class T>
void ring_LinkNode(Owned<RingNode<T>> node, List<RingNode<T>> &list) {
  bslist_Append(std::move(node), list);
}

// Moves the elements and the spares of `source` behind those of `target`.
template <class T>
void ring_MoveInto(Ring<T> &source, Ring<T> &target) {
  bslist_AppendList(std::move(source.used), target.used);
  bslist_AppendList(std::move(source.spare), target.spare);
}

// The same, and the source is gone.
template <class T>
void ring_Concat(Owned<Ring<T>> source, Ring<T> &target) {
  if (source) ring_MoveInto(*source, target);
}

// Moves the elements behind `node` into a new ring; null when there are none.
template <class T>
Owned<Ring<T>> ring_SplitAfter(RingNode<T> *node, Ring<T> &ring) {
  if (!bslist_Next(node, ring.used)) return nullptr;
  Owned<Ring<T>> tail = ring_Create<T>();
  tail->used = bslist_SplitAt(node->next, ring.used);
  return tail;
}

template <class T>
void ring_Reverse(Ring<T> &ring) {
  bslist_Reverse(ring.used);
}
