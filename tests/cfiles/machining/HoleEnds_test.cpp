#include "cfiles/machining/HoleEnds.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceMake.h"
#include "support/check.h"

namespace {

constexpr double kBlock = 30, kStep = 3;  // its radius, and how high each piece of a hole is

// A round block with a hole of other widths from piece to piece, from the top; where that is 0 the block is solid.
struct Bored {
  std::vector<double> radii;

  double HeightOf(std::size_t piece) const { return kStep * static_cast<double>(radii.size() - piece); }

  Soup Triangles(int sides) const {
    std::vector<std::pair<double, double>> outline{{radii.back(), 0}, {kBlock, 0}, {kBlock, HeightOf(0)}};
    for (std::size_t i = 0; i < radii.size(); ++i) {
      outline.insert(outline.end(), {{radii[i], HeightOf(i)}, {radii[i], HeightOf(i + 1)}});
    }
    const auto at = [&](const std::pair<double, double> &corner, int side) {
      const double angle = kTwoPi * (side % sides) / sides;
      return Vec3{corner.first * std::cos(angle), corner.first * std::sin(angle), corner.second};
    };
    Soup soup;
    for (std::size_t i = 1; i < outline.size(); ++i) {
      const auto &from = outline[i - 1], &to = outline[i];
      for (int side = 0; side < sides; ++side) {
        if (from.first > 0) soup.push_back({at(from, side), at(from, side + 1), at(to, side + 1)});
        if (to.first > 0) soup.push_back({at(from, side), at(to, side + 1), at(to, side)});
      }
    }
    return soup;
  }
};

Bored RandomBored(Random &random) {
  Bored made;
  for (int count = random.Int(2, 5); count > 0; --count) {
    double radius = 0;
    do {
      radius = random.Chance(0.2) ? 0 : random.Int(2, 10);
    } while (!made.radii.empty() && radius == made.radii.back());
    made.radii.push_back(radius);
  }
  return made;
}

HoleEnd Circle(double radius, double z) {
  Owned<Trace> circle;
  EXPECT_OK(trace_MakeCircle({0, 0, z}, radius, kAxisX, kAxisZ, circle));
  return holeends_Of({0, 0, z}, *circle);
}

enum class Outcome { Begins, LeftOut, Doubted };

// Asked together with a plain hole beside it.
Outcome Ask(const Geom &part, double width, const HoleEnd &end) {
  const RemarkCollector heard;
  const std::size_t found = holeends_FindHoles(&part, {width, 1}, {{{100, 0, 0}, 1, true}, end}).size();
  if (found == 1) return heard.remarks.size() == 1 && !heard.remarks[0].isDoubt ? Outcome::LeftOut : Outcome{-1};
  if (heard.remarks.empty()) return Outcome::Begins;
  return heard.remarks.size() == 1 && heard.remarks[0].isDoubt ? Outcome::Doubted : Outcome{-1};
}

}  // namespace

// Also in meshes with holes of their own, and with few sides.
TEST(HoleEnds, ACircleIsWhatTheBoreShowsThere) {
  Random random;
  for (int trial = 0; trial < Trials(400); ++trial) {
    const Bored bored = RandomBored(random);
    Soup soup = bored.Triangles(random.Int(14, 60));
    std::erase_if(soup, [&](const Triangle &) { return random.Chance(0.01); });
    const Owned<Geom> part = GeomOf(soup);
    bool isOpen = true;
    for (std::size_t i = 0; i < bored.radii.size(); ++i) {
      const double own = bored.radii[i], above = i == 0 ? kBlock : bored.radii[i - 1];
      isOpen = isOpen && above > 0;
      const double width = 2 * std::max(own, above) * random.Real(0.3, 1), z = bored.HeightOf(i);
      SCOPED_TRACE(text_Format("trial %d, %g below %g, cut %g wide", trial, own, above, width));
      const Outcome floor = width < 0.7 * 2 * above && own < above ? Outcome::Begins : Outcome::Doubted;
      const Outcome rim = own < above ? Outcome::Begins : Outcome::Doubted;
      if (own > 0) {
        EXPECT_EQ(Ask(*part, width, Circle(own, z)), isOpen ? rim : Outcome::LeftOut);
      }
      if (i > 0 && above > 0) {
        EXPECT_EQ(Ask(*part, width, Circle(above, z)), isOpen ? floor : Outcome::LeftOut);
      }
    }
  }
}
