// Over a stretch of the move every point of the tool stays close to the straight line between where it begins and ends.
// So the tool stays close to the convex hull of its first and last place, and a gap between that and a triangle clears
// the triangle. Where there is none the stretch is halved, which makes the hull fit more closely.
#include "cfiles/contact/rotary/TPOSRadialCut.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/drop/ConvexGap.h"
#include "cfiles/contact/drop/ToolFigure.h"
#include "cfiles/contact/rotary/TPOSRadial.h"

namespace {

// Shares of the tolerance. A tool that is raised and thinned by the first two must be clear of the part; together they
// move none of its points by as much as the tolerance.
constexpr double kRaisedShare = 0.9, kThinnedShare = 0.4;
constexpr double kTellingCutShare = 0.75;
constexpr double kShortestStretchShare = 0.05;

// A place in the machine's own coordinates, or the difference of two.
struct Pose {
  double station = 0, angle = 0, radius = 0;
};

// A part of the move, which goes from 0 to 1.
struct Stretch {
  double first = 0, last = 1;

  double Middle() const { return (first + last) / 2; }
};

class ShrunkTool {
 public:
  ShrunkTool(const ToolFigure &figure, double tolerance, double length)
      : tool(figure),
        width(std::max(1 - kThinnedShare * tolerance / figure.topRadius, 0.0)),
        lift(kRaisedShare * tolerance),
        height(std::max(length, figure.topHeight)) {}

  // The point of the tool that lies farthest in a direction. The tip is the origin of the frame.
  Vec3 Farthest(const CoordFrame &frame, const Vec3 &direction) const {
    const Vec3 local = Thinned(ToLocal(frame.axes, direction));
    const Vec3 point = local.z > 0 ? UnitOrZero(InXY(local)) * tool.topRadius + kAxisZ * height
                                   : tool.TouchingPoint(-UnitOrZero(local));
    return ToWorld(frame, Thinned(point) + kAxisZ * lift);
  }

 private:
  Vec3 Thinned(const Vec3 &v) const { return {v.x * width, v.y * width, v.z}; }

  const ToolFigure tool;
  const double width, lift, height;
};

// The hull of the tool in two places, grown by a margin; a test for boxtree_FindTriangle.
struct Sweep {
  const ShrunkTool &tool;
  CoordFrame first, last;
  double margin;
  Vec3 lastGap = first.axes.z;  // which often clears the next thing as well

  bool operator()(const OrientedBox &box) {
    return MayMeet([&](const Vec3 &direction) { return box.Farthest(direction); });
  }

  bool operator()(const Triangle &c) {
    return MayMeet([&](const Vec3 &direction) { return Farther(Farther(c[0], c[1], direction), c[2], direction); });
  }

  static Vec3 Farther(const Vec3 &a, const Vec3 &b, const Vec3 &direction) { return Dot(b - a, direction) > 0 ? b : a; }

  template <class Farthest>
  bool MayMeet(Farthest &&thing) {
    const auto hull = [&](const Vec3 &direction) {
      return Farther(tool.Farthest(first, direction), tool.Farthest(last, direction), direction);
    };
    return !convex_HasGap(hull, thing, margin, lastGap);
  }
};

class CutSearch {
 public:
  CutSearch(const Projection &toolOnPart, const RotaryAxis &rotaryAxis, const ToolPosition &from,
            const ToolPosition &to)
      : projection(toolOnPart),
        axis(rotaryAxis),
        tolerance(projection.tolerances.Mean()),
        zeroAngle(axis.LineThrough(from.query).direction),
        start(PoseOf(from)) {
    const Pose end = PoseOf(to);
    move = {end.station - start.station, end.angle - start.angle, end.radius - start.radius};
    outerRadius = axis.RadiusOf(projection.geom->box) + std::abs(move.radius);
  }

  std::optional<double> Run(const ToolFigure &figure) {
    const ShrunkTool tool(figure, tolerance, outerRadius);
    for (std::vector<Stretch> waiting(1); !waiting.empty();) {
      const Stretch stretch = waiting.back();
      waiting.pop_back();
      Sweep sweep{tool, FrameAt(stretch.first), FrameAt(stretch.last), StrayOf(stretch)};
      MeshTriangle *const suspect = boxtree_FindTriangle(*projection.collisionCache->model, sweep);
      if (!suspect) continue;
      if (IsTooShortToHalve(stretch) || IsCut(*suspect, FrameAt(stretch.Middle()))) return stretch.Middle();
      waiting.insert(waiting.end(), {{stretch.Middle(), stretch.last}, {stretch.first, stretch.Middle()}});
    }
    return std::nullopt;
  }

 private:
  // The pose of the tool's figure, which stands below the tip by the allowance.
  Pose PoseOf(const ToolPosition &position) const {
    const RadialLine line = axis.LineThrough(position.query);
    const double sine = Dot(Cross(zeroAngle, line.direction), axis.direction);
    return {axis.StationOf(position.query), std::atan2(sine, Dot(zeroAngle, line.direction)),
            position.valid ? line.HeightOf(position.tip) - projection.tool->offsetAllowance : 0};
  }

  CoordFrame FrameAt(double share) const {
    const Vec3 radial = bs_RotateVector(zeroAngle, axis.direction, start.angle + move.angle * share);
    const Vec3 foot = axis.point + axis.direction * (start.station + move.station * share);
    return {foot + radial * (start.radius + move.radius * share), axis.AxesFacing(radial)};
  }

  // How far a point of the tool that comes near the part can leave its straight line: an eighth of its acceleration.
  double StrayOf(const Stretch &stretch) const {
    const double acceleration = outerRadius * Square(move.angle) + 2 * std::abs(move.radius * move.angle);
    return acceleration * Square(stretch.last - stretch.first) / 8;
  }

  bool IsTooShortToHalve(const Stretch &stretch) const {
    const double way = std::abs(move.station) + std::abs(move.angle) * outerRadius + std::abs(move.radius);
    return way * (stretch.last - stretch.first) <= kShortestStretchShare * tolerance;
  }

  bool IsCut(MeshTriangle &triangle, const CoordFrame &tip) {
    darray_ClearPtrs(suspects);
    darray_AppendPtr(triangle, suspects);
    const RadialLine line{tip.origin, tip.axes.z, axis.FootOf(tip.origin)};
    ToolPosition rest;
    if (TPOS_DropAlongHits(line, *projection.tool, *projection.geom, suspects, rest) != Status::Ok) return true;
    const double depth = line.HeightOf(rest.tip) - projection.tool->offsetAllowance - line.HeightOf(tip.origin);
    return rest.valid && depth > kTellingCutShare * tolerance;
  }

  const Projection &projection;
  const RotaryAxis &axis;
  const double tolerance;
  const Vec3 zeroAngle;
  const Pose start;
  Pose move;
  double outerRadius = 0;  // beyond it no point of the tool comes near the part during the move
  PtrDArray<MeshTriangle> suspects;
};

}  // namespace

std::optional<double> TPOS_FindRadialCut(const Projection &projection, const RotaryAxis &axis, const ToolPosition &from,
                                         const ToolPosition &to) {
  const std::optional<ToolFigure> figure = TPOS_FigureOf(*projection.tool);
  return figure ? CutSearch(projection, axis, from, to).Run(*figure) : std::nullopt;
}
