// proj_MarkSilhouetteEdges: where the part, seen from above, ends.
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/drop/SPOS.h"
#include "cfiles/contact/projection/proj.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/meshquery.h"

namespace {

constexpr int kEdgesPerPoll = 500;

// Compares where the two faces' centroids lie beside the edge, seen from above: 2 and 3 give a
// positive product and one side, 2 and -3 a negative one. A face standing upright gives about zero
// and passes. Both triangles must exist.
bool FacesLieOnOneSide(const MeshEdge &edge) {
  const Vec3 left = mesh_LeftOfEdge(edge);
  const auto aside = [&](const MeshTriangle *face) { return DotXY(mesh_TriangleCentroid(*face) - edge.Start(), left); };
  return aside(edge.triangles[0]) * aside(edge.triangles[1]) >= -kPointTolerance;
}

bool MayBeSilhouette(const MeshEdge &edge) {
  if (!mesh_IsFeatureEdge(edge) && mesh_CountLiveTriangles(edge) != 1) return false;
  // An edge that is upright has no sides when seen from above, so there would be nowhere to probe.
  if (!mesh_IsExposedEdge(edge) || DistanceXY(edge.Start(), edge.End()) < kPointTolerance) return false;
  // The count must be tested first, as FacesLieOnOneSide reads both triangles.
  return mesh_CountLiveTriangles(edge) < 2 || FacesLieOnOneSide(edge);
}

bool HasPartOnBothSides(const MeshEdge &edge, double probeDistance, Grid &grid) {
  const Vec3 middle = Midpoint(edge.Start(), edge.End());
  const Vec3 probe = RightOf(UnitOrZero(edge.End() - edge.Start())) * probeDistance;
  return SPOS_PartHeightAt(middle + probe, grid) && SPOS_PartHeightAt(middle - probe, grid);
}

}  // namespace

Status proj_MarkSilhouetteEdges(double probeDistance, Grid &grid, Geom &geom) {
  const Abortable busy;
  // Cleared before the loop, so a cancelled run leaves the geometry unmarked although some of its
  // edges are already up to date.
  geom.flags &= ~Geom::kSilhouetteMarked;
  int examined = 0;
  for (Owned<Mesh> &mesh : geom.meshes) {
    for (MeshEdge &edge : mesh->edges) {
      if (examined++ % kEdgesPerPoll == 0 && appsup_CheckAbort()) return Status::Aborted;
      edge.flags &= ~MeshEdge::kSilhouette;  // the part may have been turned since
      if (MayBeSilhouette(edge) && !HasPartOnBothSides(edge, probeDistance, grid)) edge.flags |= MeshEdge::kSilhouette;
    }
  }
  geom.flags |= Geom::kSilhouetteMarked;
  return Status::Ok;
}
