// Hole positions on spokes about a centre, in the construction plane.
#include "cfiles/base/text/text.h"
#include "command/cad/points/PointItems.h"

namespace {

struct BoltPattern {
  int spokes = 4;
  int perSpoke = 1;  // 1 is the circle alone; from 2 on the centre counts in each spoke
  PointItems items;
  double firstAngle = 0;  // of the first spoke from the plane's X axis, in degrees
  double radius = 4;

  bool HasCentre() const { return perSpoke > 1; }
  // With 4 per spoke there are the centre and 3 rings; with 2, the centre and 1 ring; with 1, a
  // single ring and no centre.
  int Rings() const { return std::max(perSpoke - 1, 1); }
  // Counts in double, since the product of two large ints could overflow. For 6 spokes with 4
  // positions each it is 1 + 6 * 3 = 19 items.
  bool IsSound() const { return spokes > 0 && HasCentre() + double(spokes) * Rings() <= kMostNewCurves; }
};

class CR_BoltCircleCmd : public PatternCommand {
  void Begin() override {
    SetSteps({ValuesStep({0, "Enter number of holes on circle, number from center outwards, radius of a hole"},
                         {[this] { return ShowCounts(); }, [this](auto typed) { return TakeCounts(typed); }}),
              ValueStep({62554, "Enter angle of first row (w.r.t. X axis)"}, ":: [A=", pattern.firstAngle),
              PointStep(kCenterPoint),
              PointOrValueStep({62371, "Enter radius or pick radius point"}, ":: [R=", pattern.radius, Sign::Dropped)});
  }

  std::string ShowCounts() const {
    return ":: U=" + std::to_string(pattern.spokes) + ", V=" + std::to_string(pattern.perSpoke) +
           ", [r=" + text_Fixed(pattern.items.circles ? pattern.items.radius : 0) + ']';
  }

  // The spokes, the positions along each, and the radius of circles.
  bool TakeCounts(std::span<const double> typed) {
    if (typed.empty()) return false;
    const std::optional<int> spokes = CountOf(typed[0]), perSpoke = CountOf(typed.size() > 1 ? typed[1] : 1);
    if (!spokes || !perSpoke) return false;
    // Changes a copy, so that an entry refused by IsSound leaves the pattern as it was.
    BoltPattern next = pattern;
    next.spokes = *spokes;
    // Zero or a negative number becomes 1, the circle alone.
    next.perSpoke = std::max(*perSpoke, 1);
    next.items.TakeRadius(typed.size() == 3 ? std::optional(typed[2]) : std::nullopt);
    if (!next.IsSound()) return false;
    pattern = next;
    return true;
  }

  // Measured within the plane, so the height of a picked point above it doesn't matter. With the
  // centre alone, the typed or remembered radius holds.
  double RadiusOf(Points p) const { return p.size() > 1 ? Distance(InPlane(p[0]), InPlane(p[1])) : pattern.radius; }

  Status Build(Points p, TraceList &curves) const override {
    const Vec3 centre = InPlane(p[0]);
    // The centre is shared by the spokes, so it is added once here and the rings below start from
    // 1.
    if (pattern.HasCentre()) QX_TRY(AddItem(pattern.items, FromPlane(centre), curves));
    for (int spoke = 0; spoke < pattern.spokes; ++spoke) {
      // Four spokes from a first angle of 0 stand at 0, 90, 180 and 270 degrees. With 3 rings and
      // a radius of 6 the items on each lie 2, 4 and 6 from the centre.
      const double angle = pattern.firstAngle * kRadiansPerDegree + kTwoPi * spoke / pattern.spokes;
      const Vec3 end = RadiusOf(p) * Vec3{std::cos(angle), std::sin(angle), 0};
      for (int ring = 1; ring <= pattern.Rings(); ++ring)
        QX_TRY(AddItem(pattern.items, FromPlane(centre + end * (double(ring) / pattern.Rings())), curves));
    }
    return Status::Ok;
  }

  // Only the outermost circle.
  void DrawFeedback(Points given, TempDrawable &band) override {
    band.Add(given);
    TraceList circle;
    if (given.size() < 2) return;
    const Vec3 centre = OnPlane(given[0]);
    if (AddCircle(centre, Distance(centre, OnPlane(given[1])), circle) == Status::Ok) Show(circle, band);
  }

  bool Execute() override {
    // Keeps a picked radius as the next default. Without a radius point this assigns the value to
    // itself.
    pattern.radius = RadiusOf(points);
    return DrawingCommand::Execute();
  }

  BoltPattern &pattern = Remembered<CR_BoltCircleCmd>(BoltPattern());
};

const Command kBoltCircle =
    Declare<CR_BoltCircleCmd>({.id = 33092, .name = "Bolt Circle", .prompt = "Bolt Circle Pattern"});

}  // namespace
