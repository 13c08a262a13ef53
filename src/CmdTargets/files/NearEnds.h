// Curves of a drawing whose ends should meet, but miss each other because a program has rounded them: by up to 0.005
// mm, or 0.0002 inch. A line and an arc that were written with four decimals of an inch can miss each other by nearly
// that.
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

// Joins curves of the list at ends that should meet, and closes rings with wider gaps.
//
// Ends that miss each other by a rounding are moved together, the nearest first, and their curves are joined. A curve
// whose own ends are that near is closed. These ends stay apart:
// - more than two that are near each other, except the only two of a layer;
// - ends that meet already, for there curves branch;
// - ends of curves that lie on each other.
//
// Wider gaps, of up to 0.15 mm or 0.006 inch, are closed by short lines where that makes a ring of several curves of
// one layer. These are no such ring:
// - curves with a third end near one of the gaps, as in hatching;
// - two tracks side by side;
// - a small ring of which a gap is a good part, for then the gap is meant.
//
// Crumbs, which are open curves as short as the gaps, are removed where a gap was closed, and all along such a ring.
//
// A joined curve takes the place of its first curve in the list, and runs as that did. Its first point has the `spare`
// of that curve's first point.
void part_CloseGaps(UnitMode units, std::vector<LooseCurve> curves, TraceList &list);
