/*
 * Judges whether walls finished with compensation still come out to size when the tool is wider
 * than the program assumes. WornMoves sorts the moves into the cuts that finish a wall and those
 * that are judged where the control really makes them. The points that the first group touches are
 * then tested against the second.
 */
#include "cfiles/strategies/judge/Compensation.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/cv.h"

namespace {

constexpr double kWear = 2, kTouch = 2;  // in tolerances
constexpr double kSameFeed = 1e-4;

Vec3 Along(const Move &move) { return UnitOrZero(InXY(move.to - move.from), kPointTolerance); }

// What a control makes of the moves of a tool that is wider by `wear`.
struct WornMoves {
  std::vector<Move> finishing;  // with compensation, as programmed
  std::vector<Move> others;     // as they are really made
  std::optional<Vec3> refusal;

  WornMoves(std::span<const Move> moves, double wear) {
    int active = 0;
    Vec3 offset;
    for (std::size_t i = 0; i < moves.size(); ++i) {
      Move move = moves[i];
      const Vec3 along = Along(move);
      // Straight up or down there is no side to shift to. With the offset on, such a move is not
      // judged.
      if (bs_IsZeroVector(along)) {
        if (!active) others.push_back(move);
        continue;
      }
      const int wanted = move.compensation;
      const bool switches = std::exchange(active, wanted) != wanted;
      if (switches && move.onCurve) refusal = move.from;
      // It ends square to the start of the next move.
      const Vec3 way = switches ? NextAlong(moves.subspan(i + 1)).value_or(along) : along;
      // The start carries the old offset and the end the new one, so a switching move takes up the
      // difference evenly. With a tolerance of 0.01 and a compensation of 1, a move that switches
      // on ends 0.02 to the left.
      move.from += offset;
      offset = LeftOf(way) * (wanted * wear);
      move.to += offset;
      (wanted && !switches ? finishing : others).push_back(wanted && !switches ? moves[i] : move);
    }
  }

 private:
  static std::optional<Vec3> NextAlong(std::span<const Move> moves) {
    const auto next = std::ranges::find_if(moves, [](const Move &move) { return !bs_IsZeroVector(Along(move)); });
    if (next == moves.end() || !next->compensation) return std::nullopt;
    return Along(*next);
  }
};

std::vector<PartPoint> PointsTouched(const std::vector<PartPoint> &points, const Cutter &cutter,
                                     std::span<const Move> moves, double within, const Cells &cells) {
  std::vector<std::vector<const PartPoint *>> waiting(cells.Count());
  double allowance = 0;
  for (const PartPoint &point : points) {
    waiting[cells.IndexOf(point.position)].push_back(&point);
    // The search has to reach as far as the point with the largest allowance can be touched from.
    allowance = std::max(allowance, point.sideways + point.allRound);
  }
  std::vector<PartPoint> touched;
  for (const Move &move : moves) {
    cells.Near(move, cutter.Reach() + allowance + within, [&](int index) {
      // A touched point leaves its cell, so it is copied once however many moves pass it.
      std::erase_if(waiting[index], [&](const PartPoint *point) {
        const bool isTouched = cutter.DepthAlong(move, point->position, point->sideways) + point->allRound > -within;
        if (isTouched) touched.push_back(*point);
        return isTouched;
      });
    });
  }
  return touched;
}

}  // namespace

Worst DeepestWhenWorn(const WantedShape &shape, const ShapeSpec &spec, const Cutter &cutter, double cutFeed,
                      std::span<const Move> moves, const Cells &cells) {
  const double wear = kWear * spec.tolerance;
  WornMoves worn(moves, wear);
  const auto isLead = [&](const Move &move) { return std::abs(move.feed - cutFeed) > kSameFeed * cutFeed; };
  // A lead with the offset on finishes no wall, so points that it alone touches don't count.
  std::erase_if(worn.finishing, isLead);
  if (worn.refusal) return {HUGE_VAL, *worn.refusal};
  WantedShape finished{.points = PointsTouched(shape.points, cutter, worn.finishing, kTouch * spec.tolerance, cells)};
  // A wider tool is as deep in a wall as the tool itself in a nearer one.
  for (PartPoint &point : finished.points) point.sideways += wear;
  return DeepestGouge(finished, cutter, worn.others, cells);
}
