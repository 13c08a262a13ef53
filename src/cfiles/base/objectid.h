// Object ids tell a cache that its source has changed: a record takes a new id when it is made and whenever it changes,
// and the cache is stale when the id that it noted is older. The process has one counter, which starts at 0.
#pragma once

#include <cstdint>

using ObjectId = std::int32_t;

ObjectId NextObjectId();

// Both take the next id to give out, that is the largest id in use plus 1.
void SetObjectIdCounter(ObjectId next);
// Never lowers the counter; returns it.
ObjectId RaiseObjectId(ObjectId next);
