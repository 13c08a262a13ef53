#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <algorithm>
#include <numbers>

#include "kits/psfacet/LongSplines.h"
#include "kits/psfacet/Splines.h"
#include "kits/psfacet/Surfaces.h"

namespace {

constexpr double kMm = kMillimetresPerMetre;
constexpr double kLeastBeyond = 0.05, kStill = 1e-6;  // millimetres that a foot may lie beyond an end
constexpr double kClose = 0.01;                       // millimetres; the lines of real parts keep to 1e-12 there
constexpr int kMostSteps = 20;

// A surface of OpenCASCADE, and what its parameters are to those of the data.
struct Form {
  Handle(Geom_Surface) shape;
  double uScale = 1, vScale = 1;
  bool isExchanged = false;  // u for v, which turns the normal
};

Form PlaneOf(const TransmitNode &node) { return {new Geom_Plane(FrameOf(node)), kMm, kMm}; }

Form CylinderOf(const TransmitNode &node) {
  return {new Geom_CylindricalSurface(FrameOf(node), LengthOf(node, XField::Radius)), 1, kMm};
}

// The data count v along the axis.
Form ConeOf(const TransmitNode &node) {
  const double angle = std::atan(NumberOf(node, XField::Sin) / NumberOf(node, XField::Cos));
  return {new Geom_ConicalSurface(FrameOf(node), angle, LengthOf(node, XField::Radius)), 1, kMm / std::cos(angle)};
}

Form SphereOf(const TransmitNode &node) {
  return {new Geom_SphericalSurface(FrameOf(node), LengthOf(node, XField::Radius))};
}

// Where the ring closes in on its axis, only its outer part exists, or with a negative radius only the inner one.
Form TorusOf(const TransmitNode &node) {
  const gp_Ax2 frame = FrameOf(node);
  const double radius = LengthOf(node, XField::Radius), ofRing = LengthOf(node, XField::Radius2);
  if (radius > ofRing + Precision::Confusion()) return {new Geom_ToroidalSurface(frame, radius, ofRing)};
  const gp_Pnt centre = frame.Location().XYZ() + frame.XDirection().XYZ() * radius;
  const gp_Ax2 upright(centre, frame.YDirection().Reversed(), frame.XDirection());
  const double end = std::acos(std::clamp(-radius / ofRing, -1.0, 1.0));
  const Handle(Geom_Curve) profile = new Geom_TrimmedCurve(new Geom_Circle(upright, ofRing), -end, end);
  return {new Geom_SurfaceOfRevolution(profile, frame.Axis())};
}

Form SweptOf(const TransmitNode &node, Geometry &geometry) {
  const TransmitNode &curve = LinkOf(node, XField::Curve);
  const double length = Length(node.Vector(XField::D));
  return {new Geom_SurfaceOfLinearExtrusion(geometry.CurveOf(curve), DirectionOf(node, XField::D)),
          ParameterScaleOf(curve), kMm *length};
}

Form SpunOf(const TransmitNode &node, Geometry &geometry) {
  const TransmitNode &curve = LinkOf(node, XField::Curve);
  const double scale = ParameterScaleOf(curve);
  const double from = node.Number(XField::T0) * scale, to = node.Number(XField::T1) * scale;
  Handle(Geom_Curve) profile = geometry.CurveOf(curve);
  if (std::isfinite(from) && std::isfinite(to)) profile = new Geom_TrimmedCurve(profile, from, to);
  return {new Geom_SurfaceOfRevolution(profile, gp_Ax1(PlaceOf(node), DirectionOf(node, XField::A))), scale, 1, true};
}

Form FormOf(const TransmitNode &node, Geometry &geometry) {
  switch (node.Type()) {
    case XType::Plane: return PlaneOf(node);
    case XType::Cylinder: return CylinderOf(node);
    case XType::Cone: return ConeOf(node);
    case XType::Sphere: return SphereOf(node);
    case XType::Torus: return TorusOf(node);
    case XType::Swept: return SweptOf(node, geometry);
    case XType::Spun: return SpunOf(node, geometry);
    case XType::BSurface: return {SplineSurfaceOf(node)};
    default: throw Unbuildable("a surface is of an unknown kind");
  }
}

// The direction, of many, that is farthest from all edges both ways: a pole there does no harm.
gp_Dir FarFrom(const std::vector<gp_Vec> &rim) {
  constexpr int kTried = 200;
  const double turn = std::numbers::pi * (3 - std::sqrt(5.0));
  gp_Dir best;
  double least = 2;
  for (int i = 0; i < kTried; ++i) {
    const double z = (i + 0.5) / kTried, radius = std::sqrt(1 - z * z);
    const gp_Dir tried(radius * std::cos(turn * i), radius * std::sin(turn * i), z);
    double nearest = 0;
    for (const gp_Vec &direction : rim) nearest = std::max(nearest, std::abs(direction.Dot(tried)));
    if (nearest >= least) continue;
    least = nearest;
    best = tried;
  }
  return best;
}

// The middle of the widest stretch without edges.
gp_Dir FarAround(const gp_Dir &axis, const std::vector<gp_Vec> &rim) {
  const gp_Ax2 frame({}, axis);
  std::vector<double> angles;
  for (const gp_Vec &direction : rim) {
    angles.push_back(std::atan2(direction.Dot(frame.YDirection()), direction.Dot(frame.XDirection())));
  }
  std::sort(angles.begin(), angles.end());
  angles.push_back(angles.front() + 2 * std::numbers::pi);
  double widest = 0, middle = 0;
  for (std::size_t i = 1; i < angles.size(); ++i) {
    if (angles[i] - angles[i - 1] <= widest) continue;
    widest = angles[i] - angles[i - 1];
    middle = (angles[i] + angles[i - 1]) / 2;
  }
  return frame.XDirection().XYZ() * std::cos(middle) + frame.YDirection().XYZ() * std::sin(middle);
}

Handle(Geom_Surface) SphereAwayFrom(const gp_Sphere &sphere, const std::vector<gp_Pnt> &rim) {
  std::vector<gp_Vec> directions;
  for (const gp_Pnt &point : rim) directions.push_back(gp_Vec(sphere.Location(), point).Normalized());
  const gp_Dir axis = FarFrom(directions);
  return new Geom_SphericalSurface(gp_Ax2(sphere.Location(), axis, FarAround(axis, directions)), sphere.Radius());
}

class PlainSurface : public Surface {
 public:
  PlainSurface(const Form &own, double toFeet)
      : form(own), offset(toFeet), foot(own.shape, own.isExchanged ? -toFeet : toFeet) {}

