/*
 * Compares the binary form of traces with bytes put together by hand, then reads it back, singly
 * and as a list. ListBytes makes the input for the list reader by writing a count and then the
 * traces one after the other.
 */
#include "cfiles/trace/TraceBinary.h"

#include "cfiles/base/files/archive.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/damage.h"

namespace {

std::string ListBytes(double version, const TraceList &list) {
  OutputFile file;
  archive_WriteCount(bslist_Count(list), file);
  for (const TraceListNode &node : list) EXPECT_OK(trace_WriteBinary(version, file, *node.trace));
  return file.Bytes();
}

TEST(TraceBinary, FlagsAreStoredFromVersion4On) {
  const Owned<Trace> arc = trace_MakeArc3Points({1, 2, 3}, {4, 6, 3}, {7, 2, 3});
  for (const double version : {3., 4.}) {
    OutputFile written, expected;
    ASSERT_OK(trace_WriteBinary(version, written, *arc));
    // The layout is the number of points, then the coordinates of each, followed from version 4 on
    // by its flags. The middle point, known by its y of 6, is stored with 0x10.
    archive_Write(3, expected);
    for (const TracePoint &point : *arc) {
      archive_WriteAll(expected, point.position.x, point.position.y, point.position.z);
      if (version == 4) archive_Write(point.position.y == 6 ? 0x10 : 0, expected);
    }
    EXPECT_EQ(written.Bytes(), expected.Bytes());

    InputFile file(written.Bytes());
    Owned<Trace> read;
    ASSERT_OK(trace_ReadBinary(version, file, read));
    EXPECT_EQ(Positions(*read), Positions(*arc));
    // Version 3 has no room for the mark, so the arc comes back as two lines through the same
    // points.
    EXPECT_EQ(ring_GetAt(*read, 1)->IsArcInterior(), version == 4);
  }
  OutputFile full(20);
  EXPECT_EQ(trace_WriteBinary(5, full, *arc), Status::WriteFailed);
}

TEST(TraceBinary, AListSkipsEmptyTracesClosesGapsAndFillsInHeights) {
  // The last point is 1e-13 from the first and is read as equal to it. The heights -DBL_MAX and
  // NAN become 0. The empty trace keeps its place in the list as a node without a trace, so users
  // must check for null.
  InputFile file(
      ListBytes(3, ListOf(ring_Create<TracePoint>(), Polyline({{}, {1, 0, -DBL_MAX}, {1, 1, NAN}, {1e-13}}))));
  TraceList list;
  ASSERT_OK(trace_ReadBinaryList(3, file, list));
  ASSERT_EQ(bslist_Count(list), 2);
  EXPECT_EQ(list.head->trace, nullptr);
  EXPECT_EQ(Positions(*list.head->next->trace), (std::vector<Vec3>{{}, {1, 0}, {1, 1}, {}}));
}

TEST(TraceBinary, SurvivesDamage) {
  ExpectSurvivesDamage(ListBytes(5, ListOf(Circle({}, 2), Rectangle({}, {3, 4}))), [](InputFile &file) {
    TraceList list;
    const Status status = trace_ReadBinaryList(5, file, list);
    // A list that fails to read is handed back empty, not in part.
    EXPECT_TRUE(status == Status::Ok || list.empty());
    for (const TraceListNode &node : list) {
      EXPECT_TRUE(!node.trace || std::ranges::all_of(Positions(*node.trace), IsFinite));
    }
    return status;
  });
}

}  // namespace
