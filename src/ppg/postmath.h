// The arithmetic of the post library. Angles are in radians.
#pragma once

#include <algorithm>
#include <optional>

#include "cfiles/base/ErrorHook.h"
#include "cfiles/base/geometry/bs.h"

// A definition may hold any number of decimals; all work is done with 0 to 8.
constexpr int postmath_UsableDecimals(int decimals) { return std::clamp(decimals, 0, 8); }

// Halves go down.
inline double postmath_RoundToDecimals(double value, int decimals) {
  return bs_RoundToDecimals(value, postmath_UsableDecimals(decimals));
}

// One unit of the last digit: 0.001 for three decimals.
constexpr double postmath_LastDigit(int decimals) {
  constexpr double kUnits[] = {1, 1e-1, 1e-2, 1e-3, 1e-4, 1e-5, 1e-6, 1e-7, 1e-8};
  return kUnits[postmath_UsableDecimals(decimals)];
}

// Whether two rounded numbers would be written differently.
inline bool postmath_Differ(double a, double b, int decimals) {
  return !bs_IsEqualTol(a, b, postmath_LastDigit(decimals) / 10);
}

// The limit that a rounded value passes, else the value: the noise of rounding passes none.
inline double postmath_Limited(double value, double low, double high) {
  constexpr double kNoise = 1e-9;
  return value > high + kNoise ? high : value < low - kNoise ? low : value;
}

// As bs_VectorAngle.
inline Status postmath_VectorAngle(const Vec3 &a, const Vec3 &b, const std::optional<Vec3> &reference, double &angle) {
  return ErrorHook(bs_VectorAngle(a, b, reference, angle));
}

struct PostLineFoot {
  Vec3 foot;
  double parameter;  // 0 at a, 1 at b
  double distance;
};

// Onto the endless line through a and b; onto their midpoint when they coincide.
PostLineFoot postmath_ProjectPointOnLine(const Vec3 &point, const Vec3 &a, const Vec3 &b);
