// Single points.
#include "command/cad/DrawingCommand.h"

namespace {

// Its only step yields the one place that Build reads as p[0].
class CR_PointCmd : public DrawingCommand {
  void Begin() override { SetSteps({PointStep(kAnyPoint)}); }
  Status Build(Points p, TraceList &curves) const override { return Add(trace_MakePointNode(p[0]), curves); }
};

class CR_MidPointCmd : public DrawingCommand {
  void Begin() override { SetSteps({PointStep(kFirstPoint), PointStep(kSecondPoint)}); }
  void DrawFeedback(Points given, TempDrawable &band) override { band.Add(given); }
  // Needs both places, which the two steps deliver in order. From (0, 0, 0) and (4, 2, 0) the
  // point comes to lie at (2, 1, 0).
  Status Build(Points p, TraceList &curves) const override {
    return Add(trace_MakePointNode(Midpoint(p[0], p[1])), curves);
  }
};

const Command kCommands[] = {
    DeclareShowing<CR_PointCmd>({.id = 33096, .name = "Point", .prompt = "Create a point"}),
    DeclareShowing<CR_MidPointCmd>(
        {.id = 33090, .name = "Mid Point", .prompt = "Select 2 points to create a mid-point"})};

}  // namespace
