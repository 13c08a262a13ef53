/*
 * Turns the kit's points, curves and trimmed surfaces into the program's own objects, and those
 * into traces and meshes. HWInterface_CreateObjects does the first half: it converts the entities,
 * scales them to the result's unit and has the trims rebuilt. HWInterface_FacetAll does the second
 * half on what came of that. Objects and their records are matched by position alone, so code that
 * drops, adds or splits an object must do the same to its record.
 */
#include "Interfaces/HWInterface.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/base/text/text.h"
#include "cfiles/nurbs/NlibFacet.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/splines/NLIBStroke.h"
#include "kits/nlib/construct.h"

namespace {

constexpr std::size_t kLongestName = 253;

// Anything not above zero, NaN included, gives 0, and more than 100 counts as 100. 50 percent is
// 127.5, which rounds to 128.
std::uint8_t ByteOf(double percent) { return percent > 0 ? std::lround(std::min(percent, 100.0) * 255 / 100) : 0; }

RhinoObjectInfo RecordOf(const HwNlibEntity &entity) {
  RhinoObjectInfo record{kColorOfPlainEntity, entity.level, entity.label.substr(0, kLongestName)};
  if (const auto &color = entity.color) record.color = {ByteOf(color->red), ByteOf(color->green), ByteOf(color->blue)};
  return record;
}

Status HWInterface_MakeBoundaryLoop(const NlibSurface &surface, NlibCurve &curve) {
  const auto [low, high] = U_surpar(surface);
  // Counter-clockwise round the parameter rectangle and back to the first corner, so five points
  // make the four sides.
  return N_igs106({{low, {high.x, low.y}, high, {low.x, high.y}, low}}, curve);
}

TrimLoop LoopOf(HwNlibTrimLoop source) {
  // When the file gives both kinds of curves, those in the parameter plane win. The flag on each
  // edge tells the later steps whether to scale it with the model and whether it must be
  // projected.
  const bool inParameterPlane = !source.parameterCurves.empty();
  TrimLoop loop;
  for (NlibCurve &curve : inParameterPlane ? source.parameterCurves : source.modelCurves) {
    loop.edges.push_back({{std::move(curve)}, inParameterPlane});
  }
  return loop;
}

void ScaleFace(double scale, NurbsFace &face) {
  N_sursca(face.surface.surface, {scale, scale, scale});
  for (TrimLoop &loop : face.loops) {
    for (TrimEdge &edge : loop.edges) {
      // A surface keeps its parameters when it is scaled, so trims in the parameter plane must
      // stay as they are or they would cut elsewhere.
      if (!edge.inParameterPlane) N_cursca(edge.curve.curve, {scale, scale, scale});
    }
  }
}

void HWIGESInterface_ScaleSurfaces(double scale, Geom &geom) {
  for (NurbsFace *face : geom.faces) ScaleFace(scale, *face);
}

void ScaleCurves(double scale, CurveSet &set) {
  cvgeom_Scale(set, scale);
  for (NurbsCurveRecord &record : set.nurbsCurves) N_cursca(record.curve, {scale, scale, scale});
}

// Whether the surface is closed. Then its normals, each as long as its triangle is large, add up to nothing. Those of
// sound solids come to less than a hundredth, as neighbours are faceted each by itself.
bool Closes(const Geom &geom) {
  constexpr double kMostOpen = 0.02;
  Vec3 sum;
  double surface = 0;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const Triangle c = mesh_GetTriangleCorners(triangle);
      const Vec3 normal = Cross(c[1] - c[0], c[2] - c[0]);
      sum += normal;
      surface += Length(normal);
    }
  }
  // Both sums hold twice the areas, so the factor cancels out. A unit cube that lacks one side has
  // normals adding up to 2 on a surface of 10, a share of 0.2, and counts as open. Without any
  // triangles both are 0, and the result is true.
  return Length(sum) <= kMostOpen * surface;
}

}  // namespace

void HWInterface_ConvertCurves(std::vector<HwNlibPoint> points, std::vector<HwNlibCurve> curves, CurveSet &set,
                               ImportAttributes &attributes) {
  // The points go first in both lists. HWInterface_FacetCurves relies on that to find the first
  // curve's record.
  for (const HwNlibPoint &point : points) {
    attributes.push_back(RecordOf(point));
    cvgeom_AddTrace(trace_MakePolyline({{point.position}}), set);
  }
  for (HwNlibCurve &curve : curves) {
    attributes.push_back(RecordOf(curve));
    ring_Append(set.nurbsCurves, {std::move(curve.nurbs)});
  }
}

