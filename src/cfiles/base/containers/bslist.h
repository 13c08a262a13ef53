// Circular, doubly linked lists of records that carry their own links.
//
//   struct Pass : ListNode<Pass> { double z; };
//   List<Pass> passes;
//   bslist_Append(MakeOwned<Pass>(), passes);
//   for (Pass &pass : passes) ...
//
// A list owns its records: they go in and come out as Owned<T> and are freed with the list. A record never moves, and
// one that is in no list is linked to itself. The tail's `next` is the head; bslist_Next and bslist_Prev stop at the
// ends. A node or anchor given with a list must be in that list. To remove while walking, use bslist_RemoveIf.
#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <utility>
#include <vector>

#include "cfiles/base/containers/owned.h"

template <class T>
struct ListNode {
  T *next = static_cast<T *>(this);
  T *prev = static_cast<T *>(this);

  ListNode() = default;
  // Copying a record copies its content, never its place in a list.
  ListNode(const ListNode &) {}
  ListNode &operator=(const ListNode &) { return *this; }
};

// Walks once round a list. Records appended meanwhile are visited too.
template <class T>
struct ListIterator {
  using value_type = T;
  using difference_type = std::ptrdiff_t;
  using reference = T &;
  using pointer = T *;
  using iterator_category = std::forward_iterator_tag;

  T *node = nullptr;
  T *head = nullptr;

  T &operator*() const { return *node; }
  T *operator->() const { return node; }
  ListIterator &operator++() {
    node = node->next == head ? nullptr : node->next;
    return *this;
  }
  ListIterator operator++(int) { return std::exchange(*this, ++ListIterator(*this)); }
  bool operator==(const ListIterator &other) const { return node == other.node; }
};

template <class T>
struct List {
  T *head = nullptr;  // null: empty. Pointing it at another of its records rotates the list.

  List() = default;
  List(List &&other) noexcept : head(std::exchange(other.head, nullptr)) {}
  List &operator=(List &&other) noexcept {
    List taken(std::move(other));
    std::swap(head, taken.head);
    return *this;
  }
  ~List() { bslist_FreeAll(*this); }

  bool empty() const { return !head; }
  ListIterator<T> begin() { return {head, head}; }
  ListIterator<T> end() { return {}; }
  ListIterator<const T> begin() const { return {head, head}; }
  ListIterator<const T> end() const { return {}; }
};

namespace bslist_detail {

// Opens two circles before `a` and before `b` and joins them into one; or parts one circle at these two places.
template <class T>
void CrossLinks(T *a, T *b) {
  std::swap(a->prev->next, b->prev->next);
  std::swap(a->prev, b->prev);
}

template <class T>
List<T> ListOf(Owned<T> node) {
  List<T> list;
  list.head = node.release();
  return list;
}

}  // namespace bslist_detail

// Looking. Each gives null where there is no such record.

template <class T>
T *bslist_GetFirst(const List<T> &list) {
  return list.head;
}

template <class T>
T *bslist_GetLast(const List<T> &list) {
  return list.head ? list.head->prev : nullptr;
}

template <class T>
T *bslist_Next(const T *node, const List<T> &list) {
  return node->next == list.head ? nullptr : node->next;
}

template <class T>
T *bslist_Prev(const T *node, const List<T> &list) {
  return node == list.head ? nullptr : node->prev;
}

// Walks the list, as bslist_Count does: not for the inside of a loop.
template <class T>
T *bslist_GetAt(const List<T> &list, int index) {
  T *node = index < 0 ? nullptr : list.head;
  for (; node && index > 0; --index) node = bslist_Next(node, list);
  return node;
}

template <class T>
int bslist_Count(const List<T> &list) {
  return static_cast<int>(std::distance(list.begin(), list.end()));
}

// Adding, in constant time. Those for one record return it; a null record adds nothing.

