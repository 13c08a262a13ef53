/*
 * Writes lists of traces as text, reads them back and compares the outcome with known text, with
 * short strings from Brief and with the returned status. Reading adds to the list it is handed, so
 * the first test can read the same traces twice and see the second set counted as duplicates. The
 * table of odd texts is read from memory, while the tests of writing and of disk errors use real
 * paths. The last test goes on to run crossing, stroking, simplifying and joining on whatever a
 * damaged text still delivers.
 */
#include "cfiles/trace/RegionFile.h"

#include "cfiles/base/text/text.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

using namespace std::string_literals;

// A trailing ", 1" marks the interior point of an arc. The second region is a trace of a single
// point, which the format allows.
const std::string kGood =
    "VERSION 2.0\nREGION START\n0.000000,0.000000,-1.500000\n5.000000,5.000000,-1.500000, 1\n"
    "10.000000,0.000000,-1.500000\nREGION END\nREGION START\n1.000000,2.000000,3.000000\nREGION END\n";

// "[x y z; x y z*]" for each trace; a star marks an interior point.
std::string Brief(const TraceList &list) {
  std::string text;
  for (const TraceListNode &node : list) {
    for (const TracePoint &p : *node.trace) {
      // The first point is told by its address, not its position, so a closed trace does not open
      // a second bracket at its closing point.
      text += text_Format("%s%g %g %g%s", &p == &node.trace->front() ? "[" : "; ", p.position.x, p.position.y,
                          p.position.z, p.IsArcInterior() ? "*" : "");
    }
    text += "]";
  }
  return text;
}

TEST(RegionFile, IsWrittenAndReadInAnyLocaleAndWithEitherLineEnd) {
  // Held until the test ends, so that the writing and both readings happen under it.
  const CommaLocale comma;
  // With six decimals 4e-7 is written as 0.000000, and the empty trace in the middle leaves no
  // region behind.
  const TraceList list = ListOf(trace_MakeArc3Points({4e-7, 0, -1.5}, {5, 5, -1.5}, {10, 0, -1.5}),
                                ring_Create<TracePoint>(), Polyline({{1, 2, 3}}));
  ASSERT_OK(trace_WriteRegionFile(TempPath("a.mrg"), list));
  EXPECT_EQ(ReadFile(TempPath("a.mrg")), kGood);

  std::string windows;
  for (const char c : kGood) windows += c == '\n' ? "\r\n" : std::string(1, c);
  TraceList read;
  int duplicates = -1;
  ASSERT_OK(trace_ReadRegionFile(WriteTempFile("b.mrg", windows), read, duplicates));
  EXPECT_EQ(duplicates, 0);
  // The list still holds the two traces from the other file. Both traces read here equal them, so
  // they are counted and not added.
  ASSERT_OK(trace_ReadRegionFile(TempPath("a.mrg"), read, duplicates));
  EXPECT_EQ(duplicates, 2);
  EXPECT_EQ(Brief(read), "[0 0 -1.5; 5 5 -1.5*; 10 0 -1.5][1 2 3]");
}

