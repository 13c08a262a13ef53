// What is done at a place on a curve: cutting it in two, and starting a closed one there.
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "command/cad/CurveEditCommand.h"

namespace {

class ER_SplitCmd : public CurveEditCommand {
  void Begin() override {
    liveFeedback = true;
    SetSteps(
        {CurveStep({62420, "Pick curve to split"}), PlaceStep({62421, "Pick point on curve to split the curve at"})});
    TakeSelection(Selected::OneAStep);
  }
  void DrawFeedback(Points given, TempDrawable &band) override { ShowClosestPoint(given, band); }
  // Operations lose the curve: neither piece stands for it.
  Status Edit() override {
    const TraceFoot foot = FindClosestPoint(PickedPlace());
    // Relies on the order of ElementKind: kinds that come before Line are refused.
    if (foot.element.kind < ElementKind::Line) return Status::BadArgument;
    TraceList pieces;
    trace_SplitAtLocation(CurveOf(0), trace_LocationOfFoot(foot, CurveOf(0)), pieces);
    // A cut at an end of the curve leaves a piece with next to no length. With that one removed
    // fewer than two remain, and the curve stays as it was.
    trace_RemoveShortTraces(kPointTolerance, pieces);
    if (bslist_Count(pieces) < 2) return Status::BadArgument;
    return Replace(0, std::move(pieces), Relink::No);
  }
};

class ER_ChangeStartCmd : public CurveEditCommand {
  void Begin() override {
    const UserText prompt{62422, "Pick closed curve to change start point"};
    liveFeedback = true;
    CommandInputStep place = PlaceStep(prompt);
    // A click on the curve serves as the pick and as the new start, so the place is asked for only
    // if the curve was selected before. For an open curve the step is skipped too, and Edit
    // refuses it.
    place.isNeeded = [this] { return !picks.front().clicked && trace_IsClosed(CurveOf(0)); };
    SetSteps({CurveStep(prompt), place});
    TakeSelection(Selected::OneAStep);
  }
  void DrawFeedback(Points given, TempDrawable &band) override { ShowClosestPoint(given, band); }
  Status Edit() override {
    if (!trace_IsClosed(CurveOf(0))) return Status::BadArgument;
    // The curve in the part isn't touched until Replace puts the changed copy in its place.
    Owned<Trace> copy = trace_Copy(CurveOf(0));
    trace_SetStartNearestPoint(PickedPlace(), *copy);
    // A new start close to a joint between elements may cut off a part without length.
    trace_RemoveDegenerateElements(copy);
    // One curve still stands for the old one, so the links aren't given up as they are in a split.
    return Replace(0, Only(std::move(copy)));
  }
};

const Command kCommands[] = {
    Declare<ER_SplitCmd>({.id = 33017, .name = "Split Curve", .prompt = "Cut a curve in two"}),
    Declare<ER_ChangeStartCmd>(
        {.id = 33016, .name = "Change Start of Curve", .prompt = "Move the start of a closed curve"})};

}  // namespace
