/*
 * Filters, searches, chains and groups lists of traces. Numbered writes the position of each trace
 * into its mark, and Numbers reads the marks afterwards, so a test sees which traces are left and
 * in what order. The numbers must be given anew when a trace has been added.
 */
#include "cfiles/trace/TraceListOps.h"

#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

TraceList Numbered(TraceList list) {
  int number = 0;
  for (TraceListNode &node : list) node.mark = number++;
  return list;
}

std::vector<int> Numbers(const TraceList &list) {
  std::vector<int> numbers;
  for (const TraceListNode &node : list) numbers.push_back(node.mark);
  return numbers;
}

// The areas are 1, 4 and 9, and the open lines are 5 and 2 long.
TraceList Sizes() {
  return Numbered(ListOf(Rectangle({}, {1, 1}), Rectangle({}, {2, 2}), Rectangle({}, {3, 3}), Polyline({{}, {5, 0}}),
                         Polyline({{}, {2, 0}})));
}

TEST(TraceListOps, FiltersDropWhatIsJustAtTheMinimum) {
  TraceList unbounded = Sizes(), bounded = Sizes(), large = Sizes();
  trace_FilterTraceListByArea(1, {}, unbounded);
  // The bounds differ: an area equal to the minimum is dropped, one equal to the maximum of 4
  // stays.
  trace_FilterTraceListByArea(0, 4, bounded);
  // Closed traces are judged by area against 4 and open ones by length against 2, so the line of
  // length 5 stays although it has no area.
  trace_RemoveSmallTraces(2, 4, large);
  EXPECT_EQ(Numbers(unbounded), (std::vector{1, 2}));
  EXPECT_EQ(Numbers(bounded), (std::vector{0, 1}));
  EXPECT_EQ(Numbers(large), (std::vector{2, 3}));
}

TEST(TraceListOps, Searches) {
  TraceList list = Sizes();
  bslist_Prepend(trace_MakeListNode(Polyline({{-9, 0}, {-9, 9}})), list);
  list = Numbered(std::move(list));
  EXPECT_TRUE(trace_ListContainsEqual(*Polyline({{}, {2, 0}}), list));
  // Direction counts: the same line run backwards is not equal.
  EXPECT_FALSE(trace_ListContainsEqual(*Polyline({{2, 0}, {}}), list));
  EXPECT_FALSE(trace_ListContainsEqual(*Polyline({{}, {3, 0}}), list));
  // The circle just touches the line y = 0 at (4, 0), and touching counts as crossing. With radius
  // 0.9 it misses by 0.1.
  EXPECT_TRUE(trace_IntersectsTraceList(*Circle({4, 1}, 1), list));
  EXPECT_FALSE(trace_IntersectsTraceList(*Circle({4, 1}, 0.9), list));

  // From x = -1 five traces start equally near at the origin, and the first in the list wins. It
  // is closed, so both its ends are equally near and the flag is false.
  for (const auto &[x, number, atStart] : {std::tuple{-1., 1, false}, {4, 4, false}, {-8, 0, true}}) {
    TraceListNode *node = nullptr;
    bool startIsNearer = !atStart;
    ASSERT_OK(trace_FindNearestEndTrace({x, 0}, list, node, startIsNearer));
    EXPECT_EQ(std::pair(node->mark, startIsNearer), std::pair(number, atStart));
  }
}

TEST(TraceListOps, ChainsFromTheHeadOrFromTheLeft) {
  // From the head, trace 0 ends at x = 2, where 3 starts, then 1 follows at 3, and 2 is left for
  // last. From the left the chain begins with 2 at x = 0.
  for (const auto &[fromLeft, order] : {std::pair{false, std::vector{0, 3, 1, 2}}, {true, {2, 0, 3, 1}}}) {
    TraceList list = Numbered(ListOf(Polyline({{1, 0}, {2, 0}}), Polyline({{3, 0}, {4, 0}}), Polyline({{0, 0}, {1, 0}}),
                                     Polyline({{2, 0}, {3, 0}})));
    trace_ChainByNearestStart(fromLeft, list);
    EXPECT_EQ(Numbers(list), order);
  }
}

TEST(TraceListOps, GroupsMoveAndAreCopied) {
  List<TraceListHolder> groups;
  BoundingBox box;
  EXPECT_EQ(trace_GetGroupListBoundingBox(groups, box), Status::NullReference);
  trace_AppendToLastGroup(trace_MakeListNode(Rectangle({}, {1, 1})), groups);
  // The first call made a group because there was none. This empty one is now the last, so the
  // next trace goes into it.
  bslist_Append(MakeOwned<TraceListHolder>(), groups);
  trace_AppendToLastGroup(trace_MakeListNode(Polyline({{4, 5}})), groups);

  TraceList copies;
  trace_TranslateGroupsAndCopy(kAxisX, groups, copies);
  ASSERT_OK(trace_GetGroupListBoundingBox(groups, box));
  // After the shift the square starts at (1, 0) and the point is at (5, 5). The copies have the
  // shifted positions too.
  EXPECT_EQ(box, (BoundingBox{{1, 0}, {5, 5}}));
  EXPECT_EQ(bslist_Count(copies), 2);
  EXPECT_TRUE(trace_ListContainsEqual(*groups.head->next->traces.head->trace, copies));
}

}  // namespace
