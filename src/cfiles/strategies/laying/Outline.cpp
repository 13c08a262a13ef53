/*
 * Compares how far the tool's axis lies from its contact with how far it must lie there because of
 * a face's slope. Only what goes beyond that stand-off counts as overhang. path_ReachesLedge then
 * probes a place nearer to the outline, and so sets a new line on the projector it is given.
 */
#include "cfiles/strategies/laying/Outline.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/toolpath/tools/MTOOL.h"

namespace {

constexpr double kLeastUpward = 0.1;  // of a normal; what is steeper is an outer wall

// The way from the tool's contact with a face to its axis, seen from above.
Vec3 StandOff(const Vec3 &normal, const MillToolRecord &tool) {
  // The flat end counts in full as soon as the face tilts, the corner radius by the tilt. For
  // radius 5, corner radius 1 and a normal of (0.6, 0, 0.8) that is 4 + 0.6 = 4.6; on a level face
  // it is zero.
  return UnitOrZero(InXY(normal), kPointTolerance) * (tool.radius - tool.cornerRadius) +
         InXY(normal) * tool.cornerRadius;
}

bool StaysWithAFace(const MeshEdge &edge, const Vec3 &offset, double overhang, const MillToolRecord &tool) {
  const bool isSheet = mesh_CountLiveTriangles(edge) == 1;  // which may face either way
  return std::ranges::any_of(edge.triangles, [&](const MeshTriangle *face) {
    if (!face || !face->IsLive()) return false;
    const Vec3 normal = isSheet && face->normal.z < 0 ? -face->normal : face->normal, left = mesh_LeftOfEdge(edge);
    // Points away from the face: the left of the edge is turned round if the middle of the face
    // lies there.
    const Vec3 outward = DotXY(mesh_TriangleCentroid(*face) - edge.Start(), left) > 0 ? -left : left;
    const Vec3 standOff = StandOff(normal, tool);
    return normal.z > kLeastUpward && Length(offset) <= Length(standOff) + overhang &&
           Dot(offset, outward) <= std::max(Dot(standOff, outward), 0.0) + overhang;
  });
}

}  // namespace

bool path_OverhangsOutline(const ToolPosition &position, double overhang, const MillToolRecord &tool) {
  const Vec3 offset = InXY(position.tip - position.contact);
  if (!TPOS_IsOnMarkedEdge(position) || Length(offset) <= overhang) return false;
  return std::ranges::any_of(path_EdgesAtContact(position), [&](const MeshEdge *edge) {
    return (edge->flags & MeshEdge::kSilhouette) && !StaysWithAFace(*edge, offset, overhang, tool);
  });
}

bool path_ReachesLedge(const ToolPosition &position, double overhang, double stepover, LineProjector &projector) {
  // The step back ends `overhang` short of the contact. With 1.2 beyond, an overhang of 0.5 and a
  // step-over of 1, it is 0.7.
  const double beyond = DistanceXY(position.tip, position.contact), back = std::min(stepover, beyond - overhang);
  if (back <= 0 || beyond > projector.projection->tool->radius - overhang) return false;
  ToolPosition nearer;
  const Vec3 place = position.query - path_AwayFromContact(position) * back;
  // The tip must rise by more than the step back, so a gentle slope doesn't count as an obstacle.
  // A failed drop counts as no ledge.
  return path_DropAt(place, projector, nearer) == Status::Ok && path_RestsAbove(position.contact.z + back, nearer);
}
