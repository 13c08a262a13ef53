// The bytes of part files, made by writers that share nothing with the readers. The texts keep every digit.
#pragma once

#include "cfiles/mesh/shapes.h"

// Faces with any number of corners over a table of points.
struct Polygons {
  std::vector<Vec3> points;
  std::vector<std::vector<int>> faces;
};

// Equal corners become one point.
Polygons PolygonsOf(const Soup &soup);

std::string RawOf(const Soup &soup);
std::string FFOf(const Soup &soup);
// A block for each body, each with two records of extra data.
std::string FXOf(const std::vector<Polygons> &bodies);

// Entities, and the file around them.
std::string Dxf3dFacesOf(const Polygons &body);
std::string DxfPolyfaceOf(const Polygons &body);
std::string DxfOf(const std::string &entities);

std::string Vrml1Of(const Polygons &body);
std::string Vrml2Of(const Polygons &body);

// Every `from` in the text.
std::string Replaced(std::string text, const std::string &from, const std::string &to);
