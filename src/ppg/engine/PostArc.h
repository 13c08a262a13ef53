// Arcs, helices and spirals: a CIRCLE record, perhaps after a HELIX or SPIRAL record, and the GOTO that ends it.
//
// A curve is written in one block where the machine is certain to read it rightly, else in pieces:
// - as arcs where the definition limits their angle, where a radius word would leave the centre in doubt, and where a
//   helix has more turns than one and its lines have no word for that;
// - as straight moves, within the last digit, where it lies in no main plane or is too small for the digits, and where
//   its code is empty or that of a line.
#pragma once

#include "cfiles/base/geometry/winding.h"
#include "ppg/engine/PostRun.h"

// Each also notes its record in `run.file.curve`. A lead of 0 gives 0 turns and counts as an error.
void post_SetHelix(PostRun &run, const PostClHelixSpiral &helix);
void post_SetSpiral(PostRun &run, const PostClHelixSpiral &spiral);
// Plane, centre, radius and code, for a curve that starts at the last target.
void post_SetCircle(PostRun &run, const PostClCircle &circle);

// What depends on the CIRCLE's radius as well.
void post_SetHelixAngle(PostRun &run, const PostClHelixSpiral &helix, double radius);
void post_SetSpiralStartRadius(PostRun &run, const PostClHelixSpiral &spiral, double radius);

// The variable with the code of the pending curve.
PostSlot post_CurveCode(const PostRun &run);

// The pending curve, to the target that has just been set.
void post_WriteCurve(PostRun &run);

// The lines of the current plane, once; where there are none, that counts as an error.
void post_WriteArcBlock(PostRun &run);
void post_WriteHelixBlock(PostRun &run);
void post_WriteSpiralBlock(PostRun &run);

// From the last target along a path in the numbers of the CL program, as arcs of `step` radians and a rest.
void post_WriteSplitArc(PostRun &run, const WindingPath &path, double step);

// The next piece of the pending curve.
void post_SetArcSegment(PostRun &run, const Vec3 &end);
