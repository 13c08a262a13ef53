/*
 * Checks the moves against the part's triangles by dropping tools and needles on them, and narrows
 * a WantedShape to the places where such drops allow a comparison. MeasureOnPart samples the way
 * with a grown tool for the depth below the part, then follows the heights of the moves in order
 * for rises and jumps.
 */
#include "cfiles/strategies/judge/OnPart.h"

namespace {

constexpr double kDrops = 1500, kLevelWithin = 1e-6;
constexpr double kUprightSlope = 10, kLeastJump = 10;  // the second in tolerances
// On all sides, in radii of the tool.
constexpr double kRoom = 0.35;

// Half of the drops go to the ends of moves, half are spread along the way.
Worst DeepestSunk(const BruteForceDrop &drop, double grownBy, std::span<const Move> moves) {
  double length = 0;
  for (const Move &move : moves) length += DistanceXY(move.from, move.to);
  const double spacing = 2 * length / kDrops;
  // 3000 moves give a stride of 5, so 600 ends are looked at.
  const std::size_t stride = static_cast<std::size_t>(2 * moves.size() / kDrops) + 1;
  Worst worst;
  const auto look = [&](const Vec3 &tip) {
    // Growing lowers the tip at rest by grownBy, which is added back before comparing. Where the
    // drop meets nothing there is no rest to compare with.
    if (const std::optional<double> rest = drop.TipAt(tip)) worst.Take(*rest + grownBy - tip.z, tip);
  };
  // Distance from the start of the current move to the next drop, carried over so that short moves
  // get their share. With a spacing of 2 and moves of length 3, the first drop is at 2 and the
  // next one at 1 in the second move.
  double next = spacing;
  for (std::size_t i = 0; i < moves.size(); ++i) {
    const double own = DistanceXY(moves[i].from, moves[i].to);
    for (; next < own; next += spacing) look(Lerp(moves[i].from, moves[i].to, next / own));
    next -= own;
    if (i % stride == 0) look(moves[i].to);
  }
  return worst;
}

Measure Rise(std::span<const Move> moves) {
  Measure rise;
  double gained = 0;
  for (const Move &move : moves) {
    const double climb = move.to.z - move.from.z;
    if (move.feed == 0) gained = 0;
    if (move.feed > 0 && climb > 0) gained += climb;
    if (move.feed == 0 || climb >= 0 || gained == 0) continue;
    // Counted once, at the first fall after the gain: up 2, up 3 and down adds 5. A gain that a
    // rapid follows is forgotten.
    rise.value += std::exchange(gained, 0);
    rise.where = move.from;
  }
  return rise;
}

Measure Jumps(std::span<const Move> moves, double radius, double tolerance) {
  Measure jumps;
  double sinceWall = HUGE_VAL;
  for (const Move &move : moves) {
    const double climb = move.to.z - move.from.z, way = DistanceXY(move.from, move.to);
    sinceWall += move.feed > 0 ? way : HUGE_VAL;
    if (move.feed == 0 || std::abs(climb) < std::max(kUprightSlope * way, kLeastJump * tolerance)) continue;
    if (climb < 0 && sinceWall < radius) jumps = {jumps.value + 1, move.from};
    // A fall clears the distance, so one climb makes one jump at most. With a radius of 5, a wall
    // up, 3 sideways and a wall down is a jump.
    sinceWall = climb > 0 ? 0 : HUGE_VAL;
  }
  return jumps;
}

BruteForceDrop DropOfNeedle(const Geom &part) {
  MillToolRecord needle;
  needle.radius = 10 * kRimDoubt;
  return {needle, SoupOf(part)};
}

}  // namespace

BruteForceDrop DropOfGrown(const MillToolRecord &tool, double by, Soup part) {
  MillToolRecord grown;
  const double cosine = std::cos(tool.taperAngle * kRadiansPerDegree);
  grown.radius = tool.radius + by * cosine;
  grown.cornerRadius = std::max(tool.cornerRadius + by, 0.0);
  grown.taperAngle = tool.taperAngle;
  grown.fluteLength = tool.fluteLength + by;
  return {grown, std::move(part)};
}

WantedShape OverPartOnly(WantedShape shape, const Geom &part) {
  shape.concerns = [drop = DropOfNeedle(part)](const Vec3 &top) { return drop.TipAt(top).has_value(); };
  return shape;
}

// There the part under its axis is what stops the tool, and would stop a wider one too.
WantedShape OnLevelFacesOnly(WantedShape shape, double allowance, const MillToolRecord &tool, const Geom &part) {
  // The needle finds the ground under the axis. If the grown tool stops higher than that,
  // something beside the axis holds it.
  const auto stands = [needle = DropOfNeedle(part), grown = DropOfGrown(tool, allowance, SoupOf(part)),
                       room = kRoom * tool.radius](const Vec3 &place) {
    const std::optional<double> ground = needle.TipAt(place), tip = grown.TipAt(place, room);
    return ground && tip && *tip - *ground <= kLevelWithin;
  };
  shape.places = [all = std::move(shape.places), stands] {
    std::vector<Vec3> tips = all();
    std::erase_if(tips, [&](const Vec3 &tip) { return !stands(tip); });
    return tips;
  };
  return shape;
}

void MeasureOnPart(const ShapeSpec &spec, const Geom &part, const MillToolRecord &tool, std::span<const Move> moves,
                   Measures &measures) {
  // An allowance of 0.5, a tolerance of 0.02 and a sagitta of 0.01 give 0.46.
  const double by = spec.allowance - spec.tolerance - 2 * spec.Sagitta();
  const Worst sunk = DeepestSunk(DropOfGrown(tool, by, SoupOf(part)), by, moves);
  measures["sunk"] = {sunk.depth, sunk.where};
  measures["rise"] = Rise(moves);
  measures["jumps"] = Jumps(moves, tool.radius, spec.tolerance);
}
