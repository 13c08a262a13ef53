/*
 * Compares points by distance and prints statuses, points and boxes as readable text when an
 * assertion fails.
 */
#include "support/check.h"

#include "cfiles/base/text/text.h"

testing::AssertionResult IsNear(const Vec3 &actual, const Vec3 &expected, double tolerance) {
  // A distance of NaN is not <= the tolerance, so it fails.
  if (Distance(actual, expected) <= tolerance) return testing::AssertionSuccess();
  return testing::AssertionFailure() << actual << " is " << Distance(actual, expected) << " from " << expected;
}

std::ostream &operator<<(std::ostream &out, Status status) {
  if (status == Status::Ok) return out << "Ok";
  return out << static_cast<int>(status) << " (" << status_Message(status).text << ")";
}

std::ostream &operator<<(std::ostream &out, const Vec3 &v) {
  // Fifteen digits still show a miss of 1e-9 in coordinates of a few thousand.
  return out << text_Format("(%.15g, %.15g, %.15g)", v.x, v.y, v.z);
}

std::ostream &operator<<(std::ostream &out, const BoundingBox &box) { return out << box.min << ".." << box.max; }
