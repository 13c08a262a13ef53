// Cuts the stock with the moves of one operation, and measures how they cut:
//
//   rapid      the deepest that a rapid move is in the stock, square to the tool
//   retracts   how often feed is followed by rapid; the last way up counts
//   lifts      how many of these lead above the stock's top
//   plunge     the fastest feed at which a move that falls upright takes stock
//   fastest    the same for all other moves
//   fall       the fastest feed at which a move steeper than 45 degrees takes more than the tool's radius from under
//   its
//              middle
//   crawl      the longest move straight up at a feed
//   ramps      runs of falling moves that take stock with the flutes, not just with a wider shank
//   steepest   degrees, of such a move; a plunge has 90
//   rampspan   the least room that such a run takes, seen from above
//   deepest    the most that one move takes off a needle
//   deepcut    the same for two needles at once: one alone may be a sliver at the tool's rim
//   middle     the most that one move takes off a needle over which the tool's axis comes: not beside a wall
//   levels     heights at which level moves take stock
//   length     of all moves at a feed; and of that length the share
//   air        that takes nothing,
//   slot       that cuts as wide as the tool
//   climb      of the rest, the share with the stock on its right
//   volume     taken
//   bottom     the lowest tip
//   highest    the highest tip that takes stock, other than on its way down
//   end        the height of the last tip
//   minx, maxx, miny, maxy   of the tips below the stock's top
#pragma once

#include <map>
#include <span>

#include "cfiles/strategies/judge/moves.h"

struct Measure {
  double value = 0;
  std::optional<Vec3> where;
};
using Measures = std::map<std::string, Measure>;

// What reaches no deeper into the stock than the tolerance takes none.
Measures CutAndMeasure(const Cutter &cutter, std::span<const Move> moves, double tolerance, Needles &stock);
