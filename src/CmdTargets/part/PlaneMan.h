// CPlaneMan: the part's construction grid, whose frame is the construction plane.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "objects/ConstructionGrid.h"

struct CPlaneMan {
  ConstructionGrid grid;
  ConstructionGrid savedGrid;  // what comes back when the grid's pages are cancelled

  // Both leave `snap`; the first also the margin, and makes the plane the world's.
  void ResetPlane(double spacing, double extentX, double extentY);
  void LoadFromGrid(const ConstructionGrid &stored);

  // In the part file. ReadFailed also for numbers that are not finite.
  Status WriteChunk(OutputFile &file) const;
  static Status ReadChunk(InputFile &file, ConstructionGrid &stored);
};

// For readers.
bool frame_IsFinite(const CoordFrame &frame);
