// The curves of a drawing for a profile or a carving: those that it cuts along or up to, and the others of the drawing.
#pragma once

#include <optional>
#include <set>

#include "CmdTargets/operations/ClearedPockets.h"

// The curves are copies in the frame of the toolpath. Each runs so that the operation cuts on its left, or would if the
// curve were selected. For a profile, outlines with a small gap are closed.
struct SheetCurves {
  TraceList selected;          // also open ones
  TraceList others;            // closed ones in view
  TraceList hidden;            // closed ones on layers that aren't
  bool areCutThrough = false;  // the selected ones, down to the bottom of the stock
  bool areCutOut = false;      // or hardly less: down to a skin that holds them, or in a stock that was typed thicker
  bool areScratched = false;   // by a thin tool, hardly deeper than the copper of a circuit board
  ClearedPockets pockets;      // among the selected ones

  // The curves among all these that other profiles from the same side cut about as deep as this one, through at least
  // about half of the stock; and the ones of them that are cut on their outside.
  std::set<const Trace *> cutAsDeepByOthers, cutOutByOthers;
};

// Collects the curves for an operation that was computed just now. `edited` is the operation of the part that it will
// replace, or null. None unless the operation is a carving, or a profile of a part without surfaces.
std::optional<SheetCurves> sheet_CurvesOf(const MopRecord &op, const MopRecord *edited, const PartModel &part);
