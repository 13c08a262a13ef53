// The faces of a body as shapes of OpenCASCADE that share their edges and vertices.
#pragma once

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <vector>

#include "kits/psfacet/Geometry.h"

struct BodyFace {
  const TransmitNode *node;
  TopoDS_Face shape;    // null where it could not be built
  std::string problem;  // why, for developers
};

struct Body {
  bool isSolid = false;
  std::vector<BodyFace> faces;
};

Body BuildBody(const TransmitNode &node, Geometry &geometry);
