// The classes of a 3DM file that are known here, and the objects that hold their data.
#pragma once

#include "kits/opennurbs/Chunk.h"

enum class ON_Class {
  None,
  Unknown,
  Point,
  Line,
  Arc,
  Polyline,
  PolyCurve,
  NurbsCurve,
  NurbsSurface,
  PlaneSurface,
  Revolution,
  SumSurface,
  Extrusion,
  Brep,
  Mesh,
  Layer,
  Material,
  Block,
  Instance,
};

struct StoredObject {
  ON_Class kind;
  Chunk data;
};

// The next chunk of `around`. Where the data have a sum that can be checked, it is.
StoredObject ReadObject(Chunk &around);
