// The entities of a DWG file, from their own fields.
#pragma once

#include <functional>

#include "kits/drawing/dwg/DwgObject.h"

// The other objects that an entity leads to.
struct DwgContext {
  std::function<int(Handle)> blockAt;
  std::function<OdTextStyle(Handle)> styleAt;
  // Reads the fields that list the owner's children, and visits each.
  std::function<void(DwgObject &owner, const std::function<void(DwgObject &)> &visit)> forChildren;
};

OdDbEntity::Shape ShapeOf(DwgObject &entity, const DwgContext &context);
