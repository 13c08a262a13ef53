// A projection binds one tool to a part, so that it can be dropped onto it many times (projline.h, projpass.h).
//
//   Owned<Projection> projection;  // kept from one operation to the next
//   QX_TRY(proj_CreateOrUpdate(ProjectionMode::Grid, {.intol = 0.01, .outol = 0.01, .stock = 0.5}, tool, part,
//                              projection));
//
// It owns a copy of the tool and a search structure; the offsets for that copy lie in the part's meshes, so of two
// projections on one part only the one built last is up to date. The part must outlive it.
//
// Where the tool's shank is wider than its flutes, it is dropped too, onto all of the part that is high enough for it.
// Tools without such a shank, and parts that it can't reach, cost nothing more.
//
// Building fails with BadTolerances (MOFF_OffsetMesh), EmptyModel (in collision mode) or Aborted. When a rebuild fails,
// the owner keeps the projection with its old tool. It is stale then, and its next use rebuilds it: it never works with
// another tool's offsets.
#pragma once

#include "boxtree/CollisionCache.h"
#include "cfiles/mesh/GRID.h"
#include "cfiles/toolpath/tools/MTOOL.h"

enum class ProjectionMode : std::int32_t {
  Grid = 0,       // for drops along Z
  Collision = 1,  // for radial drops (projrotary.h)
};

struct MachiningTolerances {
  double intol = 0;  // how far a path may cut into the surface that it is to leave
  double outol = 0;  // how far it may stay off it
  double stock = 0;  // the thickness to leave on the part

  // A path keeps within Mean() of the part grown by Allowance().
  double Mean() const { return (intol + outol) / 2; }
  double Allowance() const { return (outol - intol) / 2 + stock; }
  friend bool operator==(const MachiningTolerances &, const MachiningTolerances &) = default;
};

struct Projection;
void proj_Free(Projection *&projection);

// A drop needs one convex figure, which flutes and a wider shank are not, so the shank is a tool of its own.
struct ShankProjection {
  Owned<Geom> part;              // what of it the shank may touch; the offsets for the shank lie in this copy
  Owned<Projection> projection;  // of a flat end
  double height = 0;             // of that end above the tool's tip
  double lowestTip = 0;          // of the tool; farther down the copy may lack what the shank would touch
};

struct Projection {
  static constexpr auto kFree = &proj_Free;

  ObjectId id = 0;  // taken when it was last built; 0 after that has failed
  MachiningTolerances tolerances;
  Owned<MillToolRecord> tool;  // flat, ball or bull nose, straight or tapered
  Geom *geom = nullptr;
  ProjectionMode mode = ProjectionMode::Grid;
  Owned<Grid> grid;                      // of the offsets; only in grid mode
  Owned<CollisionCache> collisionCache;  // only in collision mode
  CoordFrame frame;                      // the world's
  double lowestTip = DBL_MAX;            // as proj_CreateOrUpdate was told
  Owned<ShankProjection> shank;          // only in grid mode, and where it may touch the part before the flutes do
};

// Takes the tool as it is, without growing it. A shape that has no rules of contact becomes a flat end of its largest
// radius. BadArgument without a tool. `lowestTip` tells how deep the tool may go where that is below the geometry's
// bottom.
Status proj_Create(ProjectionMode mode, const MachiningTolerances &tolerances, Owned<MillToolRecord> tool, Geom &geom,
                   Owned<Projection> &projection, double lowestTip = DBL_MAX);

// For a copy of the tool that is grown by the tolerances' allowance: makes the projection, or rebuilds it if it is
// stale, and logs its statistics. NegativeTolerance, and nothing changes, when the allowance leaves no tool.
Status proj_CreateOrUpdate(ProjectionMode mode, const MachiningTolerances &tolerances, const MillToolRecord &tool,
                           Geom &geom, Owned<Projection> &projection, double lowestTip = DBL_MAX);

// Rebuilds it, for the same tool, if the part or its offsets have changed. The silhouette marks stay as they are.
Status proj_Refresh(Projection &projection);

// Whether the projection is null, was made for other arguments, or is older than the part or its offsets. `toolCopy` is
// the tool as proj_CreateOrUpdate grows it.
bool proj_IsStale(ProjectionMode mode, const MachiningTolerances &tolerances, const MillToolRecord &toolCopy,
                  const Geom &geom, const Projection *projection);

// Flags the edges along which the part, seen from above, ends, by looking for it `probeDistance` to either side; the
// grid must list the triangles. Then the geometry is flagged kSilhouetteMarked, unless the user cancels: Aborted.
Status proj_MarkSilhouetteEdges(double probeDistance, Grid &grid, Geom &geom);

void proj_LogStatistics(const Projection &projection);
