// What engraving asks of a Voronoi diagram (vor.h): where a tool runs beside closed curves, and their medial axis, the
// places that are equally near to two walls. There a V-shaped tool cuts a narrow stroke, or runs up into a corner.
//
// Outer curves and islands must turn opposite ways.
#pragma once

#include "VRONI/vor.h"

// The numbers are those of the engraving sheet.
enum class CurveSide { Outside = 0, Inside = 1 };

// For offsets up to `radius`, and for all that lie between the curves. It is good for as long as vor_GetDiagram says.
Status VRONI_BuildDiagram(double tolerance, double radius, const TraceList &curves, const VorDiagram *&diagram);

// Polylines from one fork or end of the axis to the next, whose z is the clearance: the distance to the curves. Walls
// that meet at less than 20 degrees count as one. The axis of a disc is a speck at its centre.
TraceList VRONI_MedialAxis(const VorDiagram &diagram, double tolerance, CurveSide side);

// Appends the loops at the height z on which a tool runs that is so wide at the curves. It has room on their left.
Status VRONI_OffsetAtDepth(const VorDiagram &diagram, double tolerance, double radius, double z, CurveSide side,
                           TraceList &loops);

// Whether any of the curves is nearer than the distance.
bool VRONI_IsNearCurves(const VorDiagram &diagram, const Vec3 &point, double distance);
