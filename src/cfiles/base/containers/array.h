// ElemArray<T> and PtrArray<T>: growable arrays with int indices.
//
//   ElemArray<Vec3> points;  // ready to use; array_Create only chooses the first capacity and the grow step
//   array_Append({1, 2, 3}, points);
//   for (Vec3 &point : points) ...
//
// An array is a value that frees itself; it moves, and is copied only by array_Copy. Growing moves the elements: where
// pointers to them must stay good, take a DArray. A PtrArray never owns what it points to.
#pragma once

#include <algorithm>
#include <climits>
#include <cstddef>
#include <type_traits>
#include <utility>
#include <vector>

#include "cfiles/base/status.h"

inline constexpr int kDefaultGrowStep = 5;

template <class T>
struct ElemArray {
  std::vector<T> elements;
  int highWater = 0;  // the largest count since it was made or cleared
  int growStep = kDefaultGrowStep;

  ElemArray() = default;
  ElemArray(ElemArray &&) noexcept = default;
  ElemArray &operator=(ElemArray &&) noexcept = default;

  int size() const { return static_cast<int>(elements.size()); }
  int capacity() const { return static_cast<int>(elements.capacity()); }
  bool empty() const { return elements.empty(); }
  bool HasIndex(int index) const { return index >= 0 && index < size(); }
  T &operator[](int index) { return elements[index]; }
  const T &operator[](int index) const { return elements[index]; }
  T &back() { return elements.back(); }
  const T &back() const { return elements.back(); }
  T *data() { return elements.data(); }
  const T *data() const { return elements.data(); }
  T *begin() { return data(); }
  T *end() { return data() + size(); }
  const T *begin() const { return data(); }
  const T *end() const { return data() + size(); }
};

template <class T>
using PtrArray = ElemArray<T *>;

namespace array_detail {
void AskForHugePages(void *memory, std::size_t bytes);
}

// Makes the capacity exactly `count` if it is less.
template <class T>
void array_Reserve(ElemArray<T> &array, int count) {
  if (count <= array.capacity()) return;
  array.elements.reserve(count);
  array_detail::AskForHugePages(array.data(), sizeof(T) * count);
}

namespace array_detail {

// By the grow step or by half, whichever is more: a fixed step alone makes filling quadratic.
template <class T>
void MakeRoomForOne(ElemArray<T> &array) {
  if (array.size() == array.capacity()) {
    const int step = std::max(array.growStep, array.capacity() / 2);
    if (step > INT_MAX - array.capacity()) throw std::bad_alloc();
    array_Reserve(array, array.capacity() + step);
  }
  array.highWater = std::max(array.highWater, array.size() + 1);
}

}  // namespace array_detail

// BadArgument for a capacity below 1; a step below 1 means the default.
template <class T>
Status array_Create(int capacity, int growStep, ElemArray<T> &array) {
  if (capacity <= 0) return Status::BadArgument;
  ElemArray<T> made;
  made.growStep = growStep > 0 ? growStep : kDefaultGrowStep;
  array_Reserve(made, capacity);
  array = std::move(made);
  return Status::Ok;
}

// Gives the memory back now; an empty array is left.
template <class T>
void array_Free(ElemArray<T> &array) {
  array = {};
}

template <class T>
ElemArray<T> array_Copy(const ElemArray<T> &array) {
  ElemArray<T> copy;
  array_Reserve(copy, array.capacity());
  copy.elements.assign(array.begin(), array.end());
  copy.highWater = array.highWater;
  copy.growStep = array.growStep;
  return copy;
}

template <class T>
int array_Count(const ElemArray<T> &array) {
  return array.size();
}

// Adding.

template <class T>
T &array_Append(std::type_identity_t<T> element, ElemArray<T> &array) {
  array_detail::MakeRoomForOne(array);
  return array.elements.emplace_back(std::move(element));
}

// BadArgument unless the index is in 0..count.
template <class T>
Status array_Insert(std::type_identity_t<T> element, int index, ElemArray<T> &array) {
  if (index < 0 || index > array.size()) return Status::BadArgument;
  array_detail::MakeRoomForOne(array);
  array.elements.insert(array.elements.begin() + index, std::move(element));
  return Status::Ok;
}

// Empties `source`. The target grows to exactly what it needs, so reserve before calling this in a loop.
template <class T>
void array_MoveAppend(ElemArray<T> &target, ElemArray<T> &source) {
  if (&target == &source) return;
  array_Reserve(target, target.size() + source.size());
  for (T &element : source) array_Append(std::move(element), target);
  source.elements.clear();
}

// Removing. An index that names no element changes nothing; the capacity stays.

template <class T>
void array_RemoveAt(ElemArray<T> &array, int index) {
  if (array.HasIndex(index)) array.elements.erase(array.elements.begin() + index);
}

template <class T, class Predicate>
void array_RemoveIf(Predicate &&doomed, ElemArray<T> &array) {
  std::erase_if(array.elements, doomed);
}

template <class T>
void array_Truncate(ElemArray<T> &array, int count) {
  if (array.HasIndex(count)) array.elements.erase(array.elements.begin() + count, array.elements.end());
}

template <class T>
void array_Clear(ElemArray<T> &array) {
  array.elements.clear();
  array.highWater = 0;
}

// Ordering.

template <class T>
Status array_Swap(ElemArray<T> &array, int i, int j) {
  if (!array.HasIndex(i) || !array.HasIndex(j)) return Status::BadArgument;
  if (i != j) std::swap(array[i], array[j]);
  return Status::Ok;
}

template <class T>
void array_Reverse(ElemArray<T> &array) {
  std::reverse(array.begin(), array.end());
}

// Sorts ascending; `compare(a, b)` is above 0 (or true) when a must come after b, as for bslist_Sort. Equal elements
// keep their order, so the result is the same with every standard library.
template <class T, class Compare>
void array_Sort(ElemArray<T> &array, Compare &&compare) {
  std::stable_sort(array.begin(), array.end(),
                   [&](const T &a, const T &b) { return static_cast<double>(compare(b, a)) > 0; });
}

// Pointer arrays. Every routine above serves them too.

template <class T>
Status array_CreatePtrArray(int capacity, int growStep, PtrArray<T> &array) {
  return array_Create(capacity, growStep, array);
}

template <class T>
void array_AppendPtr(std::type_identity_t<T> *pointer, PtrArray<T> &array) {
  array_Append(pointer, array);
}

// Unlike array_AppendPtr it refuses null.
template <class T>
Status array_InsertPtr(std::type_identity_t<T> *pointer, int index, PtrArray<T> &array) {
  return pointer ? array_Insert(pointer, index, array) : Status::BadArgument;
}

template <class T>
void array_RemovePtrAt(PtrArray<T> &array, int index) {
  array_RemoveAt(array, index);
}

// Removes the pointers 0..last.
template <class T>
void array_RemovePtrHead(PtrArray<T> &array, int last) {
  if (!array.HasIndex(last)) return;
  array.elements.erase(array.elements.begin(), array.elements.begin() + last + 1);
  if (array.empty()) array_Clear(array);
}

template <class T>
void array_ClearPtrs(PtrArray<T> &array) {
  array_Clear(array);
}

template <class T, class Compare>
void array_SortPtrs(PtrArray<T> &array, Compare &&compare) {
  array_Sort(array, compare);
}

template <class T>
void array_ReservePtrs(PtrArray<T> &array, int count) {
  array_Reserve(array, count);
}
