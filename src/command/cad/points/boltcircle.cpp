// Hole positions on spokes about a centre, as points or small circles in the construction plane.
#include "cfiles/base/text.h"
#include "command/cad/DrawingCommand.h"

namespace {

struct Pattern {
  int spokes = 4, perSpoke = 4;  // the centre counts in each spoke
  bool circles = false;          // else points
  double circleRadius = 0.1;
  double firstAngle = 0;  // of the first spoke from the plane's X axis, in degrees
  double radius = 4;

  int Rings() const { return std::max(perSpoke - 1, 1); }
  double ItemCount() const { return 1 + double(spokes) * Rings(); }
};

class CR_BoltCircleCmd : public DrawingCommand {
  void Begin() override {
    SetSteps(
        {ValuesStep(
             pattern.circles ? UserText{62550, "Enter number of CIRCLES along circumference and radius"}
                             : UserText{62526, "Enter number of points along circumference and radius"},
             {[this] { return ShowCounts(); }, [this](std::span<const double> typed) { return TakeCounts(typed); }}),
         ValueStep({62554, "Enter angle of first row (w.r.t. X axis)"}, ":: [A=", pattern.firstAngle, Sign::Dropped),
         PointStep(kCenterPoint),
         PointOrValueStep({62371, "Enter radius or pick radius point"}, ":: [R=", pattern.radius, Sign::Dropped)});
  }

  std::string ShowCounts() const {
    return ":: U=" + std::to_string(pattern.spokes) + ", V=" + std::to_string(pattern.perSpoke) +
           ", [r=" + text_Fixed(pattern.circleRadius) + ']';
  }

  // The spokes, the positions along each, and the radius of circles.
  bool TakeCounts(std::span<const double> typed) {
    if (typed.empty() || std::abs(typed[0]) > kMostNewCurves) return false;
    Pattern next = pattern;
    const double perSpoke = typed.size() > 1 ? typed[1] : 0;
    if (std::abs(perSpoke) > kMostNewCurves) return false;
    next.spokes = int(typed[0]);
    next.perSpoke = int(perSpoke);
    if (typed.size() == 3) next.circleRadius = typed[2];
    next.circles = typed.size() == 3 && typed[2] > 0;
    if (next.spokes < 1 || next.ItemCount() > kMostNewCurves) return false;
    pattern = next;
    return true;
  }

  double RadiusOf(Points p) const { return p.size() > 1 ? Distance(p[0], p[1]) : pattern.radius; }

  Status AddItem(const Vec3 &inPlane, TraceList &curves) const {
    const Vec3 place = FromPlane(inPlane);
    if (pattern.circles) return AddCircle(place, pattern.circleRadius, curves);
    return Add(trace_MakePointNode(place), curves);
  }

  Status Build(Points p, TraceList &curves) const override {
    const Vec3 centre = InPlane(p[0]);
    QX_TRY(AddItem(centre, curves));
    for (int spoke = 0; spoke < pattern.spokes; ++spoke) {
      const double angle = pattern.firstAngle * kRadiansPerDegree + kTwoPi * spoke / pattern.spokes;
      const Vec3 end = RadiusOf(p) * Vec3{std::cos(angle), std::sin(angle), 0};
      for (int ring = 1; ring <= pattern.Rings(); ++ring)
        QX_TRY(AddItem(centre + end * (double(ring) / pattern.Rings()), curves));
    }
    return Status::Ok;
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    TraceList circle;
    if (given.size() == 2 && AddCircle(given[0], Distance(OnPlane(given[0]), OnPlane(given[1])), circle) == Status::Ok)
      Show(circle, band);
    band.Add(given);
  }

  bool Execute() override {
    pattern.radius = RadiusOf(points);
    return DrawingCommand::Execute();
  }

  Pattern &pattern = Remembered<CR_BoltCircleCmd>(Pattern());
};

const Command kBoltCircle =
    Declare<CR_BoltCircleCmd>({.id = 33092, .name = "Bolt Circle", .prompt = "Bolt Circle Pattern"});

}  // namespace
