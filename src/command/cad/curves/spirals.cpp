// Helix and spiral: polylines about a centre on the construction plane, clockwise seen from above it.
#include "cfiles/passes/patterns/tas.h"
#include "cfiles/trace/TraceTransform.h"
#include "command/cad/DrawingCommand.h"

namespace {

constexpr int kUsualTurns = 4, kMostTurns = 10'000;
constexpr double kUsualRadius = 4;
// More points would fill the memory.
constexpr double kMostPoints = 1e6;

// What a run remembers. The turns stay between 1 and kMostTurns and the radius above the point
// tolerance, since TakeTurns and TakeRadius store nothing else.
struct Winding {
  int turns = kUsualTurns;
  double radius = kUsualRadius, height = 4;
};

// The first three steps are the turns, the centre and the radius.
class WindingCommand : public DrawingCommand {
 protected:
  // Has to match the place of the radius in CommonSteps.
  static constexpr int kRadiusStep = 2;

  // Holds a reference to the remembered values, so an accepted entry is kept at once, even if no
  // curve comes of the run.
  explicit WindingCommand(Winding &remembered) : winding(remembered) {}

  std::vector<CommandInputStep> CommonSteps() {
    // Takes no points, so that the first point of the run is the centre.
    CommandInputStep turns{.prompt = {62528, "Enter the number of revolutions"},
                           .message = kInvalidValue,
                           .inputMode = InputMode::Number,
                           .takesPoints = false};
    turns.values = {[this] { return "::[N=" + std::to_string(winding.turns) + ']'; },
                    [this](std::span<const double> typed) { return typed.size() == 1 && TakeTurns(typed[0]); }};
    CommandInputStep radius =
        PointOrValueStep({62371, "Enter radius or pick radius point"}, "::[R=", winding.radius, Sign::Dropped);
    // Replaces the step's own way of taking a value, so that a typed radius passes the same test
    // as a picked one.
    radius.values.take = [this](std::span<const double> typed) { return typed.size() == 1 && TakeRadius(typed[0]); };
    return {turns, PointStep(kCenterPoint), radius};
  }

  Vec3 Centre(Points p) const { return InPlane(p[0]); }

  // The radius point serves only for its distance.
  void OnInput(CommandInput input) override {
    if (GetCurrentStep() == kRadiusStep && points.size() == 2) {
      const double distance = Distance(InPlane(points[0]), InPlane(points[1]));
      // Leaves the centre alone in the list. If the radius point stayed, HeightOf in the helix
      // would take it for the height point.
      points.pop_back();
      return TakeRadius(distance) ? Advance() : ShowStepError();
    }
    DrawingCommand::OnInput(input);
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    TraceList circle;
    // The other steps have no preview, and in the first there is not even a centre to read.
    if (GetCurrentStep() != kRadiusStep) return;
    if (AddCircle(OnPlane(given[0]), Distance(InPlane(given[0]), InPlane(given[1])), circle) == Status::Ok)
      Show(circle, band);
    band.Add(given);
  }

  Status CheckSize() const {
    // The points of a turn grow with the root of the radius. Radius 4 at tolerance 0.01 gives
    // about 63 a turn, so 10,000 turns pass with some 628,000 points; radius 100 gives about 314 a
    // turn, and the same turns are refused.
    const double pointsPerTurn = kPi * std::sqrt(winding.radius / part.GetPartTolerance());
    return winding.turns * pointsPerTurn <= kMostPoints ? Status::Ok : Status::BadArgument;
  }

  // Expects a trace in plane coordinates, as made about Centre, and moves it in place to where the
  // drawing lies.
  Status AddFromPlane(Owned<Trace> flat, TraceList &curves) const {
    trace_TransformByFrame(FrameMapping::ToWorld, DrawnOn(), *flat);
    return Add(std::move(flat), curves);
  }

  Winding &winding;

 private:
  // What is too small brings the usual value back.
  bool TakeTurns(double typed) {
    // Too many turns are refused and the old number stays.
    if (typed > kMostTurns) return false;
    // Fractions are cut off: 2.9 gives 2. An entry of 0.5 stores 4 but still returns false, so it
    // is not accepted as typed.
    winding.turns = typed < 1 ? kUsualTurns : int(typed);
    return typed >= 1;
  }
  bool TakeRadius(double given) {
    // The sign does not matter: -3 gives 3.
    const bool hasSize = std::abs(given) > kPointTolerance;
    winding.radius = hasSize ? std::abs(given) : kUsualRadius;
    return hasSize;
  }
};

class CR_HelixRegionCmd : public WindingCommand {
 public:
  // Remembered under the helix's own class, so the spiral's values stay apart from these.
  CR_HelixRegionCmd() : WindingCommand(Remembered<CR_HelixRegionCmd>(Winding())) {}

 private:
  void Begin() override {
    std::vector<CommandInputStep> all = CommonSteps();
    all.push_back(ValueStep({62548, "Enter the height of the helix"}, "::[H=", winding.height));
    // Lets the user give the height by a point as well; HeightOf tells the two cases apart by the
    // number of points.
    all.back().takesPoints = true;
    SetSteps(std::move(all));
  }

  // The helix descends when the point lies below its centre.
  Status Build(Points p, TraceList &curves) const override {
    // Comes first, so that a curve that is too large is never begun.
    QX_TRY(CheckSize());
    // Height 6 over 4 turns rises 1.5 a turn. The turns are at least 1, so the division holds.
    const double rise = HeightOf(p) / winding.turns;
    Owned<Trace> helix = tas_MakeSpiralTrace(part.GetPartTolerance(), winding.turns, rise, winding.radius, Centre(p),
                                             Orientation::Clockwise);
    // Ends the helix straight above its first point at the full height. The trace is still in
    // plane coordinates, so up is kAxisZ.
    trace_AppendPoint(*helix, trace_FirstPosition(*helix) + kAxisZ * HeightOf(p));
    return AddFromPlane(std::move(helix), curves);
  }

  // Only the part along the plane's normal counts: from 0,0,0 to 5,5,-3 the height is -3 on a
  // level plane.
  double HeightOf(Points p) const { return p.size() > 1 ? Dot(p[1] - p[0], Plane().axes.z) : winding.height; }

  bool Execute() override {
    // Keeps a picked height for the next run; without a height point the value stays as it is.
    winding.height = HeightOf(points);
    return DrawingCommand::Execute();
  }
};

class CR_SpiralRegionCmd : public WindingCommand {
 public:
  CR_SpiralRegionCmd() : WindingCommand(Remembered<CR_SpiralRegionCmd>(Winding())) {}

 private:
  void Begin() override { SetSteps(CommonSteps()); }

  // From the outer circle inwards.
  Status Build(Points p, TraceList &curves) const override {
    QX_TRY(CheckSize());
    // The step inwards is the radius shared among the turns: radius 4 with 4 turns moves in by 1 a
    // turn and so uses up the whole radius.
    return AddFromPlane(tas_MakeInwardSpiralTrace(part.GetPartTolerance(), winding.turns, winding.radius,
                                                  winding.radius / winding.turns, Centre(p), Orientation::Clockwise),
                        curves);
  }
};

const Command kCommands[] = {Declare<CR_HelixRegionCmd>({.id = 33236, .name = "Helix", .prompt = "Helical Curve"}),
                             Declare<CR_SpiralRegionCmd>({.id = 33992, .name = "Spiral", .prompt = "Spiral Curve"})};

}  // namespace
