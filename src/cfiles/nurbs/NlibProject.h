// Trim curves that a file gives only in space, brought into the parameter plane of their surface.
//
//   FaceFacets facets;  // once for a face
//   QX_TRY(NlibInterface_BuildFaceFacets(tolerance, surface, facets));
//   QX_TRY(NlibInterface_MapModelTrim(tolerance, facets, edge, pieces));
#pragma once

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/mesh/TRI.h"
#include "cfiles/trace/splines/NlibInterface.h"

// Two triangles for each leaf of a surface's quadtree.
struct FaceFacets {
  const NlibSurface *surface = nullptr;  // borrowed
  std::array<bool, 2> closed{};          // in u and in v
  std::vector<Triangle> inSpace, inParameters;
  BoxIndex index;
  int lastFound = 0;  // the next point is mostly near it
};

// Fails as NLIBStroke_BuildQuadtree does.
Status NlibInterface_BuildFaceFacets(double tolerance, const NlibSurface &surface, FaceFacets &facets);

// The parameters of the surface's point that is nearest to a given one.
Vec3 NlibInterface_ProjectPointToFace(const Vec3 &point, FaceFacets &facets);

// These routines append polylines of the parameter plane, in order: one, and one more for each time that the curve
// crosses a seam. There the polylines end and start exactly on the sides of the range. Aborted on cancel.

Status NlibInterface_ProjectTraceToFace(double tolerance, const Trace &polyline, FaceFacets &facets, TraceList &pieces);
// NullReference for an edge without a curve in space.
Status NlibInterface_MapModelTrim(double tolerance, FaceFacets &facets, const TrimEdge &edge, TraceList &pieces);
