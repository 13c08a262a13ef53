// Arcs, circles and centre points through three points, which may lie in any plane.
#include "command/cad/DrawingCommand.h"

namespace {

// Build turns away points on a line, so a derived class only says in Make how three good points
// become a trace.
class ThreePointCommand : public DrawingCommand {
  void Begin() override { SetSteps({PointStep(kFirstPoint), PointStep(kSecondPoint), PointStep(kThirdPoint)}); }
  Status Build(Points p, TraceList &curves) const override {
    // No circle passes through points on a line. Ok without a curve keeps the user at the third
    // point.
    if (FittedCurve(ArcSpan::Circle, p[0], p[1], p[2]).straight) return Status::Ok;
    return Add(Make(p[0], p[1], p[2]), curves);
  }
  virtual Owned<Trace> Make(const Vec3 &a, const Vec3 &b, const Vec3 &c) const = 0;
};

class CR_Arc3PtCmd : public ThreePointCommand {
  Owned<Trace> Make(const Vec3 &a, const Vec3 &b, const Vec3 &c) const override {
    return trace_MakeArc3Points(a, b, c);
  }
};

// The user gives start, end and then a point between.
class CR_ArcStartEndPtCmd : public ThreePointCommand {
  Owned<Trace> Make(const Vec3 &a, const Vec3 &b, const Vec3 &c) const override {
    // Swapped, as the middle argument is the point that the arc passes on its way.
    return trace_MakeArc3Points(a, c, b);
  }
};

// Counter-clockwise in the construction plane, as other circles, so that a new profile goes round its outside.
class CR_Circle3PtCmd : public ThreePointCommand {
  Owned<Trace> Make(const Vec3 &a, const Vec3 &b, const Vec3 &c) const override {
    // The sign of the turn at b tells the direction: 0,0 then 1,0 then 1,-1 gives -1, so b and c
    // change places. The circle stays the same, only its direction turns. For a plane at right
    // angles to the construction plane the product is 0 and the order stays.
    const bool isClockwise = Dot(Cross(b - a, c - b), Plane().axes.z) < 0;
    return isClockwise ? trace_MakeCircle3Points(a, c, b) : trace_MakeCircle3Points(a, b, c);
  }
};

// Shows the circle whose centre it marks.
class CR_CenterPointCmd : public CR_Circle3PtCmd {
  // Replaces only Execute: the inherited Build still makes the circle for the preview, but the
  // circle itself never becomes an object.
  bool Execute() override {
    const FittedCurve circle(ArcSpan::Circle, points[0], points[1], points[2]);
    // Build is not called on this path, so points on a line have to be caught here again.
    if (circle.straight) return false;
    // A polyline of one position stands for the point.
    newObjects.push_back(part.database.CreateCurve(trace_MakePolyline({{circle.Centre()}})));
    return true;
  }
};

const Command kCommands[] = {
    DeclareShowing<CR_Arc3PtCmd>({.id = 33103, .name = "3 Pt Arc", .prompt = "Create an arc through three points"}),
    DeclareShowing<CR_ArcStartEndPtCmd>({.id = 33239,
                                         .name = "Arc:Start, End and Point",
                                         .prompt = "Create an arc from its ends and a point between them"}),
    DeclareShowing<CR_Circle3PtCmd>(
        {.id = 33101, .name = "3 Pt Circle", .prompt = "Create a circle through three points"}),
    DeclareShowing<CR_CenterPointCmd>(
        {.id = 33091, .name = "Center Point", .prompt = "Create a point at the center of three others"})};

}  // namespace
