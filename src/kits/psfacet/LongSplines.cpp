/*
 * Lengthens open splines by straight pieces beyond their ends, while the old range keeps its
 * parameters. Lengthened chooses between the profile of an extrusion and the directions of a
 * spline surface. LongKnots works out the new knots once and then adds control points to one
 * PoleLine after another, first at the far end and then, with the lists turned round, at the near
 * one. EvaluateStraightOn goes straight on at a single place without building a spline.
 */
#include "kits/psfacet/LongSplines.h"

#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace {

constexpr double kLeastSpans = 1e-9;  // that are no rounding
constexpr double kMostKnots = 50;     // of a straight piece

// The control points of a clamped spline from end to end, and their weights.
struct PoleLine {
  std::vector<gp_Pnt> places;
  std::vector<double> weights;
};

// The straight piece that lengthens a clamped spline at one end. The search for feet takes its samples between knots,
// so the knots of the piece lie no further apart than those of the span beside it, as far as kMostKnots allows.
class StraightPiece {
 public:
  // A length in parameters, beside that of the spline's last span.
  StraightPiece(double parameters, double lastSpan, int degree) : length(parameters), spans(length / lastSpan) {
    // A negative length, where the spline already reaches far enough, also ends here and leaves
    // the piece empty.
    if (!(spans > kLeastSpans)) return;
    const int count = static_cast<int>(std::ceil(std::min(spans, kMostKnots)));
    std::vector<double> shares(degree, 0);
    for (int i = 1; i <= count; ++i) knots.push_back(double(i) / count);
    shares.insert(shares.end(), knots.begin(), knots.end());
    shares.resize(shares.size() + degree - 1, 1);
    // A control point lies at the mean of `degree` knots in a row, which makes the piece run at
    // constant speed. Degree 3 and 2 spans give the knots 0, 0, 0, 0.5, 1, 1, 1 and the points
    // 1/6, 1/2, 5/6 and 1. The first mean, 0, is left out, since it is the spline's own last
    // point.
    for (auto first = shares.begin() + 1; first + degree <= shares.end(); ++first) {
      poles.push_back(std::accumulate(first, first + degree, 0.0) / degree);
    }
  }

  // Appends the knots of the piece. It begins at what was the last knot, whose multiplicity falls to the degree.
  void AddKnots(int degree, double direction, std::vector<double> &all, std::vector<int> &mults) const {
    if (knots.empty()) return;
    const double end = all.back();
    // With this multiplicity the spline still passes through its old last control point. The knots
    // then call for as many new control points as the constructor has made.
    mults.back() = degree;
    for (const double share : knots) {
      all.push_back(end + direction * length * share);
      mults.push_back(1);
    }
    mults.back() = degree + 1;
  }

  // Appends the control points of the piece, along the tangent that the last two control points give.
  void AddPoles(int degree, PoleLine &line) const {
    const std::size_t last = line.places.size() - 1;
    // The speed at the end of a clamped rational spline, per last span. At degree 3 with equal
    // weights, last points 1 mm apart and 2 spans, the piece is 6 mm long, and its points lie at
    // 1, 3, 5 and 6 mm.
    const double weight = line.weights[last], speed = degree * line.weights[last - 1] / weight;
    const gp_Vec way = gp_Vec(line.places[last - 1], line.places[last]) * (speed * spans);
    for (const double share : poles) {
      line.places.push_back(line.places[last].Translated(way * share));
      line.weights.push_back(weight);
    }
  }

 private:
  // `spans` is the length in units of the neighbouring span.
  double length, spans;
  std::vector<double> knots, poles;  // where they lie, from 0 to 1
};

