// A circle is a point (x, y, r) of a space of its own. Those that touch a line on one side form a plane there, those
// that touch a circle a cone, and two cones meet in a plane. So three entities give two planes, whose common line is
// then cut with a third plane or with a cone, for each choice of sides.
#include "cfiles/cad/CADGeomCnstr.h"

#include <algorithm>
#include <array>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CheckCoplanarity.h"
#include "cfiles/trace/near/TraceDistance.h"

namespace {

constexpr double kTouching = 1e-4;
// Radius and distance. What lies beyond comes from parallel lines that rounding has turned.
constexpr double kLargest = 1e9;

// In the working plane. A point is a circle of radius 0.
struct Entity {
  Vec3 point;   // on the line, or the centre
  Vec3 normal;  // of a line; else zero
  double radius = 0;

  bool IsLine() const { return normal != Vec3{}; }
};
using Three = std::array<Entity, 3>;

Entity CADGeomCnstr_EntityInPlane(const FittedCurve &curve, const CoordFrame &plane) {
  if (!curve.straight) return {InXY(ToLocal(plane, curve.Centre())), {}, curve.arc.radius};
  return {InXY(ToLocal(plane, curve.start)), UnitOrZero(Cross(kAxisZ, ToLocal(plane.axes, curve.end - curve.start)))};
}

bool Touches(const TangentCircle &circle, const Entity &entity) {
  const auto [centre, radius] = circle;
  if (entity.IsLine()) return std::abs(std::abs(Dot(centre - entity.point, entity.normal)) - radius) <= kTouching;
  return std::abs(std::abs(Distance(centre, entity.point) - radius) - entity.radius) <= kTouching ||
         std::abs(Distance(centre, entity.point) + radius - entity.radius) <= kTouching;
}

// Dot(normal, (x, y, r)) = offset, with x and y counted from the point of `first`.
struct Plane {
  Vec3 normal;
  double offset;
};

// A plane that holds all circles (x, y, r) that touch both entities. The side on which they touch is in the sign of the
// entity's normal or radius. If `entity` is a circle, `first` must be one too.
Plane PlaneOf(const Entity &entity, const Entity &first) {
  const Vec3 place = entity.point - first.point;
  if (entity.IsLine()) return {entity.normal - kAxisZ, Dot(entity.normal, place)};
  return {place + kAxisZ * (entity.radius - first.radius),
          (Dot(place, place) - Square(entity.radius) + Square(first.radius)) / 2};
}

// The zeros of a t^2 + 2 b t + c. Where there is none, or one but for rounding, the t at which it comes nearest to 0.
std::vector<double> CADGeomCnstr_SolveRadiusQuadratic(double a, double b, double c) {
  const double discriminant = b * b - a * c;
  if (discriminant <= 1e-12 * b * b) return {-b / a};
  const double far = -b - std::copysign(std::sqrt(discriminant), b);
  return {far / a, c / far};
}

// Circles that may touch all three entities on these sides. Some of them are not even finite.
std::vector<TangentCircle> SolveForSides(const Three &entities) {
  const Entity &first = entities[0];
  const Plane p = PlaneOf(entities[1], first), q = PlaneOf(entities[2], first);
  const Vec3 across = Cross(p.normal, q.normal), way = UnitOrZero(across);
  const Vec3 start = Cross(q.normal * p.offset - p.normal * q.offset, across) / Dot(across, across);
  std::vector<double> places;
  if (first.IsLine()) {
    places = {-Dot(first.normal - kAxisZ, start) / Dot(first.normal - kAxisZ, way)};
  } else {
    const auto cone = [](const Vec3 &u, const Vec3 &v) { return DotXY(u, v) - u.z * v.z; };
    const Vec3 fromApex = start + kAxisZ * first.radius;
    places = CADGeomCnstr_SolveRadiusQuadratic(cone(way, way), cone(way, fromApex), cone(fromApex, fromApex));
  }
  std::vector<TangentCircle> circles;
  for (const double t : places) circles.push_back({first.point + InXY(start + way * t), start.z + way.z * t});
  return circles;
}

Three OnSides(Three entities, int sides) {
  for (int i = 0; i < 3; ++i) {
    const double sign = sides >> i & 1 ? -1 : 1;
    entities[i].normal *= sign;
    entities[i].radius *= sign;
  }
  return entities;
}

bool IsAmong(const std::vector<TangentCircle> &circles, const TangentCircle &circle) {
  return std::ranges::any_of(circles, [&](const TangentCircle &other) {
    return std::abs(other.radius - circle.radius) < kTouching && Distance(other.centre, circle.centre) < kTouching;
  });
}

std::vector<TangentCircle> TouchingThree(Three entities) {
  std::ranges::sort(entities, {}, &Entity::IsLine);
  std::vector<TangentCircle> circles;
  for (int sides = 0; sides < 8; ++sides) {
    for (const TangentCircle &circle : SolveForSides(OnSides(entities, sides))) {
      const auto touches = [&](const Entity &entity) { return Touches(circle, entity); };
      const bool isReal =
          circle.radius > kPointTolerance && circle.radius < kLargest && Length(circle.centre) < kLargest;
      const bool sound = isReal && std::ranges::all_of(entities, touches);
      if (sound && !IsAmong(circles, circle)) circles.push_back(circle);
    }
  }
  return circles;
}

std::vector<TangentCircle> SmallestThrough(const Vec3 &point, const Entity &entity) {
  const Vec3 away = point - entity.point;
  const Vec3 outward = away == Vec3{} ? kAxisX : UnitOrZero(away);
  const Vec3 foot =
      entity.IsLine() ? point - entity.normal * Dot(away, entity.normal) : entity.point + outward * entity.radius;
  if (Distance(point, foot) <= kPointTolerance) return {};
  return {{Midpoint(point, foot), Distance(point, foot) / 2}};
}

Status FindWorkingPlane(std::span<const FittedCurve> curves, CoordFrame &plane) {
  std::vector<CurveSpan> spans;
  for (const FittedCurve &curve : curves) spans.push_back(CheckCoplanarity_PlanarKind(curve));
  const Status status = CheckCoplanarity_CommonPlane(spans, plane);
  if (status != Status::Collinear || std::ranges::count(spans, PlanarKind::Point, &CurveSpan::kind) == 3) return status;
  const auto isHeld = [&](const FittedCurve &curve) {
    return CheckCoplanarity_PointInPlane(plane, curve.start) && CheckCoplanarity_PointInPlane(plane, curve.end);
  };
  return std::ranges::all_of(curves, isHeld) ? Status::Ok : Status::AlgorithmFailed;
}

}  // namespace

