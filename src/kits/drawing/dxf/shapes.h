// The entities of a DXF file, from their records.
#pragma once

#include <functional>

#include "kits/drawing/dxf/DxfRecord.h"

// What an entity refers to by name.
struct DxfContext {
  int codePage = kUsualCodePage;
  std::function<int(std::string_view)> blockNamed;
  std::function<OdTextStyle(std::string_view)> styleNamed;
};

// A POLYLINE comes without its vertices.
OdDbEntity::Shape ShapeOf(const DxfRecord &record, const DxfContext &context);
// Nothing happens unless the shape is that of a POLYLINE.
void AddVertex(const DxfRecord &vertex, OdDbEntity::Shape &shape);
