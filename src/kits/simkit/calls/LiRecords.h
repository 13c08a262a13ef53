// What stands behind the handles of LiKit.h.
#pragma once

#include <optional>

#include "kits/simkit/calls/CutGrid.h"
#include "kits/simkit/stock/MeshScan.h"
#include "kits/simkit/surface/Surface.h"

struct LiPrimitive {
  // A triangle solid, until it is stored.
  std::vector<Triangle> triangles;
  simkit::OpenColumns openColumns = simkit::OpenColumns::Empty;

  // A stock.
  simkit::CutGrid grid;
  simkit::Surface surface;
  std::unique_ptr<const simkit::Comparison> comparison;
  bool showsComparison = false;  // what the surface was made with

  // A tool or holder.
  simkit::ToolPieces pieces;
  LiInteraction interaction = LiInteraction::Cuts;
  RgbColor cutColour, clashColour;
  double facetTolerance = DBL_MAX;
  simkit::ToolPlace place;
  LiHandle holder, stock;

  bool visible = true;
  int translucency = 0;
  double visualTolerance = DBL_MAX;
};

struct LiSession {
  LiSessionType type;
  LiHandle stock, tool;
};

namespace simkit {

template <class T>
T ControlOr(LiControl control, T otherwise) {
  const LiValue value = LiControlGet(control);
  return std::holds_alternative<T>(value) ? std::get<T>(value) : otherwise;
}

// How many may work at the same time.
int Threads();

void Journal(std::string_view line);
void RaiseEvent(int event, const LiEvent &record);

}  // namespace simkit
