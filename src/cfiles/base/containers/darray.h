// DArray<T> and PtrDArray<T>: arrays that grow by whole blocks, so that an element never moves once it is stored, not
// even when the array itself is moved. Access by index takes constant time.
//
// An array is a value that frees itself and is ready to use; darray_Create only chooses the block size.
#pragma once

#include <climits>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "cfiles/base/status.h"

template <class Array, class T>
struct DArrayIterator {
  using value_type = std::remove_const_t<T>;
  using difference_type = std::ptrdiff_t;
  using reference = T &;
  using pointer = T *;
  using iterator_category = std::forward_iterator_tag;

  Array *array = nullptr;
  int block = 0, slot = 0;

  T &operator*() const { return array->blocks[block][slot]; }
  T *operator->() const { return &**this; }
  DArrayIterator &operator++() {
    if (++slot == array->blockSize) slot = 0, ++block;
    return *this;
  }
  DArrayIterator operator++(int) { return std::exchange(*this, ++DArrayIterator(*this)); }
  bool operator==(const DArrayIterator &) const = default;
};

template <class T>
struct DArray {
  std::vector<std::unique_ptr<T[]>> blocks;
  int count = 0;
  int highWater = 0;  // the largest count since it was made or cleared
  int blockSize = 256;

  DArray() = default;
  DArray(DArray &&other) noexcept { *this = std::move(other); }
  DArray &operator=(DArray &&other) noexcept {
    blocks = std::exchange(other.blocks, std::vector<std::unique_ptr<T[]>>());
    count = std::exchange(other.count, 0);
    highWater = std::exchange(other.highWater, 0);
    blockSize = other.blockSize;
    return *this;
  }

  int size() const { return count; }
  std::int64_t capacity() const { return std::ssize(blocks) * blockSize; }
  bool empty() const { return count == 0; }
  T &operator[](int index) { return blocks[index / blockSize][index % blockSize]; }
  const T &operator[](int index) const { return blocks[index / blockSize][index % blockSize]; }
  DArrayIterator<DArray, T> begin() { return {this}; }
  DArrayIterator<DArray, T> end() { return {this, count / blockSize, count % blockSize}; }
  DArrayIterator<const DArray, const T> begin() const { return {this}; }
  DArrayIterator<const DArray, const T> end() const { return {this, count / blockSize, count % blockSize}; }
};

template <class T>
using PtrDArray = DArray<T *>;

// BadArgument for a block size below 1.
template <class T>
Status darray_Create(int blockSize, DArray<T> &array) {
  if (blockSize <= 0) return Status::BadArgument;
  DArray<T> made;
  made.blockSize = blockSize;
  made.blocks.push_back(std::make_unique<T[]>(blockSize));
  array = std::move(made);
  return Status::Ok;
}

// Gives the memory back now; an empty array is left.
template <class T>
void darray_Free(DArray<T> &array) {
  array = {};
}

// Returns the stored element.
template <class T>
T &darray_Append(std::type_identity_t<T> element, DArray<T> &array) {
  if (array.count == INT_MAX) throw std::bad_alloc();
  if (array.count == array.capacity()) array.blocks.push_back(std::make_unique<T[]>(array.blockSize));
  T &stored = array[array.count++] = std::move(element);
  if (array.highWater < array.count) array.highWater = array.count;
  return stored;
}

// Null for an index that names no element.
template <class T>
T *darray_GetAt(DArray<T> &array, int index) {
  return index >= 0 && index < array.count ? &array[index] : nullptr;
}

// The blocks stay, to be filled again.
template <class T>
void darray_Clear(DArray<T> &array) {
  for (T &element : array) element = T{};
  array.count = array.highWater = 0;
}

namespace darray_detail {

template <class T>
std::int64_t NominalSize(const DArray<T> &array, std::int64_t elementBytes) {
  constexpr int kHeaderBytes = 24, kBlockLinkBytes = 12;
  return kHeaderBytes + std::ssize(array.blocks) * (kBlockLinkBytes + array.blockSize * elementBytes);
}

}  // namespace darray_detail

// A nominal figure in bytes for the statistics in the log, not a measurement.
template <class T>
std::int64_t darray_MemorySize(const DArray<T> &array) {
  return darray_detail::NominalSize(array, sizeof(T));
}

// Pointer arrays. They hold no null, and never own what they point to.

template <class T>
Status darray_CreatePtr(int blockSize, PtrDArray<T> &array) {
  return darray_Create(blockSize, array);
}

template <class T>
void darray_AppendPtr(std::type_identity_t<T> &target, PtrDArray<T> &array) {
  darray_Append(&target, array);
}

template <class T>
T *darray_GetPtr(const PtrDArray<T> &array, int index) {
  return index >= 0 && index < array.count ? array[index] : nullptr;
}

template <class T>
void darray_ClearPtrs(PtrDArray<T> &array) {
  darray_Clear(array);
}

template <class T>
std::int64_t darray_PtrMemorySize(const PtrDArray<T> &array) {
  constexpr int kNominalPointerBytes = 4;
  return darray_detail::NominalSize(array, kNominalPointerBytes);
}
