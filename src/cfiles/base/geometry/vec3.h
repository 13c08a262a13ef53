// Points, vectors, orientations and frames, with their arithmetic. Lengths are in the part's unit, angles in radians.
#pragma once

#include <cmath>

// Vectors are plain values that start at zero, and the rest is built on them by small functions
// without state. A Matrix3 holds its axes as rows: ToWorld sums the rows weighted by the local
// coordinates, and ToLocal takes the dot product with each row. The two undo each other only while
// the axes are perpendicular unit vectors.
inline constexpr double kPi = 3.141592653589793;
inline constexpr double kTwoPi = 6.283185307179586;
inline constexpr double kDegreesPerRadian = 57.29577951308232;
inline constexpr double kRadiansPerDegree = 0.017453292519943295;

struct Vec3 {
  double x = 0, y = 0, z = 0;

  // Axis 0, 1 or 2.
  constexpr double &operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  // No range check: an index other than 0 or 1 reads z.
  constexpr double operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  // Exact, without tolerance; a vector with a NaN differs even from itself.
  friend constexpr bool operator==(const Vec3 &, const Vec3 &) = default;
};
using Point3 = Vec3;

inline constexpr Vec3 kAxisX{1, 0, 0}, kAxisY{0, 1, 0}, kAxisZ{0, 0, 1};

constexpr Vec3 operator+(const Vec3 &a, const Vec3 &b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vec3 operator-(const Vec3 &a, const Vec3 &b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vec3 operator-(const Vec3 &v) { return {-v.x, -v.y, -v.z}; }
constexpr Vec3 operator*(const Vec3 &v, double factor) { return {v.x * factor, v.y * factor, v.z * factor}; }
constexpr Vec3 operator*(double factor, const Vec3 &v) { return v * factor; }
// Dividing by 0 gives infinities or NaN rather than an error, so test the divisor first.
constexpr Vec3 operator/(const Vec3 &v, double divisor) { return {v.x / divisor, v.y / divisor, v.z / divisor}; }
constexpr Vec3 &operator+=(Vec3 &a, const Vec3 &b) { return a = a + b; }
constexpr Vec3 &operator-=(Vec3 &a, const Vec3 &b) { return a = a - b; }
constexpr Vec3 &operator*=(Vec3 &v, double factor) { return v = v * factor; }

constexpr double Square(double value) { return value * value; }
constexpr double Dot(const Vec3 &a, const Vec3 &b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Vec3 Cross(const Vec3 &a, const Vec3 &b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
// t isn't clamped: below 0 or above 1 the point lies beyond the ends.
constexpr Vec3 Lerp(const Vec3 &from, const Vec3 &to, double t) { return from + (to - from) * t; }
constexpr Vec3 Midpoint(const Vec3 &a, const Vec3 &b) { return (a + b) * 0.5; }
inline double Length(const Vec3 &v) { return std::sqrt(Dot(v, v)); }
inline double Distance(const Vec3 &a, const Vec3 &b) { return Length(b - a); }
inline bool IsFinite(const Vec3 &v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

// The zero vector when `v` is no longer than `minLength`.
inline Vec3 UnitOrZero(const Vec3 &v, double minLength = 0) {
  const double length = Length(v);
  // The strict comparison keeps the zero vector from being divided by 0 even with the default
  // limit. {3, 0, 4} has length 5 and becomes {0.6, 0, 0.8}.
  return length > minLength ? v / length : Vec3{};
}

// Seen from above: z plays no part.
constexpr Vec3 InXY(const Vec3 &v) { return {v.x, v.y, 0}; }
constexpr double DotXY(const Vec3 &a, const Vec3 &b) { return a.x * b.x + a.y * b.y; }
// Above 0 when the shorter turn from a to b is counter-clockwise: X then Y gives 1.
constexpr double CrossXY(const Vec3 &a, const Vec3 &b) { return a.x * b.y - a.y * b.x; }
inline double LengthXY(const Vec3 &v) { return std::sqrt(DotXY(v, v)); }
inline double DistanceXY(const Vec3 &a, const Vec3 &b) { return LengthXY(b - a); }

// Three rows; as an orientation they are the unit axes of a frame.
struct Matrix3 {
  Vec3 x = kAxisX, y = kAxisY, z = kAxisZ;
  friend constexpr bool operator==(const Matrix3 &, const Matrix3 &) = default;
};

constexpr Vec3 operator*(const Matrix3 &m, const Vec3 &v) { return {Dot(m.x, v), Dot(m.y, v), Dot(m.z, v)}; }

// The world's frame unless told otherwise.
struct CoordFrame {
  Vec3 origin;
  Matrix3 axes;
  friend constexpr bool operator==(const CoordFrame &, const CoordFrame &) = default;
};

// With axes alone these convert a direction, with a frame a point.
constexpr Vec3 ToWorld(const Matrix3 &axes, const Vec3 &local) {
  return axes.x * local.x + axes.y * local.y + axes.z * local.z;
}
constexpr Vec3 ToLocal(const Matrix3 &axes, const Vec3 &world) { return axes * world; }
constexpr Vec3 ToWorld(const CoordFrame &frame, const Vec3 &local) { return frame.origin + ToWorld(frame.axes, local); }
// The origin comes off before the turn, as ToWorld adds it after. With origin {10, 0, 0} and rows
// Y, -X, Z, local {2, 0, 0} is world {10, 2, 0}; taking off the origin leaves {0, 2, 0}, which
// turns back into {2, 0, 0}.
constexpr Vec3 ToLocal(const CoordFrame &frame, const Vec3 &world) { return ToLocal(frame.axes, world - frame.origin); }
