// Surfaces that curves sweep along a line or about an axis, one for each curve.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CheckCoplanarity.h"
#include "command/cad/surfaces/SurfaceCommand.h"

namespace {

// Both commands pass each picked trace through this conversion first, because the surface routines
// take NURBS records. The tolerance is the general one of the session.
Status NurbsOf(const Trace &trace, NurbsCurveRecord &curve) {
  return NlibInterface_MakeCurveFromTrace(trace, bs_GetTolerance(Tolerance::General), curve);
}

// Extrudes curves at right angles to the first one, by a distance or as far as a second point lies from a first in that
// direction.
class SurfaceExtrudedCmd : public SurfaceCommand {
  // The second step takes either a number or a point. A typed number leaves points empty, so the
  // third step is skipped and Build uses distance as it stands. A picked point leaves one entry,
  // so the end point is asked for. A number is still accepted there, and then points stays at one
  // entry and distance counts again.
  void Begin() override {
    CommandInputStep length = PointOrValueStep({62384, "Enter extrusion distance"}, "::[L=", distance);
    length.message = {62385, "Invalid length"};
    length.values.take = [this](std::span<const double> typed) { return typed.size() == 1 && TakeDistance(typed[0]); };
    CommandInputStep end = PointStep({62522, "Pick extrusion vector end point"});
    end.values.take = length.values.take;
    end.isNeeded = [this] { return points.size() == 1; };
    SetSteps({CurvesStep({62382, "Pick curves to extrude and hit right mouse when done"}), length, end});
    TakeSelection(Selected::AllAtOnce);
  }

  // Refuses zero, negative and tiny values and then leaves the old distance alone. A typed
  // extrusion therefore runs along Direction, while two picked points may also give the opposite
  // sense.
  bool TakeDistance(double typed) {
    if (typed < kPointTolerance) return false;
    distance = typed;
    return true;
  }

  // Only the first curve decides, so the walls of all curves run parallel. If that curve does not
  // define a single plane, the Z axis serves instead.
  Vec3 Direction() const {
    const CurveSpan span = CheckCoplanarity_PlanarKind(CurveOf(0));
    return span.kind == PlanarKind::Planar ? Upwards(span.direction) : kAxisZ;
  }

  Status Build() override {
    const Vec3 direction = Direction();
    // Only the part of the picked vector along the direction counts. With direction (0,0,1), the
    // points (0,0,0) and (3,4,5) give 5, not the 7.07 between them. Points picked at equal height
    // give 0 and are refused, as they would make a surface without extent.
    if (points.size() == 2) {
      distance = Dot(points[1] - points[0], direction);
      if (std::abs(distance) < kPointTolerance) return Status::Degenerate;
    }
    for (const Pick &each : picks) {
      const Trace &trace = *each.object->GetTrace();
      NurbsCurveRecord curve;
      NurbsSurfaceRecord wall;
      QX_TRY(NurbsOf(trace, curve));
      // The end of the sweep is passed as a point, namely where the start of this curve arrives,
      // so it must be worked out anew for each curve.
      QX_TRY(NlibInterface_CreateExtrudedSurface(curve, trace_FirstPosition(trace) + direction * distance, wall));
      QX_TRY(AddPatch(std::move(wall)));
    }
    return Status::Ok;
  }

  // The band starts at the first curve rather than at the picked point, and has the projected
  // length that Build will use.
  void DrawFeedback(Points given, TempDrawable &band) override {
    if (given.size() < 2) return;
    const Vec3 base = trace_FirstPosition(CurveOf(0)), direction = Direction();
    band.Add({{base, base + direction * Dot(given[1] - given[0], direction)}});
  }

  double &distance = Remembered<SurfaceExtrudedCmd>(part.IsMetric() ? 4.0 : 1.0);
};

struct Revolution {
  double startDegrees = 0, endDegrees = 45;
};

class SurfaceRevolvedCmd : public SurfaceCommand {
  void Begin() override {
    // Two zero angles would offer a sweep of nothing, so the defaults of 0 and 45 degrees come
    // back before the prompts show them.
    if (angles.startDegrees == 0 && angles.endDegrees == 0) angles = {};
    SetSteps({CurvesStep({62383, "Pick curves to revolve and hit right mouse when done"}),
              PointStep({62391, "Pick start point of axis of revolution  or enter coordinates x,y and z"}),
              PointStep({62390, "Pick end point of axis of revolution  or enter coordinates x,y and z"}),
              ValueStep({62389, "Enter start angle of revolution"}, "::[sA=", angles.startDegrees),
              ValueStep({62388, "Enter end angle of revolution"}, "::[eA=", angles.endDegrees)});
    TakeSelection(Selected::AllAtOnce);
  }

  Status Build() override {
    for (const Pick &each : picks) {
      NurbsCurveRecord curve;
      NurbsSurfaceRecord shell;
      QX_TRY(NurbsOf(*each.object->GetTrace(), curve));
      QX_TRY(NlibInterface_CreateRevolvedSurface(curve, angles.startDegrees, angles.endDegrees, points[0], points[1],
                                                 shell));
      QX_TRY(AddPatch(std::move(shell)));
    }
    return Status::Ok;
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    // Only the two axis points form the band. The minimum is needed because first() must not ask
    // for more points than the span holds.
    band.Add(given.first(std::min(given.size(), std::size_t(2))));
  }

  Revolution &angles = Remembered<SurfaceRevolvedCmd>(Revolution());
};

const Command kCommands[] = {
    Declare<SurfaceExtrudedCmd>(
        {.id = 33110, .name = "Extruded Surface from Curves", .prompt = "Create Extruded Surface from Curves"}),
    Declare<SurfaceRevolvedCmd>(
        {.id = 33111, .name = "Surface of Revolution", .prompt = "Create Surface of Revolution"})};

}  // namespace
