// What a profile of a drawing runs beside, or a carving cuts up to, and what else the drawing has there.
#pragma once

#include <optional>
#include <set>

#include "CmdTargets/operations/ClearedPockets.h"

// In the frame of the toolpath, and with the side that is cut on their left; of the others that would be. Beside a
// profile outlines with a small gap are closed.
struct SheetCurves {
  TraceList selected;          // also open ones
  TraceList others;            // closed ones in view
  TraceList hidden;            // closed ones on layers that aren't
  bool areCutThrough = false;  // the selected ones, down to the bottom of the stock
  bool areCutOut = false;      // or hardly less: down to a skin that holds them, or in a stock that was typed thicker
  bool areScratched = false;   // by a thin tool, hardly deeper than the copper of a circuit board
  ClearedPockets pockets;      // among the selected ones

  // Of all these, what other profiles from this side cut as deep as this one, through all of the stock or about half,
  // and where they run round the outside.
  std::set<const Trace *> cutAsDeepByOthers, cutOutByOthers;
};

// Of an operation that was computed just now, and will replace `edited` if that isn't null. None for anything but a
// carving, and a profile of a part without surfaces.
std::optional<SheetCurves> sheet_CurvesOf(const MopRecord &op, const MopRecord *edited, const PartModel &part);
