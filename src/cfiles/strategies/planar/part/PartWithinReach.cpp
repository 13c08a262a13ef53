/*
 * Picks out the triangles of the part that the tool of a 2.5-axis run may meet, and gives the area
 * and the lowest levels that bound the search. The area is the box of the run's curves, grown by
 * what leads, cut widths, tool and stock may add. Area and height go through one visitor, which
 * discards by boxes, from the whole part down to the triangle, before it cuts anything. Nothing is
 * kept between calls, so asking again searches again. The triangles found can then be made into a
 * body for projections.
 */
#include "cfiles/strategies/planar/part/PartWithinReach.h"

#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

void VisitAbove(double height, const BoundingBox &area, const PlanarRun &run,
                const std::function<void(const Triangle &)> &visit) {
  // What only touches the height is dropped too: a part whose top is at 0 has nothing above 0.
  if (!run.job.part || !(run.job.part->box.max.z > height)) return;
  for (const Owned<Mesh> &mesh : run.job.part->meshes) {
    if (!(mesh->box.max.z > height) || !bbox_Overlaps2D(mesh->box, area)) continue;
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      const BoundingBox box = tri_Box(corners);
      if (!(box.max.z > height) || !bbox_Overlaps2D(box, area)) continue;
      // Pieces are cut at the height but not at the edge of the area, so a long triangle may reach
      // far beyond it.
      path25_ForEachPieceAbove(height, corners, visit);
    }
  }
}

std::vector<Triangle> TrianglesIn(const BoundingBox &area, double height, const PlanarRun &run) {
  std::vector<Triangle> triangles;
  VisitAbove(height, area, run, [&](const Triangle &corners) { triangles.push_back(corners); });
  return triangles;
}

}  // namespace

// Leads go one after the other, and the tool is as wide on either side.
double path25_ReachOf(const PlanarRun &run) {
  const MopEntryExitParams &leads = run.job.entryExit;
  const double in = std::max(leads.engageArcRadius, leads.engageRampLength) + leads.approachLineLength;
  const double out = std::max(leads.retractArcRadius, leads.retractRampLength) + leads.departureLineLength;
  const double hole = std::max(run.cut.holeDiameter, run.cut.threadDiameter()) / 2;
  const double sideways = std::max({run.cut.totalCutWidth, run.cut.roughWidth + run.cut.finishWidth, hole});
  // An arc of 3, a ramp of 5 and a line of 2 make a lead of 5 + 2 = 7. If nothing else is longer,
  // 6 of sideways cut, a tool radius of 5 and 0.5 of stock bring the reach to 7 + 6 + 15 + 0.5 =
  // 28.5. Negative stock counts as 0, so it can't shrink the area.
  return std::max({in, out, leads.extension, 0.0}) + std::max(sideways, 0.0) +
         3 * std::max(run.radius, MTOOL_ShankRadius(run.job.tool)) + std::max(run.cut.stock, 0.0);
}

BoundingBox path25_AreaInReach(const PlanarRun &run) {
  BoundingBox area = trace_GetListBoundingBox(run.curves);
  bbox_ExpandBy(area, path25_ReachOf(run));
  return area;
}

double path25_LowestLevelBelow(double curveHeight, const PlanarRun &run) {
  if (run.cut.limitToPart) return -DBL_MAX;
  // A top at -2 and a cut depth of 5 give -7.
  return run.TopOf(curveHeight) - run.cutDepth;
}

double path25_LowestLevel(const PlanarRun &run) {
  return path25_LowestLevelBelow(trace_GetListBoundingBox(run.curves).min.z, run);
}

void path25_ForEachTriangleAbove(double height, const PlanarRun &run,
                                 const std::function<void(const Triangle &)> &visit) {
  VisitAbove(height, path25_AreaInReach(run), run, visit);
}

std::vector<Triangle> path25_TrianglesAbove(double height, const PlanarRun &run) {
  return TrianglesIn(path25_AreaInReach(run), height, run);
}

std::vector<Triangle> path25_TrianglesOnWaysAbove(double height, const PlanarRun &run) {
  BoundingBox area = path25_AreaInReach(run);
  bbox_ExpandBy(area, run.longestWayIn);
  return TrianglesIn(area, height, run);
}

Owned<Geom> path25_GeomOf(const std::vector<Triangle> &triangles, const PlanarRun &run) {
  FaceSet faces;
  for (const Triangle &corners : triangles) MESHFaceSet_AddCorners(corners, faces);
  Owned<Mesh> mesh;
  if (MESHFaceSet_CreateMesh("Part", std::move(faces), mesh) != Status::Ok) return nullptr;
  Owned<Geom> geom = geom_Create(run.job.part && run.job.part->metric, GeomSource::Built);
  geom_AddMesh(std::move(mesh), *geom);
  return geom;
}
