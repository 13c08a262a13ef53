// The rotary line projector lays one segment after the other onto a part that turns about an axis: from each point of
// the segment the tool is dropped towards the axis. Whole passes go through projrotarypass.h.
//
//   QX_TRY(proj_CreateOrUpdate(ProjectionMode::Collision, tolerances, tool, part, projection));
//   QX_TRY(proj_CreateRotaryLineProjector({centre, kAxisX}, *projection, proj_AppendTo(positions), projector));
//   proj_SetRotarySegment(from, to, *projector);
//   QX_TRY(proj_ProjectRotarySegment(*projector));
//
// The tool always comes from outside the part, however near to the axis the segment lies. Still, plan segments at least
// as far out as the part reaches, because the distances between positions are measured on them. If you do, and f is the
// projection's mean tolerance, the move between two valid neighbours (TPOSRadialCut.h) cuts no deeper than f into the
// part, and at a wall no farther than f into the wall. Between two invalid neighbours the tool reaches the axis.
//
// A projector borrows its projection, which it refreshes when the part has changed.
#pragma once

#include "cfiles/contact/projection/proj.h"
#include "cfiles/contact/projection/projwalk.h"
#include "cfiles/contact/rotary/RotaryAxis.h"

struct RotaryLineProjector;
void proj_FreeRotaryLineProjector(RotaryLineProjector *&projector);

struct RotaryLineProjector {
  static constexpr auto kFree = &proj_FreeRotaryLineProjector;

  RotaryAxis axis;
  Projection *projection = nullptr;
  PositionSink append;
  Vec3 start, end;

  Stack<ToolPosition> work;
  // Only for segments along the axis.
  Owned<CollisionModel> toolBox;
  CoordFrame segmentFrame;  // X is the rotation axis, Z the tool's
  Owned<Grid> cellGrid;
  Ring<GridCell> cells;
};

// The axis' direction may have any length but 0: Degenerate. BadArgument for a projection in grid mode; also fails as
// proj_Refresh does.
Status proj_CreateRotaryLineProjector(const RotaryAxis &axis, Projection &projection, PositionSink append,
                                      Owned<RotaryLineProjector> &projector);

// Point by point, for any segment: every drop asks the collision model. Positions are handed on as by
// proj_DropAlongLine, each with its direction.
void proj_SetRotarySegment(const Vec3 &start, const Vec3 &end, RotaryLineProjector &projector);
Status proj_ProjectRotarySegment(RotaryLineProjector &projector);

// For a segment over which the tool keeps its direction: the model is asked once, and the drops look into a grid of
// what it gave. Any other segment is projected point by point.
void proj_SetRotaryGridSegment(const Vec3 &start, const Vec3 &end, RotaryLineProjector &projector);
Status proj_ProjectRotaryGridSegment(RotaryLineProjector &projector);

// Drops the tool at the position's query point, which may lie anywhere. The position's class becomes Ordinary.
Status proj_DropRadially(RotaryLineProjector &projector, ToolPosition &position);
