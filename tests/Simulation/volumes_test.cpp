// What a cut removes, against the integral over the tool's section.
#include "Simulation/Rig.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/util.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"
#include "support/random.h"

namespace {

constexpr double kShare = 0.006;  // a shank spares a hair to its sides

using Section = std::function<double(double height)>;  // the radius

// The midpoint rule: from 0 to 4 in 4 steps it samples 0.5, 1.5, 2.5 and 3.5, so f is not called
// at the ends. Samples go upward in order, which HoleVolume relies on.
double Integral(double from, double to, int steps, const std::function<double(double)> &f) {
  double sum = 0;
  for (int k = 0; k < steps; ++k) sum += f(from + (to - from) * (k + 0.5) / steps);
  return sum * (to - from) / steps;
}

// The radius at height h above the tip, which must not be negative. With radius 2.5 and corner 1,
// h = 0.2 gives 1.5 + sqrt(0.2 * 1.8) = 2.1; from h = 1 up it is 2.5.
double Rounded(double radius, double corner, double h) {
  return h >= corner ? radius : radius - corner + std::sqrt(h * (2 * corner - h));
}
double Tan(double degrees) { return std::tan(degrees * kRadiansPerDegree); }

Owned<ToolEntry> Mill(MillToolSpec spec, double unit) {
  spec.totalLength = 30;
  // Defaults are filled in before the scaling, so they are converted along with the given lengths.
  // The taper is an angle and stays as it is.
  if (spec.fluteLength == 0) spec.fluteLength = 15;
  for (double *length : {&spec.diameter, &spec.cornerRadius, &spec.fluteLength, &spec.totalLength, &spec.shankDiameter})
    *length *= unit;
  Owned<MillToolRecord> tool;
  EXPECT_OK(MTOOL_Create(spec, tool));
  return Tool_Create(std::move(tool));
}

// Above its flutes a tool takes nothing.
struct Shape {
  // Also names the test case, so it must be unique and alphanumeric. Its length decides the units
  // in SlotRampAndHole, so renaming a shape can change them.
  const char *name;
  MillToolSpec spec;  // without one, a drill of 4
  Section radius;

  Owned<ToolEntry> Tool(double unit = 1) const {
    // The sum is zero only for the drill: the V has no diameter, but its taper of 30 sends it to
    // Mill.
    return spec.diameter + spec.taperAngle > 0 ? Mill(spec, unit) : Tool_Create(MakeDrill(4 * unit));
  }
};

using enum MillToolShape;
// The sections are in millimetres. Those made of two curves must meet where they change: the
// tapered ball has sqrt(0.75 * 2.25) = 1.299 at h = 0.75, and its cone (0.75 + 1.5) * tan 30 =
// 1.299 too. A radius of 0 stands for the part above the flutes, or for the lollipop's ball where
// the shank covers it.
const Shape kShapes[] = {
    {"flat", {.diameter = 4}, [](double) { return 2.0; }},
    {"ball", {.diameter = 4, .cornerRadius = 2}, [](double h) { return Rounded(2, 2, h); }},
    {"bull", {.diameter = 5, .cornerRadius = 1}, [](double h) { return Rounded(2.5, 1, h); }},
    {"taper", {.diameter = 3, .taperAngle = 10}, [](double h) { return 1.5 + h * Tan(10); }},
    {"V", {.taperAngle = 30}, [](double h) { return h * Tan(30); }},
    {"taperedBall",
     {.diameter = 1.5 * std::sqrt(3), .cornerRadius = 1.5, .taperAngle = 30},
     [](double h) { return h < 0.75 ? Rounded(1.5, 1.5, h) : (h + 1.5) * Tan(30); }},
    {"drill", {}, [](double h) { return std::min(h * Tan(59), 2.0); }},
    {"lollipop",
     {.diameter = 3, .cornerRadius = 1.5, .shape = Lollipop, .shankDiameter = 1.4},
     [](double h) { return h < 1.5 || h * (3 - h) > Square(0.7) ? std::sqrt(h * (3 - h)) : 0; }},
    {"dovetail",
     {.diameter = 5, .fluteLength = 2.5, .taperAngle = 30, .shape = Dovetail},
     [](double h) { return h < 2.5 ? 2.5 - h * Tan(30) : 0; }},
    {"face",
     {.diameter = 5, .fluteLength = 2, .shape = Face, .shankDiameter = 2},
     [](double h) { return h < 2 ? 2.5 : 0; }},
};
// Taken by position, so flat and ball must stay the first two shapes.
const Shape &kFlat = kShapes[0], &kBall = kShapes[1];

double SlotSection(const Section &radius, double depth) { return 2 * Integral(0, depth, 4000, radius); }

// A plunge leaves each height as wide as the widest part of the tool that has passed it, hence the
// running maximum from the tip up. The dovetail is 2.5 at the tip and 0 at h = 4, yet its hole is
// 2.5 wide in radius all the way.
double HoleVolume(const Section &radius, double depth) {
  double widest = 0;
  return Integral(0, depth, 4000, [&](double h) { return kPi * Square(widest = std::max(widest, radius(h))); });
}

// The upright section of a ramp, down from `depth` above the tip: the tool also passes ahead of it and behind it.
double RampSection(const Section &radius, double depth, double slope) {
  // With the tool's axis `ahead` along the path, its tip is slope * ahead higher, so z lies at h
  // above it and the chord there is sqrt(radius² - ahead²). The widest chord wins. Squares are
  // compared and `most` starts at 0, so the root is valid where the tool misses. The range of 4
  // each way exceeds the radii that the shapes reach at these depths.
  const auto halfWidth = [&](double z) {
    double most = 0;
    for (double ahead = -4; ahead <= 4; ahead += 0.01) {
      const double h = z - slope * ahead;
      if (h >= 0) most = std::max(most, Square(radius(h)) - Square(ahead));
    }
    return std::sqrt(most);
  };
  // Behind the section the tool was lower: at slope 0.1, 4 back means 0.4 down, so starting at
  // -0.5 loses nothing.
  return 2 * Integral(-0.5, depth, 1000, halfWidth);
}

// What each operation takes from a stock; the first is measured from the volume that it should have.
class Scales {
 public:
  Scales(Rig &weighed, double volume) : rig(weighed), left(volume) {}

