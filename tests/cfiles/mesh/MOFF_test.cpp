/*
 * Compares the records that MOFF_OffsetMesh makes for a tool with heights found independently by
 * brute force. `Cutter` knows the tool only by its profile and computes where the tip stops on a
 * corner, an edge or a face. One search runs over all triangles of a part, the other takes just
 * the records that a grid offers at the place, and both must give the same highest tip. The
 * remaining tests look at single properties, such as corner circles, missing records, repeated,
 * refused and cancelled runs, and the contact point.
 */
#include "cfiles/mesh/MOFF.h"

#include <algorithm>
#include <map>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "cfiles/mesh/GRID.h"
#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/mesh/meshtransform.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"

namespace {

// Lies far below any real tip, so taking the maximum drops it. Where nothing is touched, both
// searches return it and agree.
constexpr double kNoContact = -1e9;

// The peak of a concave function, by golden section.
template <class Function>
double ArgMax(double low, double high, Function &&f) {
  constexpr double kGolden = 0.6180339887498949;
  // Both inner points divide the interval in the golden ratio, so after a cut one of them is again
  // an inner point of the rest and its value is reused. Each step costs one call, and 45 steps
  // leave about 4e-10 of the first width.
  double a = high - (high - low) * kGolden, b = low + (high - low) * kGolden, fa = f(a), fb = f(b);
  for (int step = 0; step < 45; ++step) {
    if (fa < fb) {
      low = a, a = b, fa = fb, b = low + (high - low) * kGolden, fb = f(b);
    } else {
      high = b, b = a, fb = fa, a = high - (high - low) * kGolden, fa = f(a);
    }
  }
  return a;
}

// A tool over one place, known only by its profile: the heights at which its tip stops on single elements.
struct Cutter {
  Cutter(const MillToolRecord &tool, const Vec3 &place)
      : at(place),
        reach(tool.topRadius),
        corner(tool.cornerRadius),
        side(tool.radius),
        taper(tool.taperAngle * kRadiansPerDegree) {}

  // Height of the tool's surface above its tip at a distance from the axis. The corner arc begins
  // at side - corner * cos(taper): with side 4, corner 1.5 and no taper that is 2.5, and at 3.4
  // the height is 1.5 - sqrt(2.25 - 0.81) = 0.3. A cone takes over at `side`, where both formulas
  // give corner * (1 - sin(taper)), so there is no jump.
  double Underside(double distance) const {
    if (distance > side && taper > 0) return corner * (1 - std::sin(taper)) + (distance - side) / std::tan(taper);
    const double intoCorner = std::clamp(distance - (side - corner * std::cos(taper)), 0.0, corner);
    return corner - std::sqrt(Square(corner) - Square(intoCorner));
  }

  double OnVertex(const Vec3 &v) const {
    return DistanceXY(v, at) <= reach ? v.z - Underside(DistanceXY(v, at)) : kNoContact;
  }

  // Works in XY: `foot` is how far along the edge the axis stands, `aside` how far beside it. The
  // stretch under the tool is cut to the edge's own length, so the ends count as well and callers
  // need not test corners separately. Along it the tip height is a straight line less a convex
  // profile, hence concave, as ArgMax needs.
  double OnEdge(const Vec3 &a, const Vec3 &b) const {
    const double length = DistanceXY(a, b);
    if (length < 1e-9) return std::max(OnVertex(a), OnVertex(b));
    const double foot = DotXY(at - a, b - a) / length, aside = CrossXY(b - a, at - a) / length;
    if (std::abs(aside) > reach) return kNoContact;
    const double half = std::sqrt(Square(reach) - Square(aside));
    const double low = std::max(foot - half, 0.0), high = std::min(foot + half, length);
    const auto tip = [&](double s) { return Lerp(a, b, s / length).z - Underside(std::hypot(s - foot, aside)); };
    return low <= high ? tip(ArgMax(low, high, tip)) : kNoContact;
  }

  // Only where the contact with the plane lies in the triangle.
  double OnFace(const Triangle &c) const {
    const Vec3 normal = Cross(c[1] - c[0], c[2] - c[0]);
    if (std::abs(normal.z) < 1e-9 * Length(normal)) return kNoContact;
    // The uphill slope of the plane. A triangle wound the other way round gives the same, because
    // both signs cancel.
    const Vec3 rise = InXY(normal) / -normal.z;
    // Touching at a distance uphill lifts the tip by the climb less the profile's height there: on
    // a slope of 0.75 a ball of radius 5 touches at 3 and gains 3 * 0.75 - 1 = 1.25.
    const auto gain = [&](double distance) { return distance * Length(rise) - Underside(distance); };
    const double distance = ArgMax(0, reach, gain);
    // With this contact outside the triangle, an edge or corner holds the tool, and that case is
    // left to OnEdge.
    if (!tri_ContainsPointXY(at + UnitOrZero(rise) * distance, c)) return kNoContact;
    return c[0].z + DotXY(rise, at - c[0]) + gain(distance);
  }