Status HWInterface_ConvertTrimmedSurfaces(std::vector<HwNlibTrimmedSurface> surfaces, Geom &geom,
                                          ImportAttributes &attributes) {
  for (HwNlibTrimmedSurface &source : surfaces) {
    Owned<NurbsFace> face = NlibInterface_CreateFace();
    if (source.loops.empty()) {
      QX_TRY(HWInterface_MakeBoundaryLoop(source.nurbs, source.loops.emplace_back().parameterCurves.emplace_back()));
    }
    for (HwNlibTrimLoop &loop : source.loops) face->loops.push_back(LoopOf(std::move(loop)));
    // Moved only now, as the boundary loop above is made from the surface's parameter range.
    face->surface.surface = std::move(source.nurbs);
    face->material.color = attributes.emplace_back(RecordOf(source)).color;
    geom_AddFace(std::move(face), geom);
  }
  return Status::Ok;
}

Status HWInterface_FacetCurves(double tolerance, CurveSet &set, ImportAttributes &attributes) {
  if (set.nurbsCurves.empty()) return Status::Ok;
  const Abortable busy;
  const Progress progress("Faceting Curves", ring_Count(set.nurbsCurves));
  // The traces so far are the points, and their records come first. With 2 points and 3 curves it
  // starts at 2; if the second curve fails, record 3 is erased, the third curve's record moves
  // into its place, and the index already fits it.
  std::size_t record = cvgeom_CountTraces(&set);
  for (const NurbsCurveRecord &curve : set.nurbsCurves) {
    ProgressBar_StepIt();
    if (appsup_CheckAbort()) return Status::Aborted;
    const auto stroke = [&](double within, Owned<Trace> &trace) {
      return NlibInterface_StrokeCurveRecord(within, curve, trace);
    };
    if (Owned<Trace> trace; trace_StrokeInProportion(tolerance, stroke, trace) == Status::Ok) {
      cvgeom_AddTrace(std::move(trace), set);
      ++record;
    } else if (record < attributes.size()) {
      attributes.erase(attributes.begin() + record);
    }
  }
  return Status::Ok;
}

Status HWInterface_FacetFaces(double tolerance, Geom &geom, ImportAttributes &attributes) {
  QX_TRY(NlibInterface_FacetAllFaces(tolerance, geom));
  ImportAttributes ofMeshes;
  auto record = attributes.begin();
  // Faces and records advance together, and the records that are kept stay in the order of their
  // faces.
  for (auto face = geom.faces.begin(); face != geom.faces.end() && record != attributes.end(); ++face, ++record) {
    if ((*face)->GetMesh()) ofMeshes.push_back(std::move(*record));
  }
  attributes = std::move(ofMeshes);
  return Status::Ok;
}

Status HWInterface_FacetAll(double tolerance, HWImport &import) {
  const Abortable busy;
  if (import.curves) QX_TRY(HWInterface_FacetCurves(tolerance, *import.curves, import.curveAttributes));
  if (import.surfaces) {
    QX_TRY(HWInterface_FacetFaces(tolerance, *import.surfaces, import.surfaceAttributes));
    import.missingFaces = import.surfaces->missingFaces;
    // The test is for solids of which no face is known to be missing. The 1 then says that
    // something is wrong, not how many faces are.
    if (import.missingFaces == 0 && import.onlySolids && !Closes(*import.surfaces)) import.missingFaces = 1;
  }
  if (import.missingFaces > 0) appsup_LogWrite(text_Format("%d faces missing", import.missingFaces));
  return Status::Ok;
}

Status HWInterface_CreateObjects(HwNlibModel model, HWContent content, bool metric, double scale, double tolerance,
                                 HWImport &import) {
  // Filled apart from the caller's import, which thus stays as it was when a step fails.
  HWImport made;
  made.lostPlaces = model.lostPlaces > 0;
  made.onlySolids = model.onlySolids;
  // Set outside the block below, so that a file whose faces were all lost still reports them
  // though it gets no Geom.
  if (content != HWContent::Curves) made.missingFaces = model.lostFaces;
  if (content != HWContent::Curves && !model.trimmedSurfaces.empty()) {
    Geom &geom = *(made.surfaces = geom_Create(metric, GeomSource::Built));
    geom.missingFaces = model.lostFaces;
    QX_TRY(HWInterface_ConvertTrimmedSurfaces(std::move(model.trimmedSurfaces), geom, made.surfaceAttributes));
    // Scaling must come before the rebuilding, whose tolerance is in the result's unit.
    HWIGESInterface_ScaleSurfaces(scale, geom);
    QX_TRY(HWInterface_RebuildTrimmedFaces(tolerance, geom, made.surfaceAttributes));
    made.missingFaces = geom.missingFaces;
  }
  if (content != HWContent::Surfaces && !(model.curves.empty() && model.points.empty())) {
    made.curves = cvgeom_Create(metric ? CurveUnits::Millimetres : CurveUnits::Inches, CurveSource::Built);
    HWInterface_ConvertCurves(std::move(model.points), std::move(model.curves), *made.curves, made.curveAttributes);
    ScaleCurves(scale, *made.curves);
  }
  import = std::move(made);
  return Status::Ok;
}
