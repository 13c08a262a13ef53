// The kinds of surface. Start at Geometry.h.
#pragma once

#include "kits/psfacet/Foot.h"
#include "kits/psfacet/Geometry.h"

// Makes the surfaces that OpenCASCADE has itself: planes to tori, swept and spun surfaces, and B-surfaces. For the
// offset, see Geometry::MakeSurface.
std::unique_ptr<Surface> MakePlainSurface(const TransmitNode &node, double offset, Geometry &geometry);
std::unique_ptr<Surface> MakeOffsetSurface(const TransmitNode &node, double offset, Geometry &geometry);
// A fillet: the way of a ball along a curve.
std::unique_ptr<Surface> MakeBlendSurface(const TransmitNode &node, Geometry &geometry);

// How many millimetres, or of its own parameters, OpenCASCADE counts for a parameter of the curve in the data.
double ParameterScaleOf(const TransmitNode &curve);