  void ExpectRemoves(double volume, Owned<ToolEntry> tool, const std::string &text, const CoordFrame &frame = {}) {
    // A failed assertion returns from this method only and leaves `left` as it was, so the next
    // operation is measured from the older volume.
    ASSERT_EQ(rig.Cut(std::move(tool), text, frame), SimOutcome::Finished);
    const double before = std::exchange(left, rig.Volume());
    EXPECT_NEAR((before - left) / volume, 1, kShare) << text.substr(0, 200);
  }

 private:
  Rig &rig;
  double left;
};

constexpr double kWidth = 9, kHeight = 6, kDepth = 4, kAskew = 0.23;

class ToolShapes : public testing::TestWithParam<Shape> {};

// Every other tool in inches.
TEST_P(ToolShapes, SlotRampAndHole) {
  const Shape &shape = GetParam();
  // An even length means millimetres: "flat" is metric, "taper" is in inches. Sizes are then
  // multiplied by unit and volumes by its cube.
  const bool metric = std::string_view(shape.name).size() % 2 == 0;
  const double unit = metric ? 1 : 1 / kMillimetresPerInch, cube = unit * unit * unit;
  Rig rig({{}, Vec3{60, kWidth, kHeight} * unit}, ModelChoice::Voxel, metric);
  Scales scales(rig, 60 * kWidth * kHeight * cube);
  const Vec3 across{std::sin(kAskew), std::cos(kAskew), 0};
  const auto through = [&](double x, double slope) {
    // The path reaches 11 to each side of the middle, about 10.7 in y, so it begins and ends well
    // clear of a block 9 wide.
    const Vec3 middle{x, kWidth / 2, kHeight - kDepth}, half = (across + kAxisZ * slope) * 11;
    return Gotos({(middle - half) * unit, (middle + half) * unit});
  };
  // A slanted slot has slanted ends, but what one side loses the other gains, so section times
  // length is exact: 9 / cos 0.23 = 9.24.
  const double length = kWidth / across.y, slope = 0.1;
  // Adds up upright sections along the path, with depths from about 3.54 to 4.46. The span is
  // symmetric, so it makes no difference which end is the deeper.
  const double ramp = Integral(-length / 2, length / 2, Trials(20) + 2,
                               [&](double at) { return RampSection(shape.radius, kDepth + slope * at, slope); });

  // The cuts at x = 10, 30 and 50 do not meet, so each volume can be reckoned as if it were the
  // only one.
  scales.ExpectRemoves(SlotSection(shape.radius, kDepth) * length * cube, shape.Tool(unit), through(10, 0));
  scales.ExpectRemoves(ramp * cube, shape.Tool(unit), through(30, slope));
  scales.ExpectRemoves(HoleVolume(shape.radius, kDepth) * cube, shape.Tool(unit),
                       Gotos({Vec3{50, 4.4, 9} * unit, Vec3{50, 4.4, kHeight - kDepth} * unit}));
}

INSTANTIATE_TEST_SUITE_P(Volumes, ToolShapes, testing::ValuesIn(kShapes), [](const auto &at) { return at.param.name; });

TEST(Volumes, MovedTiltedAndUpturnedFrames) {
  const Vec3 far{1000, -2000, 300};
  Rig rig({far, far + Vec3{60, kWidth, kHeight}});
  Scales scales(rig, 60 * kWidth * kHeight);
  const auto frame = [&](const Vec3 &origin, const Vec3 &z) {
    CoordFrame made{far + origin};
    EXPECT_OK(bs_FrameFromNormal(z, made.axes));
    return made;
  };
  // In the frame's own coordinates: from 9 above the surface to 4 below it, whichever way the
  // frame points. The origins are 12 apart in x to keep the holes separate.
  const std::string plunge = Gotos({{0, 0, 9}, {0, 0, -kDepth}});
  const double hole = HoleVolume(kBall.radius, kDepth);
  scales.ExpectRemoves(hole, kBall.Tool(), plunge, frame({6, 4, kHeight}, kAxisZ));
  EXPECT_EQ(rig.Model().builtMode, CutSimMode::Voxel);
  // A plane through a cylinder's axis point gives on one side what it takes on the other.
  scales.ExpectRemoves(hole, kBall.Tool(), plunge, frame({18, 4.5, kHeight}, {0.4, 0.2, 1}));
  // Read after the tilted cut: the same rig was on voxels after the upright one, so the mode has
  // to be checked between cuts.
  EXPECT_EQ(rig.Model().builtMode, CutSimMode::Polygonal);
  scales.ExpectRemoves(HoleVolume(kFlat.radius, kDepth), kFlat.Tool(), plunge,
                       frame({30, 4.5, kHeight}, {-0.5, 0.1, 1}));
  // From underneath, and then through the side at y = 0. The normals point out of the block, so
  // -kDepth still goes into the material.
  scales.ExpectRemoves(hole, kBall.Tool(), plunge, frame({42, 4, 0}, -kAxisZ));
  scales.ExpectRemoves(hole, kBall.Tool(), plunge, frame({54, 0, 3}, -kAxisY));
}

TEST(Volumes, ALyingBarAndGroovesRoundIt) {
  constexpr double kRadius = 6, kLength = 60;
  bs_SetTolerance(Tolerance::General, 0.0005);
  Owned<Mesh> bar;
  ASSERT_OK(mesh_CreateCylinderStock({}, kAxisY, kAxisX, kLength, kRadius, bar));
  Rig rig(SoupOf(*bar));
  double volume = 0;
  // Signed tetrahedra from the origin. Over a closed surface with its triangles facing outward
  // they sum to the volume, wherever the origin lies.
  for (const auto &[a, b, c] : SoupOf(*bar)) volume += Dot(a, Cross(b, c)) / 6;
  EXPECT_NEAR(rig.Volume(), volume, 0.3) << "the triangles of a round surface sag";
  Scales scales(rig, volume);
  const auto chord = [&](double z) { return 2 * std::sqrt(Square(kRadius) - z * z); };
  // The cutter, 4 wide, clears all above z = -2. At height z the bar is chord(z) across, and the
  // slanted path makes that longer by 1 / cos 0.23.
  scales.ExpectRemoves(4 * Integral(-2, kRadius, 4000, chord) / std::cos(kAskew), kFlat.Tool(),
                       Gotos({{10 - 20 * std::tan(kAskew), -20, -2}, {10 + 20 * std::tan(kAskew), 20, -2}}));

  const auto round = [](double x) {
    std::string text;
    // Goes on to 360 so that the last position meets the first and closes the groove. The tip
    // stays 3 from the bar's axis.
    for (int degrees = 0; degrees <= 360; degrees += 3) {
      const Vec3 axis = bs_RotateVector(kAxisZ, kAxisX, degrees * kRadiansPerDegree);
      text += GotoWithAxis(kAxisX * x + axis * 3, axis);
    }
    return text;
  };
  // The ball's rim lies in the plane of the axis, and the flat's side sweeps a ring of its full width.
  const auto ring = [](double h) { return kTwoPi * (3 + h) * 2 * kBall.radius(h); };
  scales.ExpectRemoves(Integral(0, kRadius - 3, 4000, ring), kBall.Tool(), round(30));
  // A ring between radii 3 and 6 and 4 wide: 27 * 4 * pi, about 339.
  scales.ExpectRemoves(kPi * (Square(kRadius) - 9) * 4, kFlat.Tool(), round(50));
}

TEST(Volumes, ASheetThinnerThanACell) {
  Rig rig(BoundingBox{{}, {1500, 300, 0.3}});
  Scales scales(rig, 1500 * 300 * 0.3);
  const auto slot = [](double x, double z) { return Gotos({{x - 40, -50, z}, {x + 40, 350, z}}); };
  // The path drifts 80 in x over 400 in y, a ratio of 0.2, so crossing 300 takes about 306.
  const double length = 300 * std::hypot(1, 0.2);
  scales.ExpectRemoves(10 * 0.3 * length, ParseToolEntry("flat:10"), slot(300, -1));
  scales.ExpectRemoves(10 * 0.1 * length, ParseToolEntry("flat:10"), slot(700, 0.2));
  // Bounds the facets, so that a wide, thin sheet is not split up finely all over.
  EXPECT_LT(DrawnFacets(*rig.stock).size(), 100'000u);
  scales.ExpectRemoves(kPi * 400 * 0.3, ParseToolEntry("flat:40"), Gotos({{1000, 100, 5}, {1000, 100, -1}}));
}

TEST(Volumes, AMoveOfTwoKilometres) {
  for (const ModelChoice choice : {ModelChoice::Voxel, ModelChoice::Map}) {
    Rig rig({{}, {60, kWidth, kHeight}}, choice);
    // Over the block's 60 the path drifts 1.86 in y and 0.12 in z, evenly about the middle. The
    // depth stays above the ball's radius, where the section grows linearly, so the mean depth of
    // 4 gives the exact volume.
    const Vec3 middle{30, kWidth / 2, kHeight - kDepth}, way = UnitOrZero({1, 0.031, 0.002});
    Scales(rig, 60 * kWidth * kHeight)
        .ExpectRemoves(SlotSection(kBall.radius, kDepth) * 60 / way.x, kBall.Tool(),
                       Gotos({middle - way * 1e6, middle + way * 1e6}));
  }
}

TEST(Volumes, StocksOfMeshes) {
  Random random;
  const Soup box = BoxSoup({{}, {40, 5, 4}});
  Soup insideOut = box;
  for (Triangle &corners : insideOut) std::swap(corners[0], corners[1]);
  const Soup slope{{{{0, 0, 0}, {40, 0, 0}, {40, 5, 4}}}, {{{0, 0, 0}, {40, 5, 4}, {0, 5, 4}}}};
  // The box holds 40 * 5 * 4 = 800, whichever way its triangles face. The second box adds only
  // what sticks out, 10 * 3 * 2 = 60, as the overlap counts once. The slope is an open sheet
  // rising from 0 to 4; filled down to its lowest level it holds half the box.
  const std::pair<Soup, double> kCases[] = {{Placed(box, random.Frame(50)), 800},
                                            {insideOut, 800},
                                            {box + BoxSoup({{10, 1, 1}, {20, 4, 6}}), 860},
                                            {slope, 400}};
  for (const auto &[soup, volume] : kCases) EXPECT_NEAR(Rig(soup).Volume() / volume, 1, 0.001) << volume;
}

TEST(Volumes, ACrackBetweenFacesLeavesNoHole) {
  Soup soup = BoxSoup({{}, {40, 5, 4}});
  for (Triangle &c : soup) {
    const Vec3 centre = (c[0] + c[1] + c[2]) / 3;
    if (centre.z < 4) continue;
    // Of a top triangle with x at 0, 0 and 40 the centre is at 13.33, so only the far corner,
    // 26.67 away, moves, by about 0.107. The two triangles then no longer share their edge.
    for (Vec3 &corner : c) corner.x += (centre.x - corner.x) * (std::abs(centre.x - corner.x) > 20 ? 0.004 : 0);
  }
  EXPECT_NEAR(Rig(soup).Volume(), 800, 0.05);
}

TEST(Volumes, AStockOffsetFromThePart) {
  const Owned<Geom> part = GeomOf(BoxSoup({{}, {60, 4, 3}}));
  Owned<StockRecord> stock;
  ASSERT_OK(stock_Create(true, StockKind::PartOffset, part->box, {}, 1, {}, {}, {}, kStockWithoutFile, stock));
  ASSERT_OK(StartModel(ModelChoice::Polygonal, 1, part.get(), *stock));
  // The plan is 60 * 4 = 240, plus a band of 1 round the perimeter of 128, plus four quarter
  // circles, pi. Above the part come a slab of 240, quarter cylinders along the edges and four
  // eighths of a ball. Nothing is counted below the part.
  const double upright = 3 * (240 + 128 + kPi), cap = 240 + 128 * kPi / 4 + 2 * kPi / 3;
  EXPECT_NEAR(VolumeLeft(*stock) / (upright + cap), 1, 0.02);  // its walls are those of a height map
}

}  // namespace
