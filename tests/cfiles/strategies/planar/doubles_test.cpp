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
constexpr Unit kUnits[] = {{"", 1, 0.05}, {"units inch\n", 1 / kMillimetresPerInch, 0.002}};

constexpr const char *kCarving = "tool taper:0:45\noperation Engraving\ncut pattern 1\ncut cutSide 1\ncut vCutting 1\n";
constexpr const char *kPlanar[] = {"operation Pocketing", "operation AdvancedPocketing", "operation Facing", kCarving};
constexpr const char *kOnPart[] = {"solid box -100 -100 -5 100 100 -3\noperation ParallelFinishing"};

std::string ProgramOf(const Unit &unit, const std::string &regions, const std::string &operation) {
  const double size = 100 * unit.millimetre;
  const std::string stock = text_Format("stock box %g %g %g %g %g 0\n", -size, -size, -size, size, size);
  const std::string tool = text_Format("tool flat:%g\n", 4 * unit.millimetre);
  MillJob job = ReadJob(unit.name + stock + regions + tool + operation);
  EXPECT_FALSE(ComputeJob(job)) << regions << operation;
  return ProgramText(job);
}

// A plate with an island, a hole in that, and a star; no point lies farther than `apart` from its place.
std::string Drawing(const Unit &unit, double apart, double height, Random &random) {
  const auto near = [&](double place) {
    return text_Format(" %.9f", place * unit.millimetre + random.Real(-apart, apart) / 2);
  };
  const std::string end = text_Format(" z %.9f\n", height * unit.millimetre);
  return "region rect" + near(0) + near(0) + near(90) + near(60) + near(9) + end +  //
         "region rect" + near(10) + near(10) + near(45) + near(50) + end +          //
         "region circle" + near(27) + near(30) + near(11) + end +                   //
         "region star" + near(68) + near(30) + " 5" + near(15) + near(8) + end;
}

TEST(Doubles, OfAnAreaCountOnce) {
  Random random;
  for (int trial = 0; trial < Trials(8); ++trial) {
    const Unit &unit = kUnits[random.Int(0, 1)];
    const double apart = unit.farthest * random.Magnitude(0.001, 0.7);
    const auto expectLast = [&](double height, std::span<const char *const> operations) {
      const std::string last = Drawing(unit, apart, height, random), both = Drawing(unit, 0, 0, random) + last;
      for (const char *operation : operations) {
        ASSERT_EQ(ProgramOf(unit, both, operation), ProgramOf(unit, last, operation)) << both << operation;
      }
    };
    expectLast(0, kPlanar);
    expectLast(random.Real(0, 5), kOnPart);
  }
}

TEST(Doubles, AThinRingIsNone) {
  for (const Unit &unit : kUnits) {
    const auto circle = [&](double radius) { return text_Format("region circle 0 0 %.9f\n", radius); };
    const double outer = 10 * unit.millimetre;
    const std::string ring = circle(outer) + circle(outer - 1.1 * unit.farthest);
    EXPECT_NE(ProgramOf(unit, ring, kCarving), ProgramOf(unit, circle(outer), kCarving)) << unit.name;
  }
}

}  // namespace