// The knots of a clamped spline with a straight piece before it, after it, or both.
class LongKnots {
 public:
  LongKnots(const TColStd_Array1OfReal &old, const TColStd_Array1OfInteger &counts, int ofSpline, double from,
            double to)
      : degree(ofSpline),
        before(old.First() - from, old(old.Lower() + 1) - old.First(), degree),
        after(to - old.Last(), old.Last() - old(old.Upper() - 1), degree),
        knots(old.begin(), old.end()),
        mults(counts.begin(), counts.end()) {
    after.AddKnots(degree, 1, knots, mults);
    std::ranges::reverse(knots);
    std::ranges::reverse(mults);
    // The list is reversed, so its last knot is the spline's first, and the new knots go down from
    // there.
    before.AddKnots(degree, -1, knots, mults);
    std::ranges::reverse(knots);
    std::ranges::reverse(mults);
  }

  // The order of ends and reversals must match the constructor's, or points and knots would no
  // longer belong together.
  void Lengthen(PoleLine &line) const {
    after.AddPoles(degree, line);
    std::ranges::reverse(line.places);
    std::ranges::reverse(line.weights);
    before.AddPoles(degree, line);
    std::ranges::reverse(line.places);
    std::ranges::reverse(line.weights);
  }

  // The array uses the vector's memory without copying it, so this object must outlive it. The
  // same holds for Mults.
  TColStd_Array1OfReal Knots() const { return {knots.front(), 1, static_cast<int>(knots.size())}; }
  TColStd_Array1OfInteger Mults() const { return {mults.front(), 1, static_cast<int>(mults.size())}; }

 private:
  int degree;
  StraightPiece before, after;
  std::vector<double> knots;
  std::vector<int> mults;
};

Handle(Geom_BSplineCurve) Longer(const Geom_BSplineCurve &curve, double from, double to) {
  // Segment changes the spline in place, so it works on a copy.
  const Handle(Geom_BSplineCurve) old = Handle(Geom_BSplineCurve)::DownCast(curve.Copy());
  old->Segment(old->FirstParameter(), old->LastParameter());  // clamps it
  const LongKnots knots(old->Knots(), old->Multiplicities(), old->Degree(), from, to);
  PoleLine line;
  for (int i = 1; i <= old->NbPoles(); ++i) {
    line.places.push_back(old->Pole(i));
    line.weights.push_back(old->Weight(i));
  }
  knots.Lengthen(line);
  const int count = static_cast<int>(line.places.size());
  return new Geom_BSplineCurve({line.places.front(), 1, count}, {line.weights.front(), 1, count}, knots.Knots(),
                               knots.Mults(), old->Degree());
}

// Lengthens the columns one by one with the same knots, so they all get the same number of points.
// The ends in u must be clamped already, as nothing here does that.
Handle(Geom_BSplineSurface) LongerInU(const Geom_BSplineSurface &old, double from, double to) {
  const LongKnots knots(old.UKnots(), old.UMultiplicities(), old.UDegree(), from, to);
  std::vector<PoleLine> lines(old.NbVPoles());
  for (int column = 1; column <= old.NbVPoles(); ++column) {
    PoleLine &line = lines[column - 1];
    for (int row = 1; row <= old.NbUPoles(); ++row) {
      line.places.push_back(old.Pole(row, column));
      line.weights.push_back(old.Weight(row, column));
    }
    knots.Lengthen(line);
  }
  TColgp_Array2OfPnt poles(1, static_cast<int>(lines.front().places.size()), 1, old.NbVPoles());
  // In OpenCASCADE, ColLength is the number of rows and RowLength that of columns.
  TColStd_Array2OfReal weights(1, poles.ColLength(), 1, poles.RowLength());
  for (int row = 1; row <= poles.ColLength(); ++row) {
    for (int column = 1; column <= poles.RowLength(); ++column) {
      poles(row, column) = lines[column - 1].places[row - 1];
      weights(row, column) = lines[column - 1].weights[row - 1];
    }
  }
  return new Geom_BSplineSurface(poles, weights, knots.Knots(), old.VKnots(), knots.Mults(), old.VMultiplicities(),
                                 old.UDegree(), old.VDegree(), false, old.IsVPeriodic());
}

