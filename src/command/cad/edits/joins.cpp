// Joining curves whose ends meet, taking them apart, and turning them round.
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "command/cad/CurveEditCommand.h"
#include "command/cad/edits/JoinedDirections.h"
#include "objects/EngineContainers.h"

namespace {

// What chaining and merging share: refusing curves that operations depend on, and putting the
// joined curves in the place of several old ones.
class JoiningCommand : public CurveEditCommand {
 protected:
  // A curve that operations use keeps its shape until they are done with it.
  Status RefuseUsed() {
    for (const Pick &each : picks) {
      if (!part.database.GetOperationLinks().IsObjectUsed(*each.object)) continue;
      reason = kCurveInUse;
      return Status::BadArgument;
    }
    return Status::Ok;
  }

  Status ReplaceTogether(const ObjectList &curves, TraceList joined) {
    std::vector<const Trace *> pieces;
    for (const MGraphic *curve : curves) pieces.push_back(curve->GetTrace());
    // Has to come before the replacing, while the pieces still point to the traces of the old
    // curves.
    joins_KeepDirections(pieces, Gap(), joined);
    // The exchange hands the list over once: the first curve is replaced by all the joined ones,
    // the others by nothing. Three curves that became one are replaced by one, none and none.
    for (MGraphic *curve : curves) QX_TRY(Replace(*curve, std::exchange(joined, {}), Relink::No));
    return Status::Ok;
  }
};

// The curves that go on from the picked one, end to end.
class ER_ChainMergeCmd : public JoiningCommand {
  void Begin() override {
    SetSteps({CurveStep({62575, "Pick curve to start chain merging"})});
    TakeSelection(Selected::OneAStep);
  }
  Status Edit() override {
    QX_TRY(RefuseUsed());
    // A closed curve has no end from which a chain could go on.
    if (trace_IsClosed(CurveOf(0))) return Status::BadArgument;
    LentCurves curves(part.database.GetDisplayedCurves());
    TraceList joined;
    PtrArray<Trace> used;
    tracegraph_ChainThroughTrace(Gap(), CurveOf(0), curves.GetTraces(), joined, used);
    // The picked curve counts among the used ones, so fewer than two means that nothing follows
    // it.
    if (used.size() < 2) return Status::BadArgument;
    trace_RemoveDegenerateElementsInList(joined);
    // Closes the chain if its two ends meet within the gap. ReplaceTogether looks at directions
    // just for closed curves, so this has to happen before it.
    trace_SnapClose3DTraceList(Gap(), joined);
    // The chain was found among traces; here the used ones are led back to the objects that own
    // them.
    return ReplaceTogether(part.database.FindCurvesByTraces({used.begin(), used.end()}), std::move(joined));
  }
};

// Closed curves stay as they are, and a single open one is closed.
class ER_MergeRegionsCmd : public JoiningCommand {
  void Begin() override {
    SetSteps({CurvesStep({62373, "Pick curves to merge (use CTRL key for successive selections)"})});
    TakeSelection(Selected::AllAtOnce);
  }
  Status Edit() override {
    QX_TRY(RefuseUsed());
    ObjectList open = PickedObjects();
    std::erase_if(open, [](const MGraphic *curve) { return trace_IsClosed(*curve->GetTrace()); });
    TraceList joined;
    // Joining works on copies, so the picked curves are unchanged if it fails or joins nothing.
    for (const MGraphic *curve : open) trace_AppendToList(trace_Copy(*curve->GetTrace()), joined);
    // Two curves that meet end to start are simply put one after the other and keep their
    // directions. Other cases take the general way, which also resolves crossings.
    QX_TRY(open.size() == 2 && MeetInLine(joined) ? JoinTwo(joined) : JoinAll(joined));
    const auto isClosed = [](const TraceListNode &node) { return trace_IsClosed(*node.trace); };
    // Three open curves that became two count as a success. A single one stays one, so there it is
    // the closing that counts. If only closed curves were picked, both tests fail on the empty
    // list and the reason below is given.
    if (bslist_Count(joined) < std::ssize(open) || std::ranges::any_of(joined, isClosed))
      return ReplaceTogether(open, std::move(joined));
    reason = {0, "Nothing was joined, because no ends meet within the Curve Hookup"};
    return Status::BadArgument;
  }

