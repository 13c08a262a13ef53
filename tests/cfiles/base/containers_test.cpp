/*
 * Checks rings, lists, arrays and pools against simple models and fixed results. A ring keeps its
 * linked nodes in used and its free ones in spare, so ring calls take the ring while list calls
 * take ring.used. Random runs make the same changes to a standard container and compare the two.
 * HeapWatch measures the heap from where it is created, so its place in a test matters.
 */
#include <gmock/gmock.h>

#include <list>
#include <numeric>

#include "cfiles/base/containers/array.h"
#include "cfiles/base/containers/darray.h"
#include "cfiles/base/containers/pool.h"
#include "cfiles/base/containers/stack.h"
#include "support/check.h"
#include "support/heap.h"
#include "support/random.h"

using testing::ElementsAre;

namespace {

template <class Range>
auto Values(const Range &range) {
  return std::vector(range.begin(), range.end());
}

std::vector<int> Backwards(const Ring<int> &ring) {
  std::vector<int> values;
  // Walks the links from the tail, which a forward walk would not check. bslist_Prev ends the loop
  // with null at the head.
  for (auto *node = bslist_GetLast(ring.used); node; node = bslist_Prev(node, ring.used)) values.push_back(node->data);
  return values;
}

void ChangeBoth(Random &random, int value, Ring<int> &ring, std::list<int> &model) {
  const int index = random.Int(0, std::max<int>(model.size(), 1) - 1);
  RingNode<int> *node = bslist_GetAt(ring.used, index);
  const auto place = std::next(model.begin(), index);
  const auto doomed = [&](int element) { return element % 7 == value % 7; };
  // An empty ring has no node to work on, so it is just appended to.
  switch (model.empty() ? 0 : random.Int(0, 8)) {
    case 0: ring_Append(ring, value), model.push_back(value); break;
    case 1: ring_Prepend(ring, value), model.push_front(value); break;
    case 2: ring_InsertAfter(node, ring, value), model.insert(std::next(place), value); break;
    case 3: ring_Recycle(node, ring), model.erase(place); break;
    case 4: ring_Reverse(ring), model.reverse(); break;
    case 5: ring_RemoveIf(doomed, ring), model.remove_if(doomed); break;
    case 6: ring_SetNodeData(node, value), *place = value; break;
    case 7:
      ring_LinkNode(ring_FindAndUnlink(node, ring), ring.used);
      model.splice(model.end(), model, place);
      break;
    case 8:
      // Brings the part behind the node to the front: 1 2 3 4 split after 2 becomes 3 4 1 2. The
      // front part is moved behind the tail, then the whole goes back into the ring.
      if (Owned<Ring<int>> tail = ring_SplitAfter(node, ring)) {
        ring_MoveInto(ring, *tail);
        ring_Concat(std::move(tail), ring);
        model.splice(model.begin(), model, std::next(place), model.end());
      }
  }
}

TEST(Ring, BehavesAsAStandardListUnderRandomChanges) {
  Random random;
  Ring<int> ring;
  std::list<int> model;
  for (int step = 0; step < 5000; ++step) {
    ChangeBoth(random, step, ring, model);
    ASSERT_EQ(Values(ring), Values(model)) << "step " << step;
    ASSERT_EQ(Backwards(ring), std::vector(model.rbegin(), model.rend())) << "step " << step;
  }
}

TEST(Ring, RefillsItsOwnNodesInOrderWithoutAllocating) {
  Ring<int> ring;
  std::vector<RingNode<int> *> nodes;
  for (int i = 0; i < 10000; ++i) nodes.push_back(ring_Append(ring, i));
  // Clearing keeps the nodes as spare ones, which must be handed out again in their old order.
  ring_Clear(ring);
  const HeapWatch heap;
  for (RingNode<int> *node : nodes) ASSERT_EQ(ring_Append(ring, 0), node);
  EXPECT_EQ(heap.Allocations(), 0);
}

// Under the address sanitizer nothing is pooled.
#ifndef __SANITIZE_ADDRESS__
TEST(Pools, GiveBackWhatIsFreeAndKeepTheRest) {
  constexpr int kCount = 5'000'000, kEach = 10'000;
  const HeapWatch heap;
  Ring<int> all, some;
  // One value in 10000 goes to the ring that stays, so its 500 nodes are spread among those that
  // become free.
  for (int i = 0; i < kCount; ++i) ring_Append(i % kEach == 0 ? some : all, i);
  all = {};
  const std::int64_t held = heap.Bytes();
  pools_GiveBack();
  EXPECT_LT(heap.Bytes(), held / 5);
  // Writes over memory taken anew: had a block with a live node been given back, the values in
  // some could change.
  for (int i = 0; i < kCount; ++i) ring_Append(all, -1);
  int expected = 0;
  for (const int value : some) {
    ASSERT_EQ(value, expected);
    expected += kEach;
  }
  EXPECT_EQ(expected, kCount);
}
#endif

TEST(Ring, LooksUpCopiesAndLeavesForeignNodesAlone) {
  Owned<Ring<int>> ring;
  EXPECT_EQ(ring_CreatePreallocated(-1, ring), Status::BadArgument);
  ASSERT_OK(ring_CreatePreallocated(5, ring));
  for (int value : {4, 5, 6}) ring_Append(*ring, value);
  ring->userWord = 202;
  EXPECT_EQ(bslist_Count(ring->spare), 2);
  EXPECT_EQ(*ring_GetAt(*ring, -3), 4);
  EXPECT_EQ(ring_GetAt(*ring, 3), nullptr);

  const Owned<Ring<int>> copy = ring_Copy(*ring);
  // A node of the copy does not belong to the ring, so both calls must leave both rings as they
  // are.
  ring_Recycle(copy->used.head, *ring);
  EXPECT_EQ(ring_FindAndUnlink(copy->used.head, *ring), nullptr);
  EXPECT_EQ(copy->userWord, 0);
  EXPECT_THAT(Values(*copy), ElementsAre(4, 5, 6));
  EXPECT_THAT(Values(*ring), ElementsAre(4, 5, 6));
}

// The struct needs the function's address for kFree, and the function needs the complete struct to
// delete it, hence the two declarations first.
struct Counted;
void counted_Free(Counted *&record);
struct Counted : ListNode<Counted> {
  static constexpr auto kFree = &counted_Free;
  static inline int freed = 0;
};
void counted_Free(Counted *&record) { ++Counted::freed, delete std::exchange(record, nullptr); }

TEST(Owned, ListsAndRingsCallTheFreeRoutine) {
  Counted::freed = 0;
  Ring<Owned<Counted>> ring;
  ring_RemoveNode(ring_Append(ring, MakeOwned<Counted>()), ring);
  EXPECT_EQ(Counted::freed, 1);
  {
    List<Counted> list;
    for (int i = 0; i < 3; ++i) bslist_Append(MakeOwned<Counted>(), list);
    // The popped record is freed at once because nobody takes it, the two left when the list goes
    // out of scope.
    bslist_PopHead(list);
    EXPECT_EQ(Counted::freed, 2);
  }
  EXPECT_EQ(Counted::freed, 4);
}

using Keyed = std::pair<int, int>;  // key, place

// Takes the first smallest again and again, each walk starting behind the one taken last.
std::vector<Keyed> SelectionSorted(std::vector<Keyed> rest) {
  std::vector<Keyed> sorted;
  while (!rest.empty()) {
    std::ranges::rotate(rest, std::ranges::min_element(rest, {}, &Keyed::first));
    sorted.push_back(rest.front());
    rest.erase(rest.begin());
  }
  return sorted;
}

TEST(List, SortsEqualKeysAsARoundSelectionWould) {
  Random random;
  for (int trial = 0; trial < 500; ++trial) {
    Ring<Keyed> ring;
    for (int place = 0; place < trial % 30; ++place) ring_Append(ring, {random.Int(0, 5), place});
    const std::vector<Keyed> expected = SelectionSorted(Values(ring));
    bslist_Sort([](const auto &a, const auto &b) { return a.data.first - b.data.first; }, ring.used);
    ASSERT_EQ(Values(ring), expected);
  }
}

TEST(List, SplitsAtHeadAndTailAndSplicesBack) {
  Ring<int> ring;
  for (int value : {1, 2, 3, 4}) ring_Append(ring, value);
  auto all = bslist_SplitAt(ring.used.head, ring.used);
  EXPECT_TRUE(ring.empty());
  ring.used = bslist_SplitAt(bslist_GetLast(all), all);
  ring_Append(ring, 5);
  bslist_InsertListAfter(std::move(all), *ring.used.head);
  EXPECT_THAT(Values(ring), ElementsAre(4, 1, 2, 3, 5));
}

TEST(Stack, GivesTheLastFirstAndNothingWhenEmpty) {
  const Owned<Stack<int>> stack = stack_Create<int>();
  for (int value : {1, 2, 3}) stack_Push(*stack, value);
  int top = 0;
  EXPECT_TRUE(stack_Pop(*stack, top) && top == 3);
  EXPECT_TRUE(stack_Pop(*stack, top) && top == 2);
  stack_Clear(*stack);
  EXPECT_FALSE(stack_Pop(*stack, top));
  EXPECT_EQ(top, 2);
}

TEST(Array, GrowsByItsStepThenByHalf) {
  ElemArray<int> array;
  EXPECT_EQ(array_Create(0, 1, array), Status::BadArgument);
  ASSERT_OK(array_Create(2, 0, array));
  for (int i = 0; i < 7; ++i) array_Append(i, array);
  EXPECT_EQ(array.capacity(), 7);
  const HeapWatch heap;
  // Growing by half gets from 7 to 100007 in about 24 steps, where a small fixed step would take
  // thousands. The appended element lies in the array itself, whose storage may move as it grows.
  for (int i = 0; i < 100000; ++i) array_Append(array[0], array);
  EXPECT_LT(heap.Allocations(), 30);
}

TEST(Array, EditsAndIgnoresIndicesOutside) {
  ElemArray<int> array, more;
  ASSERT_OK(array_Create(4, 5, array));
  for (int value : {1, 2}) array_Append(value, array);
  for (int value : {3, 4, 5}) array_Append(value, more);
  array_MoveAppend(array, more);
  EXPECT_EQ(array.capacity(), 5);
  EXPECT_TRUE(more.empty());

  for (int outside : {-1, 5}) array_RemoveAt(array, outside), array_Truncate(array, outside);
  EXPECT_EQ(array_Insert(9, 6, array), Status::BadArgument);
  EXPECT_EQ(array_Swap(array, 0, 5), Status::BadArgument);
  // From 1 2 3 4 5 these three edits make 1 9 2 3 4 5, then 5 9 2 3 4 1, then 5 9 3 4 1.
  ASSERT_OK(array_Insert(9, 1, array));
  ASSERT_OK(array_Swap(array, 0, 5));
  array_RemoveAt(array, 2);
  EXPECT_THAT(Values(array_Copy(array)), ElementsAre(5, 9, 3, 4, 1));
  // Even values come first and equals keep their order: 4 5 9 3 1, which is then reversed and
  // loses its last.
  array_Sort(array, [](int a, int b) { return a % 2 - b % 2; });
  array_Reverse(array);
  array_Truncate(array, 4);
  EXPECT_THAT(Values(array), ElementsAre(1, 3, 9, 5));
  EXPECT_EQ(array.highWater, 6);
}

TEST(Array, HoldsPointers) {
  int values[] = {3, 1, 2};
  PtrArray<int> array;
  for (int &value : values) array_AppendPtr(&value, array);
  EXPECT_EQ(array_InsertPtr(nullptr, 0, array), Status::BadArgument);
  // True means that a belongs behind b, so the values end up as 1 2 3, and removing the head up to
  // index 1 leaves the 3.
  array_SortPtrs(array, [](const int *a, const int *b) { return *a > *b; });
  array_RemovePtrHead(array, 1);
  EXPECT_THAT(Values(array), ElementsAre(&values[0]));
}

TEST(DArray, KeepsAddressesWhileItGrowsAndMoves) {
  DArray<double> first;
  ASSERT_OK(darray_Create(4, first));
  std::vector<double *> places;
  for (int i = 0; i < 9; ++i) places.push_back(&darray_Append(i, first));
  DArray<double> array = std::move(first);
  for (int i = 0; i < 9; ++i) EXPECT_EQ(darray_GetAt(array, i), places[i]);
  EXPECT_EQ(darray_GetAt(array, 9), nullptr);
  EXPECT_EQ(std::accumulate(array.begin(), array.end(), 0.0), 36);
  // Nine values take three blocks of four: 24 + 3 * (12 + 4 * 8) = 156.
  EXPECT_EQ(darray_MemorySize(array), 156);
  darray_Clear(array);
  EXPECT_EQ(&darray_Append(1, array), places[0]);

  PtrDArray<double> pointers;
  ASSERT_OK(darray_CreatePtr(2, pointers));
  for (int i = 0; i < 3; ++i) darray_AppendPtr(*places[i], pointers);
  EXPECT_EQ(darray_GetPtr(pointers, 2), places[2]);
  // Three pointers take two blocks of two, and each pointer is counted as 4 bytes.
  EXPECT_EQ(darray_PtrMemorySize(pointers), 24 + 2 * (12 + 8));
}

}  // namespace