TEST(RegionFile, OlderOddAndBrokenFiles) {
  // A mark on the first point of a region is dropped, as no arc can start there. An end line of
  // the other keyword does not close a block: "REGION END" inside a POLYLINE is passed over. Since
  // -0.0 equals 0, the second region of that case is a duplicate. After a failure the list keeps
  // the regions finished before it, but not the one being read.
  const struct {
    std::string file, traces;
    Status status = Status::Ok;
  } cases[] = {
      {"", ""},
      {"region start\n1,2,3, 1\nregion end", "[1 2 3]"},
      {"POLYLINE START\n1,2,3, 1\nREGION END\n4,5,6\npolyline END\n", "[1 2 3; 4 5 6]"},
      {"Version 2.0\nREGION START\n1,2,3\nREGION END\n", ""},
      {"version 2.0\n9,9,9\nREGION START\n 1 , 2e0,3mm, 0\n\n4 5 6\n0,7,8,1\nREGION\nREGION END\nREGION END\n",
       "[1 2 3; 0 7 8*]"},
      {"REGION START\nREGION END\nREGION START\nREGION START\n2,2,2\nREGION END\n", "[2 2 2]"},
      {"REGION START\n0,0,0\nREGION END\nREGION START\n-0.0,0,0\nREGION END\n", "[0 0 0]"},
      {"REGION START\n1,2," + std::string(2000, ' ') + "3\nREGION END\n", "[1 2 3]"},
      {"VERSION 3.0\nREGION START\n1,2,3\nREGION END\n", "", Status::ReadFailed},
      {"VERSION\n", "", Status::ReadFailed},
      {"REGION START\n1,2,3\nREGION END\nREGION START\n4,5,6\n", "[1 2 3]", Status::ReadFailed},
      {"REGION START\n1,2,3\nREGION END\nREGION ST", "[1 2 3]", Status::ReadFailed},
      {"REGION START\n1,2,3\nREGION END\nREGION START\n4,5,6\nREGION START\n7,8,9\nREGION END\n", "[1 2 3]",
       Status::ReadFailed},
      {"REGION START\n1,2,3\nREGION END\nREGION Start\n4,5,6\nREGION END\n", "[1 2 3]", Status::ReadFailed},
      {"REGION START\n1,2,3\nREGION END\nREGION START\n4,5,6\n7.\n0,0,0\nREGION END\n", "[1 2 3]", Status::ReadFailed},
      {"REGION START\n1,2,3\n7,8,\nREGION END\n", "", Status::ReadFailed},
      {"REGION START\n1,-1e999,3\nREGION END\n", "", Status::BadFileFormat},
      {"REGION START\n1,2,3\nx,7,8\nREGION END\n", "", Status::BadFileFormat},
      {"REGION START\n1,2,3\n7,nan,8\nREGION END\n", "", Status::BadFileFormat},
      {"\177ELF\2\1\0\0"s, "", Status::BadFileFormat},
  };
  for (const auto &c : cases) {
    InputFile file(c.file);
    TraceList list;
    // No count can be -1, so this shows below that the count is set on success and left alone on
    // failure.
    int duplicates = -1;
    EXPECT_EQ(trace_ReadRegionFile(file, list, duplicates), c.status) << c.file;
    EXPECT_EQ(Brief(list), c.traces) << c.file;
    EXPECT_EQ(duplicates == -1, c.status != Status::Ok) << c.file;
  }
}

TEST(RegionFile, FailuresOfTheDiskAreReported) {
  TraceList list = ListOf(Circle({}, 1));
  int duplicates = 0;
  EXPECT_EQ(trace_ReadRegionFile(TempPath("none.mrg"), list, duplicates), Status::CannotOpenFile);
  EXPECT_EQ(trace_WriteRegionFile(TempPath("none/a.mrg"), list), Status::CannotOpenFile);
  // This Linux device can be opened but refuses written data for lack of space, so the error comes
  // after the opening has succeeded.
  EXPECT_EQ(trace_WriteRegionFile("/dev/full", list), Status::DiskFull);
}

// Whatever is read must also be safe to work on: arc marks anywhere, coordinates of any size.
TEST(RegionFile, SurvivesDamage) {
  const std::string loop =
      "REGION START\n0,0,0\n9,0,0\n11,2,0, 1\n9,4,0\n5,9,0, 1\n2,5,0, 1\n9,4,0\n0,0,0\nREGION END\n";
  ExpectSurvivesDamage(kGood + loop, [](InputFile &file) {
    TraceList list;
    int duplicates = 0;
    QX_TRY(trace_ReadRegionFile(file, list, duplicates));
    ElemArray<TraceIntersection> records;
    // The crossings are sought while the arcs are still there, because stroking further down
    // replaces them with lines.
    CrossingIndex(list).FindMutualIntersections(records);
    for (const TraceListNode &node : list) {
      EXPECT_TRUE(std::ranges::all_of(Positions(*node.trace), IsFinite));
      trace_FindSelfIntersections(*node.trace, records);
      trace_FindInteriorPoint(0.01, *node.trace);
    }
    trace_StrokeArcsCopyList(0.01, list);
    trace_SimplifyTraceList(0.01, list);
    // A damaged text may read well and still hold no trace, so joining is tried just for a list
    // that has some.
    return list.empty() ? Status::Ok : trace_JoinTracesInList(0.01, list);
  });
}

}  // namespace
