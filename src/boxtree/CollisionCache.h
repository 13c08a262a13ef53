// What a projection in collision mode keeps in place of a grid: the part's collision model, and room for the answer to
// one question to it.
#pragma once

#include "boxtree/boxtree.h"

struct CollisionCache;
void GRID_FreeCollisionCache(CollisionCache *&cache);

struct CollisionCache {
  static constexpr auto kFree = &GRID_FreeCollisionCache;

  Owned<CollisionModel> model;
  PtrDArray<MeshTriangle> hits;
};

// Both fail as boxtree_BuildGeomModel does. The update frees the old one first, so after its failure there is none.
Status GRID_CreateCollisionCache(Geom &geom, Owned<CollisionCache> &cache);
Status GRID_UpdateCollisionModel(Geom &geom, Owned<CollisionCache> &cache);
