/*
 * Makes OpenCASCADE B-splines in two ways. Stored ones are read from a node's knots,
 * multiplicities and weighted control points, checked against the stored counts, and made periodic
 * where they close. The others are interpolated: a curve's spans are first halved until their
 * chords lie close to it and crowded points are dropped, while a grid is interpolated in one
 * direction and then the other. Data that can't be used throws Unbuildable, and a curve without
 * length its subtype Pointlike.
 */
#include "kits/psfacet/Splines.h"

#include <GeomAPI_Interpolate.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColStd_Array2OfReal.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TColgp_HArray2OfPnt.hxx>

namespace {

// Also the gap up to which the ends of a stored curve count as joined.
constexpr double kClosest = 1e-5;  // between points of a new spline
constexpr double kChordError = 0.002;
// A span ends up in at most 2^14 = 16,384 pieces, each of which adds two points.
constexpr int kMostHalvings = 14;

struct KnotFields {
  XField degree, count, knots, mults;
};

// A knot vector as OpenCASCADE takes it: distinct values with their multiplicities.
struct SplineKnots {
  // The members are initialised in the order of their declaration, so knots must stay before
  // mults, which takes its length. OpenCASCADE's arrays start at 1 here, the node's values at 0.
  SplineKnots(const TransmitNode &data, const KnotFields &fields)
      : degree(static_cast<int>(NumberOf(data, fields.degree))),
        knots(1, Count(data, fields)),
        mults(1, knots.Length()) {
    const TransmitNode &values = LinkOf(data, fields.knots), &multiplicities = LinkOf(data, fields.mults);
    for (int i = 0; i < knots.Length(); ++i) {
      knots(i + 1) = NumberOf(values, XField::Values, i);
      mults(i + 1) = static_cast<int>(NumberOf(multiplicities, XField::Values, i));
    }
  }

  int degree;
  TColStd_Array1OfReal knots;
  TColStd_Array1OfInteger mults;

 private:
  // Runs before the arrays are allocated, so a damaged count can neither ask for a huge array nor
  // lead past the stored knots.
  static int Count(const TransmitNode &data, const KnotFields &fields) {
    const double count = NumberOf(data, fields.count);
    if (!(count >= 2 && count <= LinkOf(data, fields.knots).Count(XField::Values))) {
      throw Unbuildable("a spline lacks knots");
    }
    return static_cast<int>(count);
  }
};

// Control points are stored with their coordinates multiplied by their weight.
class Poles {
 public:
  // The flag counts as 1 in the subtraction: 4 numbers with a weight leave 3 coordinates, 3 with a
  // weight leave 2. The check also keeps Count from dividing by zero. The span only borrows the
  // numbers, which must outlive this object.
  Poles(const TransmitNode &data, double factor)
      : values(LinkOf(data, XField::ControlPoints).Numbers(XField::Values)),
        dimension(static_cast<int>(NumberOf(data, XField::Dimension))),
        isRational(data.Flag(XField::Rational)),
        scale(factor) {
    if (dimension - isRational < 2 || dimension - isRational > 3) throw Unbuildable("a spline has odd dimensions");
  }

  std::size_t Count() const { return values.size() / dimension; }
  double Weight(std::size_t item) const { return isRational ? values[(item + 1) * dimension - 1] : 1; }
  // Undoes the weight and scales in one step: 2, 4, 6 with weight 2 and scale 1000 has the factor
  // 500 and gives 1000, 2000, 3000. Flat splines get z = 0. A weight of 0 gives infinity or NaN,
  // which the negated test refuses, as it does places 1e7 or more from the origin.
  gp_Pnt Place(std::size_t item) const {
    const double *stored = &values[item * dimension], factor = scale / Weight(item);
    const double z = dimension - isRational == 3 ? stored[2] : 0;
    const gp_Pnt place(stored[0] * factor, stored[1] * factor, z * factor);
    if (!(place.SquareDistance({}) < 1e14)) throw Unbuildable("a control point is out of range");
    return place;
  }

