// Random input that can be had again. The seed is QX_SEED (1 when not set) and is printed; one seed gives the same
// numbers on every machine.
#pragma once

#include <cstdint>

#include "cfiles/base/geometry/vec3.h"

class Random {
 public:
  Random();
  // For benchmarks: a fixed seed, not printed.
  explicit Random(std::uint64_t seed) : state(seed) {}

  std::uint64_t Bits();
  // Both ends included.
  int Int(int low, int high);
  double Real(double low, double high);
  // Every order of magnitude between two positive numbers equally often.
  double Magnitude(double low, double high);
  bool Chance(double probability = 0.5) { return Real(0, 1) < probability; }

  // Each coordinate within +-extent.
  Vec3 Point(double extent);
  Vec3 Direction();
  // A turn and a move of up to `extent`, to be applied with ToWorld: in space, or within the XY plane.
  CoordFrame Frame(double extent);
  CoordFrame FrameXY(double extent);

 private:
  std::uint64_t state;
};

// How often to try: `count`, or a twentieth of it under the sanitizers, where everything is that much slower.
int Trials(int count);
