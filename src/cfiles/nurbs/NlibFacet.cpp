/*
 * Facets NURBS faces, whole or trimmed, and planar faces made from nested regions. A trimmed face
 * has its curves stroked into closed polylines of the parameter plane, over which a quadtree is
 * built and meshed; if the loops prove inconsistent, N_tessur works from the curves instead.
 * Planar regions are first turned into such curves and loops on a plane and then share that path.
 * NlibInterface_FacetAllFaces runs this over a model and carries on past faces that fail.
 */
#include "cfiles/nurbs/NlibFacet.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/nurbs/NLIBQuadtree.h"
#include "cfiles/nurbs/TrimCell.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/splines/NLIBStroke.h"
#include "cfiles/trace/splines/NlibConstruct.h"
#include "kits/nlib/tessellate.h"

namespace {

constexpr std::string_view kQuadtreeMeshName = "TestMesh";

bool RunsAsHole(const Trace &loop) { return trim_SignedArea(trim_PolygonOf(loop)) < 0; }

// The loops hold pointers to the curves, not copies, so the face must outlive them.
std::vector<NlibLoop> NlibInterface_CollectTrimCurves(const NurbsFace &face) {
  std::vector<NlibLoop> loops;
  for (const TrimLoop &loop : face.loops) {
    NlibLoop &curves = loops.emplace_back();
    for (const TrimEdge &edge : loop.edges) {
      for (const NurbsCurveRecord *piece : NlibInterface_PiecesOf(edge.curve)) curves.push_back(&piece->curve);
    }
  }
  return loops;
}

Status FacetWhole(double tolerance, const NlibSurface &surface, Owned<Mesh> &mesh) {
  Owned<QuadCell> root;
  QX_TRY(NLIBStroke_BuildQuadtree(tolerance, surface, root));
  return NLIBStroke_MeshQuadtree(kQuadtreeMeshName, surface, *root, mesh);
}

Status FacetWithin(double tolerance, const NurbsFace &face, const TraceList &loops, Owned<Mesh> &mesh) {
  const NlibSurface &surface = face.surface.surface;
  // Degenerate rather than an error: NlibInterface_FacetAllFaces passes over such a face without
  // counting it as missing.
  if (loops.empty()) return Status::Degenerate;
  Owned<QuadCell> root;
  QX_TRY(NLIBStroke_BuildTrimmedQuadtree(tolerance, surface, loops, root));
  const Status status = NLIBStroke_MeshTrimmedQuadtree(kQuadtreeMeshName, surface, loops, *root, mesh);
  // The second attempt reads the trims from the face, not from `loops`, so a caller has to fill
  // both. Other failures, Aborted among them, are returned as they are.
  return status == kInconsistentTrims ? NlibInterface_TessellateFace(tolerance, face, mesh) : status;
}

Status FacetTrimmed(double tolerance, const NurbsFace &face, Owned<Mesh> &mesh) {
  TraceList loops;
  QX_TRY(NlibInterface_BuildTrimLoops(tolerance, face, loops));
  return FacetWithin(tolerance, face, loops, mesh);
}

Status AddPlanarLoop(double tolerance, const Trace &boundary, bool isHole, NurbsFace &face, TraceList &loops) {
  const Owned<Trace> polyline = trace_StrokeArcs(tolerance, boundary);
  trace_CloseXY(*polyline);
  TrimEdge edge;
  // The first argument is true when the sense does not fit: for a clockwise outer loop (true !=
  // false) and for a counter-clockwise hole (false != true).
  QX_TRY(NlibInterface_PolylineCurve(RunsAsHole(*polyline) != isHole, *polyline, edge.curve.curve));
  // Comes before the stroking, which takes the curve to lie in the parameter plane of the surface.
  NlibInterface_CurveToUnitSquare(face.surface.surface, edge.curve.curve);
  Owned<Trace> loop = ring_Create<TracePoint>();
  QX_TRY(NlibInterface_StrokeTrimCurve(tolerance, face.surface.surface, edge.curve, *loop));
  trace_AppendToList(std::move(loop), loops);
  // The face keeps the curve for the case that FacetWithin has to tessellate from it.
  face.loops.emplace_back().edges.push_back(std::move(edge));
  return Status::Ok;
}

}  // namespace

Status NlibInterface_FacetAllFaces(double tolerance, Geom &geom) {
  if (geom.faces.empty()) return Status::Ok;
  const int count = ring_Count(geom.faces);
  const Abortable busy;
  const Progress progress("Faceting Faces", count);
  int number = 0;
  for (NurbsFace *face : geom.faces) {
    ++number;
    ProgressBar_StepIt();
    Owned<Mesh> mesh;
    const Status status = appsup_CheckAbort() ? Status::Aborted : NlibInterface_FacetFace(tolerance, *face, mesh);
    // Only a cancel ends the run early, and meshes already added stay in the model. After other
    // failures the result is still Ok, and `missingFaces` tells how many faces are lacking.
    if (status == Status::Aborted) return status;
    if (status == Status::Ok) {
      mesh->metric = geom.metric;
      geom_AddMesh(std::move(mesh), geom);
    } else if (status != Status::Degenerate) {
      ++geom.missingFaces;
      appsup_LogWrite(text_Format("Face %d of %d could not be faceted (%d)", number, count, static_cast<int>(status)));
    }
  }
  return Status::Ok;
}

