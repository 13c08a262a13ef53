// Moving, turning, scaling and mirroring traces in place, and setting their heights.
//
// No routine changes the flags or the order of the points. Which fields of a TracePoint follow:
//
//                 position   second, third position   vector   further triple
//   translate        x                 x
//   rotate           x                 x
//   scale            x                 x                 x            x
//   by frame         x                                   x
//   mirror, heights  x
#pragma once

#include <cstdint>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/trace/trace.h"

// The plane that stays; the coordinate at right angles to it is negated.
enum class MirrorPlane : std::int32_t { XY = 0, XZ = 1, YZ = 2 };

enum class FrameMapping : std::int32_t { ToLocal = 0, ToWorld = 1 };

void trace_Translate(Trace &trace, const Vec3 &vector);
// About the line through `centre` along the unit vector `axis`; radians, counter-clockwise seen from the axis' tip.
void trace_Rotate(Trace &trace, const Vec3 &centre, const Vec3 &axis, double angle);
// Both about the origin. Arcs stay circular, through their scaled points: stroke them first to get ellipses.
void trace_Scale(Trace &trace, double factor);
void trace_ScaleXYZ(Trace &trace, double fx, double fy, double fz);
// About the plane through `point`.
void trace_Mirror(Trace &trace, MirrorPlane plane, const Vec3 &point);
void trace_TransformByFrame(FrameMapping direction, const CoordFrame &frame, Trace &trace);
// A copy in the frame's coordinates.
Owned<Trace> trace_CopyInFrame(const CoordFrame &frame, const Trace &trace);

// For every trace of a list. All list routines here give the head a new object id, but trace_SetZTraceList.
void trace_TranslateTraceList(TraceList &list, const Vec3 &vector);
void trace_RotateTraceList(TraceList &list, const Vec3 &centre, const Vec3 &axis, double angle);
void trace_ScaleTraceList(TraceList &list, double factor);
void trace_MirrorTraceList(TraceList &list, MirrorPlane plane, const Vec3 &point);
void trace_TransformTraceList(FrameMapping direction, const CoordFrame &frame, TraceList &list);

// Heights.

void trace_SetZ(double z, Trace &trace);
void trace_SetZTraceList(double z, TraceList &list);

// From z0 at the first point to z1 at the last, in step with the distance seen from above.
void trace_RampZ(double z0, double z1, Trace &trace);

// What lies below the level runs along it instead, with a corner wherever the trace meets it. Sloping arcs that reach
// below it become lines, within the general tolerance.
void trace_RaiseToLevel(double level, Trace &trace);
void trace_RaiseTraceListToLevel(double level, TraceList &list);

// Tight, in the coordinates of a frame; null: the world's.
BoundingBox trace_GetBoundingBoxInFrame(const CoordFrame *frame, const Trace &trace);
