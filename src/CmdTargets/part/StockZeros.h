// The zeros of Set MCS that lie on the stock: at a corner, in the middle of an edge or a face, or at the centre of its
// box, which is measured in the zero's own frame. Each can go over to the same place of another stock:
//
//   zeros_NotePlaces(part);
//   part.simulation.SetStock(std::move(larger));
//   std::vector<ZeroMove> moved = zeros_FollowStock(part);  // asks
//
// The places stay with the operations, also in a part file and a knowledge base. So it may be long until there is a
// stock again, and that of another part.
//
// A zero that was set to the box of a solid part belongs there, whatever the stock is. If that was mirrored, scaled or
// moved, the next stock brings it back to its place on the part.
#pragma once

#include <optional>
#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/objectid.h"

class PartModel;
struct MopRecord;

// Where "Set to Stock Box" puts a zero with this frame. None without a stock.
std::optional<BoundingBox> zeros_StockBox(const CoordFrame &frame, const PartModel &part);

// Of a zero with this frame that was set to the part's box, for `placeOnPart`; 0 for a drawing.
std::int32_t zeros_FindPlaceOnPart(const CoordFrame &frame, const PartModel &part);

// To be called before the stock changes, the part goes, or operations come, leave by the clipboard or are stored.
// Without a stock the last places stay.
void zeros_NotePlaces(PartModel &part);

// To be called for each operation when the part goes, and for those that come from another one: then a zero that was
// set to the part's box counts as one on the stock if it lies there, too.
void zeros_LeavePart(MopRecord &op);

// To be called when another face has come on top: a zero from which the side before was cut stays with that.
void zeros_LeaveSide(PartModel &part);

struct ZeroMove {
  ObjectId zero = 0;  // the birth of its Set MCS
  Vec3 from, to;
};

// Where only operations come, zeros on the part's box wait for the next stock.
enum class Newcomer { Stock, Operations };

// After that: one question for all zeros that would move, and those that have. The answer is No while the part's setup
// has `keepsZeros`.
std::vector<ZeroMove> zeros_FollowStock(PartModel &part, Newcomer newcomer = Newcomer::Stock);
// Afterwards the moves lead back, for Undo, and then again for Redo. A zero that was set elsewhere meanwhile stays
// there.
void zeros_Move(std::vector<ZeroMove> &moves, PartModel &part);
