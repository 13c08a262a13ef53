/*
 * Spins a closed outline about the Z axis into triangles that face outward; it runs along the
 * bottom, up the outside and down the hole, so radii mustn't be empty.
 */
#include "cfiles/machining/Bored.h"

#include <cmath>

Soup Bored::Triangles(int sides, double blockRadius) const {
  std::vector<std::pair<double, double>> outline{{radii.back(), 0}, {blockRadius, 0}, {blockRadius, HeightOf(0)}};
  for (std::size_t i = 0; i < radii.size(); ++i) {
    outline.insert(outline.end(), {{radii[i], HeightOf(i)}, {radii[i], HeightOf(i + 1)}});
  }
  const auto at = [&](const std::pair<double, double> &corner, int side) {
    // The remainder brings the last side back to exactly the first corners.
    const double angle = kTwoPi * (side % sides) / sides;
    return Vec3{corner.first * std::cos(angle), corner.first * std::sin(angle), corner.second};
  };
  Soup soup;
  for (std::size_t i = 1; i < outline.size(); ++i) {
    const auto &from = outline[i - 1], &to = outline[i];
    for (int side = 0; side < sides; ++side) {
      // On the axis two corners coincide, so that triangle is dropped.
      if (from.first > 0) soup.push_back({at(from, side), at(from, side + 1), at(to, side + 1)});
      if (to.first > 0) soup.push_back({at(from, side), at(to, side + 1), at(to, side)});
    }
  }
  return soup;
}
