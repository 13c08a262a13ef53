// Single lines: between two points, at an angle to a base line, and from their middle.
#include "cfiles/base/geometry/bs.h"
#include "command/cad/DrawingCommand.h"
#include "command/cad/arcs/ArcFollower.h"

namespace {

class CR_LineSegmentCmd : public DrawingCommand {
  void Begin() override { SetSteps({PointStep(kFirstPoint), PointStep(kSecondPoint)}); }
  Status Build(Points p, TraceList &curves) const override { return Add(trace_MakeLineNode(p[0], p[1]), curves); }
};

// Draws a line from its middle to both sides alike.
class CR_LineFromMidPointCmd : public DrawingCommand {
  void Begin() override { SetSteps({PointStep(kFirstPoint), PointStep(kSecondPoint)}); }
  Status Build(Points p, TraceList &curves) const override {
    // Mirrors the end at the middle: for a middle at (2, 1) and an end at (5, 3) the line runs to
    // (-1, -1).
    return Add(trace_MakeLineNode(p[1], p[0] * 2 - p[1]), curves);
  }
};

// Starts where the base line does; a typed angle also gives it that line's length.
class CR_LineAtAngleCmd : public DrawingCommand {
  void Begin() override {
    CommandInputStep end = ValueStep({62380, "Enter angle"}, "::[A=", angle);
    // The last step accepts an angle or a point. Build and Execute tell them apart by whether
    // there is a third point.
    end.takesPoints = true;
    SetSteps({PointStep({62378, "Select first point of Base Line"}),
              PointStep({62379, "Select second point of Base Line"}), end});
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    if (!IsLastStep()) return band.Add(given);
    band.Add(given.first(2));
    band.Add({{given[0], given[2]}});
    // The arc is kept in the plane's coordinates and led along with the pointer, so it shows the
    // angle from the base line to the new one.
    arc.Follow(InPlane(given[2]));
    TraceList curves;
    if (BuildArc(curves) == Status::Ok) Show(curves, band);
  }
  // Makes the arc through its start, middle and end, then takes it from the plane to world
  // coordinates.
  Status BuildArc(TraceList &curves) const {
    Owned<Trace> trace = trace_MakeArc3Points(arc.PointAt(0), arc.PointAt(0.5), arc.PointAt(1));
    trace_TransformByFrame(FrameMapping::ToWorld, Plane(), *trace);
    return Add(std::move(trace), curves);
  }

  void OnInput(CommandInput input) override {
    // Has to come before the base class handles the input, which may move on to the next step. The
    // arc is set up once both points of the base line are there.
    if (GetCurrentStep() == 1 && points.size() > 1) arc = {InPlane(points[0]), InPlane(points[1])};
    DrawingCommand::OnInput(input);
  }

  Status Build(Points p, TraceList &curves) const override {
    // Turns about the normal of the construction plane. A base line from (0, 0) to (4, 0) and an
    // angle of 90 give an end at (0, 4).
    const Vec3 turned = bs_RotateVector(p[1] - p[0], Plane().axes.z, angle * kRadiansPerDegree);
    return Add(trace_MakeLineNode(p[0], p.size() > 2 ? p[2] : p[0] + turned), curves);
  }

  bool Execute() override {
    if (!DrawingCommand::Execute()) return false;
    // Without a third point the angle was typed and is already stored.
    if (points.size() < 3) return true;
    // The arc may still be at an earlier pointer position, so it is led to the final point before
    // its sweep becomes the remembered angle.
    arc.Follow(InPlane(points[2]));
    angle = arc.Sweep() * kDegreesPerRadian;
    return true;
  }

  double &angle = Remembered<CR_LineAtAngleCmd>(45.0);
  ArcFollower arc;
};

const Command kCommands[] = {
    DeclareShowing<CR_LineSegmentCmd>({.id = 33123, .name = "Line", .prompt = "Create a line between two points"}),
    DeclareShowing<CR_LineFromMidPointCmd>(
        {.id = 33142, .name = "Line from Mid Point", .prompt = "Create a line from its middle and one end"}),
    DeclareShowing<CR_LineAtAngleCmd>(
        {.id = 33134, .name = "Line at angle", .prompt = "Create a line at an angle to another"})};

}  // namespace
