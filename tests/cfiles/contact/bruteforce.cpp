/*
 * Finds how low a tool can come at a place by trying triangle after triangle, and measures other
 * answers against that. The constructor turns the tool's dimensions into a profile of height over
 * distance from the axis, and sorts the triangles. TipAt shifts the triangles that may matter
 * until the axis is the origin, and keeps the highest tip that they demand. ErrorOf asks it again
 * with a slightly thinner or wider tool before it counts a difference.
 */
#include "cfiles/contact/bruteforce.h"

#include <algorithm>

namespace {

constexpr double kNothing = -HUGE_VAL;
constexpr double kAgreed = 1e-9;

// Of a function with one peak, by golden sections.
template <class Function>
double Greatest(double low, double high, Function &&function) {
  constexpr double kGolden = 0.6180339887498949;
  // The loop never evaluates the ends, where a clipped segment may have its peak. Its 56 steps
  // narrow the interval to some 2e-12 of its length.
  const double atEnds = std::max(function(low), function(high));
  double left = high - kGolden * (high - low), right = low + kGolden * (high - low);
  double atLeft = function(left), atRight = function(right);
  for (int i = 0; i < 56; ++i) {
    if (atLeft < atRight) {
      low = left, left = right, atLeft = atRight;
      atRight = function(right = low + kGolden * (high - low));
    } else {
      high = right, right = left, atRight = atLeft;
      atLeft = function(left = high - kGolden * (high - low));
    }
  }
  return std::max({atEnds, atLeft, atRight});
}

}  // namespace

BruteForceDrop::BruteForceDrop(const MillToolRecord &tool, Soup part)
    : triangles(std::move(part)), radius(tool.radius), corner(tool.cornerRadius) {
  const double angle = tool.taperAngle * kPi / 180;
  // The fillet meets the cone at `radius`. With radius 3, corner 1 and no taper, flat is 2,
  // cornerHeight 1 and reach 3; as reach then equals radius, HeightAt doesn't get to its division
  // by the tangent 0.
  flat = radius - corner * std::cos(angle);
  cornerHeight = corner * (1 - std::sin(angle));
  tangent = std::tan(angle);
  reach = radius + (tool.fluteLength - cornerHeight) * tangent;
  std::ranges::sort(triangles, std::greater(), [](const Triangle &corners) { return tri_Box(corners).max.z; });
  for (const Triangle &corners : triangles) boxes.push_back(tri_Box(corners));
}

double BruteForceDrop::HeightAt(double distance) const {
  distance = std::min(distance, reach);
  if (distance <= flat) return 0;
  if (distance > radius) return cornerHeight + (distance - radius) / tangent;
  return corner - std::sqrt(std::max(corner * corner - Square(distance - flat), 0.0));
}

// The axis is the origin. A convex tool gives the tip one peak along any straight line.
double BruteForceDrop::TipOnSegment(const Vec3 &a, const Vec3 &b, double wider) const {
  const auto tipOn = [&](const Vec3 &point) { return point.z - HeightAt(LengthXY(point) - wider); };
  const double length = DistanceXY(a, b), limit = reach + wider;
  if (length < 1e-13) return LengthXY(a) <= limit ? std::max(tipOn(a), tipOn(b)) : kNothing;
  // Clips to the circle that the tool covers: from (-4, 3) to (4, 3) with limit 5, middle is 4 and
  // spare 25 - 9 = 16, which keeps 0 to 8.
  const double middle = -DotXY(a, b - a) / length, spare = limit * limit - Square(CrossXY(a, b - a) / length);
  if (spare < 0) return kNothing;
  const double low = std::max(middle - std::sqrt(spare), 0.0), high = std::min(middle + std::sqrt(spare), length);
  if (low > high) return kNothing;
  return Greatest(low / length, high / length, [&](double t) { return tipOn(Lerp(a, b, t)); });
}

// The tool rests on a side, or else, being round, somewhere on the line of steepest ascent through its axis.
double BruteForceDrop::TipOnTriangle(const Triangle &corners, double wider) const {
  const Vec3 normal = Cross(corners[1] - corners[0], corners[2] - corners[0]);
  // On a level triangle any line through the axis will do.
  const Vec3 ascent = LengthXY(normal) > 0 ? normal : kAxisX;
  double tip = kNothing;
  std::optional<Vec3> crossed;
  for (int i = 0; i < 3; ++i) {
    const Vec3 &a = corners[i], &b = corners[(i + 1) % 3];
    tip = std::max(tip, TipOnSegment(a, b, wider));
    const double sideA = CrossXY(ascent, a), sideB = CrossXY(ascent, b);
    // Zero counts as positive, so the line crosses either two sides or none, even through a
    // corner.
    if ((sideA < 0) == (sideB < 0)) continue;
    const Vec3 crossing = Lerp(a, b, sideA / (sideA - sideB));
    if (crossed) tip = std::max(tip, TipOnSegment(*crossed, crossing, wider));
    crossed = crossing;
  }
  return tip;
}

std::optional<double> BruteForceDrop::TipAt(const Vec3 &place, double wider) const {
  const Vec3 axis = InXY(place);
  double tip = kNothing;
  // The profile is nowhere below 0, so no tip exceeds the top of its triangle, and the sorted rest
  // can be left out.
  for (std::size_t i = 0; i < triangles.size() && boxes[i].max.z > tip; ++i) {
    const BoundingBox &box = boxes[i];
    const double dx = std::max(std::max(box.min.x - axis.x, axis.x - box.max.x), 0.0);
    const double dy = std::max(std::max(box.min.y - axis.y, axis.y - box.max.y), 0.0);
    if (dx * dx + dy * dy > Square(reach + wider + kAgreed)) continue;
    if (box.max.z - HeightAt(std::sqrt(dx * dx + dy * dy) - wider) <= tip) continue;
    const Triangle &c = triangles[i];
    tip = std::max(tip, TipOnTriangle({c[0] - axis, c[1] - axis, c[2] - axis}, wider));
  }
  return tip > kNothing ? std::optional(tip) : std::nullopt;
}

double BruteForceDrop::ErrorOf(std::optional<double> tip, const Vec3 &place) const {
  const double given = tip.value_or(kNothing), exact = TipAt(place).value_or(kNothing);
  // Equality comes first because the difference of two infinities is not a number.
  if (given == exact || std::abs(given - exact) <= kAgreed) return 0;
  const double allowed = TipAt(place, given < exact ? -kRimDoubt : kRimDoubt).value_or(kNothing);
  if (given == allowed) return 0;
  return given < exact ? std::min(given - allowed, 0.0) : std::max(given - allowed, 0.0);
}
