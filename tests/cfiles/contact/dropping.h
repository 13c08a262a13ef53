// For tests and benchmarks of the tool on the part: parts that are hard on it, and a short way to drop it.
#pragma once

#include "cfiles/contact/projection/projline.h"
#include "cfiles/mesh/shapes.h"

// One of each shape, for ParseTool, and some at the limits of theirs.
inline constexpr const char *kToolsOfEveryShape[] = {
    "flat:6", "ball:6", "bull:6:1", "bull:6:0.01", "taper:4:10", "taper:4:10:1", "taper:3:30:1.7320508", "taper:0:20"};

// Steep, flat, sharp and tiny things of several kinds, some 40 wide; the kinds repeat after kHardPartCount.
inline constexpr int kHardPartCount = 11;
Soup HardPart(int kind, Random &random);

// The upper half of a sphere about the origin; open below.
Soup HemisphereSoup(double radius, int triangleCount);
// A block whose walls lean in by `draft` for each unit of height.
Soup DraftedBoxSoup(const BoundingBox &box, double draft);
// Thin posts of different heights within +-extent, standing on z = 0.
Soup PostsSoup(Random &random, double extent, int count);
// Smooth hills and valleys over 0..size, the same however finely divided. With noise every corner lies up to so much
// too high or too low, as a scanner would have it.
Soup HillsSoup(double size, int triangleCount, double noise = 0);

// Throws a failure.
void Require(Status status);

// A part with a projection and a line projector on it. It throws what fails.
struct DropRig {
  DropRig(Owned<Geom> part, const MillToolRecord &tool, const MachiningTolerances &tolerances = {0.01, 0.01});
  DropRig(const Soup &part, const MillToolRecord &tool, const MachiningTolerances &tolerances = {0.01, 0.01})
      : DropRig(GeomOf(part), tool, tolerances) {}

  void Prepare(const Vec3 &from, const Vec3 &to);
  // On the prepared line.
  ToolPosition At(const Vec3 &place) { return proj_PositionAt(*projector, place); }
  // Anywhere; it prepares a line of its own.
  ToolPosition Drop(const Vec3 &place);
  const ElemArray<ToolPosition> &Project(const Vec3 &from, const Vec3 &to);

  Owned<Geom> geom;
  Owned<Projection> projection;
  ElemArray<ToolPosition> positions;
  Owned<LineProjector> projector;
};

inline std::optional<double> TipHeightOf(const ToolPosition &position) {
  return position.valid ? std::optional(position.tip.z) : std::nullopt;
}
