/*
 * Appends passes, nests of passes and streams of tool positions to a toolpath as GOTOs, circles
 * and markers. Before a pass, LinkTo compares its start with the last position that the toolpath
 * holds and puts a placeholder between them if they differ in XY, so the result depends on the
 * order of the calls. passlink_WriteTraceMotion then writes the moves themselves. PassListWriter
 * adds markers and cutter compensation, whose state it carries from pass to pass, while
 * passlink_EndCompensation looks back over records that are already written.
 */
#include "cfiles/passes/links/PassWriter.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceElement.h"

namespace {

constexpr double kFlatShare = 0.01;  // of the general tolerance

// Expects the tool at the arc's start and leaves the GOTO to its end to passlink_WriteTraceMotion.
void WriteArc(const TraceElement &arc, ClsToolpath &toolpath) {
  const Vec3 &start = arc.Start(), &through = arc.Position(1), &end = arc.End();
  const double flat = kFlatShare * bs_GetTolerance(Tolerance::General);
  // The distance between the two midpoints is the height of the arc over its chord. With a general
  // tolerance of 0.01 the limit is 0.0001. Below it nothing is written, and the caller's GOTO to
  // the end runs straight along the chord.
  if (Distance(trace_ElementMidpoint(arc), Midpoint(start, end)) <= flat) return;
  // Without a circle the arc becomes two chords that meet at its inner point.
  if (cls_AddCircle3Pt(start, through, end, toolpath) != Status::Ok) cls_AddGoto(through, toolpath);
}

// If no circle can be made, the two GOTOs and the caller's one to the end make a triangle of it.
void WriteCircle(const TraceElement &circle, ClsToolpath &toolpath) {
  if (cls_AddFullCircle3Pt(circle.Start(), circle.Position(1), circle.Position(2), toolpath) == Status::Ok) return;
  cls_AddGoto(circle.Position(1), toolpath);
  cls_AddGoto(circle.Position(2), toolpath);
}

// First means that the toolpath had no position yet, Stacked that the start lies above, below or
// at the last one, Linked that a placeholder was put between them.
enum class Arrival { First, Stacked, Linked };

Arrival LinkTo(const Vec3 &start, double transferHeight, ClsToolpath &toolpath) {
  const ClsRecord *last = cls_LastPositionRecord(toolpath);
  // Only XY counts. Nothing is written here, so the caller's first GOTO goes straight up or down
  // under the marker in force.
  if (last && DistanceXY(last->position(), start) <= kPointTolerance) return Arrival::Stacked;
  if (last) passlink_AddRetractTransferEngage(last->position(), start, transferHeight, toolpath);
  // Must come after the placeholder, so that the pass that follows is a cut again.
  cls_AddMotionType(MotionCode::Cut, toolpath);
  return last ? Arrival::Linked : Arrival::First;
}

MotionCode MarkerOf(const TraceListNode &pass) {
  return cls_MotionCodeFromPassCode(static_cast<std::int32_t>(pass.motionCode));
}

// Writes a way back as a transfer that ends with a plunge. The tool already stands at the start of the way.
void WriteReturn(const Trace &way, ClsToolpath &toolpath) {
  // The trace is a ring, so the node before the head is the last. Of four points the first is
  // skipped, the second and third are transfers and the fourth is the plunge. Of two points only
  // the plunge is left.
  const TraceNode *up = way.used.head->next, *down = way.used.head->prev;
  cls_AddLinkMotionType(FeedClass::Transfer, toolpath);
  for (const TraceNode *node = up; node != down; node = node->next) cls_AddGoto(node->data.position, toolpath);
  cls_AddLinkGoto(FeedClass::Plunge, down->data.position, toolpath);
}

void WriteMarked(const TraceListNode &pass, ClsToolpath &toolpath) {
  if (pass.motionCode == kPassReturn) return WriteReturn(*pass.trace, toolpath);
  cls_AddMotionType(MarkerOf(pass), toolpath);
  passlink_WriteTraceMotion(*pass.trace, toolpath);
}

// Unlike LinkTo this compares Z as well, and it is false while the toolpath has no position.
bool StandsAt(const Vec3 &point, const ClsToolpath &toolpath) {
  const ClsRecord *last = cls_LastPositionRecord(toolpath);
  return last && Distance(last->position(), point) <= kPointTolerance;
}

// Writes lists of passes with their compensation. For each pass the order is the way to it, the
// marker, the CUTCOM and then the moves, so that a switch is in force for the moves of its own
// pass. `marker` and `wayBack` start anew with each list, but `switchedOff` and `offAtConnection`
// carry over to the next.
class PassListWriter {
 public:
  PassListWriter(double height, ClsToolpath &written) : transferHeight(height), toolpath(written) {}

  void Write(const TraceList &passes) {
    marker = MotionCode::None;
    wayBack = nullptr;
    for (const TraceListNode &pass : passes) {
      if (pass.trace && !pass.trace->empty() && !trace_IsDegenerate(*pass.trace)) WritePass(pass);
    }
    if (wayBack) WriteWayBack();
  }

