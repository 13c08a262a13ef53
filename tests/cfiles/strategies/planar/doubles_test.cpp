// Drawings often have an outline twice, and the copies of a spline are not quite alike.
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/strategies/job/MillJob.h"
#include "support/check.h"
#include "support/random.h"

namespace {

struct Unit {
  const char *name;
  double millimetre, farthest;  // that two copies may lie apart
};
// The second unit has its own limit, and it is not the first one converted: 0.05 mm would be
// 0.00197 inch.
constexpr Unit kUnits[] = {{"", 1, 0.05}, {"units inch\n", 1 / kMillimetresPerInch, 0.002}};

constexpr const char *kCarving = "tool taper:0:45\noperation Engraving\ncut pattern 1\ncut cutSide 1\ncut vCutting 1\n";
constexpr const char *kPlanar[] = {"operation Pocketing", "operation AdvancedPocketing", "operation Facing", kCarving};
constexpr const char *kOnPart[] = {"solid box -100 -100 -5 100 100 -3\noperation ParallelFinishing"};

// Sizes are given in millimetres and scaled, so the same drawing is tried in either unit. The tool
// of 4 mm comes before the operation's text, which lets kCarving choose its own after it.
std::string ProgramOf(const Unit &unit, const std::string &regions, const std::string &operation) {
  const double size = 100 * unit.millimetre;
  const std::string stock = text_Format("stock box %g %g %g %g %g 0\n", -size, -size, -size, size, size);
  const std::string tool = text_Format("tool flat:%g\n", 4 * unit.millimetre);
  MillJob job = ReadJob(unit.name + stock + regions + tool + operation);
  // ComputeJob returns true on failure. The outlines are printed then, as they are random.
  EXPECT_FALSE(ComputeJob(job)) << regions << operation;
  return ProgramText(job);
}

using Corners = std::vector<Vec3>;

Corners Round(const Vec3 &centre, std::initializer_list<double> radii, int count) {
  Corners corners;
  for (int i = 0; i < count; ++i) {
    // The radii take turns. With {15, 8} and 10 corners they alternate to make a star of five
    // points, for which the count must be even.
    const double angle = 2 * kPi * i / count, radius = radii.begin()[i % radii.size()];
    corners.push_back(centre + Vec3{std::cos(angle), std::sin(angle)} * radius);
  }
  return corners;
}

// The same outline as somebody else would draw it: from another corner, the other way round, with points on its lines.
Corners DrawnAnew(Corners corners, Random &random) {
  // Moves the start to a random corner without changing the order, so the outline remains the
  // same.
  std::ranges::rotate(corners, corners.begin() + random.Int(0, std::ssize(corners) - 1));
  if (random.Chance()) std::ranges::reverse(corners);
  Corners drawn;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const Vec3 &next = corners[(i + 1) % corners.size()];
    drawn.push_back(corners[i]);
    // The new point lies between a tenth and nine tenths of the way along the side, clear of both
    // corners. The side that closes the outline is included, as `next` wraps round.
    if (random.Chance(0.2)) drawn.push_back(corners[i] + (next - corners[i]) * random.Real(0.1, 0.9));
  }
  return drawn;
}

// A plate with an island, a hole in that, and a star.
std::vector<Corners> Plate(Random &random) {
  return {{{0, 0}, {90, 0}, {90, 60}, {0, 60}},
          {{10, 10}, {45, 10}, {45, 50}, {10, 50}},
          Round({27, 30}, {11}, random.Int(20, 200)),
          Round({68, 30}, {15, 8}, 10)};
}

// No point lies farther than `apart` from its place.
std::string Drawing(const Unit &unit, const std::vector<Corners> &outlines, double apart, double height,
                    Random &random) {
  std::string regions;
  for (const Corners &outline : outlines) {
    // One shift for the whole outline, which keeps its shape. Each coordinate moves by up to half
    // of `apart`, so the distance is at most 0.71 of it.
    const Vec3 aside = Vec3{random.Real(-apart, apart), random.Real(-apart, apart)} / 2;
    regions += "region polygon";
    for (const Vec3 &corner : DrawnAnew(outline, random)) {
      const Vec3 place = corner * unit.millimetre + aside;
      regions += text_Format(" %.9f %.9f", place.x, place.y);
    }
    regions += text_Format(" z %.9f\n", height * unit.millimetre);
  }
  return regions;
}

TEST(Doubles, OfAnAreaCountOnce) {
  Random random;
  for (int trial = 0; trial < Trials(8); ++trial) {
    const Unit &unit = kUnits[random.Int(0, 1)];
    // At most 0.7 of the limit: with the shift above, the copies are then surely near enough to be
    // taken for one.
    const double apart = unit.farthest * random.Magnitude(0.001, 0.7);
    const auto expectLast = [&](double height, std::span<const char *const> operations) {
      const std::vector<Corners> plate = Plate(random);
      const std::string last = Drawing(unit, plate, apart, height, random);
      // The copy drawn last is the one that must count, so the program for both has to equal that
      // for it alone, down to its starting point and direction. The first is drawn anew too, but
      // in its exact place.
      const std::string both = Drawing(unit, plate, 0, 0, random) + last;
      for (const char *operation : operations) {
        ASSERT_EQ(ProgramOf(unit, both, operation), ProgramOf(unit, last, operation)) << both << operation;
      }
    };
    expectLast(0, kPlanar);
    // On a solid the copies may also lie at different heights, here by up to 5 mm.
    expectLast(random.Real(0, 5), kOnPart);
  }
}

// The tool runs on the other side of one that runs the other way round.
TEST(Doubles, OfAProfileCountOnceWhereTheyRunTheSameWay) {
  const std::string outline = "region polygon 0 0 40 0 40 30 0 30\n",
                    fromElsewhere = "region polygon 40 30 0 30 0 0 40 0\n",
                    otherWay = "region polygon 0 0 0 30 40 30 40 0\n";
  for (const char *operation : {"operation Profiling", "operation AdvancedProfiling", "operation Engraving"}) {
    const auto program = [&](const std::string &regions) { return ProgramOf(kUnits[0], regions, operation); };
    // The same corners in the same direction from another start are a copy. Reversed, the outline
    // puts the tool on its other side and has to change the program.
    EXPECT_EQ(program(fromElsewhere + outline), program(outline)) << operation;
    EXPECT_NE(program(otherWay + outline), program(outline)) << operation;
  }
}

TEST(Doubles, AThinRingIsNone) {
  for (const Unit &unit : kUnits) {
    const auto circle = [&](double radius) { return text_Format("region circle 0 0 %.9f\n", radius); };
    const double outer = 10 * unit.millimetre;
    // Just beyond the limit the two circles are a real ring: in millimetres their radii are 10 and
    // 9.945. Were they taken for copies, the carving would be that of the one circle.
    const std::string ring = circle(outer) + circle(outer - 1.1 * unit.farthest);
    EXPECT_NE(ProgramOf(unit, ring, kCarving), ProgramOf(unit, circle(outer), kCarving)) << unit.name;
  }
}

}  // namespace