  Vec3 at;
  double reach, corner, side, taper;
};

double DropByBruteForce(const Cutter &cutter, const Soup &soup) {
  double tip = kNoContact;
  for (const Triangle &c : soup) {
    BoundingBox near = tri_Box(c);
    bbox_ExpandBy(near, cutter.reach);
    if (!bbox_ContainsPoint2D(cutter.at, near)) continue;
    tip = std::max(
        {tip, cutter.OnFace(c), cutter.OnEdge(c[0], c[1]), cutter.OnEdge(c[1], c[2]), cutter.OnEdge(c[2], c[0])});
  }
  return tip;
}

// An element counts only where its record covers the place.
double TipOnRecord(const Cutter &cutter, const GridHit &hit) {
  if (hit.kind == GridLists::TriangleOffsets) {
    const Triangle tips = MOFF_TriangleOffsetPoints(*hit.triangleOffset).tips;
    const Vec3 normal = hit.triangleOffset->triangle->normal;
    return tri_ContainsPointXY(cutter.at, tips) ? tips[0].z + DotXY(tips[0] - cutter.at, normal) / normal.z
                                                : kNoContact;
  }
  if (hit.kind == GridLists::EdgeOffsets) {
    const auto q = MOFF_EdgeOffsetQuad(*hit.edgeOffset);
    // Tells whether the axis lies in the strip between q[0] and `end`. The two strips, along the
    // sides to q[1] and q[2], bound the rectangle.
    const auto within = [&](const Vec3 &end) {
      return DotXY(cutter.at - q[0], end - q[0]) >= 0 && DotXY(cutter.at - end, end - q[0]) <= 0;
    };
    const MeshEdge &edge = *hit.edgeOffset->edge;
    return within(q[1]) && within(q[2]) ? cutter.OnEdge(edge.Start(), edge.End()) : kNoContact;
  }
  // The circle's centre need not lie over the corner. The record only decides whether the corner
  // counts, and the height comes from the profile.
  const VertexOffset &circle = *hit.vertexOffset;
  return DistanceXY(circle.Centre(), cutter.at) <= circle.radius ? cutter.OnVertex(circle.vertex->position)
                                                                 : kNoContact;
}

double DropByRecords(const Cutter &cutter, Grid &grid) {
  ElemArray<GridHit> hits;
  GRID_CollectNearSegment(GridLists::Offsets, cutter.at, cutter.at, grid, hits);
  double tip = kNoContact;
  for (const GridHit &hit : hits) tip = std::max(tip, TipOnRecord(cutter, hit));
  return tip;
}

// Half of the places lie anywhere; the others where the tool just touches a corner, which is where records meet.
Vec3 PlaceToTry(Random &random, const Soup &soup, const BoundingBox &box, const MillToolRecord &tool) {
  const double reach = tool.topRadius;
  if (random.Chance()) {
    return {random.Real(box.min.x - reach, box.max.x + reach), random.Real(box.min.y - reach, box.max.y + reach), 0};
  }
  const Vec3 corner = soup[random.Int(0, std::ssize(soup) - 1)][random.Int(0, 2)];
  const double distance = random.Chance() ? random.Real(0, reach) : reach - random.Magnitude(1e-4, reach);
  return InXY(corner) + UnitOrZero(InXY(random.Direction())) * distance;
}

std::map<std::string, Owned<MillToolRecord>> Tools() {
  std::map<std::string, Owned<MillToolRecord>> tools;
  for (const char *name : {"flat:6", "ball:6", "bull:8:0.2", "bull:8:1.5", "bull:6:2.5", "taper:3:15", "taper:1:45",
                           "taper:4:10:1", "taper:3:60:3"}) {
    tools[name] = ParseTool(name, 6);
  }
  return tools;
}

struct PartMaker {
  const char *name;
  Soup (*make)(Random &random);
};

Soup SomeBox(Random &r) { return BoxSoup({{}, {r.Magnitude(0.5, 20), r.Magnitude(0.5, 20), r.Magnitude(0.5, 20)}}); }

Soup WithRandomFlips(Random &random, Soup soup) {
  for (Triangle &triangle : soup) {
    if (random.Chance()) std::swap(triangle[0], triangle[1]);
  }
  return soup;
}

Soup Terraces(Random &r) {
  return HeightFieldSoup(20, 6, [&](double, double) { return 3.0 * r.Int(0, 1); });
}

// Triangles among a few points of a lattice: edges with many faces, faces that cross, upright and level ones.
Soup Tangle(Random &random) {
  Vec3 points[6];
  for (Vec3 &point : points) point = Vec3{1.0 * random.Int(0, 3), 1.0 * random.Int(0, 3), 1.0 * random.Int(0, 3)} * 4;
  // A triangle set apart keeps the soup from being empty when all picks below have no area, as
  // when they repeat a point.
  Soup soup{{Vec3{40, 0, 0}, {41, 0, 0}, {40, 1, 0}}};
  for (int count = random.Int(5, 40); count > 0; --count) {
    const Triangle c{points[random.Int(0, 5)], points[random.Int(0, 5)], points[random.Int(0, 5)]};
    if (tri_Area(c) > 0) soup.push_back(c);
  }
  return soup;
}

// As CAD systems close a side that a neighbour divides: by a triangle without width, whose normal is mere rounding.
Soup WithSlivers(Random &random, const Soup &soup) {
  Soup split;
  for (const auto &[a, b, c] : soup) {
    const Vec3 between = Lerp(a, b, random.Real(0.2, 0.8));
    // The sliver runs a, b, between, so it shares a side in opposite directions with each half and
    // brings back the undivided side from a to b that the neighbour has.
    split.insert(split.end(), {{a, between, c}, {between, b, c}, {a, b, between}});
  }
  return split;
}

// Lambdas without captures convert to the plain function pointer `make`. Each `name` becomes part
// of a test's name, so it must be unique.
const PartMaker kParts[] = {
    {"Slivers", [](Random &r) { return WithSlivers(r, Placed(SphereSoup(15, 8), r.Frame(1))); }},
    {"Tangle", Tangle},
    {"TurnedTangle", [](Random &r) { return Placed(Tangle(r), r.Frame(1)); }},
    {"Terrain", [](Random &r) { return TerrainSoup(r, 20, 6, r.Magnitude(0.05, 30)); }},
    {"FineTerrain", [](Random &r) { return TerrainSoup(r, 0.02, 6, r.Magnitude(1e-4, 0.05)); }},
    {"NearlyLevel", [](Random &r) { return TerrainSoup(r, 30, 8, r.Magnitude(1e-7, 1e-3)); }},
    {"Terraces", Terraces},
    {"TurnedTerrain", [](Random &r) { return Placed(WithRandomFlips(r, TerrainSoup(r, 20, 5, 3)), r.Frame(1)); }},
    {"UprightBox", SomeBox},
    {"TurnedBox", [](Random &r) { return Placed(SomeBox(r), r.Frame(1)); }},
    {"Sphere", [](Random &r) { return Placed(SphereSoup(r.Real(1, 15), r.Int(8, 100)), r.Frame(1)); }},
    {"Spike", [](Random &r) { return Placed(FanSoup(12, r.Magnitude(1, 100), r.Int(3, 6)), r.Frame(1)); }},
    {"ThinWall", [](Random &r) { return WallSoup(r, 30, 4, r.Magnitude(1e-5, 0.5)); }},
    {"WallWithoutThickness", [](Random &r) { return WallSoup(r, 30, 4, 0); }},
    {"Sheet", [](Random &r) { return SheetSoup(r, 30, 4); }},
    {"Shards", [](Random &r) { return ShardsSoup(r, 20, 8); }},
    {"TwoSidedShards",
     [](Random &r) {
       const Soup shards = ShardsSoup(r, 20, 4);
       return shards + WithRandomFlips(r, shards);
     }},
};

class OffsetsOf : public testing::TestWithParam<PartMaker> {};

TEST_P(OffsetsOf, FindEveryContactThatBruteForceFinds) {
  Random random;
  for (int round = 0; round < Trials(20); ++round) {
    // Every fourth round places the part with 20000 instead of 50, where doubles have fewer digits
    // left behind the point. Odd rounds take the finished mesh, even ones the plain one.
    const Soup soup = Placed(GetParam().make(random), random.FrameXY(round % 4 == 3 ? 20000 : 50));
    const Owned<Geom> geom = geom_Create(true, GeomSource::Built);
    geom_AddMesh(round % 2 ? FinishedMeshOf(soup) : MeshOf(soup), *geom);
    Mesh &mesh = *geom->meshes.front();
    Owned<Grid> grid;
    for (const auto &[name, tool] : Tools()) {
      ASSERT_OK(MOFF_OffsetMesh(random.Magnitude(0.001, 0.5), *tool, mesh, mesh.offsets));
      ASSERT_OK(GRID_Update(GridLists::Offsets, *geom, geom->box, tool->topRadius, grid));
      for (int drop = 0; drop < 60; ++drop) {
        const Cutter cutter(*tool, PlaceToTry(random, soup, geom->box, *tool));
        ASSERT_NEAR(DropByRecords(cutter, *grid), DropByBruteForce(cutter, soup), 2e-5)
            << name << " in round " << round << " at " << cutter.at;
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(, OffsetsOf, testing::ValuesIn(kParts), [](const auto &part) { return part.param.name; });

// A circle that is too small shows only in a thin sliver of places, so it is asked directly.
TEST(Offsets, ACornersCircleHoldsTheTipForEveryNormalThatTouchesIt) {
  Random random;
  const auto tools = Tools();
  for (int round = 0; round < Trials(4000); ++round) {
    // Lowering the fan by its height 1 puts the hub at the origin. The rotation turns about that
    // point, and the dot products below take positions as directions from it.
    const Owned<Mesh> mesh = MeshOf(Placed(FanSoup(5, 1, random.Int(3, 9)), {{0, 0, -1}}));
    const MeshVertex &hub = mesh->vertices[2];
    const double depth = random.Magnitude(0.05, 30), flutes = random.Real(0, 1.5);
    for (const MeshEdge *spoke : hub.Edges())
      spoke->OtherVertex(hub)->position.z = depth * (random.Real(0, flutes) - 1);
    mesh_Rotate(*mesh, {}, random.Direction(), random.Magnitude(0.01, 2));
    std::vector<Vec3> touching;
    for (int attempt = 0; attempt < 200; ++attempt) {
      const Vec3 normal = UnitOrZero(mesh->triangles[0].normal + random.Direction() * random.Magnitude(0.01, 4));
      const auto fallsAway = [&](const MeshEdge *spoke) { return Dot(spoke->OtherVertex(hub)->position, normal) < 0; };
      // When all spokes fall below the plane through the hub with this normal, the plane touches
      // the fan only there, so a tool can rest on the corner with that normal.
      if (normal.z > 0 && std::ranges::all_of(hub.Edges(), fallsAway)) touching.push_back(normal);
    }
    for (const auto &[name, tool] : tools) {
      ASSERT_OK(MOFF_OffsetMesh(0.5, *tool, *mesh, mesh->offsets));
      const auto circle = std::ranges::find(mesh->offsets->vertices, &hub, &VertexOffset::vertex);
      for (const Vec3 &normal : touching) {
        ASSERT_NE(circle, mesh->offsets->vertices.end());
        ASSERT_LE(DistanceXY(TPOS_ContactPoint(*tool, {}, normal), circle->Centre()), circle->radius)
            << name << " in round " << round;
      }
    }
  }
}

TEST(Offsets, ASaddleHasNoCircleThoughRidgesMeetInIt) {
  // The surface rises from the middle to both sides in x and falls in y. The higher neighbours
  // hold a tool before it gets down to the middle, even though the edges along y are ridges.
  const auto saddle = [](double x, double y) { return Square(x - 1) - Square(y - 1); };
  const Owned<Mesh> mesh = MeshOf(HeightFieldSoup(2, 2, saddle));
  ASSERT_OK(MOFF_OffsetMesh(0.01, *ParseTool("ball:6"), *mesh, mesh->offsets));
  const MeshVertex &middle = *std::ranges::find(mesh->vertices, Vec3{1, 1, 0}, &MeshVertex::position);
  EXPECT_TRUE(std::ranges::any_of(middle.Edges(), [](auto *edge) { return edge->flags & MeshEdge::kHasOffset; }));
  EXPECT_FALSE(middle.flags & MeshVertex::kHasOffset);
}

TEST(Offsets, GuardTheRimOfAWallWhoseTwoSidesDifferByRounding) {
  Random random;
  const Owned<MillToolRecord> tool = ParseTool("ball:6");
  for (int round = 0; round < 200; ++round) {
    // One triangle wound both ways makes a wall without thickness. Far from the origin its two
    // normals are opposite only up to rounding, and all three edges must still get records.
    const Vec3 a{0, 0, 8}, b{9, 0, 8}, c{3, 0, 0};
    const Owned<Mesh> mesh = MeshOf(Placed({{a, b, c}, {c, b, a}}, random.FrameXY(20000)));
    ASSERT_OK(MOFF_OffsetMesh(0.01, *tool, *mesh, mesh->offsets));
    ASSERT_EQ(mesh->offsets->edges.size(), 3);
  }
}

TEST(Offsets, StayCloseToTheirElementsOnASmallSmoothPart) {
  const Owned<Mesh> mesh = MeshOf(SphereSoup(0.05, 10000));  // as in inches
  ASSERT_OK(MOFF_OffsetMesh(0.001, *ParseTool("ball:0.25"), *mesh, mesh->offsets));
  for (const VertexOffset &circle : mesh->offsets->vertices) {
    if (circle.vertex->position.z < 0.005) continue;
    ASSERT_LT(circle.radius, 0.125 / 10) << circle.vertex->position;
  }
}

TEST(Offsets, ASecondRunReplacesTheFirst) {
  const Owned<Mesh> mesh = MeshOf(FanSoup(10, -5, 6));  // a funnel
  // All flags are set first, so that any the runs fail to clear would show in the last two checks.
  for (MeshEdge &edge : mesh->edges) edge.flags |= MeshEdge::kHasOffset;
  for (MeshVertex &vertex : mesh->vertices) vertex.flags |= MeshVertex::kHasOffset;
  ASSERT_OK(MOFF_OffsetMesh(0.01, *ParseTool("flat:10"), *mesh, mesh->offsets));
  const MeshOffsets *holder = mesh->offsets.get();
  ASSERT_OK(MOFF_OffsetMesh(0.01, *ParseTool("ball:2"), *mesh, mesh->offsets));
  EXPECT_EQ(mesh->offsets.get(), holder);
  EXPECT_GT(mesh->id, holder->id);
  EXPECT_EQ(holder->triangles.size(), 6);
  EXPECT_EQ(holder->edges.size(), 6);  // the rim; valleys and their meeting point have none
  EXPECT_EQ(holder->vertices.size(), 6);
  for (const MeshEdge &edge : mesh->edges) EXPECT_EQ(bool(edge.flags & MeshEdge::kHasOffset), !edge.triangles[1]);
  for (const MeshVertex &v : mesh->vertices) EXPECT_EQ(bool(v.flags & MeshVertex::kHasOffset), v.position.z == 0);
}

TEST(Offsets, RefuseAToleranceThatGivesNoStep) {
  const Owned<Mesh> mesh = MeshOf(FanSoup(10, 5, 6));
  // 6 is the whole diameter of the tool. NaN fails every ordered comparison, so a plain test for
  // too small a value would let it through.
  for (const double tolerance : {0.0, -1.0, 6.0, double(NAN)}) {
    EXPECT_EQ(MOFF_OffsetMesh(tolerance, *ParseTool("ball:6"), *mesh, mesh->offsets), Status::BadTolerances);
  }
  EXPECT_OK(MOFF_OffsetMesh(1e-300, *ParseTool("ball:6"), *mesh, mesh->offsets));
}

TEST(Offsets, ThatWereCancelledMakeNoGrid) {
  const Owned<Geom> geom = GeomOf(FanSoup(10, 5, 6));
  Mesh &mesh = *geom->meshes.front();
  Owned<Grid> grid;
  ASSERT_OK(MOFF_OffsetMesh(0.01, *ParseTool("ball:6"), mesh, mesh.offsets));
  ASSERT_OK(GRID_Update(GridLists::Offsets, *geom, geom->box, 3, grid));
  // The host's message pump is called during the work, so this asks for an abort in the middle of
  // it. The grid filled before must then be dropped, not kept with the old records.
  host_Table().pumpMessages = appsup_RequestAbort;
  EXPECT_EQ(MOFF_OffsetMesh(0.01, *ParseTool("flat:10"), mesh, mesh.offsets), Status::Aborted);
  EXPECT_FALSE(appsup_IsBusy());
  EXPECT_EQ(GRID_Update(GridLists::Offsets, *geom, geom->box, 3, grid), Status::NullReference);
  EXPECT_EQ(grid, nullptr);
}

TEST(ContactPoint, TakesAShapeWithoutARuleAsFlat) {
  const Owned<MillToolRecord> tool = ParseTool("ball:10");
  // A ball of radius 5 has its tip 5 * 0.6 = 3 further along y and 5 - 5 * 0.8 = 1 lower than the
  // contact. A flat end moves by the whole radius 5 and keeps its height, which gives {0, 2, 2.25}
  // below.
  EXPECT_TRUE(IsNear(TPOS_ContactPoint(*tool, {0, -3, 2.25}, {0, 0.6, 0.8}), {0, 0, 1.25}));
  tool->shape = MillToolShape::Lollipop;
  EXPECT_TRUE(IsNear(TPOS_ContactPoint(*tool, {0, -3, 2.25}, {0, 0.6, 0.8}), {0, 2, 2.25}));
}

}  // namespace
