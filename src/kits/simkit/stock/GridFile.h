// A grid in a file: its layout and palette, each different tile once, and which of them lies where.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "kits/simkit/stock/NodeGrid.h"

namespace simkit {

Status WriteGrid(const NodeGrid &grid, OutputFile &file);
// ReadFailed also when nodes and crossings don't fit together.
Status ReadGrid(InputFile &file, NodeGrid &grid);

}  // namespace simkit
