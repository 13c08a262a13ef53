// Circles from a centre or a diameter. They lie in the construction plane.
#include "command/cad/DrawingCommand.h"

namespace {

class CR_CircleCenterRadiusCmd : public DrawingCommand {
  void Begin() override {
    SetSteps({PointStep(kCenterPoint),
              PointOrValueStep({62371, "Enter radius or pick radius point"}, "::[R=", radius, Sign::Dropped)});
  }
  // Both points are flattened first, so a centre 0,0,0 and a point 3,4,12 give 5 on a level plane.
  // With the centre alone, the typed or kept radius counts.
  double RadiusOf(Points p) const { return p.size() > 1 ? Distance(OnPlane(p[0]), OnPlane(p[1])) : radius; }
  Status Build(Points p, TraceList &curves) const override { return AddCircle(OnPlane(p[0]), RadiusOf(p), curves); }
  void DrawFeedback(Points given, TempDrawable &band) override {
    DrawingCommand::DrawFeedback(given, band);
    // In the last step the base shows just the circle; this adds the line from the centre to the
    // mouse.
    band.Add(given);
  }
  bool Execute() override {
    // Keeps a picked radius for the next run. Without a radius point this assigns the value to
    // itself.
    radius = RadiusOf(points);
    return DrawingCommand::Execute();
  }

  double &radius = Remembered<CR_CircleCenterRadiusCmd>(ByUnit(0.5, 2));
};

class CR_CircleStartDiameterCmd : public DrawingCommand {
  void Begin() override {
    SetSteps({PointStep({62356, "Pick diameter start point or enter coordinates x,y and z"}),
              PointStep({62357, "Pick diameter end point or enter coordinates x,y and z"})});
  }
  Status Build(Points p, TraceList &curves) const override {
    // Ends at 2,0 and 8,0 give the centre 5,0 and the radius 3. The distance is taken on the
    // plane, so a difference in height does not widen the circle.
    return AddCircle(OnPlane(Midpoint(p[0], p[1])), Distance(OnPlane(p[0]), OnPlane(p[1])) / 2, curves);
  }
  void DrawFeedback(Points given, TempDrawable &band) override {
    DrawingCommand::DrawFeedback(given, band);
    band.Add(given);
  }
};

const Command kCommands[] = {
    DeclareShowing<CR_CircleCenterRadiusCmd>(
        {.id = 33099, .name = "Circle Center, Radius", .prompt = "Create a circle from its center and radius"}),
    DeclareShowing<CR_CircleStartDiameterCmd>(
        {.id = 33100, .name = "Circle Start, Diameter", .prompt = "Create a circle from its diameter"})};

}  // namespace
