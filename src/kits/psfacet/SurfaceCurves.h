// Curves that are given by the surfaces they lie on. They become splines.
#pragma once

#include "kits/psfacet/Geometry.h"

// The curve in which two surfaces cross, or the line where a blend touches a surface.
Handle(Geom_Curve) MakeIntersection(const TransmitNode &node, Geometry &geometry);

// A curve of a surface's parameters.
Handle(Geom_Curve) MakeSurfaceCurve(const TransmitNode &node, Geometry &geometry);
// Only from one parameter to another, which may be the smaller one.
Handle(Geom_Curve) MakeSurfaceCurve(const TransmitNode &node, double from, double to, Geometry &geometry);
