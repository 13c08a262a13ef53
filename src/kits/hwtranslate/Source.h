// hwtranslate, the program behind kits/hwnlib: it reads a file with OpenCASCADE (Source.h), turns the shapes into
// splines (Splines.h) and writes them as kits/hwnlib/wire.h says (main.cpp). OpenCASCADE reports failures by
// exceptions, and so does this program.
#pragma once

#include <TopoDS_Shape.hxx>
#include <array>
#include <optional>
#include <string>
#include <vector>

struct Attributes {
  std::optional<std::array<double, 3>> color;  // red, green and blue in percent
  int level = 0;
  std::string label;
};

// A face, or an edge or vertex that belongs to none, at its place in the world. What the file does not say of it, it
// takes from the nearest shape around it.
struct Item {
  TopoDS_Shape shape;
  Attributes attributes;
};

struct Source {
  std::vector<Item> items;
  double scale = 1;  // from the shapes' millimetres to the unit of the answer
  int lostFaces = 0, lostPlaces = 0;
  bool onlySolids = false;  // as the file says: no face is loose or of an open surface
};

Source ReadStep(const std::string &path);
Source ReadIges(const std::string &path);
