// Single questions to the part. Each sets a line of its own on the projector, which any line projector allows, leaves
// it prepared, and fails as the projector does.
#pragma once

#include <vector>

#include "cfiles/contact/projection/projline.h"

// Whether the tool rests above that height.
inline bool path_RestsAbove(double height, const ToolPosition &position) {
  return position.valid && position.tip.z > height;
}

// Where the tool touches nothing, that is the height too.
inline Vec3 path_TipNotBelow(double height, const ToolPosition &position) {
  return {position.query.x, position.query.y, path_RestsAbove(height, position) ? position.tip.z : height};
}

// For proj_PositionAt.
Status path_PrepareLine(const Vec3 &from, const Vec3 &to, LineProjector &projector);
Status path_DropAt(const Vec3 &place, LineProjector &projector, ToolPosition &position);
// Replaces the positions; those that touch nothing are among them.
Status path_ProjectLine(const Vec3 &from, const Vec3 &to, LineProjector &projector,
                        std::vector<ToolPosition> &positions);

// The tips over a straight move, none of them below it.
std::vector<Vec3> path_TipsOverMove(const Vec3 &from, const Vec3 &to, const std::vector<ToolPosition> &positions);

// The edge that a valid position touches, or those at the vertex that it touches; none on a facet.
std::span<MeshEdge *const> path_EdgesAtContact(const ToolPosition &position);

// Seen from above, the unit direction from the contact to the tool's axis; zero for a contact on the axis.
Vec3 path_AwayFromContact(const ToolPosition &position);

// Gives a position on the prepared line the contact that is nearest to the tool's axis. Without this, where each face
// is a mesh of its own, a flat end that stands on a floor may be said to hang on the top edge of a wall nearby.
ToolPosition path_WithNearestContact(ToolPosition position, LineProjector &projector);
