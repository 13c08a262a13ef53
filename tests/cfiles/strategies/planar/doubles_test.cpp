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

std::string ProgramOf(const Unit &unit, const std::string &regions, const std::string &operation) {
  const double size = 100 * unit.millimetre;
  const std::string stock = text_Format("stock box %g %g %g %g %g 0\n", -size, -size, -size, size, size);
  const std::string tool = text_Format("tool flat:%g\n", 4 * unit.millimetre);
  MillJob job = ReadJob(unit.name + stock + regions + tool + operation);
  EXPECT_FALSE(ComputeJob(job)) << regions << operation;
  return ProgramText(job);
}

// A plate with an island, a hole in that, and a star; no point lies farther than `apart` from its place.
std::string Drawing(const Unit &unit, double apart, Random &random) {
  const auto near = [&](double place) {
    return text_Format(" %.9f", place * unit.millimetre + random.Real(-apart, apart) / 2);
  };
  return "region rect" + near(0) + near(0) + near(90) + near(60) + near(9) +  //
         "\nregion rect" + near(10) + near(10) + near(45) + near(50) +        //
         "\nregion circle" + near(27) + near(30) + near(11) +                 //
         "\nregion star" + near(68) + near(30) + " 5" + near(15) + near(8) + "\n";
}

TEST(Doubles, OfAnAreaCountOnce) {
  Random random;
  for (int trial = 0; trial < Trials(8); ++trial) {
    const Unit &unit = kUnits[random.Int(0, 1)];
    const std::string once = Drawing(unit, 0, random);
    const std::string twice = once + Drawing(unit, unit.farthest * random.Magnitude(0.001, 0.7), random);
    for (const char *operation : {"operation Pocketing", "operation AdvancedPocketing", "operation Facing", kCarving}) {
      ASSERT_EQ(ProgramOf(unit, twice, operation), ProgramOf(unit, once, operation)) << twice << operation;
    }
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
