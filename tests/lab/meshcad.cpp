// What `lab mesh` does with NURBS: the objects of a CAD file, and the stock that is extruded from regions.
#include <cstdio>

#include "cfiles/base/text/text.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/strategies/job/jobsolids.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "lab/mesh.h"

namespace {

// The reference points into the job, so it holds only as long as job.cad isn't replaced.
const CadPart &CadPartOf(const MeshJob &job, const std::string &verb) {
  if (!job.cad) lab_Fail(verb + " is for CAD files");
  return *job.cad;
}

void PrintLayer(const ImportLayerRecord &layer) {
  const auto [red, green, blue] = layer.color;
  std::printf("layer %d %d %d %d %s\n", red, green, blue, layer.visible, text_Cp1252ToUtf8(layer.name).c_str());
}

void PrintObject(const char *kind, const CadPart &part, const RhinoObjectInfo &record, double size) {
  // The level is used as an index, so it is checked against both ends first. An object whose level
  // names no layer shows its own colour.
  const bool byLayer = record.colorByLayer && record.level >= 0 && record.level < std::ssize(part.layers);
  const auto [red, green, blue] = byLayer ? part.layers[record.level].color : record.color;
  // The space belongs to the name, so an object without one leaves none at the end of the line.
  const std::string name = record.name.empty() ? "" : " " + text_Cp1252ToUtf8(record.name);
  std::printf("%s %d %d %d %d %.6f%s\n", kind, red, green, blue, record.level, size, name.c_str());
}

void Objects(LabArguments &, MeshJob &job) {
  const CadPart &part = CadPartOf(job, "objects");
  // Attributes are matched to meshes by position alone. After offset, a part of 6 faces holds a
  // single mesh, and the colours and names would land on the wrong shapes.
  if (geom_CountMeshes(*job.geom) != std::ssize(part.surfaceAttributes)) lab_Fail("the file's faces are gone");
  for (const ImportLayerRecord &layer : part.layers) PrintLayer(layer);
  auto record = part.surfaceAttributes.begin();
  for (const Owned<Mesh> &mesh : job.geom->meshes) PrintObject("face", part, *record++, FactsOf(*mesh).area);
  if (!part.curves) return;
  // The iterator starts again on the curves' own attributes, which are matched by position too.
  record = part.curveAttributes.begin();
  for (const TraceListNode &node : part.curves->traces)
    PrintObject("curve", part, *record++, trace_GetLength(*node.trace));
}

void Curves(LabArguments &, MeshJob &job) {
  const CadPart &part = CadPartOf(job, "curves");
  // Set even if the file has no curves, since Save takes this as the sign that the result is
  // curves. Those gathered by earlier verbs are kept, and the new ones are added as copies, so the
  // CAD part still has its own for a later verb.
  if (!job.curves) job.curves.emplace();
  if (part.curves) bslist_AppendList(trace_CopyTraceList(part.curves->traces), *job.curves);
}

const MeshVerb kObjects{"objects", "", Objects};
const MeshVerb kCurves{"curves", "", Curves};

}  // namespace

void lab_ReadCadPart(const std::string &path, double tolerance, MeshJob &job) {
  CadPart &part = job.cad.emplace();
  lab_Check(ReadCadPart(path, tolerance, part), path);
  // The faces move from the CAD part to the job. A file with curves only gets an empty geometry,
  // so that verbs can use job.geom without a check for null; its unit is still taken from the
  // file.
  job.geom =
      part.surfaces ? std::move(part.surfaces) : geom_Create(part.units == CurveUnits::Millimetres, GeomSource::Built);
  // Curves alone are enough, as the curves verb can write them.
  if (job.geom->meshes.empty() && cvgeom_CountTraces(part.curves.get()) == 0)
    lab_Fail(path + " holds no faces and no curves");
}

void lab_ExtrudeRegions(const std::string &path, double tolerance, LabArguments &arguments, MeshJob &job) {
  if (!arguments.Take("extrude")) lab_Fail("regions become a part by: extrude BOTTOM TOP");
  const double bottom = arguments.Number("BOTTOM"), top = arguments.Number("TOP");
  // Equal heights are refused too, as they would enclose no volume.
  if (top <= bottom) lab_Fail("TOP must be above BOTTOM");
  TraceList curves;
  int duplicates = 0;
  lab_Check(trace_ReadRegionFile(path, curves, duplicates), path);
  job.geom = ExtrudeCurves(curves, bottom, top, tolerance);
  // Lengths in regions count as millimetres, so info prints "mm" for the result.
  job.geom->metric = true;
}
