// Curves of a drawing whose ends should meet, and miss each other by what a program has rounded: by up to 0.005 mm, or
// 0.0002 inch. A line and an arc that were written with four decimals of an inch can miss each other by nearly that.
#pragma once

#include <string_view>
#include <vector>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/trace/trace.h"

struct LooseCurve {
  TraceListNode *node = nullptr;
  std::string_view layer;
  bool isCopy = false;  // of what another layer holds: it is joined only with curves of its own
};

// Moves such ends onto each other, the nearest first, and joins the curves of the list there. A joined one comes in the
// place of its first curve, runs as that did, and its first point has that one's `spare`. A curve whose own ends are
// that near is closed. Crumbs as short as the gaps go where one was closed.
//
// Where more than two ends are near, just two on one layer are joined, or none. Ends that meet already stay apart, for
// there curves branch; so do those of curves that lie on each other.
//
// Then short lines close gaps of up to 0.15 mm, or 0.006 inch, where that makes a ring of several curves of one layer.
// None of its ends may have a third one near, or it is hatching; two tracks side by side are no ring; and gaps that are
// a good part of a small one are meant. Crumbs that lie as near to such a ring go.
void part_CloseGaps(UnitMode units, std::vector<LooseCurve> curves, TraceList &list);
