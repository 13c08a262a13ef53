// The converters of the drawing's entities. Each gives its objects in the world; what can't be converted gives none.
#pragma once

#include "cfiles/base/geometry/Affine.h"
#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/trace/trace.h"
#include "kits/drawing/OdDb.h"

// The block that is being converted.
struct DwgPlace {
  Affine toWorld;
  double tolerance = 0;       // in the world
  bool onlyMeasures = false;  // then a text is a line of about its size, for its outlines would take long
};

// Maps every point; arcs, which must lie in the XY plane, are stroked where they would not stay circular. Null when a
// point gets beyond all numbers.
Owned<Trace> DwgImport_TransformTrace(const DwgPlace &place, Owned<Trace> trace);

Owned<Trace> LineDumper(const OdDbLine &line, const DwgPlace &place);
Owned<Trace> PointDumper(const OdDbPoint &point, const DwgPlace &place);
Owned<Trace> CircleDumper(const OdDbCircle &circle, const DwgPlace &place);
Owned<Trace> ArcDumper(const OdDbArc &arc, const DwgPlace &place);
Owned<Trace> EllipseDumper(const OdDbEllipse &ellipse, const DwgPlace &place);
Owned<Trace> SplineDumper(const OdDbSpline &spline, const DwgPlace &place);
Owned<Trace> LwPolylineDumper(const OdDbPolyline &polyline, const DwgPlace &place);
Owned<Trace> Polyline2dDumper(const OdDb2dPolyline &polyline, const DwgPlace &place);
Owned<Trace> Polyline3dDumper(const OdDb3dPolyline &polyline, const DwgPlace &place);

TraceList TextDumper(const OdDbText &text, const DwgPlace &place);
TraceList MTextDumper(const OdDbMText &text, const DwgPlace &place);

// In a mirrored block the triangles are turned over, so that they look the same way as before.
Owned<Mesh> PolyFaceMeshDumper(const OdDbPolyFaceMesh &mesh, const DwgPlace &place);
Owned<Mesh> PolygonMeshDumper(const OdDbPolygonMesh &mesh, const DwgPlace &place);
// All 3D faces of the block make one mesh.
Owned<Mesh> DwgImport_BuildFaceMesh(const OdDbBlockTableRecord &block, const DwgPlace &place);
