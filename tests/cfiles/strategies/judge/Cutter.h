// The tool as the simulated cut knows it: a flat, a round corner and a cone, which are convex, and above the flutes a
// cylinder without end, as wide as they are or as the shank. It takes nothing from a tool but the dimensions that a
// user types in.
#pragma once

#include <algorithm>
#include <memory>

#include "cfiles/base/geometry/vec3.h"

struct ToolEntry;

// A straight piece of the tip's way.
struct Stretch {
  Vec3 from, to;

  // Seen from above: where along it, from 0 to 1, a point is nearest.
  double NearestTo(const Vec3 &point) const {
    const Vec3 way = to - from;
    const double squared = DotXY(way, way);
    return squared > 0 ? std::clamp(DotXY(point - from, way) / squared, 0.0, 1.0) : 0;
  }
  double DistanceTo(const Vec3 &point) const { return DistanceXY(point, Lerp(from, to, NearestTo(point))); }
  double Lowest() const { return std::min(from.z, to.z); }
};

class Cutter {
 public:
  explicit Cutter(const ToolEntry &tool);

  double Reach() const { return shank ? shank->reach : reach; }
  double ReachOfFlutes() const { return reach; }
  // Of the surface above the tip, at a distance from the axis up to Reach(), and the way back.
  double HeightAt(double distance) const;
  double RadiusAt(double height) const;

  // How far inside the tool a point lies, square to its surface; below 0 outside.
  double DepthAt(double distance, double height) const;
  // The greatest such depth on the way. `wider` moves the point so much towards the axis.
  double DepthAlong(const Stretch &way, const Vec3 &point, double wider = 0) const;

  // The height to which the way cuts a needle, whose top is `needle`.
  double Lowers(const Stretch &way, const Vec3 &needle) const;

 private:
  explicit Cutter(double radius) : flat(radius), corner(0), sine(0), cosine(1), reach(radius) {}

  double DepthInFlutes(double distance, double height) const;
  double LoweredByFlutes(const Stretch &way, const Vec3 &needle) const;
  // Of the shank's lower end.
  Stretch Lifted(const Stretch &way) const { return {way.from + kAxisZ * shoulder, way.to + kAxisZ * shoulder}; }

  double flat, corner, sine, cosine, reach;
  std::shared_ptr<const Cutter> shank;  // only one that is wider than the flutes
  double shoulder = 0;
};
