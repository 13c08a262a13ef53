#include "cfiles/base/objectid.h"

#include <algorithm>

namespace {
constinit ObjectId counter = 0;
}

ObjectId NextObjectId() {
  const ObjectId id = counter;
  counter = static_cast<ObjectId>(static_cast<std::uint32_t>(id) + 1);  // a file may have raised it to the very top
  return id;
}

void SetObjectIdCounter(ObjectId next) { counter = next; }
ObjectId RaiseObjectId(ObjectId next) { return counter = std::max(counter, next); }
