/*
 * Keeps the process's one tolerance table and does the small geometry that goes with it. Most
 * input vectors are first brought to unit length, so that their dot and cross products are cosines
 * and sines, fit for fixed limits or atan2. The frame builders share two private checks and write
 * their axes only after these succeed.
 */
#include "cfiles/base/geometry/bs.h"

#include <array>

namespace {

using ToleranceTable = std::array<double, 8>;
constexpr double kMetricLengthTolerance = 0x1.4F8B588E368F0p-17;  // one bit below 1e-5
constexpr ToleranceTable kMetricTolerances{1e-14, kMetricLengthTolerance, 1e-10, 5e-7, 5e-7, 1e-8, 1e-9, 0.01};
constexpr ToleranceTable kInchTolerances{1e-14, 1e-6, 1e-12, 5e-7, 5e-7, 1e-8, 1e-9, 0.001};

constinit ToleranceTable tolerances = kInchTolerances;
constinit bool isMetric = false;

// Keeps right angles exact.
double Snapped(double sineOrCosine) {
  for (const double exact : {1.0, -1.0, 0.0}) {
    if (bs_IsEqual(sineOrCosine, exact)) return exact;
  }
  return sineOrCosine;
}

// The zero vector doubles as the sign of failure, since no unit vector equals it; a NaN length
// ends there too.
Status Direction(const Vec3 &v, Vec3 &unit) {
  unit = UnitOrZero(v, kPointTolerance);
  return unit == Vec3{} ? Status::Degenerate : Status::Ok;
}

Status PerpendicularDirections(const Vec3 &a, const Vec3 &b, Vec3 &unitA, Vec3 &unitB) {
  QX_TRY(Direction(a, unitA));
  QX_TRY(Direction(b, unitB));
  return std::abs(Dot(unitA, unitB)) > kPointTolerance ? Status::Degenerate : Status::Ok;
}

}  // namespace

void bs_SetUnitTolerances(bool metric) {
  isMetric = metric;
  // Replaces the whole table, so values from bs_SetTolerance are lost: choose the unit first, then
  // set single entries.
  tolerances = metric ? kMetricTolerances : kInchTolerances;
}

bool bs_IsMetric() { return isMetric; }
double bs_GetTolerance(Tolerance entry) { return tolerances[static_cast<int>(entry)]; }
void bs_SetTolerance(Tolerance entry, double value) { tolerances[static_cast<int>(entry)] = value; }

double bs_Round(double x) {
  const double above = std::ceil(x), below = std::floor(x);
  return above - x < x - below ? above : below;
}

double bs_RoundToDecimals(double x, int decimals) {
  // Step by step, not by a power of ten: the last bit of the result depends on it.
  for (int i = 0; i < decimals; ++i) x *= 10;
  // 1.25 to one decimal becomes 12.5, then 12, then about 1.2, because the half goes down.
  x = bs_Round(x);
  for (int i = 0; i < decimals; ++i) x *= 0.1;
  return x;
}

Status bs_Normalize(Vec3 &v) {
  // The limit follows the unit: {5e-6, 0, 0} is normalized in inches but Degenerate, and left
  // unchanged, in millimetres.
  if (bs_PointsEqualTol(v, {}, bs_GetTolerance(Tolerance::Length))) return Status::Degenerate;
  v = v / Length(v);
  return Status::Ok;
}

Status bs_PointsCollinear(const Vec3 &p, const Vec3 &q, const Vec3 &r, bool &collinear) {
  Vec3 u = q - p, v = r - q;
  QX_TRY(bs_Normalize(u));
  QX_TRY(bs_Normalize(v));
  collinear = bs_IsEqual(std::abs(Dot(u, v)), 1);
  return Status::Ok;
}

Status bs_VectorAngle(const Vec3 &a, const Vec3 &b, const std::optional<Vec3> &reference, double &angle) {
  Vec3 from, to;
  QX_TRY(Direction(a, from));
  QX_TRY(Direction(b, to));
  const Vec3 normal = Cross(from, to);
  // Only a reference can make the sine negative. From X to Y about -Z it is -1, so atan2 gives
  // -pi/2 and the result is 3 pi/2.
  const double sine = reference && Dot(normal, *reference) < 0 ? -Length(normal) : Length(normal);
  const double turn = std::atan2(Snapped(sine), Snapped(Dot(from, to)));
  angle = std::abs(turn) <= kPointTolerance ? 0 : turn < 0 ? turn + kTwoPi : turn;
  return Status::Ok;
}

