// For machines that reach X and Y by a radius and a turning table: between two points they move on a curve, so level
// moves are divided until that curve stays within a tolerance of the line. All in the units of the CL program.
#pragma once

#include "cfiles/base/containers/array.h"
#include "ppg/cl/postcl.h"

// Divides the moves between GOTOs that follow each other, with at most FEDRATs between them. Holes stay as they are.
void post_LinearizeProgram(double tolerance, PostClProgram &program);

// The points after `from`, ending with `to`.
ElemArray<Vec3> post_LinearizeSegment(double tolerance, const Vec3 &from, const Vec3 &to);

// The points between the two, outward from the one nearer to the Z axis; at most 100,000.
ElemArray<Vec3> post_LinearizeStep(double tolerance, Vec3 point, const Vec3 &end);
