/*
 * Checks which ends of holes holeends_FindHoles accepts, leaves out with a remark, or accepts with
 * a doubt. The first test builds a stepped bore as a mesh, hangs a shelf over it, and works out
 * from the radii alone what each circle at a step should give. The second needs no mesh: it
 * compares the sizes of drawn circles with the width of the cut and expects at most one question.
 * Random sizes are kept away from the limits, so that the expected answer is never a matter of
 * rounding.
 */
#include "cfiles/machining/HoleEnds.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/Bored.h"
#include "cfiles/mesh/shapes.h"
#include "support/check.h"

namespace {

// Neighbouring radii always differ, so that there is a real step at each height. A radius of 0
// closes the bore, and what follows it is a cavity that can't be reached from above.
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

// Hangs over the block from so far beside the axis.
struct Shelf {
  double distance, angle;

  // A negative distance means that the shelf begins beyond the axis and so covers it.
  bool IsOverAxis() const { return distance < 0; }
  void AddTo(Soup &soup) const {
    const Vec3 out = Vec3{std::cos(angle), std::sin(angle), 0}, along = Cross(kAxisZ, out) * Bored::kBlock;
    for (const double z : {20, 23}) {
      const Vec3 near = out * distance + kAxisZ * z, far = out * Bored::kBlock + kAxisZ * z;
      const Triangle left{near - along, far - along, far + along}, right{near - along, far + along, near + along};
      for (const Triangle &half : {left, right}) {
        // The lower face is wound the other way round, so that it looks down while the upper one
        // looks up.
        soup.push_back(z > 20 ? half : Triangle{half[0], half[2], half[1]});
      }
    }
  }
};

// At most half as wide again as the circles, and either free of what stands so far from the axis, or well into it.
double RandomCut(double circle, std::initializer_list<double> walls, Random &random) {
  // For a wall at 4 a cut may have a radius up to 4 or above 5.2, and what lies between is drawn
  // again. A wall at -0.5 stops nothing, since its upper limit is below zero.
  const auto isClear = [](double radius, double wall) { return radius <= wall || radius > 1.25 * wall + 0.2; };
  double radius = 0;
  do {
    radius = circle * random.Real(0.3, 1.5);
  } while (!std::ranges::all_of(walls, [&](double wall) { return isClear(radius, wall); }));
  return radius;
}

HoleEnd Circle(double radius, double z) { return {{0, 0, z}, radius, true}; }

enum class Outcome { Begins, LeftOut, Doubted };

// Asked together with a plain hole beside it.
Outcome Ask(const Geom &part, double width, const HoleEnd &end) {
  const RemarkCollector heard;
  const std::size_t found = holeends_FindHoles(&part, {width, 0.4}, {{{100, 0, 0}, 1, true}, end}).size();
  // The plain hole is the one that remains, and leaving the other out must be said in a single
  // remark that is no doubt. Outcome{-1} equals none of the named outcomes, so an unexpected mix
  // of holes and remarks fails the comparison.
  if (found == 1) return heard.remarks.size() == 1 && !heard.remarks[0].isDoubt ? Outcome::LeftOut : Outcome{-1};
  if (heard.remarks.empty()) return Outcome::Begins;
  return heard.remarks.size() == 1 && heard.remarks[0].isDoubt ? Outcome::Doubted : Outcome{-1};
}

}  // namespace

