/*
 * Builds the 3D shape of a tool by turning its outline about the Z axis of a placement.
 * tool_Placement makes that placement from a tip and an axis. shape_OfTool and shape_OfToolGhost
 * hand it to a Lathe, whose Add walks an outline and joins neighbouring points with bands, and
 * then move the finished shape out. The mill or drill outline and the holder go into the same
 * shape, one after the other.
 */
#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools/ToolOutline.h"
#include "cppfiles/view/scene/shapes.h"

namespace {

constexpr int kShadedSegments = 48, kWireSegments = 20, kGhostSegments = 13;

struct ToolColors {
  RgbColor body, flutes;
};

// Turns outlines about the tool's axis.
class Lathe {
 public:
  Lathe(const CoordFrame &toolPlacement, Primitive form, int segmentCount)
      : shape{form, toolPlacement.origin}, placement(toolPlacement), segments(segmentCount) {}

  void Add(const Trace *outline, ToolColors colors) {
    if (!outline) return;
    const TracePoint *previous = nullptr;
    RgbColor color = colors.body;
    // The index counts points only for line shapes, as the && stops before index++ otherwise.
    // Rings are drawn at the second point and at a flute top.
    for (int index = 0; const TracePoint &point : *outline) {
      const bool fluteTop = point.flags & kPointFluteTop;
      // Two points in the same place get no band, so an outline can change its vector or flags
      // there without adding triangles of no area. The colour still is that of the stretch above:
      // a band that ends at the flute top has the body colour, and the next one has the flutes'.
      if (previous && previous->position != point.position) AddBand(*previous, point, color);
      if (fluteTop) color = colors.flutes;
      if (shape.primitive == Primitive::Lines && (index++ == 1 || fluteTop)) AddRing(point, color);
      previous = &point;
    }
  }

  Shape shape;

 private:
  Vec3 Turned(const Vec3 &v, int segment) const {
    // The remainder brings the last corner back to exactly angle 0, so the seam closes without a
    // rounding gap. With 48 segments, 12 is a quarter turn and 48 is 0 again.
    return ToWorld(placement.axes, bs_RotateVector(v, kAxisZ, kTwoPi * (segment % segments) / segments));
  }
  Vec3 Place(const TracePoint &point, int segment) const { return placement.origin + Turned(point.position, segment); }

  void AddRing(const TracePoint &point, RgbColor color) {
    for (int i = 0; i < segments; ++i) shape.AddLine(Place(point, i), Place(point, i + 1), color);
  }

  void AddBand(const TracePoint &upper, const TracePoint &lower, RgbColor color) {
    for (int i = 0; i < segments; ++i) {
      if (shape.primitive == Primitive::Lines) {
        shape.AddLine(Place(upper, i), Place(lower, i), color);
        continue;
      }
      const auto corner = [&](const TracePoint &point, int segment) {
        return shape.AddVertex(Place(point, segment), color, Turned(point.vector, segment));
      };
      // Corners aren't shared between segments or bands, so that neighbouring bands can differ in
      // colour and vector. With 48 segments a band takes 192 vertices and 288 indices.
      const std::uint32_t a = corner(upper, i), b = corner(lower, i), c = corner(lower, i + 1),
                          d = corner(upper, i + 1);
      shape.indices.insert(shape.indices.end(), {a, b, c, a, c, d});
    }
  }

  const CoordFrame placement;
  const int segments;
};

// A tool without a mill must have a drill, which is dereferenced unchecked; the outline itself may
// be null, and Add then draws nothing.
const Trace *OutlineOf(const ToolEntry &tool) { return (tool.mill ? tool.mill->outline : tool.drill->profile).get(); }

}  // namespace

CoordFrame tool_Placement(const Vec3 &tip, const Vec3 &axis, const Matrix3 &frame) {
  Matrix3 tilt;
  // The axis is given in the coordinates of the frame, so the tilted axes are taken through it to
  // the world. An axis that yields no frame leaves the tool upright in the given one.
  if (bs_FrameFromNormal(axis, tilt) != Status::Ok) return {tip, frame};
  return {tip, {ToWorld(frame, tilt.x), ToWorld(frame, tilt.y), ToWorld(frame, tilt.z)}};
}

Shape shape_OfTool(const ToolEntry &tool, const CoordFrame &placement, Primitive form, const Settings &settings) {
  Lathe lathe(placement, form, form == Primitive::Lines ? kWireSegments : kShadedSegments);
  lathe.Add(OutlineOf(tool), {settings.toolColor, settings.flutesColor});
  if (settings.toolHolderDisplay) lathe.Add(tool.holderOutline.get(), {settings.holderColor, settings.holderColor});
  return std::move(lathe.shape);
}

Shape shape_OfToolGhost(const ToolEntry &tool, const CoordFrame &placement) {
  Lathe lathe(placement, Primitive::Lines, kGhostSegments);
  lathe.Add(OutlineOf(tool), {});
  return std::move(lathe.shape);
}
