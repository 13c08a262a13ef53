// What `lab mesh` derives from a part, which is curves and stocks, and the archive form.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/GeomArchive.h"
#include "cfiles/mesh/meshcurves.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/trace/RegionFile.h"
#include "lab/mesh.h"

namespace {

TraceList &CurvesOf(MeshJob &job) { return job.curves ? *job.curves : job.curves.emplace(); }

void Flats(LabArguments &, MeshJob &job) {
  for (const Owned<Mesh> &mesh : job.geom->meshes) {
    TraceList found;
    mesh_ExtractFlatAreaBoundaries(nullptr, *mesh, found);
    bslist_AppendList(std::move(found), CurvesOf(job));
  }
}

void Edges(LabArguments &, MeshJob &job) {
  for (const Owned<Mesh> &mesh : job.geom->meshes) {
    TraceList found;
    mesh_ExtractEdgeCurves(EdgeCurves::Feature, *mesh, found);
    bslist_AppendList(std::move(found), CurvesOf(job));
  }
}

// Upright, about the middle of the part's box; its facets too stay outside the part.
Status CylinderAround(const Geom &part, Owned<Geom> &stock) {
  const Vec3 base = InXY(bbox_Centre(part.box)) + kAxisZ * part.box.min.z;
  double radius = 0;
  for (const Owned<Mesh> &mesh : part.meshes) {
    for (const MeshVertex &vertex : mesh->vertices) {
      if (mesh_IsVertexUsed(vertex)) radius = std::max(radius, DistanceXY(base, vertex.position));
    }
  }
  const double height = bbox_Size(part.box).z;
  if (height < kPointTolerance) return Status::BadArgument;
  return geom_CreateCylinderStock(base, kAxisX, kAxisZ, height, radius + bs_GetTolerance(Tolerance::General), stock);
}

void Stock(LabArguments &arguments, MeshJob &job) {
  const std::string kind = arguments.Word("box|cylinder");
  if (kind != "box" && kind != "cylinder") lab_Fail("a stock is a box or a cylinder, not \"" + kind + "\"");
  Owned<Geom> stock;
  lab_Check(kind == "box" ? geom_CreateBoxStock(job.geom->box, {}, stock) : CylinderAround(*job.geom, stock), "stock");
  stock->metric = job.geom->metric;
  stock->source = job.geom->source;  // which tells whether the unit is known
  job.geom = std::move(stock);
}

Status ReadArchive(const std::string &path, Owned<Geom> &geom) {
  InputFile file;
  QX_TRY(file.Open(path));
  return GeomArchive_Read(kConverterArchiveVersion, file, geom);
}

Status WriteArchive(const std::string &path, const MeshJob &job) {
  OutputFile file;
  QX_TRY(file.Open(path));
  QX_TRY(GeomArchive_Write(kConverterArchiveVersion, file, job.geom.get()));
  return file.Commit();
}

Status WriteCurves(const std::string &path, const MeshJob &job) { return trace_WriteRegionFile(path, *job.curves); }

const MeshVerb kFlats{"flats", "", Flats};
const MeshVerb kEdges{"edges", "", Edges};
const MeshVerb kStock{"stock", "box|cylinder", Stock};
const MeshReader kArchiveReader{".qxp", ReadArchive};
const MeshWriter kArchiveWriter{".qxp", WriteArchive};
const MeshWriter kCurveWriter{".mrg", WriteCurves};

}  // namespace
