// What a profile of a drawing runs beside, and what else the drawing has there.
#pragma once

#include <optional>

#include "CmdTargets/part/PartModel.h"

// In the frame of the toolpath, and with the side that is cut on their left; of the others that would be.
struct SheetCurves {
  TraceList selected;  // also open ones
  TraceList others;    // closed ones in view
  TraceList hidden;    // closed ones on layers that aren't
};

// None for anything but a profile that was computed just now, from a part without surfaces.
std::optional<SheetCurves> sheet_CurvesOf(const MopRecord &op, const PartModel &part);