// Also in meshes with holes of their own, and with few sides, and where only a part of the cut is under something.
TEST(HoleEnds, ACircleIsWhatTheBoreShowsThere) {
  Random random;
  for (int trial = 0; trial < Trials(400); ++trial) {
    const Bored bored = RandomBored(random);
    Soup soup = bored.Triangles(random.Int(14, 60));
    std::erase_if(soup, [&](const Triangle &) { return random.Chance(0.01); });
    // The half keeps the shelf's edge from ever falling on one of the whole-numbered radii.
    const Shelf shelf{random.Int(-1, 12) + 0.5, random.Real(0, kTwoPi)};
    shelf.AddTo(soup);
    const Owned<Geom> part = GeomOf(soup);
    bool isOpen = !shelf.IsOverAxis();
    double opening = Bored::kBlock;
    for (std::size_t i = 0; i < bored.radii.size(); ++i) {
      const double own = bored.radii[i], above = i == 0 ? Bored::kBlock : bored.radii[i - 1];
      // Once a radius above is 0, this step and those below it stay closed. The opening likewise
      // only gets narrower on the way down.
      isOpen = isOpen && above > 0;
      opening = std::min(opening, above);
      const double cut = RandomCut(i == 0 ? own : std::max(own, above), {opening, shelf.distance}, random);
      const double width = 2 * cut, z = bored.HeightOf(i);
      SCOPED_TRACE(text_Format("trial %d, %g below %g and %g, shelf at %g, cut %g wide", trial, own, above, opening,
                               shelf.distance, width));
      const Outcome hole = cut > std::min(opening, shelf.distance) ? Outcome::LeftOut : Outcome::Begins;
      // Take a step from 8 down to 5 with nothing else in the way. A cut of radius 6 is 12 wide,
      // more than 0.7 * 16 = 11.2, so it is doubted on the floor's circle of 8 but begins at the
      // rim of 5. With radius 5 it begins at both.
      const Outcome floor = width < 0.7 * 2 * above && own < above ? hole : Outcome::Doubted;
      const Outcome rim = own < above ? hole : Outcome::Doubted;
      if (own > 0) {
        EXPECT_EQ(Ask(*part, width, Circle(own, z)), isOpen ? rim : Outcome::LeftOut);
      }
      // At the top the width above is the block itself, which has no circle to ask about.
      if (i > 0 && above > 0) {
        EXPECT_EQ(Ask(*part, width, Circle(above, z)), isOpen ? floor : Outcome::LeftOut);
      }
    }
  }
}

// As after "Select Holes" without radii. Circles round one centre are one hole, and other curves tell no size.
TEST(HoleEnds, OfSeveralSizesTheNarrowerAreAskedAboutWhereOthersFit) {
  Random random;
  int asked = 0;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    bs_SetUnitTolerances(random.Chance());
    // Read after the units are set, since both the scale and the smallest difference depend on
    // them.
    const double unit = bs_IsMetric() ? 1 : 0.04, width = random.Real(2, 20) * unit;
    // In metric units a width of 4 gives 0.25, because a twentieth would be only 0.2, and a width
    // of 20 gives 1.
    const double apart = std::max(width / 20, bs_IsMetric() ? 0.25 : 0.01);
    std::vector<HoleEnd> ends;
    int narrower = 0;
    bool fits = false;
    for (int hole = random.Int(1, 4); hole > 0; --hole) {
      double widest = 0;
      for (int count = random.Int(1, 2); count > 0; --count) {
        // Either clearly within the permitted difference or clearly beyond it, never close to the
        // limit.
        const double off = apart * (random.Chance() ? random.Real(-0.99, 0.99) : random.Real(1.01, 3)),
                     z = -count * unit;
        const double drawn = width + (random.Chance(0.7) ? -std::abs(off) : off);
        ends.push_back(Circle(drawn / 2, random.Chance() ? z : 0));
        ends.back().centre.x = 100 * hole * unit;
        widest = std::max(widest, drawn);
        fits |= std::abs(off) < apart;
      }
      // Only the widest circle of a hole counts. With a width of 10 the limit is 9.5, so circles
      // of 8.9 and 9.7 are no narrower hole, but 8.9 and 9.2 are one.
      narrower += widest < width - apart;
      if (random.Chance(0.2)) ends.push_back({ends.back().centre, width / 2});
    }
    const double wideDepth = random.Real(0, 2) * holeends_WorthAQuestion();
    const RemarkCollector heard;
    holeends_FindHoles(nullptr, {.width = width, .depth = 10 * unit, .wideDepth = wideDepth}, ends);
    // A question needs a circle that fits, a hole that is narrower, and enough depth at full width
    // to be worth asking.
    const bool isWrong = fits && narrower > 0 && wideDepth > holeends_WorthAQuestion();
    const std::string expected = isWrong ? text_Format("would become that wide: %d.", narrower) : "";
    SCOPED_TRACE(text_Format("trial %d, %g wide", trial, width));
    EXPECT_EQ(heard.remarks.size(), isWrong ? 1U : 0U);
    EXPECT_NE(remarks_Text(heard.remarks).find(expected), std::string::npos);
    asked += isWrong;
  }
  // Guards against a test that passes because the question hardly ever arose.
  EXPECT_GE(asked, Trials(2000) / 20);
}
