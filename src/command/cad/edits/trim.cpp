// Trimming curves between their crossings with others, and extending them to the next one.
#include "cfiles/trace/TraceMeasure.h"
#include "command/cad/CurveEditCommand.h"

namespace {

class ER_TrimCmd : public CurveEditCommand {
  void Begin() override { SetSteps({CurveStep({62372, "Pick curve to trim"})}); }
  Status Edit() override {
    TraceList pieces;
    QX_TRY(CADTrace_Trim(Boundaries(), Plane().axes.z, Picked(0), pieces));
    return Replace(0, std::move(pieces));
  }
};

// Extends a curve at the end that is nearer to the click, or at both ends if the curve was selected before.
class ER_ExtendCmd : public CurveEditCommand {
  void Begin() override {
    SetSteps({CurveStep({62555, "Pick Curve to Extend"})});
    TakeSelection(Selected::AllAtOnce);
  }
  Status Edit() override {
    const Traces boundaries = Boundaries();
    Status result = Status::AlgorithmFailed;
    for (const Pick &each : picks) {
      if (Extend(boundaries, each) == Status::Ok) result = Status::Ok;
    }
    return result;
  }
  // Fails when the curve reaches nothing.
  Status Extend(const Traces &boundaries, const Pick &each) {
    const Trace &curve = *each.object->GetTrace();
    Owned<Trace> extended;
    QX_TRY(CADTrace_Extend(boundaries, Plane().axes.z, curve, each.clicked ? std::optional(each.point) : std::nullopt,
                           extended));
    if (trace_GetLength(*extended) <= trace_GetLength(curve) + kPointTolerance) return Status::AlgorithmFailed;
    return Replace(*each.object, Only(std::move(extended)));
  }
};

const Command kCommands[] = {
    Declare<ER_TrimCmd>({.id = 33119, .name = "Trim Curve", .prompt = "Remove a piece of a curve between crossings"}),
    Declare<ER_ExtendCmd>({.id = 33120, .name = "Extend Curve", .prompt = "Lengthen a curve up to the next one"})};

}  // namespace
