// Small geometry: the tolerances by which the engine compares, rounding, angles, frames and rotations.
// All is a pure function of its arguments but the tolerance table, of which the process has one.
#pragma once

#include <cmath>
#include <optional>

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/status.h"

// Lengths, angles, areas and parameters up to this count as zero.
inline constexpr double kZeroTolerance = 1e-14;
// Positions and directions this close count as the same.
inline constexpr double kPointTolerance = 1e-6;

// The entries of the table, with their values in millimetres / inches. It starts in inches.
enum class Tolerance {
  Zero = 0,     // 1e-14
  Length = 1,   // 1e-5 / 1e-6: vectors, radii and end points
  Spare2 = 2,   // 1e-10 / 1e-12
  Spare3 = 3,   // 5e-7
  Spare4 = 4,   // 5e-7
  Spare5 = 5,   // 1e-8
  Angle = 6,    // 1e-9: matching angles on curves
  General = 7,  // 0.01 / 0.001: the part tolerance, which the user can set
};

void bs_SetUnitTolerances(bool metric);
bool bs_IsMetric();
double bs_GetTolerance(Tolerance entry);
void bs_SetTolerance(Tolerance entry, double value);

inline bool bs_IsEqualTol(double a, double b, double tolerance) { return std::abs(a - b) <= tolerance; }
inline bool bs_IsEqual(double a, double b) { return bs_IsEqualTol(a, b, kZeroTolerance); }

// Coordinate by coordinate, not by distance.
inline bool bs_PointsEqualTol(const Vec3 &p, const Vec3 &q, double tolerance) {
  return bs_IsEqualTol(p.x, q.x, tolerance) && bs_IsEqualTol(p.y, q.y, tolerance) && bs_IsEqualTol(p.z, q.z, tolerance);
}
inline bool bs_IsZeroVector(const Vec3 &v) { return bs_PointsEqualTol(v, {}, kZeroTolerance); }

// To the nearest whole number; halves go down (2.5 to 2, -2.5 to -3).
double bs_Round(double x);
double bs_RoundToDecimals(double x, int decimals);

// Degenerate when no component exceeds Tolerance::Length.
Status bs_Normalize(Vec3 &v);

// Degenerate when p and q, or q and r, coincide.
Status bs_PointsCollinear(const Vec3 &p, const Vec3 &q, const Vec3 &r, bool &collinear);

// The angle from a to b: 0..pi, or, counter-clockwise about a reference normal, 0..2 pi. Within kPointTolerance of no
// turn it is 0. Degenerate when a vector is no longer than kPointTolerance.
Status bs_VectorAngle(const Vec3 &a, const Vec3 &b, const std::optional<Vec3> &reference, double &angle);

struct PlaneAngle {
  double sine, cosine;
  double degrees;  // 0 up to, but not including, 360
};

// Counter-clockwise from a to b, seen from above; all zero when one of them has no direction there.
PlaneAngle bs_VectorAngle2D(const Vec3 &a, const Vec3 &b);

// Whether two points of a surface, with their unit normals, face each other. Parallel normals do not.
bool bs_IsConcaveJoin(const Vec3 &pointA, const Vec3 &normalA, const Vec3 &pointB, const Vec3 &normalB);

// The angle of the arc that rises `height` above its chord. BadArgument unless the height is in 0..radius.
Status bs_ArcAngleForSagitta(double radius, double height, double &angle);

// The unit normal by the right-hand rule; the zero vector for a triangle without area.
Vec3 bs_TriangleNormal(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2);

// Right-handed unit axes. Degenerate for a vector no longer than kPointTolerance, or two that are not perpendicular.
Status bs_FrameFromNormal(const Vec3 &z, Matrix3 &axes);
Status bs_FrameFromXZ(const Vec3 &x, const Vec3 &z, Matrix3 &axes);
Status bs_FrameFromXY(const Vec3 &x, const Vec3 &y, Matrix3 &axes);

// Right-handed rotations about a unit axis.
Matrix3 bs_AxisAngleMatrix(double cosine, double sine, const Vec3 &axis);
Vec3 bs_RotateVector(const Vec3 &v, const Vec3 &axis, double angle);

Matrix3 bs_MatrixMultiply(const Matrix3 &a, const Matrix3 &b);
