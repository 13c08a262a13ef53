/*
 * Models the blend left by a rolling ball: arcs of one radius round a spine curve, each reaching
 * from one supporting surface to the other. ArcAt does the geometry by finding the feet of a spine
 * point on both supports, and At, SurfaceThrough and IsClose build on it. Under turns the blend
 * into a spline surface: it finds the stretch of spine beside the rim, extends the supports along
 * it, and doubles the number of arcs until the spline fits. At and Under need both supports to be
 * set, while FootOf works without them.
 */
#include <TColgp_Array2OfPnt.hxx>
#include <algorithm>

#include "kits/psfacet/Splines.h"
#include "kits/psfacet/Surfaces.h"

namespace {

constexpr int kFewArcs = 32, kManyArcs = 1024, kPointsOfArc = 11;
constexpr double kOverhang = 0.05;  // to each side, as a share of the width
constexpr double kClose = 0.001, kAnywhere = 1e100;

// A piece of the spine.
struct Stretch {
  double from, to;
  bool isWhole;  // all round
  double At(double share) const { return from + (to - from) * share; }
};

class BlendSurface : public Surface {
 public:
  BlendSurface(const Handle(Geom_Curve) & along, double scale, double ofBall)
      : spine(along), centre(along), parameterScale(scale), radius(ofBall) {}

  // Not only on the short arc, but on the whole tube.
  Foot FootOf(const gp_Pnt &point) const override {
    // On the spine itself there is no outward direction, so a fixed one is given; with radius 0
    // the foot is the spine's nearest point.
    const gp_Pnt middle = centre.Of(point);
    if (radius == 0 || point.Distance(middle) < Precision::Confusion()) return {middle, gp_Vec(1, 0, 0)};
    const gp_Vec outward = gp_Vec(middle, point).Normalized();
    return {middle.Translated(outward * radius), outward};
  }

  Foot At(double u, double v) const override {
    const Arc arc = ArcAt(u * parameterScale);
    const gp_Pnt place = arc(v);
    return {place, gp_Vec(arc.middle, place).Normalized()};
  }

  Carrier Under(const std::vector<gp_Pnt> &rim) const override {
    const Stretch stretch = StretchUnder(rim);
    std::vector<gp_Pnt> middles;
    for (int i = 0; i <= kFewArcs; ++i) middles.push_back(MiddleAt(stretch.At(double(i) / kFewArcs)));
    const SurfaceUpTo first(middles, SupportAt(0), kAnywhere), second(middles, SupportAt(1), kAnywhere);
    // Works on a copy, so this surface keeps its own supports. The copy points to the two locals
    // above, which live until Over is done.
    BlendSurface reaching = *this;
    reaching.supports[0] = &*first;
    reaching.supports[1] = &*second;
    return reaching.Over(stretch);
  }

  // Not owned, so the surfaces must outlive the blend. They stay null in a blend of radius 0, for
  // which SupportAt throws.
  const Surface *supports[2] = {};

 private:
  // From the first support at 0 to the second at 1.
  struct Arc {
    gp_Pnt middle;
    gp_Vec start, across;  // two radii at right angles
    double angle;
    gp_Pnt operator()(double share) const {
      return middle.Translated(start * std::cos(angle * share) + across * std::sin(angle * share));
    }
  };

  const Surface &SupportAt(int side) const {
    if (!supports[side]) throw Unbuildable("an edge is no surface");
    return *supports[side];
  }

  // Beyond its ends the spine goes straight on, where a spline would swing.
  gp_Pnt MiddleAt(double t) const {
    const double last = spine->IsPeriodic() ? t : std::clamp(t, spine->FirstParameter(), spine->LastParameter());
    gp_Pnt place;
    gp_Vec along;
    spine->D1(last, place, along);
    // Within the spine, and anywhere on a periodic one, t - last is 0 and the point stays put.
    return place.Translated(along * (t - last));
  }

  Arc ArcAt(double t) const {
    const gp_Pnt middle = MiddleAt(t);
    const gp_Vec from(middle, SupportAt(0).FootOf(middle).place), to(middle, SupportAt(1).FootOf(middle).place);
    if (from.Magnitude() < Precision::Confusion() || to.Magnitude() < Precision::Confusion()) {
      throw Unbuildable("a blend doesn't touch its faces");
    }
    const gp_Vec start = from.Normalized() * radius;
    // Removes the part of "to" that lies along start, so that across is at right angles to it.
    // With radius 2, start (2, 0, 0) and to (1, 3, 0), the share is 2 / 2 / 2 = 0.5, which leaves
    // (0, 3, 0), scaled below to (0, 2, 0).
    const gp_Vec across = to - start * (to.Dot(start) / radius / radius);
    // If both feet lie on one line with the middle, no plane is given for the arc.
    if (across.Magnitude() < Precision::Confusion()) throw Unbuildable("a blend has no width");
    return {middle, start, across.Normalized() * radius, from.Angle(to)};
  }

