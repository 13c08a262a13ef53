// Two convex things are apart exactly when their shadows on some line are. For boxes and triangles few lines can be it.
#include "boxtree/OrientedBox.h"

namespace {

// Keeps the cross product of two axes that are all but parallel from separating by its rounding.
constexpr double kCosinePadding = 1e-6;

using Numbers = std::array<double, 3>;

Numbers NumbersOf(const Vec3 &v) { return {v.x, v.y, v.z}; }
Vec3 PaddedMagnitudes(const Vec3 &v) {
  return {std::abs(v.x) + kCosinePadding, std::abs(v.y) + kCosinePadding, std::abs(v.z) + kCosinePadding};
}

// The second box as the first sees it: row i tells axis i of the first in the axes of the second.
struct BoxPair {
  Numbers offset, firstHalf, secondHalf;
  std::array<Numbers, 3> cosines, padded;

  bool ApartAcrossAxes(int i, int j) const {
    const int i1 = (i + 1) % 3, i2 = (i + 2) % 3, j1 = (j + 1) % 3, j2 = (j + 2) % 3;
    return std::abs(offset[i2] * cosines[i1][j] - offset[i1] * cosines[i2][j]) >
           firstHalf[i1] * padded[i2][j] + firstHalf[i2] * padded[i1][j] + secondHalf[j1] * padded[i][j2] +
               secondHalf[j2] * padded[i][j1];
  }

  bool ApartAlongSecondAxis(int j) const {
    double distance = 0, reach = secondHalf[j];
    for (int i = 0; i < 3; ++i) distance += offset[i] * cosines[i][j], reach += firstHalf[i] * padded[i][j];
    return std::abs(distance) > reach;
  }
};

bool ApartAlong(const Vec3 &line, const Triangle &a, const Triangle &b) {
  const auto shadow = [&](const Triangle &c) {
    return std::minmax({Dot(line, c[0] - a[0]), Dot(line, c[1] - a[0]), Dot(line, c[2] - a[0])});
  };
  const auto [lowA, highA] = shadow(a);
  const auto [lowB, highB] = shadow(b);
  return lowA > highB || lowB > highA;
}

std::array<Vec3, 3> SidesOf(const Triangle &c) { return {c[1] - c[0], c[2] - c[1], c[0] - c[2]}; }

}  // namespace

BoxOverlap boxtree_CompareBoxes(const OrientedBox &box, const OrientedBox &other) {
  BoxPair pair{NumbersOf(ToLocal(other.frame, box.frame.origin)), NumbersOf(other.halfSize), NumbersOf(box.halfSize)};
  const Matrix3 &axes = other.frame.axes;
  bool inside = true;
  int i = 0;
  for (const Vec3 *axis : {&axes.x, &axes.y, &axes.z}) {
    const Vec3 cosines = ToLocal(box.frame.axes, *axis), padded = PaddedMagnitudes(cosines);
    const double distance = std::abs(pair.offset[i]), reach = Dot(padded, box.halfSize);
    if (distance > pair.firstHalf[i] + reach) return BoxOverlap::Apart;
    inside &= distance + reach <= pair.firstHalf[i];
    pair.cosines[i] = NumbersOf(cosines);
    pair.padded[i++] = NumbersOf(padded);
  }
  if (inside) return BoxOverlap::Inside;
  for (int j = 0; j < 3; ++j) {
    if (pair.ApartAlongSecondAxis(j) || pair.ApartAcrossAxes(0, j) || pair.ApartAcrossAxes(1, j) ||
        pair.ApartAcrossAxes(2, j)) {
      return BoxOverlap::Apart;
    }
  }
  return BoxOverlap::Partly;
}

bool boxtree_TrianglesMeet(const Triangle &a, const Triangle &b) {
  const std::array<Vec3, 3> sidesA = SidesOf(a), sidesB = SidesOf(b);
  const Vec3 normalA = Cross(sidesA[0], sidesA[1]), normalB = Cross(sidesB[0], sidesB[1]);
  const auto apart = [&](const Vec3 &line) { return ApartAlong(line, a, b); };
  if (apart(normalA) || apart(normalB)) return false;
  for (int i = 0; i < 3; ++i) {
    if (apart(Cross(sidesA[i], normalA)) || apart(Cross(sidesB[i], normalB))) return false;
    if (std::ranges::any_of(sidesB, [&](const Vec3 &side) { return apart(Cross(sidesA[i], side)); })) return false;
  }
  return true;
}