  Foot FootOf(const gp_Pnt &point) const override { return FootAt(foot.ParametersOf(point)); }

  Foot At(double u, double v) const override {
    return FootAt(form.isExchanged ? gp_Pnt2d(v * form.vScale, u * form.uScale)
                                   : gp_Pnt2d(u * form.uScale, v * form.vScale));
  }

  Carrier Under(const std::vector<gp_Pnt> &rim) const override {
    const auto sphere = Handle(Geom_SphericalSurface)::DownCast(form.shape);
    if (sphere && !rim.empty()) return {SphereAwayFrom(sphere->Sphere(), rim), form.isExchanged};
    return {form.shape, form.isExchanged};
  }

  // Step by step, since the way on may be aslant.
  std::unique_ptr<Surface> LengthenedTo(const std::vector<gp_Pnt> &points, double within) const override {
    if (!IsOpenSpline(*form.shape)) return {};
    std::vector<Way> ways = WaysTo(points, kLeastBeyond);
    std::unique_ptr<PlainSurface> longer;
    for (int step = 0; step < kMostSteps && !ways.empty(); ++step) {
      ParameterBox box(*form.shape);
      for (const Way &way : ways) box.Add(way.to);
      Form more = form;
      more.shape = Lengthened(form.shape, box);
      longer = std::make_unique<PlainSurface>(more, offset);
      ways = longer->WaysTo(points, kStill);
    }
    return longer && longer->Reaches(points, within, *form.shape) ? std::move(longer) : nullptr;
  }

