// What a CAD file says of its objects besides their shape. A reader gives one record for each curve and each mesh, in
// their order. The texts are code page 1252.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/color.h"

struct RhinoObjectInfo {
  RgbColor color;
  int level = 0;  // the level of an IGES entity; in other formats the index of the layer
  std::string name;
  std::string layerName;
  bool colorByLayer = false;
  bool isText = false;  // a part of a letter
};
using ImportAttributes = std::vector<RhinoObjectInfo>;

struct ImportLayerRecord {
  std::string name;
  RgbColor color;
  bool visible = true;
  int index = 0;
};
using ImportedLayerTable = std::vector<ImportLayerRecord>;