  Carrier Over(const Stretch &stretch) const {
    for (int arcs = kFewArcs; arcs <= kManyArcs; arcs *= 2) {
      const Handle(Geom_Surface) shape = SurfaceThrough(stretch, arcs);
      // The second value is true if the spline's normal points towards the spine, which FaceOf
      // takes into account when it orients the face.
      if (IsClose(shape, stretch, arcs)) return {shape, !PointsOutward(*shape)};
    }
    throw Unbuildable("a blend is too wild");
  }

  // The surface through so many arcs, and one more at the far end, unless it goes all round.
  Handle(Geom_Surface) SurfaceThrough(const Stretch &stretch, int arcs) const {
    // An open stretch of 32 arcs needs 33 rows to include both ends; a closed one takes 32, since
    // another would repeat the first.
    TColgp_Array2OfPnt grid(1, arcs + !stretch.isWhole, 1, kPointsOfArc);
    for (int i = 0; i < grid.ColLength(); ++i) {
      const Arc arc = ArcAt(stretch.At(double(i) / arcs));
      for (int k = 0; k < kPointsOfArc; ++k) {
        // The shares run from -0.05 at k = 0 through 0.5 at k = 5 to 1.05 at k = 10, so the
        // surface reaches past both ends of the arc.
        grid(i + 1, k + 1) = arc(-kOverhang + (1 + 2 * kOverhang) * k / (kPointsOfArc - 1));
      }
    }
    return SplineSurfaceThrough(grid, stretch.isWhole);
  }

  // Whether the shape is close to the blend in the middle between the arcs, where a spline is worst.
  bool IsClose(const Handle(Geom_Surface) & shape, const Stretch &stretch, int arcs) const {
    const SurfaceFoot foot(shape);
    for (int i = 0; i < arcs; ++i) {
      const gp_Pnt exact = ArcAt(stretch.At((i + 0.5) / arcs))(0.5);
      // Measures to the nearest point of the shape, so a mere difference in parameters doesn't
      // count against it.
      const gp_Pnt2d place = foot.ParametersOf(exact);
      if (shape->Value(place.X(), place.Y()).Distance(exact) > kClose) return false;
    }
    return true;
  }

  // What of the spine the points lie beside, and a little more.
  Stretch StretchUnder(const std::vector<gp_Pnt> &rim) const {
    const double first = spine->FirstParameter(), last = spine->LastParameter();
    if (rim.empty()) return {first, last, bool(spine->IsPeriodic())};
    std::vector<double> beside;
    for (const gp_Pnt &point : rim) beside.push_back(centre.ParameterOf(point));
    if (spine->IsPeriodic()) {
      // Brings each parameter within half a period of first: with first 0 and period 10, 9 becomes
      // -1.
      for (double &t : beside) t = first + std::remainder(t - first, last - first);
    }
    std::sort(beside.begin(), beside.end());
    Stretch stretch{beside.front(), beside.back(), false};
    if (spine->IsPeriodic()) stretch = WithoutWidestGap(beside, last - first);
    const double more = (stretch.to - stretch.from) / 50;
    if (stretch.isWhole) return stretch;
    return {stretch.from - more, stretch.to + more, false};
  }

  static Stretch WithoutWidestGap(const std::vector<double> &sorted, double period) {
    // Starts with the gap across the seam. For period 10 and the parameters -4, -3 and 4 it is 2,
    // but from -3 to 4 it is 7, so the rest runs from 4 to -3 + 10 = 7.
    double widest = sorted.front() + period - sorted.back();
    Stretch rest{sorted.front(), sorted.back(), false};
    for (std::size_t i = 1; i < sorted.size(); ++i) {
      if (sorted[i] - sorted[i - 1] <= widest) continue;
      widest = sorted[i] - sorted[i - 1];
      rest = {sorted[i], sorted[i - 1] + period, false};
    }
    // Points that leave no gap of at least a tenth of the period count as going all round.
    return widest < period / 10 ? Stretch{rest.from, rest.from + period, true} : rest;
  }

  bool PointsOutward(const Geom_Surface &shape) const {
    double u0, u1, v0, v1;
    shape.Bounds(u0, u1, v0, v1);
    gp_Pnt place;
    gp_Vec du, dv;
    shape.D1((u0 + u1) / 2, (v0 + v1) / 2, place, du, dv);
    return du.Crossed(dv).Dot(gp_Vec(centre.Of(place), place)) > 0;
  }

  Handle(Geom_Curve) spine;
  CurveFoot centre;
  double parameterScale, radius;
};

}  // namespace

// A blend of range 0 stands for its own spine: an edge along which another's ball rolls.
std::unique_ptr<Surface> MakeBlendSurface(const TransmitNode &node, Geometry &geometry) {
  const TransmitNode &spine = LinkOf(node, XField::Spine);
  const double radius = std::abs(LengthOf(node, XField::Range));
  auto blend = std::make_unique<BlendSurface>(geometry.CurveOf(spine), ParameterScaleOf(spine), radius);
  for (int i = 0; i < 2 && radius > 0; ++i) {
    blend->supports[i] = &geometry.SurfaceOf(LinkOf(node, XField::Supports, i));
  }
  return blend;
}
