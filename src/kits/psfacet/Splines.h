// B-splines: those of the transmit data, and new ones through points.
#pragma once

#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <functional>
#include <vector>

#include "kits/psfacet/Read.h"

// Reads a B-curve. A curve of a surface's parameters has z = 0 and is read with a `scale` of 1.
Handle(Geom_BSplineCurve) SplineOf(const TransmitNode &curve, double scale = kMillimetresPerMetre);
Handle(Geom_BSplineSurface) SplineSurfaceOf(const TransmitNode &surface);

// A point of a curve, and its parameter where the curve has one.
struct CurvePlace {
  gp_Pnt place;
  double t = 0;
};

// Tells a point of the curve between two others.
using MiddleOf = std::function<CurvePlace(const CurvePlace &from, const CurvePlace &to)>;

// The spline through points that follow each other along a curve, and as many more as it takes to come close to the
// curve everywhere. A closed one ends with its first point.
Handle(Geom_BSplineCurve) SplineThrough(const std::vector<CurvePlace> &points, bool closed, const MiddleOf &middle);

// Through a grid of points. A closed one comes from its last row back to the first.
Handle(Geom_BSplineSurface) SplineSurfaceThrough(const TColgp_Array2OfPnt &grid, bool closed);
