/*
 * Traces a ball over a dome, where the right answer is known to be a circle, and compares the
 * contour read back from the file with it.
 */
#include "cfiles/contact/dropping.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceMeasure.h"
#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

TEST(LabLevel, ABallOnAHemisphereGoesRoundOneCircle) {
  const std::string part = WriteTempFile("dome.stl", BinaryStlOf(HemisphereSoup(20, 20'000))),
                    out = TempPath("out.mrg");
  const Outcome outcome = RunLab("level", {part, "ball:10", "10", "2", out});
  ASSERT_EQ(outcome.out, "contours: 1, closed: 1\n") << outcome.err;

  TraceList contours;
  int duplicates;
  ASSERT_OK(trace_ReadRegionFile(out, contours, duplicates));
  const Trace &circle = *contours.head->trace;
  // At tip height 10 the ball's centre is at 15, and it is 20 + 5 = 25 from the dome's centre. The
  // circle's radius is the root of 625 - 225, which is 20.
  EXPECT_NEAR(trace_GetLength(circle), kTwoPi * 20, 0.1);
  for (const TraceNode &node : circle.used) {
    EXPECT_EQ(node.data.position.z, 10);
    EXPECT_NEAR(LengthXY(node.data.position), 20, 0.01);
    // Nodes on the circle alone would allow long chords that cut across it; the midpoints rule
    // these out.
    EXPECT_NEAR(LengthXY(Midpoint(node.data.position, node.next->data.position)), 20, 0.01);
  }
  EXPECT_EQ(RunLab("level", {part, "ball:10", "10", "1e-9", out}).exitCode, 1);
}
