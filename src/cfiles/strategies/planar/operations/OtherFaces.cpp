/*
 * Holds the tool that cuts one face off the other faces and the islands. The constructor turns
 * each face and its direct islands into obstacles, ForEachNear picks those that matter to a given
 * face and works out their distance, and KeepOff and Block apply it to borders and to leads. The
 * obstacles point to outlines owned by the run's curves, which must outlive them.
 */
#include "cfiles/strategies/planar/operations/OtherFaces.h"

#include <map>

#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/trace/TraceMeasure.h"

OtherFaces::OtherFaces(PlanarRun &run) : stock(run.cut.stock) {
  const auto add = [&](const Trace &outline, const BoundingBox &box, bool isFace) {
    // A face goes down with the others to where the cut begins; an island stands.
    const double top = isFace ? run.TopOf(box.max.z) : box.max.z;
    obstacles.push_back({&outline, CurveIndex(Traces{&outline}), box, top, isFace});
  };
  for (const NestNode &face : tah_NestOf(run.curves)) {
    add(*face.boundary, tracenest_GetNodeBoundingBox(face), true);
    for (const NestNode &island : face.children) add(*island.boundary, trace_GetTightBox(*island.boundary), false);
  }
}

void OtherFaces::ForEachNear(const AreaWalls &face, double tolerance, const BoundingBox &box,
                             const std::function<void(const Obstacle &, double)> &visit) const {
  const Trace &own = *face.tree.head->boundary;
  const double top = trace_FirstPosition(own).z;
  for (const Obstacle &obstacle : obstacles) {
    // With a cut radius of 5, a highest radius of 8 and a stock of 0.5, a higher obstacle is kept
    // 8.5 away and any other 5.5.
    const bool isHigher = obstacle.top > top + tolerance;
    // A ball or a taper is wider where it passes what is higher than its own face.
    const double distance = (isHigher ? std::max(face.highestRadius, face.cutRadius) : face.cutRadius) + stock;
    BoundingBox reach = box;
    bbox_ExpandBy(reach, distance);
    // A face no higher than this one may be run over, which also drops the face itself; an island
    // counts at any height.
    if (!bbox_Overlaps2D(obstacle.box, reach) || (obstacle.isFace && !isHigher)) continue;
    // Leaves out the islands within this face, since they don't lie outside its boundary.
    if (tracenest_IsInside(*obstacle.outline, own) == Containment::Outside) visit(obstacle, distance);
  }
}

Status OtherFaces::KeepOff(const AreaWalls &face, double tolerance, TraceList &borders) const {
  if (borders.empty()) return Status::Ok;
  std::map<double, Traces> byDistance;
  ForEachNear(face, tolerance, trace_GetListBoundingBox(borders), [&](const Obstacle &obstacle, double distance) {
    byDistance[traceoffset_SlotDistance(distance, tolerance)].push_back(obstacle.outline);
  });
  // Each round cuts from what the last one left, so a failure midway leaves the borders partly
  // cut.
  for (const auto &[distance, near] : byDistance) {
    TraceList grown, kept;
    QX_TRY(traceoffset_GrowIslands(distance, tolerance, near, grown));
    QX_TRY(traceoffset_SubtractKeepingSlots(tolerance, borders, grown, kept));
    borders = std::move(kept);
  }
  return Status::Ok;
}

bool OtherFaces::Block(const AreaWalls &face, double tolerance, const Trace &lead) const {
  bool blocks = false;
  ForEachNear(face, tolerance, trace_GetTightBox(lead), [&](const Obstacle &obstacle, double distance) {
    // After the first touch the remaining obstacles are still visited but no longer measured.
    blocks = blocks || TraceProfile_TouchesTrace(distance, tolerance, lead, obstacle.index);
  });
  return blocks;
}
