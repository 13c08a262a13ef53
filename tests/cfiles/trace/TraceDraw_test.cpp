/*
 * Replaces the display functions of the host with ones that log a sign for the shape and the
 * number of the colour, then compares the log after each way of drawing a list and a contact path.
 */
#include "cfiles/trace/TraceDraw.h"

#include "cfiles/trace/TraceMake.h"
#include "support/check.h"

namespace {

TEST(TraceDraw, DrawsEachElementOnceInItsColour) {
  std::string drawn;
  const auto note = [&](char shape) {
    return [&drawn, shape](DisplayColor color, const auto &...) {
      drawn += shape + std::to_string(static_cast<int>(color));
    };
  };
  host_Table().display = {note('.'), note('-'), note('('), note('o')};

  TraceList list;
  Trace &trace = *trace_AppendToList(ring_Create<TracePoint>(), list)->trace;
  trace_AppendPoint(trace, {-2, 0, 0}, kPointClass1);
  trace_AppendPoint(trace, {-1, 0, 0});
  // The arc and the circle start where the element before them ends, so the trace is a line, an
  // arc and a circle.
  trace_AppendArc(trace, {0, 1, 0}, {1, 0, 0});
  trace_AppendPoint(trace, {2, 1, 0}, kPointArcInterior);
  trace_AppendPoint(trace, {3, 0, 0}, kPointArcInterior);
  trace_AppendPoint(trace, {1, 0, 0});
  bslist_Append(trace_MakePointNode({}), list);

  tracedraw_DrawTraceListDefault(list);
  EXPECT_EQ(std::exchange(drawn, ""), ".7-7(7o7.7");
  tracedraw_DrawTraceListByClass(list);
  // The line takes colour 4 from the class of its start point, although its end has none.
  EXPECT_EQ(std::exchange(drawn, ""), ".4-4(6o6.6");
  tracedraw_DrawContactPath(*trace_MakePolyline({{Vec3{}, kAxisX}}));
  EXPECT_EQ(drawn, "-7-7");
}

}  // namespace
