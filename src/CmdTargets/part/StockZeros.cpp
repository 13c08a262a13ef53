#include "CmdTargets/part/StockZeros.h"

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/contact/rotary/RotaryAxis.h"

namespace {

constexpr int kPlaces = 27;
constexpr PerUnit<double> kNear{0.002, 0.05};  // the box of a faceted cylinder isn't exact

// Of 1 to 27: along each axis the low end, the middle and the high end.
Vec3 PlaceOf(const BoundingBox &box, int place) {
  const int index = place - 1;
  const auto along = [&](int axis, int step) { return std::lerp(box.min[axis], box.max[axis], step / 2.0); };
  return {along(0, index % 3), along(1, index / 3 % 3), along(2, index / 9)};
}

bool IsNear(const Vec3 &a, const Vec3 &b, const PartModel &part) { return Length(a - b) <= kNear[part.GetUnitMode()]; }

// In its own frame the zero is the origin.
int FindPlace(const BoundingBox &box, const PartModel &part) {
  for (int place = 1; place <= kPlaces; ++place) {
    if (IsNear(PlaceOf(box, place), {}, part)) return place;
  }
  return 0;
}

// A zero on the axis about which the part turns goes only along that: the machine knows no other.
Vec3 StayOnAxis(const Vec3 &origin, const Vec3 &place, const PartModel &part) {
  const RotaryAxis axis{part.machine.primaryCentre, part.machine.primaryAxis};
  const auto turns = [](const Owned<MopRecord> &op) { return op->rotation || mop_IsFourthAxis(*op); };
  const bool isOnAxis = IsNear(origin, axis.FootOf(origin), part);
  return isOnAxis && std::ranges::any_of(part.GetOperationRing(), turns) ? axis.FootOf(place) : place;
}

std::vector<ZeroMove> FindMoves(const PartModel &part) {
  std::vector<ZeroMove> moves;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!op->mcsFrame || op->placeOnStock < 1 || op->placeOnStock > kPlaces) continue;
    const std::optional<BoundingBox> box = zeros_StockBox(*op->mcsFrame, part);
    if (!box) continue;
    const Vec3 &origin = op->mcsFrame->origin;
    const Vec3 place = StayOnAxis(origin, ToWorld(*op->mcsFrame, PlaceOf(*box, op->placeOnStock)), part);
    if (!IsNear(place, origin, part)) moves.push_back({op->birth, origin, place});
  }
  return moves;
}

bool MayMove(const PartModel &part) {
  const UserText question{0, "The zero of \"Set MCS\" lay on the stock. Put it on the same place of the new one?"};
  if (!part.setup.keepsZeros) return appsup_Ask(question);
  remarks_Add(question);
  return false;
}

}  // namespace

std::optional<BoundingBox> zeros_StockBox(const CoordFrame &frame, const PartModel &part) {
  const BoundingBox partBox = part.GetPartBox(&frame);
  BoundingBox box;
  const bool isKnown = part.GetStock() && stock_GetBox(&frame, bbox_IsValid(partBox) ? &partBox : nullptr,
                                                       *part.GetStock(), box) == Status::Ok;
  return isKnown ? std::optional(box) : std::nullopt;
}

void zeros_NotePlaces(PartModel &part) {
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!op->mcsFrame) continue;
    const std::int32_t ofPart = op->placeOnStock & kZeroOfPart;
    if (const auto box = zeros_StockBox(*op->mcsFrame, part)) op->placeOnStock = ofPart | FindPlace(*box, part);
  }
}

void zeros_LeavePart(MopRecord &op) { op.placeOnStock &= ~kZeroOfPart; }

std::vector<ZeroMove> zeros_FollowStock(PartModel &part) {
  std::vector<ZeroMove> moves = FindMoves(part);
  if (!moves.empty() && !MayMove(part)) moves.clear();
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
