#include "CmdTargets/part/StockZeros.h"

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/contact/rotary/RotaryAxis.h"

namespace {

constexpr int kPlaces = 27;
constexpr PerUnit<double> kNear{0.002, 0.05};  // the box of a faceted cylinder isn't exact

// The point of the box at one of the places 1 to 27: along each axis the low end, the middle or the high end.
Vec3 PlaceOf(const BoundingBox &box, int place) {
  const int index = place - 1;
  const auto along = [&](int axis, int step) { return std::lerp(box.min[axis], box.max[axis], step / 2.0); };
  return {along(0, index % 3), along(1, index / 3 % 3), along(2, index / 9)};
}

bool IsNear(const Vec3 &a, const Vec3 &b, const PartModel &part) { return Length(a - b) <= kNear[part.GetUnitMode()]; }

// The place of the zero on a box in the zero's own frame, where the zero is the origin; 0 if it is at none of the
// places.
int FindPlace(const BoundingBox &box, const PartModel &part) {
  for (int place = 1; place <= kPlaces; ++place) {
    if (IsNear(PlaceOf(box, place), {}, part)) return place;
  }
  return 0;
}

// Whether the place is in the middle of a box across the direction, wherever it lies along the direction.
bool IsInMiddleAcross(const Vec3 &direction, const Matrix3 &axes, int place) {
  const Vec3 fromMiddle = ToWorld(axes, PlaceOf({{-1, -1, -1}, {1, 1, 1}}, place));
  return Length(Cross(direction, fromMiddle)) <= kPointTolerance;
}

// Returns `next`, or the point of the rotary axis nearest to it if the zero has to stay on the axis. The machine knows
// no other zero for a part that it turns. A zero in the middle of a bar stays on the axis even before an operation
// turns the bar.
Vec3 StayOnAxis(const CoordFrame &zero, int place, const Vec3 &next, const PartModel &part) {
  const RotaryAxis axis{part.machine.primaryCentre, part.machine.primaryAxis};
  const auto turns = [](const Owned<MopRecord> &op) { return op->rotation || mop_IsFourthAxis(*op); };
  const bool isOfBar =
      part.machine.kind != MachineKind::ThreeAxis && IsInMiddleAcross(axis.direction, zero.axes, place);
  const bool isOnAxis = IsNear(zero.origin, axis.FootOf(zero.origin), part);
  return isOnAxis && (isOfBar || std::ranges::any_of(part.GetOperationRing(), turns)) ? axis.FootOf(next) : next;
}

// Whether the zero is still at its place on the part to which it was set. Surfaces that came later, as copies for a
// second vice, stand behind the others in the list, and take no zero along.
bool IsStillOnPart(const CoordFrame &zero, int place, const PartModel &part) {
  BoundingBox box;
  return std::ranges::any_of(part.database.GetObjects(kAllSurfaces), [&](const MGraphic *surface) {
    box = bbox_Union(box, surface->GetBoundingBoxInFrame(zero));
    const Vec3 size = bbox_Size(box);
    const bool isSolid = std::min({size.x, size.y, size.z}) > kNear[part.GetUnitMode()];
    return isSolid && IsNear(PlaceOf(box, place), {}, part);
  });
}

// Where the zero belongs now. None without a stock, for a zero that has no place, and for one that is still on its own
// part.
std::optional<Vec3> FindNext(const MopRecord &op, const PartModel &part) {
  const CoordFrame &zero = *op.mcsFrame;
  const std::optional<BoundingBox> stockBox = zeros_StockBox(zero, part);
  const bool isOnPart = op.placeOnPart != 0 && part.GetSurfaceCount() > 0;
  const int place = isOnPart ? op.placeOnPart : op.placeOnStock;
  if (!stockBox || place < 1 || place > kPlaces) return std::nullopt;
  const bool isOwnPart = (op.placeOnStock & kZeroOfPart) != 0;
  if (isOnPart && isOwnPart && IsStillOnPart(zero, place, part)) return std::nullopt;
  const BoundingBox box = isOnPart ? part.GetPartBox(&zero) : *stockBox;
  return StayOnAxis(zero, place, ToWorld(zero, PlaceOf(box, place)), part);
}

std::vector<ZeroMove> FindMoves(Newcomer newcomer, const PartModel &part) {
  std::vector<ZeroMove> moves;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!op->mcsFrame || (newcomer == Newcomer::Operations && op->placeOnPart != 0)) continue;
    const Vec3 &origin = op->mcsFrame->origin;
    const std::optional<Vec3> next = FindNext(*op, part);
    if (next && !IsNear(*next, origin, part)) moves.push_back({op->birth, origin, *next});
  }
  return moves;
}

