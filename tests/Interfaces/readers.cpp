#include "Interfaces/readers.h"

#include "Interfaces/DXFGeom.h"
#include "Interfaces/KVBInterface.h"
#include "Interfaces/RAWInterface.h"
#include "Interfaces/STLInterface.h"
#include "Interfaces/TECHNOInterface.h"
#include "Interfaces/VRMLInterface.h"

std::span<const PartFormat> PartFormats() {
  static constexpr PartFormat kFormats[] = {
      {".stl", STLInterface_Read},
      {".sla", STLInterface_Read},
      {".raw", RAWInterface_ReadFile},
      {".dat", TECHNOInterface_ReadFile},
      {".ff", [](const std::string &path, Owned<Geom> &geom) { return KVBInterface_ReadFile(path, "ff", geom); }},
      {".fx", [](const std::string &path, Owned<Geom> &geom) { return KVBInterface_ReadFile(path, "fx", geom); }},
      {".wrl", VRMLInterface_ReadFile},
      {".dxf", DXFGeom_ReadMeshFile},
  };
  return kFormats;
}
