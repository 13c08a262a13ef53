#include "cfiles/base/geometry/winding.h"

#include <cmath>

#include "cfiles/base/geometry/bs.h"

namespace {

// Above 0 and up to a whole turn, which it is when the ends meet within the last digit of a CL text.
double AngleBetween(const Vec3 &toStart, const Vec3 &toEnd, const Matrix3 &axes) {
  if (bs_PointsEqualTol(toStart, toEnd, 1.1 * kPointTolerance)) return kTwoPi;
  const double angle = std::atan2(Dot(toEnd, axes.y), Dot(toEnd, axes.x));
  return angle < 0 ? angle + kTwoPi : angle;
}

}  // namespace

Vec3 WindingPath::PointAt(double angle) const {
  const double share = angle / sweep, radius = startRadius + (endRadius - startRadius) * share;
  return centre + ToWorld(axes, {radius * std::cos(angle), radius * std::sin(angle), rise * share});
}

Status winding_Between(const Vec3 &start, const Vec3 &end, const Vec3 &centre, const Vec3 &axis, WindingPath &path) {
  const Vec3 hub = centre + axis * Dot(start - centre, axis);
  const double rise = Dot(end - start, axis);
  const Vec3 toStart = start - hub, toEnd = end - hub - axis * rise;
  WindingPath made{.centre = hub, .startRadius = Length(toStart), .endRadius = Length(toEnd), .rise = rise, .end = end};
  QX_TRY(bs_FrameFromXZ(made.startRadius > kPointTolerance ? toStart : toEnd, axis, made.axes));
  made.sweep = AngleBetween(toStart, toEnd, made.axes);
  path = made;
  return Status::Ok;
}

void winding_AddTurns(double gain, double lead, WindingPath &path) {
  constexpr double kSlack = 0.01;  // of a turn; the lead is a rounded number
  const double turns = std::abs(gain / lead), more = std::ceil(turns - path.sweep / kTwoPi - kSlack);
  if (more > 0 && std::isfinite(more)) path.sweep += kTwoPi * more;
}