template <class T>
void bslist_AppendList(List<T> list, List<T> &target) {
  if (list.empty()) return;
  T *first = std::exchange(list.head, nullptr);
  if (target.empty()) {
    target.head = first;
  } else {
    bslist_detail::CrossLinks(target.head, first);
  }
}

template <class T>
void bslist_InsertListAfter(List<T> list, T &anchor) {
  if (!list.empty()) bslist_detail::CrossLinks(anchor.next, std::exchange(list.head, nullptr));
}

template <class T>
T *bslist_Append(Owned<T> node, List<T> &list) {
  T *added = node.get();
  bslist_AppendList(bslist_detail::ListOf(std::move(node)), list);
  return added;
}

template <class T>
T *bslist_Prepend(Owned<T> node, List<T> &list) {
  return node ? list.head = bslist_Append(std::move(node), list) : nullptr;
}

template <class T>
T *bslist_InsertAfter(Owned<T> node, T &anchor) {
  T *added = node.get();
  bslist_InsertListAfter(bslist_detail::ListOf(std::move(node)), anchor);
  return added;
}

// Taking out. What the caller does not keep is freed.

template <class T>
Owned<T> bslist_Remove(T *node, List<T> &list) {
  if (!node) return nullptr;
  if (node == list.head) list.head = bslist_Next(node, list);
  bslist_detail::CrossLinks(node, node->next);
  return Owned<T>(node);
}

// Null when the list is empty.
template <class T>
Owned<T> bslist_PopHead(List<T> &list) {
  return bslist_Remove(list.head, list);
}

// Gives the records from `node` to the tail; the list keeps those before it.
template <class T>
List<T> bslist_SplitAt(T *node, List<T> &list) {
  if (node == list.head) return std::move(list);
  bslist_detail::CrossLinks(list.head, node);
  List<T> rest;
  rest.head = node;
  return rest;
}

// Asks `doomed(record)` once for each record, in order, and gives those for which it holds.
template <class T, class Predicate>
List<T> bslist_RemoveIf(Predicate &&doomed, List<T> &list) {
  List<T> removed;
  for (T *node = list.head; node;) {
    T *current = std::exchange(node, bslist_Next(node, list));
    if (doomed(*current)) bslist_Append(bslist_Remove(current, list), removed);
  }
  return removed;
}

template <class T>
void bslist_FreeAll(List<T> &list) {
  while (!list.empty()) bslist_PopHead(list);
}

// Ordering.

template <class T>
void bslist_Reverse(List<T> &list) {
  if (list.empty()) return;
  T *node = list.head;
  do {
    std::swap(node->next, node->prev);
    node = node->prev;
  } while (node != list.head);
  list.head = list.head->next;
}

// Sorts ascending; `compare(a, b)` is above 0 (or true) when a must come after b, and has no tolerance in it.
// Equal records come in the order in which a walk round the unsorted list meets them when it starts behind the record
// sorted last: keys 2a 1 2b give 1 2b 2a. The order of passes depends on this.
template <class T, class Compare>
void bslist_Sort(Compare &&compare, List<T> &list) {
  struct Entry {
    T *record;
    int place;
  };
  std::vector<Entry> entries;
  for (T &record : list) entries.push_back({&record, static_cast<int>(entries.size())});
  const auto before = [&](const Entry &a, const Entry &b) {
    return static_cast<double>(compare(*b.record, *a.record)) > 0;
  };
  std::stable_sort(entries.begin(), entries.end(), before);

  int lastPlace = -1;
  for (auto group = entries.begin(); group != entries.end();) {
    const auto end = std::find_if(group + 1, entries.end(), [&](const Entry &e) { return before(*group, e); });
    std::rotate(group, std::find_if(group, end, [&](const Entry &e) { return e.place > lastPlace; }), end);
    lastPlace = (end - 1)->place;
    group = end;
  }
  for (const Entry &entry : entries) bslist_Append(bslist_Remove(entry.record, list), list);
}
