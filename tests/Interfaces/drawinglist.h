// What a drawing holds, a line for each thing, as `lab drawing` prints it.
#pragma once

#include "Interfaces/drawing/DwgImporter.h"

struct DrawingLine {
  std::string head;             // "unit mm", "layer R G B NAME", "curve NAME R G B", "mesh NAME R G B"
  std::vector<double> figures;  // of a curve or mesh: length or area, then the tight box
  std::string layer;
};

std::vector<DrawingLine> ListOf(const DwgImporter &drawing);
std::string TextOf(const DrawingLine &line);
