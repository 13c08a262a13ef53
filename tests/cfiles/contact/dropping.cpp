/*
 * Builds triangle soups that are awkward for a tool, and wraps a part, its projection and a line
 * projector into one rig. HardPart picks a soup by number and draws its details from the caller's
 * random numbers, so the same sequence gives the same part. In the rig, Prepare sets the line on
 * which single places can then be asked for, while Project fills the shared list of positions for
 * a whole line. Failures of the projection end up in Require.
 */
#include "cfiles/contact/dropping.h"

#include <stdexcept>

namespace {

Soup Moved(Soup soup, const Vec3 &by) { return Placed(std::move(soup), {by}); }
Soup Floor() {
  return HeightFieldSoup(40, 4, [](double, double) { return 0; });
}

// Round numbers along the axes, so that lines run exactly on edges and exactly a radius beside them.
Soup Terraces(Random &random) {
  // Level up to x = 20, then a ramp that reaches 10 at x = 40. The boxes on it end at eight
  // different heights, from 2 to 9.
  Soup soup = HeightFieldSoup(40, 10, [&](double x, double) { return x < 20 ? 0 : (x - 20) / 2; });
  for (int i = 0; i < 8; ++i) {
    const Vec3 corner{1.0 * random.Int(0, 30), 1.0 * random.Int(0, 30), 0};
    soup = soup + BoxSoup({corner, corner + Vec3{1.0 * random.Int(1, 9), 1.0 * random.Int(1, 9), 2.0 + i}});
  }
  return soup;
}

// Walls from all but upright to just as steep as the tapered tools.
Soup Drafts() {
  Soup soup;
  int i = 0;
  for (const double draft : {1e-9, 1e-6, 1e-4, 1e-2, -1e-4, -0.2, std::tan(kPi / 18), std::tan(kPi / 9), 0.5}) {
    // Three by three blocks, 16 apart: number 7 stands at (32, 16) and is 7.25 high. The division
    // by 3 has to be a whole one, that by 4 not. A negative draft makes the walls overhang.
    const Vec3 corner{16.0 * (i / 3), 16.0 * (i % 3), 0};
    soup = soup + DraftedBoxSoup({corner, corner + Vec3{10, 11, 9.0 - i / 4.0}}, draft);
    ++i;
  }
  return soup;
}

Soup Walls(Random &random) {
  return WallSoup(random, 30, 6, 0) + Placed(WallSoup(random, 30, 5, 0.001), random.FrameXY(10)) +
         Placed(SheetSoup(random, 30, 5), random.FrameXY(10)) + Placed(WallSoup(random, 20, 4, 2), random.Frame(10));
}

Soup Tumbled(Random &random) {
  Soup soup = Placed(SphereSoup(8, 120), random.Frame(10));
  for (int i = 0; i < 5; ++i) soup = soup + Placed(BoxSoup({{}, {12, 5, random.Magnitude(0.01, 9)}}), random.Frame(15));
  return soup;
}

Soup Tiny(Random &random) {
  return Floor() + Moved(TerrainSoup(random, 0.01, 4, 0.01), {10, 10, 1}) + Moved(FanSoup(0.002, 6, 5), {30, 10, 0}) +
         Moved(SphereSoup(0.005, 40), {10, 30, 2}) + Moved(FanSoup(8, -15, 30), {28, 28, 16}) +
         Moved(FanSoup(5, 12, 3), {20, 18, 0});
}

// Neighbours that are all but in one plane, some of them wound the other way.
Soup NearlyLevel(Random &random) {
  Soup soup =
      HeightFieldSoup(40, 10, [&](double, double) { return random.Real(-1, 1) * random.Magnitude(1e-13, 0.1); });
  for (Triangle &triangle : soup) {
    // Swapping two corners turns the winding round and leaves the shape alone.
    if (random.Chance(0.2)) std::swap(triangle[0], triangle[1]);
  }
  return soup;
}

// One sheet with folds and overhangs. Its vertices lie within `jitter` of a lattice, on which many faces are upright,
// level or needles.
Soup Crumpled(Random &random, double jitter) {
  constexpr int kCells = 8;
  // One shift for each lattice point, not for each triangle, so that neighbours move their common
  // corner alike and the sheet stays in one piece.
  std::vector<Vec3> shifts((kCells + 1) * (kCells + 1));
  const auto step = [&] { return std::round(random.Real(-1, 1)); };
  for (Vec3 &shift : shifts) shift = Vec3{step(), step(), step()} + random.Point(jitter);
  Soup soup = HeightFieldSoup(kCells, kCells, [](double, double) { return 0; });
  for (Triangle &triangle : soup) {
    // Corners start at whole numbers from 0 to 8, so (2, 3) takes shift 2 * 9 + 3 = 21. The factor
    // 5 comes last and scales the shifts too.
    for (Vec3 &corner : triangle) corner = (corner + shifts[std::lround(corner.x * (kCells + 1) + corner.y)]) * 5;
  }
  return soup;
}

}  // namespace

