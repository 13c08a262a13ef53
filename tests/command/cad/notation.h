// Curves as a line of text, in the coordinates of a plane:
//
//   0,0 10,0 (15,5) 10,10     a line, and an arc through the point in brackets
//   5,0 ccw 0,0               a full circle from 5,0 about 0,0 (or cw)
//   3,4,1                     a point above the plane
//
// CurveText writes an arc's middle; figures have up to two decimals.
#pragma once

#include <QString>

#include "cfiles/mesh/mesh.h"
#include "cfiles/trace/trace.h"

QString CurveText(const Trace &curve, const CoordFrame &plane = {});
Owned<Trace> CurveOfText(const QString &text, const CoordFrame &plane = {});
// "X,Y" or "X,Y,Z".
Vec3 PointOfText(const QString &text);

// "surface 200 facing 0,0,1 edge 60 in 0,0 10,20": the area, the mean of the normals, the length of the open edges, the
// corners of the box. Lengths and areas have three digits, since facets lie a little inside what is round.
QString SurfaceText(const Mesh &mesh, const CoordFrame &plane = {});
