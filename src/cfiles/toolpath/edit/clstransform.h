// Moving, turning, mirroring and scaling a toolpath within its machining frame. An arc stays the image of the arc that
// it was. Depths of hole cycles and rotary angles are not touched.
#pragma once

#include "cfiles/base/status.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/trace/TraceTransform.h"

struct MillToolRecord;

void cls_Translate(ClsToolpath &toolpath, Vec3 vector);

// About the line through `point` along the unit axis, counter-clockwise, in radians.
void cls_Rotate(ClsToolpath &toolpath, Vec3 point, const Vec3 &axis, double angle);

// In the plane through `point`. An upright plane also swaps the sides of the cutter compensation.
void cls_Mirror(ClsToolpath &toolpath, MirrorPlane plane, Vec3 point);

// From the origin; a factor not above 0 counts as 1. Unequal factors leave nothing round, so arcs, helices and spirals
// become points, within the general tolerance.
Status cls_Scale(ClsToolpath &toolpath, Vec3 factors);

// Scales the record's position or circle, or the lengths of a helix or spiral.
void cls_ScaleRecord(double factor, ClsRecord &record);

// Between the tool's tip and the centre of its corner radius, along the tool.
void cls_ShiftByCornerRadius(bool down, const MillToolRecord &tool, ClsToolpath &toolpath);
