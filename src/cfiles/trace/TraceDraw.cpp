/*
 * Walks a trace element by element and hands each to the display as a line, arc or circle, after a
 * mark at the first point. The colour is either given or worked out from the points' flags. The
 * contact path goes from point to point instead, for it joins other positions that the points
 * carry.
 */
#include "cfiles/trace/TraceDraw.h"

#include "cfiles/trace/TraceElement.h"

namespace {

void DrawElement(DisplayColor color, const TraceElement &element) {
  if (element.kind == ElementKind::Line) display_DrawTempLine(color, element.Start(), element.End());
  if (!element.IsCurved()) return;
  // Both calls take the same three places: the third is the end of an arc, but the second interior
  // point of a circle.
  const auto draw = element.kind == ElementKind::Arc ? display_DrawTempArc3Points : display_DrawTempCircle3Points;
  draw(color, element.Start(), element.Position(1), element.Position(2));
}

DisplayColor ColorOfClass(std::uint32_t flags) {
  return flags & kPointClass1 ? DisplayColor::Red : DisplayColor::Yellow;
}

}  // namespace

void tracedraw_DrawTrace(DisplayColor color, const Trace &trace) {
  if (trace.empty()) return;
  display_DrawTempPoint(color, trace_FirstPosition(trace));
  for (const TraceElement &element : trace_Elements(trace)) DrawElement(color, element);
}

void tracedraw_DrawTraceList(DisplayColor color, const TraceList &list) {
  for (const TraceListNode &node : list) {
    if (node.trace) tracedraw_DrawTrace(color, *node.trace);
  }
}

void tracedraw_DrawTraceByClass(const Trace &trace) {
  if (trace.empty()) return;
  display_DrawTempPoint(ColorOfClass(trace.front().flags), trace_FirstPosition(trace));
  for (const TraceElement &element : trace_Elements(trace)) {
    // Place 1 is the end of a line but the interior point of an arc, so the far end of an arc has
    // no say.
    DrawElement(ColorOfClass(element.points[0]->flags | element.points[1]->flags), element);
  }
}

void tracedraw_DrawTraceListByClass(const TraceList &list) {
  for (const TraceListNode &node : list) {
    if (node.trace) tracedraw_DrawTraceByClass(*node.trace);
  }
}

void tracedraw_DrawContactPath(const Trace &trace) {
  const TracePoint *previous = nullptr;
  for (const TracePoint &point : trace) {
    if (previous) {
      display_DrawTempLineWhite(previous->secondPosition, point.secondPosition);
      display_DrawTempLineWhite(previous->thirdPosition, point.thirdPosition);
    }
    previous = &point;
  }
}
