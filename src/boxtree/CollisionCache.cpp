/*
 * Creates, rebuilds and frees a cache that owns the collision model of a geometry.
 */
#include "boxtree/CollisionCache.h"

void GRID_FreeCollisionCache(CollisionCache *&cache) { delete std::exchange(cache, nullptr); }

Status GRID_CreateCollisionCache(Geom &geom, Owned<CollisionCache> &cache) {
  Owned<CollisionModel> model;
  QX_TRY(boxtree_BuildGeomModel(geom, model));
  cache.reset(new CollisionCache{std::move(model)});
  return Status::Ok;
}

Status GRID_UpdateCollisionModel(Geom &geom, Owned<CollisionCache> &cache) {
  // Emptied first, so a failed build leaves no outdated model behind.
  cache.reset();
  return GRID_CreateCollisionCache(geom, cache);
}