  // Whether one of two begins where the other ends, so that neither has to be turned round.
  bool MeetInLine(const TraceList &two) const { return std::min(GapAfter(two, 0), GapAfter(two, 1)) <= Gap(); }
  // For 0 the distance from the end of the first curve to the start of the second, for 1 from the
  // end of the second to the start of the first. The list must hold two curves.
  static double GapAfter(const TraceList &two, int which) {
    const std::vector<const Trace *> traces = trace_TracesOf(two);
    return Distance(trace_LastPosition(*traces[which]), trace_FirstPosition(*traces[1 - which]));
  }
  Status JoinTwo(TraceList &two) const {
    // The smaller gap decides which curve leads. With 0.3 after the first and 0.01 after the
    // second, the second becomes the head.
    const bool inOrder = GapAfter(two, 0) <= GapAfter(two, 1);
    Owned<Trace> head = std::move(two.head->trace), tail = std::move(two.head->next->trace);
    if (!inOrder) std::swap(head, tail);
    trace_Join(std::move(tail), head);
    // The other two ends may meet as well, and then the result is closed.
    trace_SnapClose3D(Gap(), *head);
    two = Only(std::move(head));
    return Status::Ok;
  }
  // Curves that can close by themselves are set aside first, so that they aren't joined to others.
  // This is done again after the crossings are resolved, since that may leave new ones. The result
  // lists the closed curves before the joined ones.
  Status JoinAll(TraceList &curves) const {
    TraceList closed;
    trace_ExtractClosableTraces(Gap(), curves, closed);
    tracegraph_ResolveCrossings(Gap(), curves);
    trace_RemoveDegenerateElementsInList(curves);
    trace_ExtractClosableTraces(Gap(), curves, closed);
    // An empty list is left when every curve could be closed, and there is nothing more to join
    // then.
    if (!curves.empty()) QX_TRY(trace_JoinTracesInList(Gap(), curves));
    bslist_AppendList(std::move(curves), closed);
    curves = std::move(closed);
    return Status::Ok;
  }
};

// Replaces a curve by one for each of its lines and arcs. None of these stands for the whole, so operations lose the
// curve.
class ER_ExplodeRegionCmd : public CurveEditCommand {
  void Begin() override {
    SetSteps({CurveStep({62545, "Pick the curve to explode"})});
    TakeSelection(Selected::AllAtOnce);
  }
  // Doesn't refuse curves in use, as the joining commands do.
  Status Edit() override {
    for (const Pick &each : picks)
      QX_TRY(Replace(*each.object, CADTrace_Explode(*each.object->GetTrace()), Relink::No));
    return Status::Ok;
  }
};

// Reverses curves in place. To undo this, it reverses them again.
class ER_ReverseCmd : public CadCommand {
  void Begin() override {
    SetSteps({CurvesStep({62419, "Pick curves to reverse and hit right mouse button when done"})});
    TakeSelection(Selected::AllAtOnce);
  }
  bool Execute() override {
    if (!MayChange(PickedObjects())) return false;
    // Undo and redo need the same curves again, so they are kept apart from the picks.
    reversed = modifiedObjects = PickedObjects();
    Reverse();
    return true;
  }
  bool UndoChanges() override {
    // Reversing twice gives the old direction, so undo and redo both do the same as the first run.
    Reverse();
    return CadCommand::UndoChanges();
  }
  bool RedoChanges() override {
    Reverse();
    return CadCommand::RedoChanges();
  }
  void Reverse() {
    for (const MGraphic *curve : reversed) ring_Reverse(*curve->GetTrace());
  }

  ObjectList reversed;
};

const Command kCommands[] = {
    DeclareShowing<ER_ChainMergeCmd>(
        {.id = 33105, .name = "Chain Curves", .prompt = "Join curves that follow each other into one curve"}),
    Declare<ER_MergeRegionsCmd>({.id = 33098,
                                 .name = "Join two or more curves",
                                 .prompt = "Join curves whose ends meet into one curve, or close a curve"}),
    Declare<ER_ExplodeRegionCmd>({.id = 33234, .name = "Explode", .prompt = "Split a curve into lines and arcs"}),
    Declare<ER_ReverseCmd>({.id = 33015, .name = "Reverse Curve", .prompt = "Reverse the direction of curves"})};

}  // namespace
