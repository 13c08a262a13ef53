// The NURBS kit: rational B-spline curves and surfaces. Here are the records, their checks and their evaluation;
// construct.h makes them, sampling.h tells how flat a piece is, tessellate.h cuts a trimmed surface into triangles.
//
// Curves and surfaces are values: they copy, move and free themselves. All but E_curdef and E_surdef rely on one that
// these have passed, as those of construct.h have. What the kit refuses is NurbsFailed.
#pragma once

#include <span>
#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/status.h"

inline constexpr int kMaxNurbsDegree = 31;

// Homogeneous: the position times the weight.
struct NlibPoint {
  Vec3 weighted;
  double weight = 1;
};

constexpr NlibPoint NlibPointAt(const Vec3 &position, double weight = 1) { return {position * weight, weight}; }
constexpr Vec3 A_extpoc(const NlibPoint &point) { return point.weighted / point.weight; }

// Knots need not be clamped: those outside Low..High only shape the ends.
struct NlibKnots {
  int degree = 0;
  std::vector<double> values;

  int PointCount() const { return static_cast<int>(values.size()) - degree - 1; }
  double Low() const { return values[degree]; }
  double High() const { return values[PointCount()]; }
};

struct NlibCurve {
  NlibKnots knots;
  std::vector<NlibPoint> points;

  bool empty() const { return points.empty(); }
};

// A place in the parameter plane is a Vec3 with u in x and v in y, so these are its axes too.
inline constexpr int kAlongU = 0, kAlongV = 1;
inline constexpr int kSurfaceDirections[] = {kAlongU, kAlongV};

// A surface faces the side from which v lies counter-clockwise of u.
struct NlibSurface {
  NlibKnots u, v;
  std::vector<NlibPoint> net;  // the row of each u after the other

  const NlibPoint &At(int i, int j) const { return net[std::size_t(i) * v.PointCount() + j]; }
};

// Refuse a degree outside 1..kMaxNurbsDegree, counts that don't fit, knots that fall, an empty range, weights that are
// not positive and numbers that are not finite.
Status E_curdef(const NlibCurve &curve);
Status E_surdef(const NlibSurface &surface);

// Asking.

inline const NlibKnots &U_curknt(const NlibCurve &curve) { return curve.knots; }
inline int U_curdeg(const NlibCurve &curve) { return curve.knots.degree; }
inline const NlibKnots &U_surknt(const NlibSurface &surface, int direction) {
  return direction == kAlongU ? surface.u : surface.v;
}
inline int U_surdeg(const NlibSurface &surface, int direction) { return U_surknt(surface, direction).degree; }
// The parameter rectangle.
BoundingBox U_surpar(const NlibSurface &surface);

// The box of the control points, which enclose the shape.
BoundingBox N_curbox(const NlibCurve &curve);
BoundingBox N_surbox(const NlibSurface &surface);

// Whether the ends, or the sides at both ends of a direction, are within kPointTolerance.
bool U_iscurc(const NlibCurve &curve);
bool U_issurc(const NlibSurface &surface, int direction);

enum class NlibCurveType { Other = 0, Arc = 2 };

struct NlibCurveShape {
  NlibCurveType type = NlibCurveType::Other;
  Vec3 centre, xAxis, yAxis;  // the arc starts on the first unit axis and turns towards the second
  double radius = 0, sweepDegrees = 0;
};

// A curve of degree 1 is never an arc, nor is one that is straight within the tolerance.
NlibCurveShape N_curtyp(const NlibCurve &curve, double tolerance);

// Evaluating.

// Refuse parameters outside the range.
Status N_curevn(const NlibCurve &curve, double t, Vec3 &point);
Status N_surevn(const NlibSurface &surface, const Vec3 &place, Vec3 &point);

// Parameters outside the range count as its ends.
Vec3 nlib_PointAt(const NlibCurve &curve, double t);
Vec3 nlib_PointAt(const NlibSurface &surface, const Vec3 &place);

struct PointGrid {
  int rows = 0, columns = 0;  // along u; along v
  std::vector<Vec3> points;

  const Vec3 &At(int i, int j) const { return points[std::size_t(i) * columns + j]; }
};

// At every pair of two rising lists, several times faster than one by one.
PointGrid nlib_PointsAt(const NlibSurface &surface, std::span<const double> us, std::span<const double> vs);

// Changing.

// About the origin, each axis by its own factor.
void N_cursca(NlibCurve &curve, const Vec3 &factors);
void N_sursca(NlibSurface &surface, const Vec3 &factors);
// Drops z.
void U_cur3t2(NlibCurve &curve);
