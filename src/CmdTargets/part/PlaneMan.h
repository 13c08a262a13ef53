// CPlaneMan: the part's construction grid, whose frame is the construction plane.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "objects/ConstructionGrid.h"

struct CPlaneMan {
  ConstructionGrid grid;
  ConstructionGrid savedGrid;  // what comes back when the grid's pages are cancelled

  // Both keep `snap`. ResetPlane also keeps the margin, and puts the plane on the world's XY plane.
  void ResetPlane(double spacing, double extentX, double extentY);
  void LoadFromGrid(const ConstructionGrid &stored);

  // The grid in a part file. ReadFailed also for numbers that are not finite.
  Status WriteChunk(OutputFile &file) const;
  static Status ReadChunk(InputFile &file, ConstructionGrid &stored);
};

// For readers of files, which refuse any other frame.
bool frame_IsFinite(const CoordFrame &frame);
