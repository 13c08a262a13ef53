// An arc about a centre, in the construction plane, by a typed angle or after the mouse.
#include "command/cad/DrawingCommand.h"
#include "command/cad/arcs/ArcFollower.h"

namespace {

// Keeps the arc in plane coordinates while the mouse moves, as ArcFollower needs level points;
// Build alone brings it into the world.
class CR_ArcCenterStartAngleCmd : public DrawingCommand {
  void Begin() override {
    SetSteps({PointStep(kCenterPoint), PointStep({62353, "Pick arc start point or enter coordinates x,y and z"}),
              PointOrValueStep({62354, "Pick arc end point or enter coordinates x,y and z"}, "::[A=", angle)});
  }

  void OnInput(CommandInput input) override {
    // The start point has just come in, so the follower begins again without a sweep.
    if (GetCurrentStep() == 1 && points.size() > 1) arc = {InPlane(points[0]), InPlane(points[1])};
    // A typed end gets the shorter arc.
    if (IsLastStep() && input == CommandInput::Typed) arc = {InPlane(points[0]), InPlane(points[1])};
    DrawingCommand::OnInput(input);
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    if (IsLastStep()) arc.Follow(InPlane(given.back()));
    DrawingCommand::DrawFeedback(given, band);
  }

  Status Build(Points p, TraceList &curves) const override {
    const Vec3 centre = InPlane(p[0]), start = InPlane(p[1]);
    // Two points mean that the angle was typed or kept. With a third, the followed sweep counts,
    // negative for clockwise.
    const double degrees = p.size() > 2 ? arc.Sweep() * kDegreesPerRadian : angle;
    Owned<Trace> trace;
    QX_TRY(trace_MakeArcBySweep(centre, start, degrees, trace));
    // InPlane dropped the height of the points; DrawnOn puts a typed one back.
    trace_TransformByFrame(FrameMapping::ToWorld, DrawnOn(), *trace);
    return Add(std::move(trace), curves);
  }

  bool Execute() override {
    // Must come before Build, which reads the sweep. A typed end finds a follower without sweep
    // and so gets at most half a turn.
    if (points.size() > 2) arc.Follow(InPlane(points[2]));
    if (!DrawingCommand::Execute()) return false;
    // Remembered only once the arc exists.
    if (points.size() > 2) angle = arc.Sweep() * kDegreesPerRadian;
    return true;
  }

  double &angle = Remembered<CR_ArcCenterStartAngleCmd>(45.0);
  ArcFollower arc;
};

const Command kArc = DeclareShowing<CR_ArcCenterStartAngleCmd>(
    {.id = 33102, .name = "Arc:Center,Start, Angle", .prompt = "Create an arc from its center, start and angle"});

}  // namespace
