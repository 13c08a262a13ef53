// The line projector lays one line in XY after the other onto the part, or drops the tool at chosen points of it.
//
//   ElemArray<ToolPosition> positions;
//   Owned<LineProjector> projector;
//   QX_TRY(proj_CreateLineProjector(*projection, positions, projector));
//   proj_SetLine(from, to, *projector);
//   QX_TRY(proj_ProjectLine(*projector));
//
// With f the projection's mean tolerance, the straight move between two valid neighbours cuts no deeper than f into the
// part, and at a wall no farther than f into the wall. Between two invalid neighbours the tool touches nothing.
//
// A projector borrows its projection, which it refreshes when the part has changed or has been given to another tool.
#pragma once

#include "cfiles/contact/drop/TPOSIndex.h"
#include "cfiles/contact/projection/proj.h"
#include "cfiles/contact/projection/projwalk.h"

struct LineProjector;
void proj_FreeLineProjector(LineProjector *&projector);

struct LineProjector {
  static constexpr auto kFree = &proj_FreeLineProjector;

  Projection *projection = nullptr;
  PositionSink append;
  std::function<void()> reset;  // called when a line is set; may be empty

  Vec3 start, end;  // with z = 0
  Vec3 direction;   // of unit length, or zero
  double length = 0;

  Stack<ToolPosition> work;
  ElemArray<GridHit> hits;
  ElemArray<TipSegment> tipSegments;
  TipSegmentIndex index;
  Owned<LineProjector> shank;  // on the same line, while the projection has one

  // On a prepared line.
  bool TouchesNothing() const { return tipSegments.empty() && (!shank || shank->TouchesNothing()); }
};

// BadArgument for a projection in collision mode; also fails as proj_Refresh does.
Status proj_CreateLineProjector(Projection &projection, PositionSink append, std::function<void()> reset,
                                Owned<LineProjector> &projector);
// Makes a projector that leaves the positions of the current line in an array. The array must outlive the projector.
Status proj_CreateLineProjector(Projection &projection, ElemArray<ToolPosition> &positions,
                                Owned<LineProjector> &projector);

// Appends to an array, which must outlive it.
PositionSink proj_AppendTo(ElemArray<ToolPosition> &positions);

// The points' z plays no part, and they may be the same.
void proj_SetLine(const Vec3 &start, const Vec3 &end, LineProjector &projector);

// Prepares the line and hands on its positions, as proj_DropAlongLine does.
Status proj_ProjectLine(LineProjector &projector);

// Finds what the tool can touch along the line. BadArgument for a line that is not finite.
Status proj_PrepareLine(LineProjector &projector);

// On a prepared line. Points that lie off it get wrong answers.

// Drops the tool at the position's query point; its class becomes Ordinary.
void proj_DropAtPoint(LineProjector &projector, ToolPosition &position);
ToolPosition proj_PositionAt(LineProjector &projector, const Vec3 &query);

// Where between two positions the straight move cuts deeper than the tolerance into the part (TPOSCut.h).
std::optional<ToolPosition> proj_FindCut(LineProjector &projector, const ToolPosition &from, const ToolPosition &to,
                                         double tolerance);

// Hands on the positions of a stretch of it.
Status proj_ProjectStretch(const Vec3 &from, const Vec3 &to, LineProjector &projector);

// Moves two positions, between which `differ` sees a change, towards it until they are closer than `distance`. False
// when the tool leaves the part between them, or the middle differs from neither.
using PositionTest = std::function<bool(const ToolPosition &end, const ToolPosition &middle)>;
[[nodiscard]] bool proj_BisectLine(double distance, LineProjector &projector, const PositionTest &differ,
                                   ToolPosition &a, ToolPosition &b);

// A valid position within `distance` of where the tool leaves the part between `valid` and an end of the line. None
// when it touches the part at that end too, or `valid` is that close to it.
enum class LineEnd { Start = 0, End = 1 };
std::optional<ToolPosition> proj_FindPartBoundary(LineEnd which, double distance, LineProjector &projector,
                                                  const ToolPosition &valid);