 private:
  void WritePass(const TraceListNode &pass) {
    MoveTo(trace_FirstPosition(*pass.trace));
    if (pass.motionCode == kPassReturn) {
      WriteReturn(*pass.trace, toolpath);
      // The way back has written markers of its own, so the next pass must write its marker even
      // if the code is the same as before.
      marker = MotionCode::None;
      return;
    }
    if (marker != MarkerOf(pass)) cls_AddMotionType(MarkerOf(pass), toolpath);
    marker = MarkerOf(pass);
    // Goes before SwitchCompensation, which then finds `switchedOff` set and writes no second OFF
    // if the connection's own code is Off.
    if (offAtConnection && pass.motionCode == kPassConnection) SwitchOff();
    SwitchCompensation(pass);
    passlink_WriteTraceMotion(*pass.trace, toolpath);
  }

  void MoveTo(const Vec3 &start) {
    const Arrival arrival = LinkTo(start, transferHeight, toolpath);
    // A pass that starts exactly where the tool stands needs no translation, and its marker can
    // stay in force.
    const bool translates = arrival == Arrival::Stacked && slowsZ && !StandsAt(start, toolpath);
    if (translates) {
      cls_AddLinkGoto(FeedClass::ZTranslation, start, toolpath);
      cls_AddMotionType(MotionCode::Cut, toolpath);
    }
    // A link or a translation has put other markers into the toolpath, so the remembered one no
    // longer holds. Otherwise passes of the same code that follow each other share one marker.
    if (translates || arrival != Arrival::Stacked) marker = MotionCode::None;
  }

  void SwitchCompensation(const TraceListNode &pass) {
    using enum Cutcom;
    const Cutcom code = pass_GetCutcom(pass);
    // Passes that are Off one after another give a single OFF. The first is written even if
    // nothing was switched on before.
    if (code == Off && !switchedOff) SwitchOff();
    if (code != Off && code != Unchanged) switchedOff = false;
    if (code == Left || code == LeftAndBack || code == LeftToConnection) cls_AddKeyword("CUTCOM", "LEFT", toolpath);
    if (code == Right || code == RightAndBack || code == RightToConnection) cls_AddKeyword("CUTCOM", "RIGHT", toolpath);
    // Only the pointer is kept until the end of the list, so the pass must live that long. A later
    // pass of this kind replaces it.
    if (code == LeftAndBack || code == RightAndBack) wayBack = pass.trace.get();
    if (code == LeftToConnection || code == RightToConnection) offAtConnection = true;
  }

  // Also drops what was still to come: once the compensation is off, neither the next connection
  // nor the end of the list has to switch it off again.
  void SwitchOff() {
    cls_AddKeyword("CUTCOM", "OFF", toolpath);
    switchedOff = true;
    offAtConnection = false;
    wayBack = nullptr;
  }

  // Only from where the way in ended: from anywhere else the tool would cut across to there.
  void WriteWayBack() {
    // The copy is needed because the ring is reversed in place and the pass is not ours to change.
    // It must be made before SwitchOff, which clears `wayBack`.
    const Owned<Trace> back = trace_Copy(*wayBack);
    ring_Reverse(*back);
    SwitchOff();
    if (StandsAt(trace_FirstPosition(*back), toolpath)) passlink_WriteTraceMotion(*back, toolpath);
  }

  const double transferHeight;
  ClsToolpath &toolpath;
  const bool slowsZ = cls_SlowsZTranslations();
  MotionCode marker = MotionCode::None;  // the last that this list has written
  const Trace *wayBack = nullptr;
  bool offAtConnection = false, switchedOff = false;
};

// Each pass must have a trace here, as it is used without a test.
void passlink_WriteNestPassesOnly(double transferHeight, const NestNode &node, ClsToolpath &toolpath) {
  for (const TraceListNode &pass : node.passes) passlink_AppendTrace(transferHeight, *pass.trace, toolpath);
}

void passlink_WriteNestNodeLevel(double transferHeight, const NestNode &node, ClsToolpath &toolpath) {
  if (node.boundary || !node.passes.empty()) cls_AddMotionType(MotionCode::ZLevel, toolpath);
  if (node.boundary) passlink_AppendTrace(transferHeight, *node.boundary, toolpath);
}

void passlink_WriteNestTopDown(double transferHeight, const NestNode &node, ClsToolpath &toolpath) {
  passlink_WriteNestNodeLevel(transferHeight, node, toolpath);
  passlink_WriteNestPassesOnly(transferHeight, node, toolpath);
  for (const NestNode &child : node.children) passlink_WriteNestTopDown(transferHeight, child, toolpath);
}

// The mirror of the top-down order within a node: children, passes, then the boundary. Siblings,
// and the passes of one node, keep the order of their lists.
void passlink_WriteNestBottomUp(double transferHeight, const NestNode &node, ClsToolpath &toolpath) {
  for (const NestNode &child : node.children) passlink_WriteNestBottomUp(transferHeight, child, toolpath);
  passlink_WriteNestPassesOnly(transferHeight, node, toolpath);
  passlink_WriteNestNodeLevel(transferHeight, node, toolpath);
}

// Only the first child is looked at, and if either boundary is missing the answer is no. With a
// boundary at 0 and a child at 2 the tree is written from the bottom up, so the level at 2 still
// comes first.
bool RisesInwards(const NestNode &node) {
  const NestNode *child = node.children.head;
  return node.boundary && child && child->boundary &&
         trace_FirstPosition(*child->boundary).z > trace_FirstPosition(*node.boundary).z;
}

}  // namespace

