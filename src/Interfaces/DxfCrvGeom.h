// Quadratic Bezier segments, such as those of a glyph's outline, for the curve stroker:
//
//   QX_TRY(CrvStroker_StrokeParams(tolerance, 0, 1, params, std::bind_front(DxfCrvGeom_Evaluate, segment),
//                                  std::bind_front(DxfCrvGeom_InitialSplit, segment)));
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/base/geometry/vec3.h"

// From its start at t = 0, drawn towards the control point, to its end at t = 1.
struct QuadraticSegment {
  Vec3 start, control, end;
};

// Exact at both ends. BadArgument unless t is within 0..1.
Status DxfCrvGeom_Evaluate(const QuadraticSegment &segment, double t, Vec3 &point);

// Only the two ends: a parabola has no kinks or wiggles that the stroker could miss.
Status DxfCrvGeom_InitialSplit(const QuadraticSegment &segment, double t0, double t1, ElemArray<double> &params);