Status NlibInterface_FacetFace(double tolerance, NurbsFace &face, Owned<Mesh> &mesh) {
  // Written so that NaN is refused too.
  if (!(tolerance > 0)) return Status::BadArgument;
  // Checked before the ways part, since the trimmed one derives a parameter tolerance from the
  // surface before any tree is built.
  QX_TRY(E_surdef(face.surface.surface));
  const Abortable busy;
  QX_TRY(face.untrimmed ? FacetWhole(tolerance, face.surface.surface, mesh) : FacetTrimmed(tolerance, face, mesh));
  face.Link(*mesh, mesh->sourceFace);
  return Status::Ok;
}

Status NlibInterface_CreatePlanarFace(double tolerance, const NestTree &regions, const BoundingBox &box,
                                      Owned<Mesh> &mesh) {
  NurbsFace face;
  TraceList loops;
  QX_TRY(NlibInterface_CreateBoxPlane(box, face.surface.surface));
  for (const NestNode &region : regions) {
    // The outer boundary goes in before its holes, each with the sense that its role asks for.
    QX_TRY(AddPlanarLoop(tolerance, *region.boundary, false, face, loops));
    for (const NestNode &island : region.children)
      QX_TRY(AddPlanarLoop(tolerance, *island.boundary, true, face, loops));
  }
  return FacetWithin(tolerance, face, loops, mesh);
}

Status geom_CreateExtrudedStock(double top, double tolerance, NestTree &regions, const BoundingBox &box,
                                Owned<Geom> &geom) {
  tracenest_SplitIntoRegions(regions);
  Owned<Mesh> bottom;
  QX_TRY(NlibInterface_CreatePlanarFace(tolerance, regions, box, bottom));
  // The height is counted from the top of the box: with box.max.z at 2 and `top` at 10 the face is
  // extruded by 8.
  return geom_ExtrudeFace(*bottom, {0, 0, top - box.max.z}, geom);
}

Status NlibInterface_BuildTrimLoops(double tolerance, const NurbsFace &face, TraceList &loops) {
  // Loops that enclose too little are dropped. A parameter tolerance of 1e-6 makes the limit
  // 1e-12.
  const double leastArea = Square(NlibInterface_ParameterTolerance(face.surface.surface));
  TraceList built;
  for (const TrimLoop &source : face.loops) {
    Owned<Trace> loop = ring_Create<TracePoint>();
    for (const TrimEdge &edge : source.edges) {
      if (appsup_CheckAbort()) return Status::Aborted;
      if (!edge.inParameterPlane) return Status::BadArgument;
      QX_TRY(NlibInterface_StrokeTrimCurve(tolerance, face.surface.surface, edge.curve, *loop));
    }
    if (!loop->empty()) trace_CloseXY(*loop);
    // The role follows from the place in the list: the first loop is the outer one and the others
    // are holes. A loop that runs the other way is reversed.
    const bool isHole = &source != &face.loops.front();
    if (trim_Encloses(leastArea, trim_PolygonOf(*loop))) {
      if (RunsAsHole(*loop) != isHole) ring_Reverse(*loop);
      trace_AppendToList(std::move(loop), built);
    } else if (!isHole) {
      // Without its outer loop the face has no inside, so the holes are not looked at and the
      // result is an empty list.
      break;
    }
  }
  loops = std::move(built);
  return Status::Ok;
}

// Appends to `loop` without clearing it, so the edges of a trim loop can be strung together by
// repeated calls.
Status NlibInterface_StrokeTrimCurve(double tolerance, const NlibSurface &surface, const NurbsCurveRecord &record,
                                     Trace &loop) {
  for (const NurbsCurveRecord *piece : NlibInterface_PiecesOf(record)) {
    Owned<Trace> stroked;
    if (piece->stroked) {
      // A stroke stored with the piece is used whatever the tolerance. It is copied because
      // ring_Concat takes over the points.
      stroked = trace_Copy(*piece->stroked);
    } else {
      QX_TRY(NLIBStroke_StrokeCurveOnSurface(tolerance, piece->curve, surface, stroked));
    }
    NlibInterface_ClampTrimPoints(surface, *stroked);
    ring_Concat(std::move(stroked), loop);
  }
  return Status::Ok;
}

void NlibInterface_ClampTrimPoints(const NlibSurface &surface, Trace &trace) {
  const auto [low, high] = U_surpar(surface);
  for (TracePoint &point : trace) {
    // Points that overshoot the range land exactly on its side, where CornerIndex can recognise a
    // seam by equality.
    point.position = {std::clamp(point.position.x, low.x, high.x), std::clamp(point.position.y, low.y, high.y)};
  }
}

Status NlibInterface_TessellateFace(double tolerance, const NurbsFace &face, Owned<Mesh> &mesh) {
  const std::vector<NlibLoop> loops = NlibInterface_CollectTrimCurves(face);
  NlibTessellation made;
  Status status = Status::NurbsFailed;
  for (const double mergeShare : {1e-9, 1e-8, 1e-7, 1e-6}) {
    // Only NurbsFailed leads to another try, with a share ten times larger. Success or any other
    // status is kept, and the remaining rounds do nothing.
    if (status == Status::NurbsFailed) status = N_tessur(face.surface.surface, loops, tolerance, mergeShare, made);
  }
  QX_TRY(status);
  return NlibInterface_MeshFromTessellation("", face.surface.surface, made.places, made.triples, mesh);
}