void Require(Status status) {
  if (status != Status::Ok) throw std::runtime_error(std::string(status_Message(status).text));
}

Soup HardPart(int kind, Random &random) {
  switch (kind % kHardPartCount) {
    case 0: return Terraces(random);
    case 1: return Drafts();
    case 2: return TerrainSoup(random, 40, 10, random.Magnitude(1, 20));
    case 3: return ShardsSoup(random, 30, 80);
    case 4: return Walls(random);
    case 5: return Tumbled(random);
    case 6: return Tiny(random);
    case 7: return NearlyLevel(random);
    case 8: return Crumpled(random, 0);
    case 9: return Crumpled(random, random.Magnitude(1e-12, 0.5));
    default: return HillsSoup(40, 400);
  }
}

Soup HemisphereSoup(double radius, int triangleCount) {
  Soup soup = SphereSoup(radius, 2 * triangleCount);
  // Goes by the highest corner, so triangles that reach above the equator stay. The small
  // allowance removes those whose top is on the equator but for rounding.
  std::erase_if(soup, [&](const Triangle &corners) { return tri_Box(corners).max.z <= radius * 1e-9; });
  return soup;
}

Soup DraftedBoxSoup(const BoundingBox &box, double draft) {
  Soup soup = BoxSoup(box);
  for (Triangle &triangle : soup) {
    for (Vec3 &corner : triangle) {
      const Vec3 outward{corner.x == box.max.x ? 1.0 : -1.0, corner.y == box.max.y ? 1.0 : -1.0, 0};
      // The foot stays in place and the top moves in on all four sides: a block 10 wide and 7 high
      // with draft 0.5 loses 3.5 on each side and is 3 wide at the top.
      corner -= outward * (draft * (corner.z - box.min.z));
    }
  }
  return soup;
}

Soup PostsSoup(Random &random, double extent, int count) {
  Soup soup;
  for (int i = 0; i < count; ++i) {
    const Vec3 foot = InXY(random.Point(extent));
    const double width = random.Magnitude(0.01, 1);
    soup = std::move(soup) + BoxSoup({foot, foot + Vec3{width, width, random.Real(0.1, 10)}});
  }
  return soup;
}

Soup HillsSoup(double size, int triangleCount, double noise) {
  // A fixed seed, so that equal arguments give the same noise.
  Random random(1);
  // Two triangles to a cell: 400 wanted give sqrt(200), rounded to 14 cells a side, and so 392
  // triangles.
  return HeightFieldSoup(size, static_cast<int>(std::round(std::sqrt(triangleCount / 2.0))), [&](double x, double y) {
    const double u = kTwoPi * x / size, v = kTwoPi * y / size;
    const double error = noise > 0 ? random.Real(-noise, noise) : 0;
    return size * (0.06 * std::sin(2 * u) * std::cos(1.5 * v) + 0.015 * std::sin(5 * u + 3 * v)) + error;
  });
}

DropRig::DropRig(Owned<Geom> part, const MillToolRecord &tool, const MachiningTolerances &tolerances)
    : geom(std::move(part)) {
  // The projector is built on the projection, and that on the geometry, so the order matters.
  Require(proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, tool, *geom, projection));
  Require(proj_CreateLineProjector(*projection, positions, projector));
}

void DropRig::Prepare(const Vec3 &from, const Vec3 &to) {
  proj_SetLine(from, to, *projector);
  Require(proj_PrepareLine(*projector));
}

ToolPosition DropRig::Drop(const Vec3 &place) {
  // A line of no length. It replaces the one prepared before, so At needs a new Prepare to go back
  // to that.
  Prepare(place, place);
  return At(place);
}

const ElemArray<ToolPosition> &DropRig::Project(const Vec3 &from, const Vec3 &to) {
  proj_SetLine(from, to, *projector);
  Require(proj_ProjectLine(*projector));
  // The rig's own list, which the next call fills anew.
  return positions;
}