 private:
  Foot FootAt(const gp_Pnt2d &place) const {
    Foot there;
    gp_Vec du, dv;
    EvaluateStraightOn(*form.shape, place, there.place, du, dv);
    const gp_Vec across = form.isExchanged ? dv.Crossed(du) : du.Crossed(dv);
    const double length = across.Magnitude();  // 0 at a pole
    there.normal = length > 0 ? across / length : gp_Vec(1, 0, 0);
    return there;
  }

  // The way from the foot of a point to where the foot would be if the surface went straight on beyond its ends.
  // `length` is the longer of its parts along u and v, `miss` how far the point is off its foot then, in millimetres.
  struct Way {
    gp_Pnt2d from, to;
    double length = 0, miss = 0;
  };

  Way WayFrom(const gp_Pnt2d &from, const gp_Pnt &point) const {
    gp_Pnt at;
    gp_Vec du, dv;
    form.shape->D1(from.X(), from.Y(), at, du, dv);
    gp_Vec off(at.Translated(FootAt(from).normal * offset), point);
    const ParameterBox own(*form.shape);
    Way way{from, from};
    const auto goOn = [&](double t, double first, double last, const gp_Vec &along) {
      const double share = off.Dot(along) / along.SquareMagnitude();
      if (!((t <= first && share < 0) || (t >= last && share > 0))) return t;
      off -= along * share;
      way.length = std::max(way.length, std::abs(share) * along.Magnitude());
      return t + share;
    };
    way.to = {goOn(from.X(), own.u0, own.u1, du), goOn(from.Y(), own.v0, own.v1, dv)};
    way.miss = off.Magnitude();
    return way;
  }

  // The ways to all these points; none if no foot lies beyond an end by more than the least length.
  std::vector<Way> WaysTo(const std::vector<gp_Pnt> &points, double least) const {
    std::vector<Way> ways;
    for (const gp_Pnt &point : points) ways.push_back(WayFrom(foot.ParametersOf(point), point));
    if (std::ranges::none_of(ways, [&](const Way &way) { return way.length > least; })) return {};
    // Far out, the surface may pass closer elsewhere; there the line's next point knows better.
    const auto follow = [&](std::size_t i, std::size_t neighbour) {
      const Way way = WayFrom(foot.ParametersFrom(ways[neighbour].from, points[i]), points[i]);
      if (way.miss < ways[i].miss) ways[i] = way;
    };
    for (std::size_t i = 1; i < points.size(); ++i) follow(i, i - 1);
    for (std::size_t i = points.size() - 1; i > 0; --i) follow(i - 1, i);
    return ways;
  }

  // Whether the points beyond the end of the shorter surface lie where the data would have them. It could be lengthened
  // to others too, and wrong numbers would be found late.
  bool Reaches(const std::vector<gp_Pnt> &points, double within, const Geom_Surface &shorter) const {
    const ParameterBox inner(shorter);
    return std::ranges::all_of(points, [&](const gp_Pnt &point) {
      const Way way = WayFrom(foot.ParametersOf(point), point);
      return inner.Has(way.from) || way.miss < within;
    });
  }

  Form form;
  double offset;  // from which its feet are looked for
  SurfaceFoot foot;
};

}  // namespace

std::unique_ptr<Surface> MakePlainSurface(const TransmitNode &node, double offset, Geometry &geometry) {
  return std::make_unique<PlainSurface>(FormOf(node, geometry), offset);
}

// The factor from the curve's parameters in the data to those of our curve. An intersection counts the lengths of its
// chords, as the spline that replaces it does.
double ParameterScaleOf(const TransmitNode &curve) {
  switch (curve.Type()) {
    case XType::TrimmedCurve: return ParameterScaleOf(LinkOf(curve, XField::Basis));
    case XType::Intersection: return kMm / NumberOf(LinkOf(curve, XField::Chart), XField::Scale);
    case XType::Line: return kMm;
    default: return 1;
  }
}
