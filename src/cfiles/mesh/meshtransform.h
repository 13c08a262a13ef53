// Moving, turning, mirroring and scaling a finished mesh in place. Normals and box follow and the mesh gets a new id,
// unless the call asks for no change. Its offsets do not follow: compute them again.
#pragma once

#include "cfiles/mesh/mesh.h"
#include "cfiles/trace/TraceTransform.h"

void mesh_Translate(Mesh &mesh, const Vec3 &vector);

// Right-handed, in radians, about the line through `point` along the unit vector `axis`.
void mesh_Rotate(Mesh &mesh, const Vec3 &point, const Vec3 &axis, double angle);

// About the plane through `point`. The corners keep their order, so a body's normals point inwards afterwards.
void mesh_Mirror(Mesh &mesh, MirrorPlane plane, const Vec3 &point);

// About the origin. A factor that is not above 0 counts as 1.
void mesh_Scale(Mesh &mesh, double factor);
void mesh_ScaleXYZ(Mesh &mesh, double fx, double fy, double fz);

void mesh_TransformByFrame(FrameMapping direction, Mesh &mesh, const CoordFrame &frame);
