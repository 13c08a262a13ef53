#include "kits/psfacet/SurfaceCurves.h"

#include <gp_Mat.hxx>

#include "kits/psfacet/Splines.h"
#include "kits/psfacet/Surfaces.h"

namespace {

constexpr int kMostSteps = 20, kPiecesOfSpan = 4;
constexpr double kStill = 1e-7;     // millimetres that a last step may have
constexpr double kWidestGap = 0.1;  // millimetres; charts of real parts keep to 1e-7

// The point that lies on both surfaces and in the plane across the chord through its middle. Where they only touch,
// many points nearly do, and the one beside the chord's middle serves.
class Crossing {
 public:
  Crossing(const Surface &a, const Surface &b) : first(a), second(b) {}

  CurvePlace operator()(const CurvePlace &from, const CurvePlace &to) const {
    const gp_Pnt middle = from.place.XYZ() / 2 + to.place.XYZ() / 2;
    const gp_Vec chord(from.place, to.place);
    const double reach = chord.Magnitude();
    if (!(reach > 0)) return {middle};
    gp_Pnt point = middle;
    for (int step = 0; step < kMostSteps; ++step) {
      const gp_Pnt next = Approach(point, middle, chord / reach);
      if (!(next.Distance(middle) < reach)) break;
      if (next.Distance(point) < kStill) return {next};
      point = next;
    }
    const gp_Pnt beside = second.FootOf(first.FootOf(middle).place).place;
    return {beside.Distance(middle) < reach / 4 ? beside : middle};
  }

 private:
  // The point common to the plane and to the tangent planes of both surfaces.
  gp_Pnt Approach(const gp_Pnt &point, const gp_Pnt &middle, const gp_Vec &along) const {
    const Surface::Foot a = first.FootOf(point), b = second.FootOf(point);
    const gp_Mat planes(a.normal.X(), a.normal.Y(), a.normal.Z(), b.normal.X(), b.normal.Y(), b.normal.Z(), along.X(),
                        along.Y(), along.Z());
    if (std::abs(planes.Determinant()) < 1e-9) return {RealLast(), 0, 0};
    const gp_XYZ distances(a.normal.Dot(gp_Vec(point, a.place)), b.normal.Dot(gp_Vec(point, b.place)),
                           along.Dot(gp_Vec(point, middle)));
    return point.XYZ() + planes.Inverted() * distances;
  }

  const Surface &first, &second;
};

// The points of the chart, and the true ends where the surfaces touch there.
std::vector<CurvePlace> ChartOf(const TransmitNode &node) {
  const TransmitNode &chart = LinkOf(node, XField::Chart);
  std::vector<CurvePlace> points;
  for (std::size_t i = 0; i < chart.Count(XField::Points); ++i) points.push_back({PlaceOf(chart, XField::Points, i)});
  const auto touchingEnd = [&](XField limit) {
    const TransmitNode *end = node.Link(limit);
    return end && end->Letter(XField::Kind) == 'T' && end->Count(XField::Points) > 0 ? end : nullptr;
  };
  if (const TransmitNode *start = touchingEnd(XField::Start)) {
    points.insert(points.begin(), {PlaceOf(*start, XField::Points)});
  }
  if (const TransmitNode *end = touchingEnd(XField::End)) points.push_back({PlaceOf(*end, XField::Points)});
  return points;
}

// Throws if a point of the chart is off the surface: a single point far away would keep the search for the points
// between busy for minutes.
void CheckLiesOn(const Surface &surface, const std::vector<CurvePlace> &chart) {
  for (const CurvePlace &point : chart) {
    const bool isOn = surface.FootOf(point.place).place.Distance(point.place) < kWidestGap;
    if (!isOn) throw Unbuildable("an intersection leaves its surfaces");
  }
}

bool IsClosed(const TransmitNode &node) {
  const TransmitNode *start = node.Link(XField::Start);
  return start && start->Letter(XField::Kind) == 'H';
}

bool IsBetween(const gp_Pnt &from, const gp_Pnt &to, const gp_Pnt &place) {
  return gp_Vec(from, place).Dot(gp_Vec(from, to)) > 0 && gp_Vec(to, place).Dot(gp_Vec(to, from)) > 0;
}

}  // namespace

Handle(Geom_Curve) MakeIntersection(const TransmitNode &node, Geometry &geometry) {
  const TransmitNode *first = &LinkOf(node, XField::Surfaces, 0), *second = &LinkOf(node, XField::Surfaces, 1);
  if (first->Type() == XType::BlendBoundary) std::swap(first, second);
  const std::vector<CurvePlace> chart = ChartOf(node);
  std::vector<gp_Pnt> places;
  for (const CurvePlace &point : chart) places.push_back(point.place);
  const SurfaceUpTo surface(places, geometry.SurfaceOf(*first));
  CheckLiesOn(*surface, chart);
  if (second->Type() != XType::BlendBoundary) {
    const SurfaceUpTo other(places, geometry.SurfaceOf(*second));
    CheckLiesOn(*other, chart);
    return SplineThrough(chart, IsClosed(node), Crossing(*surface, *other));
  }
  const CurveFoot spine(geometry.CurveOf(LinkOf(LinkOf(*second, XField::Blend), XField::Spine)));
  return SplineThrough(chart, IsClosed(node), [&](const CurvePlace &from, const CurvePlace &to) {
    const gp_Pnt middle = from.place.XYZ() / 2 + to.place.XYZ() / 2, place = surface->FootOf(spine.Of(middle)).place;
    // Where the spine bends suddenly, its nearest point may belong to another place of the line.
    return CurvePlace{IsBetween(from.place, to.place, place) ? place : surface->FootOf(middle).place};
  });
}

Handle(Geom_Curve) MakeSurfaceCurve(const TransmitNode &node, Geometry &geometry) {
  const Handle(Geom_BSplineCurve) flat = SplineOf(LinkOf(node, XField::BCurve), 1);
  return MakeSurfaceCurve(node, flat->FirstParameter(), flat->LastParameter(), geometry);
}

Handle(Geom_Curve) MakeSurfaceCurve(const TransmitNode &node, double from, double to, Geometry &geometry) {
  const Handle(Geom_BSplineCurve) flat = SplineOf(LinkOf(node, XField::BCurve), 1);
  const Surface &surface = geometry.SurfaceOf(LinkOf(node, XField::Surface));
  const auto at = [&](double t) {
    const gp_Pnt place = flat->Value(t);
    return CurvePlace{surface.At(place.X(), place.Y()).place, t};
  };
  std::vector<CurvePlace> points;
  const int pieces = kPiecesOfSpan * flat->NbKnots();
  for (int i = 0; i <= pieces; ++i) points.push_back(at(from + (to - from) * i / pieces));
  const bool isClosed = points.front().place.Distance(points.back().place) < 1e-5;
  return SplineThrough(points, isClosed,
                       [&](const CurvePlace &a, const CurvePlace &b) { return at(a.t / 2 + b.t / 2); });
}