bool MayMove(const PartModel &part) {
  const UserText question{
      0, "The zero of \"Set MCS\" is no longer in its place on the stock or the part.  Put it back there?"};
  if (!part.setup.keepsZeros) return appsup_Ask(question);
  remarks_Add(question);
  return false;
}

void LetGoOfPart(const std::vector<ZeroMove> &moves, const PartModel &part) {
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (std::ranges::count(moves, op->birth, &ZeroMove::zero) > 0) op->placeOnPart = 0;
  }
}

}  // namespace

std::optional<BoundingBox> zeros_StockBox(const CoordFrame &frame, const PartModel &part) {
  const BoundingBox partBox = part.GetPartBox(&frame);
  BoundingBox box;
  const bool isKnown = part.GetStock() && stock_GetBox(&frame, bbox_IsValid(partBox) ? &partBox : nullptr,
                                                       *part.GetStock(), box) == Status::Ok;
  return isKnown ? std::optional(box) : std::nullopt;
}

std::int32_t zeros_FindPlaceOnPart(const CoordFrame &frame, const PartModel &part) {
  return part.GetSurfaceCount() > 0 ? FindPlace(part.GetPartBox(&frame), part) : 0;
}

void zeros_NotePlaces(PartModel &part) {
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!op->mcsFrame) continue;
    const std::int32_t ofPart = op->placeOnStock & kZeroOfPart;
    if (const auto box = zeros_StockBox(*op->mcsFrame, part)) op->placeOnStock = ofPart | FindPlace(*box, part);
  }
}

void zeros_LeavePart(MopRecord &op) {
  op.placeOnStock &= ~kZeroOfPart;
  if (op.placeOnStock != 0) op.placeOnPart = 0;
}

void zeros_LeaveSide(PartModel &part) {
  const OperationRing &operations = part.GetOperationRing();
  for (const Owned<MopRecord> &zero : operations) {
    const auto isCutFromIt = [&](const Owned<MopRecord> &op) {
      return op->tool && op->toolpath && part.FindZeroOperation(op.get()) == zero.get();
    };
    if (std::ranges::any_of(operations, isCutFromIt)) zero->placeOnPart = 0;
  }
}

std::vector<ZeroMove> zeros_FollowStock(PartModel &part, Newcomer newcomer) {
  std::vector<ZeroMove> moves = FindMoves(newcomer, part);
  if (!moves.empty() && !MayMove(part)) {
    LetGoOfPart(moves, part);
    moves.clear();
  }
  zeros_Move(moves, part);
  zeros_NotePlaces(part);  // after No it lies on none, or on another
  return moves;
}

void zeros_Move(std::vector<ZeroMove> &moves, PartModel &part) {
  for (ZeroMove &move : moves) {
    for (const Owned<MopRecord> &op : part.GetOperationRing()) {
      if (op->birth != move.zero || !IsNear(op->mcsFrame->origin, move.from, part)) continue;
      op->mcsFrame->origin = move.to;
      part.EndOperationChange(*op);
    }
    std::swap(move.from, move.to);
  }
  if (moves.empty()) return;
  part.UpdateAllViews(HintOperationChanged);
  part.UpdateAllViews(HintRepaint);
}
