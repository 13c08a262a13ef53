// Where a parametric curve of any kind must be sampled so that the polyline stays within a tolerance of it.
//
//   QX_TRY(CrvStroker_StrokeParams(0.01, 0, kTwoPi, angles, std::bind_front(CrvStroker_EvaluateEllipse, ellipse)));
//
// An interval is halved until its chord is shorter than the tolerance, or the curve at its three quarter points is that
// near to the chord's line. A curve that wiggles or loops between those must say where, through its splitter.
#pragma once

#include <functional>

#include "cfiles/base/containers/array.h"
#include "cfiles/base/geometry/vec3.h"

using CurveEvaluator = std::function<Status(double t, Vec3 &point)>;
// Gives the parameters with which to begin, in any order: the ends, and such as the knots of a spline.
using CurveSplitter = std::function<Status(double t0, double t1, ElemArray<double> &params)>;

// The two ends.
Status CrvStroker_DefaultSplit(double t0, double t1, ElemArray<double> &params);

// The parameters ascend from the splitter's first to t1; there are none when t0 is t1. A tolerance of 0 stands for the
// general one. BadArgument for a negative one or t0 above t1, NullReference without an evaluator; the failures of the
// two routines are handed on.
Status CrvStroker_StrokeParams(double tolerance, double t0, double t1, ElemArray<double> &params,
                               const CurveEvaluator &evaluate, const CurveSplitter &split = {});

struct Ellipse {
  Vec3 centre;
  Vec3 normal = kAxisZ;
  Vec3 majorDirection = kAxisX;
  double minorRadius = 0;
  double majorRadius = 0;
};

// Counter-clockwise about the normal from the major axis. Degenerate unless the two are perpendicular.
Status CrvStroker_EvaluateEllipse(const Ellipse &ellipse, double angle, Vec3 &point);