Handle(Geom_BSplineSurface) Longer(Handle(Geom_BSplineSurface) spline, const ParameterBox &box) {
  const ParameterBox own(*spline);
  if (!spline->IsUPeriodic() && (box.u0 < own.u0 || box.u1 > own.u1)) spline = LongerInU(*spline, box.u0, box.u1);
  if (!spline->IsVPeriodic() && (box.v0 < own.v0 || box.v1 > own.v1)) {
    // Lengthening in v is done as lengthening in u with the parameters exchanged. The copy keeps
    // the caller's surface as it was.
    const Handle(Geom_BSplineSurface) exchanged = Handle(Geom_BSplineSurface)::DownCast(spline->Copy());
    exchanged->ExchangeUV();
    spline = LongerInU(*exchanged, box.v0, box.v1);
    spline->ExchangeUV();
  }
  return spline;
}

}  // namespace

void ParameterBox::Add(const gp_Pnt2d &place) {
  u0 = std::min(u0, place.X());
  u1 = std::max(u1, place.X());
  v0 = std::min(v0, place.Y());
  v1 = std::max(v1, place.Y());
}

// Within the range, or where the surface isn't an open spline, this is a plain evaluation. Beyond
// it the surface goes on from the nearest border place: with a range that ends at u = 10, the
// place at u = 12 is that at 10 plus twice du.
void EvaluateStraightOn(const Geom_Surface &surface, const gp_Pnt2d &at, gp_Pnt &place, gp_Vec &du, gp_Vec &dv) {
  const ParameterBox own(surface);
  const double u = surface.IsUPeriodic() ? at.X() : std::clamp(at.X(), own.u0, own.u1);
  const double v = surface.IsVPeriodic() ? at.Y() : std::clamp(at.Y(), own.v0, own.v1);
  if ((u == at.X() && v == at.Y()) || !IsOpenSpline(surface)) return surface.D1(at.X(), at.Y(), place, du, dv);
  gp_Vec duu, dvv, duv;
  surface.D2(u, v, place, du, dv, duu, dvv, duv);
  const double beyondU = at.X() - u, beyondV = at.Y() - v;
  // The mixed term counts only beyond a corner. The place must be moved before du and dv change,
  // since it needs their values at the border.
  place.Translate(du * beyondU + dv * beyondV + duv * (beyondU * beyondV));
  du += duv * beyondV;
  dv += duv * beyondU;
}

bool IsOpenSpline(const Geom_Surface &surface) {
  if (const auto *swept = dynamic_cast<const Geom_SurfaceOfLinearExtrusion *>(&surface)) {
    return swept->BasisCurve()->IsKind(STANDARD_TYPE(Geom_BSplineCurve)) && !swept->IsUPeriodic();
  }
  // One open direction is enough, since the periodic one is left alone later.
  return surface.IsKind(STANDARD_TYPE(Geom_BSplineSurface)) && !(surface.IsUPeriodic() && surface.IsVPeriodic());
}

Handle(Geom_Surface) Lengthened(const Handle(Geom_Surface) & surface, const ParameterBox &box) {
  if (!IsOpenSpline(*surface)) return surface;
  const auto swept = Handle(Geom_SurfaceOfLinearExtrusion)::DownCast(surface);
  if (!swept) return Longer(Handle(Geom_BSplineSurface)::DownCast(surface), box);
  const Handle(Geom_BSplineCurve) profile = Handle(Geom_BSplineCurve)::DownCast(swept->BasisCurve());
  // An extrusion has no end in v, so only u is looked at.
  if (box.u0 >= profile->FirstParameter() && box.u1 <= profile->LastParameter()) return surface;
  return new Geom_SurfaceOfLinearExtrusion(Longer(*profile, box.u0, box.u1), swept->Direction());
}
