// Curves at a distance from others, on the left for a positive one.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CADTracePlane.h"
#include "cfiles/cad/CheckCoplanarity.h"
#include "cfiles/trace/TraceTransform.h"
#include "command/cad/DrawingCommand.h"
#include "cppfiles/view/CLumView.h"

namespace {

// Applies to typed distances and to those measured from a point, on either side.
constexpr double kLeastDistance = 1e-6;

class ER_OffsetRegionCmd : public DrawingCommand {
  void Begin() override {
    CommandInputStep step = PointOrValueStep({62376, "Enter offset distance"}, " [O=", distance);
    step.message = {62374, "Invalid distance"};
    step.inputMode = InputMode::Number;
    step.values.take = [this](std::span<const double> typed) {
      // The sign is kept: 0.5 offsets to the left and -0.5 to the right. Returning false refuses
      // the input and leaves the old distance.
      if (typed.size() != 1 || std::abs(typed[0]) <= kLeastDistance) return false;
      distance = typed[0];
      return true;
    };
    liveFeedback = true;
    SetSteps({CurveStep({62375, "Pick curve to offset"}), step});
    TakeSelection(Selected::AllAtOnce);
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    if (!picks.empty()) band.Add({{FindClosestPoint(given.back()).point, given.back()}});
  }

  // In which a curve is offset: its own, seen from above the construction plane; for a straight one the one that faces
  // the user.
  std::optional<CoordFrame> PlaneOf(const Trace &curve) const {
    const auto [kind, origin, direction] = CheckCoplanarity_PlanarKind(curve);
    if (kind != PlanarKind::Planar && kind != PlanarKind::Straight) return {};
    // For a planar curve the direction is already the normal; for a straight one it is that of the
    // line, and a normal has to be found.
    Vec3 normal = direction;
    if (kind == PlanarKind::Straight) {
      const Vec3 &towardsUser = CLumView::Get().GetCamera().GetNormal();
      // Takes away the part that runs along the line, which leaves a normal at right angles to it.
      // For a line along x and a camera normal of (0.6, 0, 0.8), (0, 0, 0.8) is left and becomes
      // (0, 0, 1).
      normal = UnitOrZero(towardsUser - direction * Dot(towardsUser, direction), kTouchTolerance);
    } else if (Dot(normal, Plane().axes.z) < 0) {
      // Left and right depend on the side from which the curve is seen, so normals that point
      // below the construction plane are turned up.
      normal = -normal;
    }
    if (Distance(normal, kAxisZ) <= kZeroTolerance) return CoordFrame{};
    CoordFrame plane{origin};
    if (bs_FrameFromNormal(normal, plane.axes) != Status::Ok) return {};
    return plane;
  }

  // How far the point lies to the left of the first curve.
  double LeftOfFirst(const Vec3 &point) const {
    const std::optional<CoordFrame> plane = PlaneOf(CurveOf(0));
    // Build takes 0 as no offset and draws nothing.
    if (!plane) return 0;
    const Owned<Trace> flat = trace_CopyInFrame(*plane, CurveOf(0));
    const Vec3 place = ToLocal(*plane, point);
    // The side gives the sign and the closest element the size: a point 3 to the right of the
    // curve gives -3.
    return trace_SideOfPoint(place, *flat) * trace_FindClosestElement(place, *flat).distance;
  }

  // A curve that has no room for it, or no plane, is passed over.
  Status Build(Points given, TraceList &curves) const override {
    // A typed distance comes without points. A point is measured against the first curve, and the
    // others are offset by the same signed distance.
    const double left = given.empty() ? distance : LeftOfFirst(given.back());
    // Not an error, so a point on the curve itself just shows no offset.
    if (std::abs(left) <= kLeastDistance) return Status::Ok;
    for (const Pick &each : picks) {
      const std::optional<CoordFrame> plane = PlaneOf(*each.object->GetTrace());
      if (!plane) continue;
      TraceList flat, offsets;
      trace_AppendToList(trace_CopyInFrame(*plane, *each.object->GetTrace()), flat);
      QX_TRY(traceoffset_OffsetTraceList(left > 0 ? OffsetSide::Left : OffsetSide::Right, std::abs(left),
                                         bs_GetTolerance(Tolerance::General), flat, offsets));
      // Every curve may have a plane of its own, so its offsets go back to world coordinates
      // before they join the others.
      trace_TransformTraceList(FrameMapping::ToWorld, *plane, offsets);
      bslist_AppendList(std::move(offsets), curves);
    }
    return Status::Ok;
  }

  bool Execute() override {
    if (!DrawingCommand::Execute()) return false;
    // Remembers the distance that the point gave, once the curves are made. A typed one was
    // already stored when it was entered.
    if (!points.empty()) distance = LeftOfFirst(points.back());
    return true;
  }

  double &distance = Remembered<ER_OffsetRegionCmd>(0.5);
};

const Command kOffset = Declare<ER_OffsetRegionCmd>(
    {.id = 33094, .name = "Offset Curve", .prompt = "Draw a curve at a distance from another"});

}  // namespace