void passlink_WriteTraceMotion(const Trace &trace, ClsToolpath &toolpath) {
  if (trace.empty()) return;
  cls_AddGoto(trace_FirstPosition(trace), toolpath);
  for (const TraceElement &element : trace_Elements(trace)) {
    if (element.kind == ElementKind::Circle) WriteCircle(element, toolpath);
    if (element.kind == ElementKind::Arc) WriteArc(element, toolpath);
    // A curved element gets its end even if that is its start, as with a full circle, because
    // WriteArc and WriteCircle stop short of it. A straight one without length is dropped.
    if (element.IsCurved() || element.End() != element.Start()) cls_AddGoto(element.End(), toolpath);
  }
}

void passlink_AppendTrace(double transferHeight, const Trace &trace, ClsToolpath &toolpath) {
  if (trace.empty()) return;
  LinkTo(trace_FirstPosition(trace), transferHeight, toolpath);
  passlink_WriteTraceMotion(trace, toolpath);
}

// Unlike PassListWriter this repeats the marker for each pass and leaves the compensation alone.
void passlink_WriteTracesWithLinks(double transferHeight, const TraceList &passes, ClsToolpath &toolpath) {
  for (const TraceListNode &pass : passes) {
    if (!pass.trace || pass.trace->empty()) continue;
    LinkTo(trace_FirstPosition(*pass.trace), transferHeight, toolpath);
    WriteMarked(pass, toolpath);
  }
}

void passlink_WritePassWithCutcom(MotionCode marker, double transferHeight, const List<TraceListHolder> &passLists,
                                  ClsToolpath &toolpath) {
  if (marker != MotionCode::None) cls_AddMotionType(marker, toolpath);
  if (passLists.empty()) return;
  cls_AddMotionType(MotionCode::Cut, toolpath);
  // One writer serves all the lists, so a switch-off that waits for a connection can still happen
  // in a later list.
  PassListWriter writer(transferHeight, toolpath);
  for (const TraceListHolder &list : passLists) writer.Write(list.traces);
}

void passlink_WritePassTree(MotionCode marker, const NestTree &regions, double transferHeight, ClsToolpath &toolpath) {
  if (marker != MotionCode::None) cls_AddMotionType(marker, toolpath);
  tracenest_ForEachNode(regions, [&](const NestNode &node, int depth) {
    // Regions lie at even depths and islands at odd ones: depth 0 is a region, 1 an island in it,
    // 2 a region inside that island. The marker is already written, hence None.
    if (depth % 2 == 0) passlink_WritePassWithCutcom(MotionCode::None, transferHeight, node.passLists, toolpath);
  });
}

void passlink_EndCompensation(const ClsRecord *since, ClsToolpath &toolpath) {
  // The search stops at `since` or at the latest CUTCOM, whichever comes first from the end.
  // Reaching `since` means that nothing was switched after it. If `since` is null, the whole
  // toolpath is searched.
  const ClsRecord *last = cls_FindBackward(toolpath, bslist_GetLast(toolpath.records), [&](const ClsRecord &record) {
    return &record == since || record.IsKeyword("CUTCOM");
  });
  if (last && last != since && last->keyword().text != "OFF") cls_AddKeyword("CUTCOM", "OFF", toolpath);
}

void passlink_WriteNestList(double transferHeight, const NestTree &nests, ClsToolpath &toolpath) {
  for (const NestNode &node : nests) {
    if (RisesInwards(node)) {
      passlink_WriteNestBottomUp(transferHeight, node, toolpath);
    } else {
      passlink_WriteNestTopDown(transferHeight, node, toolpath);
    }
  }
}

void passlink_WritePosition(const ToolPosition &position, PositionStream &stream, ClsToolpath &toolpath) {
  // Takes the old state and stores the new one in one step. For valid, invalid, invalid, valid in
  // the middle of a pass, only the last position resumes, so the gap gives one link.
  const bool resumes = std::exchange(stream.broken, !position.valid);
  if (!position.valid) return;
  if (resumes) LinkTo(position.tip, stream.transferHeight, toolpath);
  // After a break the GOTO is written even if the tool already stands there. Within a run,
  // repeated positions are left out.
  if (resumes || !StandsAt(position.tip, toolpath)) cls_AddGoto(position.tip, toolpath);
}

void passlink_WritePositions(const ElemArray<ToolPosition> &positions, PositionStream &stream, ClsToolpath &toolpath) {
  for (const ToolPosition &position : positions) passlink_WritePosition(position, stream, toolpath);
}

// Adds no move from the last position back to the first.
void passlink_WritePositionRing(const Ring<ToolPosition> &positions, PositionStream &stream, ClsToolpath &toolpath) {
  for (const ToolPosition &position : positions) passlink_WritePosition(position, stream, toolpath);
}
