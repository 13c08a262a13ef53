// The objects of a DWG file, found by their handles and read as far as all have the same fields. All throws OdError.
#pragma once

#include <map>

#include "kits/drawing/dwg/Bits.h"

enum class DwgType {
  Text = 1,
  AttributeDefinition = 3,
  Insert = 7,
  InsertArray = 8,
  Vertex2d = 10,
  Vertex3d = 11,
  GridVertex = 12,
  FaceVertex = 13,
  FaceRecord = 14,
  Polyline2d = 15,
  Polyline3d = 16,
  Arc = 17,
  Circle = 18,
  Line = 19,
  Point = 27,
  Face = 28,
  PolyFaceMesh = 29,
  PolygonMesh = 30,
  Ellipse = 35,
  Spline = 36,
  MText = 44,
  BlockTable = 48,
  Block = 49,
  LayerTable = 50,
  Layer = 51,
  Style = 53,
  LightPolyline = 77,
};

// An object of the file. Its base holds its data, from the first field of its own type on.
struct DwgObject : Bits {
  Release release{};
  int codePage = 0;
  DwgType type{};
  Handle handle = 0;
  Bits handles, strings;

  // Only entities have these.
  RgbColor color{0, 0, 0};
  Handle layer = 0, next = 0;
  bool isInvisible = false;

  bool Since(Release first) const { return release >= first; }
  Handle Reference() { return handles.H(handle); }
  // UTF-8.
  std::string T();
  void SkipThickness();
  Vec3 Normal() { return Since(Release::R2000) && B() ? kAxisZ : P(); }
};

class DwgObjects {
 public:
  explicit DwgObjects(const DwgSections &fileSections);

  // Each checks the object's CRC; one that is missing or of another type is damage.
  DwgObject Entity(Handle handle) const;
  DwgObject Record(Handle handle, DwgType type) const;
  bool Has(Handle handle) const { return offsets.contains(handle); }
  // The first of a type.
  Handle Find(DwgType type) const;

 private:
  void ReadMap();
  void ReadClasses();
  // Up to its type.
  DwgObject Open(Handle handle, bool checked) const;
  void ReadCommon(bool isEntity, DwgObject &object) const;

  const DwgSections &sections;
  std::map<Handle, std::uint64_t> offsets;
  std::map<int, DwgType> classes;  // that stand for a type
};
