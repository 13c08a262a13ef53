/*
 * Replaces the construction grid, keeping `savedGrid` in step, and carries it to and from part
 * files.
 */
#include "CmdTargets/part/PlaneMan.h"

#include "cfiles/base/files/archive.h"

void CPlaneMan::ResetPlane(double spacing, double extentX, double extentY) {
  LoadFromGrid({.spacing = spacing, .marginCells = grid.marginCells, .extentX = extentX, .extentY = extentY});
}

void CPlaneMan::LoadFromGrid(const ConstructionGrid &stored) {
  const bool snap = grid.snap;
  grid = stored;
  grid.snap = snap;
  savedGrid = grid;
}

Status CPlaneMan::WriteChunk(OutputFile &file) const {
  // ReadChunk must read the same values in the same order. `snap` isn't written.
  archive_WriteAll(file, grid.spacing, grid.marginCells, grid.extentX, grid.extentY, grid.frame);
  return file.status();
}

Status CPlaneMan::ReadChunk(InputFile &file, ConstructionGrid &stored) {
  // Read into a local grid first, so that `stored` is unchanged when reading fails or a number
  // isn't finite.
  ConstructionGrid read;
  QX_TRY(archive_ReadAll(file, read.spacing, read.marginCells, read.extentX, read.extentY, read.frame));
  if (!IsFinite({read.spacing, read.extentX, read.extentY}) || !frame_IsFinite(read.frame)) return Status::ReadFailed;
  stored = read;
  return Status::Ok;
}

bool frame_IsFinite(const CoordFrame &frame) {
  return IsFinite(frame.origin) && IsFinite(frame.axes.x) && IsFinite(frame.axes.y) && IsFinite(frame.axes.z);
}