 private:
  std::span<const double> values;
  int dimension;
  bool isRational;
  double scale;
};

std::size_t CountOf(const TransmitNode &data, XField field, const Poles &poles) {
  const double count = NumberOf(data, field);
  if (!(count >= 2 && count <= poles.Count())) throw Unbuildable("a spline lacks control points");
  return static_cast<std::size_t>(count);
}

// From the last point up to the given one.
void AddPointsTo(const CurvePlace &to, const MiddleOf &middle, int halvings, std::vector<CurvePlace> &points) {
  // The list must already hold the start of the span, which isn't added again.
  const CurvePlace from = points.back(), between = middle(from, to);
  const gp_Pnt ofChord = from.place.XYZ() / 2 + to.place.XYZ() / 2;
  // Where the curve changes its side, the middle of a long chord may lie on it by chance.
  const bool isClose = halvings > 0 && between.place.Distance(ofChord) < kChordError;
  // The first level never counts as close, so even a straight span is halved once and gets four
  // points. The distance test ends the halving where the ends nearly coincide.
  if (!isClose && halvings < kMostHalvings && from.place.Distance(to.place) > kClosest) {
    // The order matters: the first call ends by adding the middle, and the second takes that as
    // its start.
    AddPointsTo(between, middle, halvings + 1, points);
    AddPointsTo(to, middle, halvings + 1, points);
  } else {
    // The middle is known already, so it is kept even where the chord was close enough.
    points.push_back(between);
    points.push_back(to);
  }
}

// Points that lie too close to the one before are left out, but never the last.
std::vector<gp_Pnt> Spread(const std::vector<CurvePlace> &points) {
  std::vector<gp_Pnt> spread;
  for (const CurvePlace &point : points) {
    // Measured from the last point kept, not the last one seen, so tiny steps add up: with steps
    // of 0.4e-5 along a line, every third point is kept.
    if (spread.empty() || spread.back().Distance(point.place) > kClosest) spread.push_back(point.place);
  }
  if (spread.size() < 2) throw Pointlike("a curve has no length");
  // If the true end was left out, it lies within kClosest of the last point kept and takes its
  // place. Otherwise this changes nothing.
  spread.back() = points.back().place;
  return spread;
}

Handle(Geom_BSplineCurve) Interpolate(std::vector<gp_Pnt> points, bool closed) {
  // A periodic interpolation returns to the first point by itself, so the last, which must repeat
  // the first, has to go.
  if (closed) points.pop_back();
  Handle(TColgp_HArray1OfPnt) array = new TColgp_HArray1OfPnt(1, static_cast<int>(points.size()));
  std::copy(points.begin(), points.end(), array->begin());
  GeomAPI_Interpolate interpolation(array, closed, kClosest / 10);
  interpolation.Perform();
  if (!interpolation.IsDone()) throw Unbuildable("a curve can't be interpolated");
  return interpolation.Curve();
}

// With the parameters 1, 2, 3 and so on, so that lines side by side get the same knots.
Handle(Geom_BSplineCurve) InterpolateEvenly(const Handle(TColgp_HArray1OfPnt) & points, bool closed) {
  // A closed line needs one parameter more than it has points, for the return to the first: 5
  // points get 1 to 6. With tolerance 0, neighbouring points may coincide.
  const Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, points->Length() + closed);
  for (int i = 1; i <= parameters->Upper(); ++i) parameters->SetValue(i, i);
  GeomAPI_Interpolate interpolation(points, parameters, closed, 0);
  interpolation.Perform();
  if (!interpolation.IsDone()) throw Unbuildable("a surface can't be interpolated");
  return interpolation.Curve();
}

// Through each column of a grid. The control points of a line are a row.
struct SplineLines {
  // RowLength is the number of columns, and ColLength that of rows. The array for the poles has to
  // wait for the first line, which tells how many there are; the others have as many, since they
  // share point count and parameters.
  SplineLines(const TColgp_Array2OfPnt &grid, bool closed) {
    for (int column = 1; column <= grid.RowLength(); ++column) {
      const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, grid.ColLength());
      for (int row = 1; row <= grid.ColLength(); ++row) points->SetValue(row, grid(row, column));
      last = InterpolateEvenly(points, closed);
      if (column == 1) poles = new TColgp_HArray2OfPnt(1, grid.RowLength(), 1, last->NbPoles());
      for (int i = 1; i <= last->NbPoles(); ++i) poles->SetValue(column, i, last->Pole(i));
    }
  }

  Handle(TColgp_HArray2OfPnt) poles;
  Handle(Geom_BSplineCurve) last;  // all have the same knots
};

// Whatever ends where it began becomes periodic, so that it can be followed across that place.
void Close(Geom_BSplineCurve &spline) {
  if (spline.StartPoint().Distance(spline.EndPoint()) > kClosest) return;
  // Cutting to the full range clamps the ends, so that the first and last poles are the end
  // points. Only then can copying one onto the other close the curve exactly, as SetPeriodic
  // needs.
  spline.Segment(spline.FirstParameter(), spline.LastParameter());
  spline.SetPole(spline.NbPoles(), spline.Pole(1), spline.Weight(1));
  spline.SetPeriodic();
}

