/*
 * Draws numbers, points, directions and frames from one 64-bit state that Bits moves on, so a
 * result depends on the seed and on the order of the calls before it.
 */
#include "support/random.h"

#include <cstdio>
#include <cstdlib>

#include "cfiles/base/geometry/bs.h"

Random::Random() {
  const char *chosen = std::getenv("QX_SEED");
  state = chosen ? std::strtoull(chosen, nullptr, 10) : 1;
  std::printf("QX_SEED=%llu\n", static_cast<unsigned long long>(state));
  // Flushed at once, so the seed is seen even if the test crashes or ends through _exit.
  std::fflush(stdout);
}

// SplitMix64.
std::uint64_t Random::Bits() {
  std::uint64_t bits = state += 0x9E3779B97F4A7C15;
  bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
  bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
  return bits ^ bits >> 31;
}

// The span is taken in 64 bits, so even the full range of int fits. Int(1, 6) adds a remainder of
// 0 to 5 to 1.
int Random::Int(int low, int high) { return static_cast<int>(low + Bits() % (std::int64_t{high} - low + 1)); }
double Random::Real(double low, double high) {
  return low + (high - low) * 0x1p-53 * static_cast<double>(Bits() >> 11);
}
// Magnitude(0.01, 100) with a draw of 0.5 gives 0.01 * 10000^0.5 = 1.
double Random::Magnitude(double low, double high) { return low * std::pow(high / low, Real(0, 1)); }
Vec3 Random::Point(double extent) { return {Real(-extent, extent), Real(-extent, extent), Real(-extent, extent)}; }

Vec3 Random::Direction() {
  // An even height and an even angle spread the points evenly over the sphere.
  const double z = Real(-1, 1), angle = Real(0, kTwoPi), radius = std::sqrt(1 - z * z);
  return {radius * std::cos(angle), radius * std::sin(angle), z};
}

CoordFrame Random::Frame(double extent) {
  const double angle = Real(0, kTwoPi);
  return {Point(extent), bs_AxisAngleMatrix(std::cos(angle), std::sin(angle), Direction())};
}

CoordFrame Random::FrameXY(double extent) {
  const double angle = Real(0, kTwoPi), cosine = std::cos(angle), sine = std::sin(angle);
  return {InXY(Point(extent)), {{cosine, sine, 0}, {-sine, cosine, 0}, kAxisZ}};
}

int Trials(int count) {
#ifdef __SANITIZE_ADDRESS__
  // Rounds up, so a count of 1 is still tried once; 100 becomes 5.
  return (count + 19) / 20;
#else
  return count;
#endif
}
