/*
 * Evaluates a parabola by interpolating twice between its control points; at t = 0.5 they weigh
 * 1/4, 1/2 and 1/4.
 */
#include "Interfaces/DxfCrvGeom.h"

#include "cfiles/curves/CrvStroker.h"

Status DxfCrvGeom_Evaluate(const QuadraticSegment &segment, double t, Vec3 &point) {
  // Negated so that a NaN is refused too.
  if (!(t >= 0 && t <= 1)) return Status::BadArgument;
  const double s = 1 - t;
  point = s * (s * segment.start + t * segment.control) + t * (t * segment.end + s * segment.control);
  return Status::Ok;
}

Status DxfCrvGeom_InitialSplit(const QuadraticSegment &, double t0, double t1, ElemArray<double> &params) {
  return CrvStroker_DefaultSplit(t0, t1, params);
}
