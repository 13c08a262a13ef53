// Arcs and circles as points. Each routine empties the array and fills it from one end of the curve to the other; a
// circle ends exactly on its first point.
//
// A curve gets at least 15 chords (cvArc_StrokeCircle: 5) and as many as keep it within the tolerance, up to 10,000.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/curves/cvArc.h"

// Scratch space for everyone. Its points are lost in any call that may stroke.
ElemArray<Vec3> &cvArc_GetPointBuffer();

// count + 1 points, counter-clockwise from angle 0; none for a count below 1.
void cvArc_CirclePoints(double radius, const Vec3 &centre, int count, ElemArray<Vec3> &points);
void cvArc_StrokeCircle(double tolerance, double radius, const Vec3 &centre, ElemArray<Vec3> &points);
void cvArc_StrokeCircleToWorld(double tolerance, const Arc &circle, const CoordFrame &frame, ElemArray<Vec3> &points);

void cvArc_StrokeArc(double tolerance, const Vec3 &centre, double radius, double startAngle, double sweep,
                     ElemArray<Vec3> &points);
// From the start angle to the end angle, also for a clockwise arc.
void cvArc_StrokeArcToWorld(double tolerance, const Arc &arc, const CoordFrame &frame, ElemArray<Vec3> &points);

// Exactly from p1 to p3; points on a line give just these two. Degenerate when two of them coincide.
Status cvArc_StrokeThrough3Points(double tolerance, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3,
                                  ElemArray<Vec3> &points);
// Exactly from p1 to p1. Fails as cvArc_CircleThrough3Points does.
Status cvArc_StrokeCircleThrough3Points(double tolerance, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3,
                                        ElemArray<Vec3> &points);
