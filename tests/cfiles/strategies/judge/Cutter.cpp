/*
 * Works out how deep a point lies in a moving tool and how low the tool cuts a needle. The
 * constructor reduces a mill or drill to a profile of flat, corner and cone; a wider shank is a
 * second Cutter, asked the same questions from the height of the shoulder. Level ways have a
 * direct answer, while sloping ones are searched for their extreme, which relies on the profile
 * being convex.
 */
#include "cfiles/strategies/judge/Cutter.h"

#include <utility>

#include "cfiles/toolpath/tools/Tool.h"

namespace {

// Of a function with one dip, by golden sections.
template <class Function>
double Least(double low, double high, Function &&function) {
  // Each round keeps 0.618 of the range and needs one new value, as the other sample is reused.
  // After 22 rounds about 1/40000 of the range is left.
  constexpr double kGolden = 0.6180339887498949;
  constexpr int kRounds = 22;
  // The samples never reach the ends, where the least value may lie.
  const double atEnds = std::min(function(low), function(high));
  double near = high - kGolden * (high - low), far = low + kGolden * (high - low);
  double atNear = function(near), atFar = function(far);
  for (int i = 0; i < kRounds; ++i) {
    if (atNear > atFar) {
      low = std::exchange(near, far);
      far = low + kGolden * (high - low);
      atNear = std::exchange(atFar, function(far));
    } else {
      high = std::exchange(far, near);
      near = high - kGolden * (high - low);
      atFar = std::exchange(atNear, function(near));
    }
  }
  return std::min({atEnds, atNear, atFar});
}

}  // namespace

Cutter::Cutter(const ToolEntry &tool) {
  const CuttingTool &sizes = Tool_Record(tool);
  const bool pointed = tool.drill && sizes.tipAngle > 0;
  const double angle = (pointed ? sizes.tipAngle / 2 : tool.mill ? sizes.taperAngle : 0) * kRadiansPerDegree;
  sine = std::sin(angle);
  cosine = std::cos(angle);
  corner = tool.mill ? sizes.cornerRadius : 0;
  // The radius is measured where the corner runs into the cone. Radius 5 and corner 1 without a
  // taper give a flat of 4.
  flat = pointed ? 0 : std::max(sizes.radius - corner * cosine, 0.0);
  reach = pointed ? sizes.radius : sizes.radius + (sizes.fluteLength - corner * (1 - sine)) * sine / cosine;
  if (!tool.mill || sizes.shankDiameter / 2 <= reach) return;
  // The constructor is private, so std::make_shared couldn't call it.
  shank.reset(new Cutter(sizes.shankDiameter / 2));
  shoulder = sizes.fluteLength;
}

double Cutter::HeightAt(double distance) const {
  if (shank && distance > reach) return shoulder;
  const double out = distance - flat;
  if (out <= 0) return 0;
  if (out <= corner * cosine || sine == 0) return corner - std::sqrt(std::max(corner * corner - out * out, 0.0));
  return corner * (1 - sine) + (out - corner * cosine) * cosine / sine;
}

double Cutter::RadiusAt(double height) const {
  if (shank && height > shoulder) return shank->reach;
  const double onSide = height - corner * (1 - sine);
  if (onSide >= 0) return std::min(flat + corner * cosine + onSide * sine / cosine, reach);
  return flat + std::sqrt(std::max(corner * corner - Square(corner - height), 0.0));
}

double Cutter::DepthAt(double distance, double height) const {
  const double inFlutes = DepthInFlutes(distance, height);
  return shank ? std::max(inFlutes, shank->DepthInFlutes(distance, height - shoulder)) : inFlutes;
}

// Measured from the centre of the corner.
double Cutter::DepthInFlutes(double distance, double height) const {
  const double out = distance - flat, up = height - corner;
  // In this sector the round corner is the nearest surface. With flat 3, corner 2 and no taper, a
  // point at distance 4 and height 1 has out 1 and up -1, so it lies 2 - 1.41 = 0.59 deep.
  const bool atCorner = out > 0 && out * sine + up * cosine < 0;
  const double outside = atCorner ? std::sqrt(out * out + up * up) : std::max(-up, out * cosine - up * sine);
  return std::min(corner - outside, reach - distance);
}

double Cutter::DepthAlong(const Stretch &way, const Vec3 &point, double wider) const {
  if (way.from.z == way.to.z) return DepthAt(way.DistanceTo(point) - wider, point.z - way.from.z);
  const double inFlutes = -Least(0, 1, [&](double t) {
    const Vec3 tip = Lerp(way.from, way.to, t);
    return -DepthInFlutes(DistanceXY(tip, point) - wider, point.z - tip.z);
  });
  return shank ? std::max(inFlutes, shank->DepthAlong(Lifted(way), point, wider)) : inFlutes;
}

double Cutter::Lowers(const Stretch &way, const Vec3 &needle) const {
  const double height = LoweredByFlutes(way, needle);
  return shank ? std::min(height, shank->LoweredByFlutes(Lifted(way), needle)) : height;
}

double Cutter::LoweredByFlutes(const Stretch &way, const Vec3 &needle) const {
  if (needle.z <= way.Lowest()) return needle.z;
  const double nearest = way.DistanceTo(needle);
  if (nearest >= reach) return needle.z;
  // No spot on the way cuts lower than the lowest tip at the nearest distance would. So this can
  // rule a needle out early, and for a level way or a plunge it is the result itself.
  const double atBest = way.Lowest() + HeightAt(nearest), length = DistanceXY(way.from, way.to);
  if (atBest >= needle.z) return needle.z;
  if (way.from.z == way.to.z || length < 1e-9) return atBest;

  // The part of the way on which the tool is over the needle.
  const Vec3 along = InXY(way.to - way.from) / length;
  const double middle = DotXY(needle - way.from, along), aside = CrossXY(along, needle - way.from);
  const double half = std::sqrt(std::max(reach * reach - aside * aside, 0.0));
  const double first = std::max(middle - half, 0.0), last = std::min(middle + half, length);
  const auto tipAt = [&](double at) { return way.from.z + (way.to.z - way.from.z) * at / length; };
  // Under a flat end only the tip's height counts, which changes evenly, so the lowest is at one
  // end.
  if (flat >= reach) return std::min({needle.z, tipAt(first), tipAt(last)});
  const auto surfaceAt = [&](double at) {
    return tipAt(at) + HeightAt(std::sqrt(Square(at - middle) + aside * aside));
  };
  return std::min(needle.z, Least(first, last, surfaceAt));
}