FittedCurve CADGeomCnstr_NearestElement(const Trace &curve, const Vec3 &point) {
  const TraceElement element = trace_FindClosestPoint(point, curve).element;
  if (element.kind == ElementKind::None) return {trace_FirstPosition(curve), trace_FirstPosition(curve)};
  return trace_FitElement(element);
}

Status CADGeomCnstr_CircleTangent(std::span<const FittedCurve> entities, CoordFrame &plane,
                                  std::vector<TangentCircle> &circles) {
  const bool withPoint = entities.size() == 2 && CheckCoplanarity_PlanarKind(entities[1]).kind == PlanarKind::Point;
  if (!withPoint && entities.size() != 3) return Status::BadArgument;
  QX_TRY(FindWorkingPlane(entities, plane));
  const auto flat = [&](int i) { return CADGeomCnstr_EntityInPlane(entities[i], plane); };
  circles = withPoint ? SmallestThrough(flat(1).point, flat(0)) : TouchingThree({flat(0), flat(1), flat(2)});
  return Status::Ok;
}

std::optional<int> CADGeomCnstr_ChooseCandidate(std::span<const TangentCircle> circles, const Vec3 &point) {
  const auto beyondRim = [&](const TangentCircle &circle) { return DistanceXY(point, circle.centre) - circle.radius; };
  if (std::ranges::none_of(circles, [&](const TangentCircle &circle) { return beyondRim(circle) < 0; })) return {};
  return std::ranges::min_element(circles, {},
                                  [&](const TangentCircle &circle) { return std::abs(beyondRim(circle)); }) -
         circles.begin();
}
