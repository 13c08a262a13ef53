/*
 * Fills a curve set with traces and moves, copies, strokes and joins them, keeping its box and id
 * up to date. An added trace widens the box by its own, while a move recomputes the box from all
 * traces and renews the id. Translating and rotating share one routine that either moves the
 * listed traces or adds copies, and mirroring uses the same copying step.
 */
#include "cfiles/trace/cvgeom.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/splines/NLIBStroke.h"

namespace {

void NoteChange(CurveSet &set) {
  cvgeom_UpdateBox(set);
  set.id = NextObjectId();
}

// `move(trace, times)` moves a trace so many times as far.
template <class Move>
void AddCopies(int copyCount, CurveSet &set, const TraceList &list, Move &&move) {
  // Collected first, because `list` may be the set's own and grows with every copy; a loop over
  // the list itself would go on to copy the copies.
  const std::vector<const Trace *> originals = trace_TracesOf(list);
  for (int times = 1; times <= copyCount; ++times) {
    for (const Trace *original : originals) {
      // Each copy starts from the original, so rounding does not build up. A vector of 10 and
      // three copies give shifts of 10, 20 and 30.
      Owned<Trace> copy = trace_Copy(*original);
      move(*copy, times);
      cvgeom_AddTrace(std::move(copy), set);
    }
  }
}

// With no copies and an empty set nothing moves, yet the result is Ok. Copies leave the set's id
// alone.
template <class Move>
Status MoveOrCopy(int copyCount, CurveSet &set, TraceList &list, Move &&move) {
  if (list.empty() || copyCount < 0) return Status::BadArgument;
  if (copyCount > 0) {
    AddCopies(copyCount, set, list, move);
  } else if (!set.traces.empty()) {
    for (TraceListNode &node : list) move(*node.trace, 1);
    trace_MarkListChanged(list);
    NoteChange(set);
  }
  return Status::Ok;
}

}  // namespace

Owned<CurveSet> cvgeom_Create(CurveUnits units, CurveSource source) {
  return Owned<CurveSet>(new CurveSet{.source = source, .units = units, .id = NextObjectId()});
}

// The caller's pointer is null before the destructor runs, and a null set is accepted.
void cvgeom_Free(CurveSet *&set) { delete std::exchange(set, nullptr); }

void cvgeom_UpdateBox(CurveSet &set) { set.box = trace_GetListBoundingBox(set.traces); }

void cvgeom_SetTraces(CurveSet &set, TraceList traces) {
  if (traces.empty()) return;
  set.traces = std::move(traces);
  cvgeom_UpdateBox(set);
}

void cvgeom_AddTrace(Owned<Trace> trace, CurveSet &set) {
  if (!trace) return;
  // The box is read before the trace is given away on the next line.
  set.box = bbox_Union(set.box, trace_GetBoundingBox(*trace));
  trace_AppendToList(std::move(trace), set.traces)->objectId = NextObjectId();
}

// After a failure the traces of the earlier records stay in the set. The records stay as well, so
// a second call would add their traces again.
Status cvgeom_StrokeNurbsCurves(double tolerance, CurveSet &set) {
  for (const NurbsCurveRecord &record : set.nurbsCurves) {
    Owned<Trace> trace;
    QX_TRY(NlibInterface_StrokeCurveRecord(tolerance, record, trace));
    cvgeom_AddTrace(std::move(trace), set);
  }
  return Status::Ok;
}

void cvgeom_ResolveCrossings(CurveSet &set) {
  if (!set.traces.empty()) tracegraph_ResolveCrossings(kPointTolerance, set.traces);
}

void cvgeom_Scale(CurveSet &set, double factor) {
  if (bs_IsEqual(factor, 1)) return;
  trace_ScaleTraceList(set.traces, factor);
  NoteChange(set);
}

void cvgeom_TransformByFrame(FrameMapping direction, CurveSet &set, const CoordFrame &frame) {
  trace_TransformTraceList(direction, frame, set.traces);
  NoteChange(set);
}

void cvgeom_Mirror(bool copy, CurveSet &set, MirrorPlane plane, const Vec3 &point) {
  cvgeom_MirrorTraces(copy, set, plane, point, set.traces);
}

Status cvgeom_TranslateTraces(int copyCount, CurveSet &set, const Vec3 &vector, TraceList &list) {
  return MoveOrCopy(copyCount, set, list, [&](Trace &trace, int times) { trace_Translate(trace, vector * times); });
}

Status cvgeom_RotateTraces(int copyCount, CurveSet &set, const Vec3 &point, const Vec3 &axis, double angle,
                           TraceList &list) {
  const auto rotate = [&](Trace &trace, int times) { trace_Rotate(trace, point, axis, angle * times); };
  return MoveOrCopy(copyCount, set, list, rotate);
}

void cvgeom_MirrorTraces(bool copy, CurveSet &set, MirrorPlane plane, const Vec3 &point, TraceList &list) {
  if (set.traces.empty() || list.empty()) return;
  if (copy) {
    AddCopies(1, set, list, [&](Trace &trace, int) { trace_Mirror(trace, plane, point); });
  } else {
    trace_MirrorTraceList(list, plane, point);
  }
  // Mirrored copies renew the id too, unlike those that MoveOrCopy adds.
  NoteChange(set);
}