PlaneAngle bs_VectorAngle2D(const Vec3 &a, const Vec3 &b) {
  const Vec3 from = UnitOrZero(InXY(a), kZeroTolerance), to = UnitOrZero(InXY(b), kZeroTolerance);
  const double sine = Snapped(CrossXY(from, to)), cosine = Snapped(DotXY(from, to));
  const double turn = std::atan2(sine, cosine);
  const double degrees = bs_IsEqual(turn, 0) ? 0 : turn * kDegreesPerRadian;
  return {sine, cosine, degrees < 0 ? degrees + 360 : degrees};
}

bool bs_IsConcaveJoin(const Vec3 &pointA, const Vec3 &normalA, const Vec3 &pointB, const Vec3 &normalB) {
  constexpr double kParallelCosine = 0.99999999999999;
  const Vec3 along = UnitOrZero(pointB - pointA, kZeroTolerance);
  if (Dot(normalA, normalB) > kParallelCosine || along == Vec3{}) return false;
  // One normal suffices: B's leaning back towards A, or A's towards B. From a floor at the origin
  // to a wall at {1, 0, 1} facing -X, B's gives -0.71: concave.
  return Dot(along, normalB) < kZeroTolerance || Dot(along, normalA) > -kZeroTolerance;
}

Status bs_ArcAngleForSagitta(double radius, double height, double &angle) {
  if (!(height >= 0 && height <= radius)) return Status::BadArgument;
  // The chord lies radius - height from the centre. For radius 5 and height 2 that is 3, half the
  // chord is 4, and the angle about 1.85.
  angle = 2 * std::atan2(std::sqrt(Square(radius) - Square(radius - height)), radius - height);
  return Status::Ok;
}

Vec3 bs_TriangleNormal(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2) {
  return UnitOrZero(Cross(UnitOrZero(p1 - p0, kZeroTolerance), UnitOrZero(p2 - p1, kZeroTolerance)), kZeroTolerance);
}

Status bs_FrameFromNormal(const Vec3 &z, Matrix3 &axes) {
  constexpr double kNearlyAlongY = 0.9;
  Vec3 unitZ;
  QX_TRY(Direction(z, unitZ));
  // The product with Y shrinks to nothing as z nears Y, so X takes over there.
  const Vec3 unitX = UnitOrZero(std::abs(unitZ.y) > kNearlyAlongY ? Cross(unitZ, kAxisX) : Cross(kAxisY, unitZ));
  axes = {unitX, Cross(unitZ, unitX), unitZ};
  return Status::Ok;
}

Status bs_FrameFromXZ(const Vec3 &x, const Vec3 &z, Matrix3 &axes) {
  Vec3 unitX, unitZ;
  QX_TRY(PerpendicularDirections(x, z, unitX, unitZ));
  axes = {unitX, Cross(unitZ, unitX), unitZ};
  return Status::Ok;
}

Status bs_FrameFromXY(const Vec3 &x, const Vec3 &y, Matrix3 &axes) {
  Vec3 unitX, unitY;
  QX_TRY(PerpendicularDirections(x, y, unitX, unitY));
  axes = {unitX, unitY, Cross(unitX, unitY)};
  return Status::Ok;
}

// Both numbers must belong to one angle. Cosine 0 and sine 1 about Z send X exactly to Y.
Matrix3 bs_AxisAngleMatrix(double cosine, double sine, const Vec3 &axis) {
  const Vec3 along = axis * (1 - cosine), across = axis * sine;
  return {axis * along.x + Vec3{cosine, -across.z, across.y}, axis * along.y + Vec3{across.z, cosine, -across.x},
          axis * along.z + Vec3{-across.y, across.x, cosine}};
}

Vec3 bs_RotateVector(const Vec3 &v, const Vec3 &axis, double angle) {
  return bs_AxisAngleMatrix(std::cos(angle), std::sin(angle), axis) * v;
}

Matrix3 bs_MatrixMultiply(const Matrix3 &a, const Matrix3 &b) {
  // Carries each row of a through b, so the product turns a vector by b first, then by a.
  return {ToWorld(b, a.x), ToWorld(b, a.y), ToWorld(b, a.z)};
}
