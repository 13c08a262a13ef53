// The zeros of Set MCS that lie on the stock: at a corner, in the middle of an edge or a face, or at the centre of its
// box, which is measured in the zero's own frame. Each can move to the same place of another stock:
//
//   zeros_NotePlaces(part);
//   part.simulation.SetStock(std::move(larger));
//   std::vector<ZeroMove> moved = zeros_FollowStock(part);  // asks
//
// The operations keep these places, also in a part file and a knowledge base. So the next stock may come much later,
// and belong to another part.
//
// A zero that was set to the box of a solid part belongs there, whatever the stock is. If the part was mirrored, scaled
// or moved, the next stock brings the zero back to its place on the part.
#pragma once

#include <optional>
#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/objectid.h"

class PartModel;
struct MopRecord;

// The box of the stock, measured in this frame, for "Set to Stock Box". None without a stock.
std::optional<BoundingBox> zeros_StockBox(const CoordFrame &frame, const PartModel &part);

// The value of `placeOnPart` for a zero with this frame that was set to the part's box; 0 for a drawing.
std::int32_t zeros_FindPlaceOnPart(const CoordFrame &frame, const PartModel &part);

// Notes at which place of the stock each zero lies. Without a stock the last places stay. Call this before the stock
// changes, the part goes, or operations come, leave by the clipboard or are stored.
void zeros_NotePlaces(PartModel &part);

// Call this for each operation when the part goes, and for operations that come from another part. A zero that was set
// to the part's box then counts as one on the stock, if it lies there, too.
void zeros_LeavePart(MopRecord &op);

// Call this when another face has come on top. A zero from which the side before was cut stays with that side, and no
// longer follows the part.
void zeros_LeaveSide(PartModel &part);

struct ZeroMove {
  ObjectId zero = 0;  // the birth of its Set MCS
  Vec3 from, to;
};

// What has come. If it is only operations, zeros on the part's box wait for the next stock.
enum class Newcomer { Stock, Operations };

// Call this after the change. If zeros have left their places, it asks once whether they may go there again, and
// returns the moves that were made. While the part's setup has `keepsZeros`, the answer is No.
std::vector<ZeroMove> zeros_FollowStock(PartModel &part, Newcomer newcomer = Newcomer::Stock);
// Makes the moves, and then turns them round, so that the next call leads back: for Undo, and then again for Redo. A
// zero that was set elsewhere meanwhile stays there.
void zeros_Move(std::vector<ZeroMove> &moves, PartModel &part);