void Close(Geom_BSplineSurface &spline) {
  double u0, u1, v0, v1;
  spline.Bounds(u0, u1, v0, v1);
  spline.Segment(u0, u1, v0, v1);
  const int rows = spline.NbUPoles(), columns = spline.NbVPoles();
  double uGap = 0, vGap = 0;
  // The largest distance between opposite borders decides, so a surface that meets in a single
  // point stays open. Rows run in u, so comparing the first and last columns tells whether v
  // closes.
  for (int i = 1; i <= rows; ++i) vGap = std::max(vGap, spline.Pole(i, 1).Distance(spline.Pole(i, columns)));
  for (int i = 1; i <= columns; ++i) uGap = std::max(uGap, spline.Pole(1, i).Distance(spline.Pole(rows, i)));
  if (uGap < kClosest) {
    for (int i = 1; i <= columns; ++i) spline.SetPole(rows, i, spline.Pole(1, i), spline.Weight(1, i));
    spline.SetUPeriodic();
  }
  if (vGap < kClosest) {
    // The number of rows is asked for again, because SetUPeriodic may have removed some; that of
    // columns still holds.
    for (int i = 1; i <= spline.NbUPoles(); ++i) spline.SetPole(i, columns, spline.Pole(i, 1), spline.Weight(i, 1));
    spline.SetVPeriodic();
  }
}

}  // namespace

Handle(Geom_BSplineCurve) SplineOf(const TransmitNode &curve, double scale) {
  const TransmitNode &data = LinkOf(curve, XField::Nurbs);
  const SplineKnots knots(data, {XField::Degree, XField::KnotCount, XField::Knots, XField::Mults});
  const Poles stored(data, scale);
  const int count = static_cast<int>(CountOf(data, XField::Count, stored));
  TColgp_Array1OfPnt poles(1, count);
  TColStd_Array1OfReal weights(1, count);
  for (int i = 0; i < count; ++i) {
    poles(i + 1) = stored.Place(i);
    weights(i + 1) = stored.Weight(i);
  }
  Handle(Geom_BSplineCurve) spline = new Geom_BSplineCurve(poles, weights, knots.knots, knots.mults, knots.degree);
  Close(*spline);
  return spline;
}

Handle(Geom_BSplineSurface) SplineSurfaceOf(const TransmitNode &surface) {
  const TransmitNode &data = LinkOf(surface, XField::Nurbs);
  const SplineKnots u(data, {XField::UDegree, XField::UKnotCount, XField::UKnots, XField::UMults});
  const SplineKnots v(data, {XField::VDegree, XField::VKnotCount, XField::VKnots, XField::VMults});
  const Poles stored(data, kMillimetresPerMetre);
  const std::size_t rows = CountOf(data, XField::UCount, stored), columns = CountOf(data, XField::VCount, stored);
  // Each count alone may pass: 4 rows and 4 columns are both below 12 stored points, but need 16.
  if (rows * columns > stored.Count()) throw Unbuildable("a spline lacks control points");
  TColgp_Array2OfPnt poles(1, static_cast<int>(rows), 1, static_cast<int>(columns));
  TColStd_Array2OfReal weights(1, static_cast<int>(rows), 1, static_cast<int>(columns));
  for (std::size_t i = 0; i < rows * columns; ++i) {
    // v runs fastest: with 4 columns, item 6 goes to row 2, column 3.
    const int row = static_cast<int>(i / columns) + 1, column = static_cast<int>(i % columns) + 1;
    poles(row, column) = stored.Place(i);
    weights(row, column) = stored.Weight(i);
  }
  Handle(Geom_BSplineSurface) spline =
      new Geom_BSplineSurface(poles, weights, u.knots, v.knots, u.mults, v.mults, u.degree, v.degree);
  Close(*spline);
  return spline;
}

Handle(Geom_BSplineCurve) SplineThrough(const std::vector<CurvePlace> &points, bool closed, const MiddleOf &middle) {
  if (points.size() < 2) throw Unbuildable("a curve has no points");
  // AddPointsTo continues from the last point in the list, so the first has to be there already.
  std::vector<CurvePlace> all = {points.front()};
  for (std::size_t i = 1; i < points.size(); ++i) AddPointsTo(points[i], middle, 0, all);
  return Interpolate(Spread(all), closed);
}

// Interpolates the grid along its columns, and then across through the control points of these lines.
Handle(Geom_BSplineSurface) SplineSurfaceThrough(const TColgp_Array2OfPnt &grid, bool closed) {
  // The first pass leaves one row of poles per grid column, so the second runs across the lines,
  // and its poles have u in their rows again, as the surface wants. Only u can be periodic, and
  // then the grid must not repeat its first row at the end.
  const SplineLines along(grid, closed), across(along.poles->Array2(), false);
  const Geom_BSplineCurve &u = *along.last, &v = *across.last;
  return new Geom_BSplineSurface(across.poles->Array2(), u.Knots(), v.Knots(), u.Multiplicities(), v.Multiplicities(),
                                 u.Degree(), v.Degree(), closed, false);
}
