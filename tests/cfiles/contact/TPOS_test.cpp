/*
 * Checks how a tool comes to rest on vertices, edges and planes, and how the contacts of a whole
 * mesh are found from these. A tool description is turned into a figure of radii and slopes, and
 * the contact functions take it with the axis position to give tip, touched point and, for edges,
 * the location. Results are compared with brute force, with planes solved backwards, or with
 * values worked out by hand. The rest covers repeated drops, the index of segments along a line
 * and the triangle helpers underneath.
 */
#include "cfiles/contact/bruteforce.h"
#include "cfiles/contact/drop/SPOS.h"
#include "cfiles/contact/drop/TPOSCONT.h"
#include "cfiles/contact/drop/TPOSLIN.h"
#include "cfiles/contact/drop/TPOSPLN.h"
#include "cfiles/contact/drop/TPOSVRT.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/curves/pln.h"
#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"

namespace {

// The result is dereferenced unchecked, so the text must name a tool that has a figure.
ToolFigure Figure(const char *text) { return *TPOS_FigureOf(*ParseTool(text, 12)); }

TEST(Contact, WithAnEdgeIsThatOfBruteForceAtEverySlope) {
  Random random;
  for (const char *text : kToolsOfEveryShape) {
    const Owned<MillToolRecord> tool = ParseTool(text, 12);
    const ToolFigure figure = *TPOS_FigureOf(*tool);
    for (int i = 0; i < Trials(20'000); ++i) {
      const double radii[] = {0, figure.flatRadius, figure.sideRadius, figure.topRadius, random.Real(0, 8)};
      // Edges pass the axis at, or a hair to either side of, the radii where one part of the
      // profile gives way to the next, since the choice of case changes there.
      const double aside = radii[random.Int(0, 4)] + random.Int(-1, 1) * random.Magnitude(1e-12, 0.1);
      const Vec3 way = Vec3{random.Magnitude(1e-9, 20), 0, random.Int(-1, 1) * random.Magnitude(1e-12, 100)};
      // The axis stands at x = 0, so a share of -0.5 puts the middle of the edge under it, while
      // -1.2 and 0.2 let the edge end before it or begin behind it.
      const Vec3 start{random.Real(-1.2, 0.2) * way.x + random.Int(0, 1) * random.Real(-3, 3), aside, 0};
      const CoordFrame frame = random.FrameXY(100);
      const Vec3 a = ToWorld(frame, start), b = ToWorld(frame, start + way);
      const std::optional<EdgeContact> contact = TPOSLIN_EdgeContact(frame.origin, figure, a, b);
      const std::optional<double> tip = contact ? std::optional(contact->tip.z) : std::nullopt;
      // Repeating b makes a triangle without area, so the judge sees nothing but the edge.
      ASSERT_NEAR(BruteForceDrop(*tool, {{a, b, b}}).ErrorOf(tip, frame.origin), 0, 1e-7) << text << start << way;
      if (contact && contact->location != EdgeLocation::Inside) {
        // Contacts at an end must return that very point, without rounding from interpolation.
        ASSERT_EQ(contact->point, contact->location == EdgeLocation::Start ? a : b);
      }
    }
  }
}

TEST(Contact, WithAPlaneLeadsBackToItsTipAndNormal) {
  Random random;
  for (const char *text : kToolsOfEveryShape) {
    const Owned<MillToolRecord> tool = ParseTool(text, 12);
    const ToolFigure figure = *TPOS_FigureOf(*tool);
    // A vertical plane has no height above the axis, hence no contact.
    EXPECT_FALSE(TPOSPLN_FacetContact({}, figure, {}, kAxisX));
    for (int i = 0; i < 300; ++i) {
      // Every other normal is tilted by less than a thousandth, where a sloping plane is hard to
      // tell from a level one.
      const Vec3 normal = i % 2 ? random.Direction() : UnitOrZero(kAxisZ + random.Point(5e-4));
      // A facet that faces down is met like the same plane facing up.
      const Vec3 up = normal.z < 0 ? -normal : normal, query = random.Point(100), corner = random.Point(100);
      const Contact contact = *TPOSPLN_FacetContact(query, figure, {corner}, normal);
      EXPECT_NEAR(Dot(contact.point - corner, up), 0, 1e-9);
      EXPECT_TRUE(IsNear(TPOS_ContactPoint(*tool, contact.point, up), {query.x, query.y, contact.tip.z}, 1e-8));
      // Without a rounded corner the contact sits on a rim or point, which does not determine the
      // slope of the plane; the same holds for planes about as steep as the taper or steeper.
      if (figure.cornerRadius == 0 || up.z < figure.taperSine + 0.02) continue;
      EXPECT_TRUE(IsNear(TPOSCONT_ContactNormal(figure, contact.tip, contact.point), up, 1e-6)) << text;
    }
  }
}

TEST(Contact, NormalsOnRimsAndSides) {
  const double sine = std::sin(kPi / 18), cosine = std::cos(kPi / 18);
  // The first number of a tool is its diameter, so 3 is the full radius of flat:6 and already
  // counts as its side, while 2.999 is still the end face. The end rim of taper:4:10 at 2 counts
  // as the end instead. On the cone the normal leans by the taper angle of 10 degrees.
  const std::tuple<const char *, double, Vec3> cases[] = {
      {"flat:6", 3, -kAxisX},    {"flat:6", 2.999, kAxisZ}, {"ball:6", 3, -kAxisX},
      {"ball:6", 0, kAxisZ},     {"bull:6:1", 2, kAxisZ},   {"bull:6:1", 3, -kAxisX},
      {"taper:4:10", 2, kAxisZ}, {"taper:0:20", 0, kAxisZ}, {"taper:4:10:1", 2.5, {-cosine, 0, sine}}};
  for (const auto &[text, distance, normal] : cases) {
    const Contact contact = *TPOSVRT_VertexContact({}, Figure(text), {distance, 0, 7});
    EXPECT_TRUE(IsNear(TPOSCONT_ContactNormal(Figure(text), contact.tip, contact.point), normal)) << text << distance;
  }
}

TEST(Contact, AFlatEndRestsOnALevelEdgeNearestToItsAxis) {
  // The whole length under the end touches at once, so the choice of (0, 1, 4) is a rule and not a
  // result of the geometry.
  const EdgeContact contact = *TPOSLIN_EdgeContact({}, Figure("flat:6"), {-9, 1, 4}, {9, 1, 4});
  EXPECT_TRUE(IsNear(contact.point, {0, 1, 4}));
  EXPECT_EQ(contact.location, EdgeLocation::Inside);
}

TEST(Contact, OfShapesThatOnlyFilesKnow) {
  MillToolRecord tool;
  tool.shape = MillToolShape::Unnamed4, tool.radius = 3, tool.cornerRadius = 5;
  const ToolFigure capped = *TPOS_FigureOf(tool);
  // A sphere of radius 5 cut off at 3 has its rim 5 - 4 = 1 above the tip. The plane would touch
  // the full sphere at 5 * 0.8 = 4 from the axis, so the rim touches instead: the plane is 4 high
  // there, and the tip ends at 3. The edge below has the same slope and gives the same tip.
  EXPECT_TRUE(IsNear(TPOSPLN_FacetContact({}, capped, {}, {0, 0.8, 0.6})->tip, {0, 0, 4 - 1}));
  EXPECT_TRUE(IsNear(TPOSLIN_EdgeContact({}, capped, {-6, 0, -8}, {6, 0, 8})->tip, {0, 0, 4 - 1}));
  tool.shape = MillToolShape::Lollipop;
  EXPECT_FALSE(TPOS_FigureOf(tool));
}

TEST(Drop, NamesWhatItTouchesAndLeavesTheRestAlone) {
  DropRig rig(BoxSoup({{0, 0, 0}, {20, 30, 5}}), *ParseTool("ball:10"));
  EXPECT_EQ(rig.Drop({5, 6, 0}).element.kind, MeshElementKind::Facet);
  EXPECT_EQ(rig.Drop({-3, 6, 0}).element.kind, MeshElementKind::Edge);
  ToolPosition position = rig.Drop({-3, -1, 0});
  ASSERT_EQ(position.element.kind, MeshElementKind::Vertex);
  EXPECT_EQ(position.element.vertex->position, (Vec3{0, 0, 5}));
  const Vec3 tip = position.tip;
  // Now 9 from the block with a radius of 5, the ball misses. The segments must be prepared for
  // the new place before the drop, which then clears the valid flag but leaves the old tip
  // standing.
  position.query = {-9, -1, 0};
  rig.Prepare(position.query, position.query);
  proj_DropAtPoint(*rig.projector, position);
  EXPECT_FALSE(position.valid);
  EXPECT_FALSE(TPOS_IsOnMarkedEdge(position));
  EXPECT_EQ(position.tip, tip);
}

TEST(Drop, AndPartHeightOutlastTheMarks) {
  DropRig rig(BoxSoup({{0, 0, 0}, {20, 30, 5}}), *ParseTool("flat:10"));
  rig.Prepare({-3, 6, 0}, {5, 6, 0});
  for (int round = 0; round < 3; ++round) {
    // Starting at the highest stamp, or one or two below it, makes the marks run out at different
    // steps of the loop inside.
    rig.geom->stamp = std::numeric_limits<MeshMark>::max() - round;
    for (int i = 0; i < 3; ++i) {
      ASSERT_TRUE(rig.At({-3, 6, 0}).valid);
      ASSERT_EQ(SPOS_PartHeightAt({3, 9, 0}, *rig.projection->grid), (Vec3{3, 9, 5}));
    }
  }
  EXPECT_FALSE(SPOS_PartHeightAt({-1, 9, 0}, *rig.projection->grid));
}

TEST(Drop, NeedsFewContactTestsOnADenseMesh) {
  Random random;
  for (const double roughness : {0.001, 0.1}) {
    DropRig rig(TerrainSoup(random, 10, 71, roughness), *ParseTool("ball:6"));
    rig.Prepare({3, 4, 0}, {7, 6, 0});
    for (int i = 0; i < 100; ++i) rig.At(Lerp({3, 4, 0}, {7, 6, 0}, i / 99.0));
    // An average below 40 tests per drop is far less than trying the whole mesh.
    EXPECT_LT(rig.projector->index.effort.contactTests, 100 * 40);
  }
}

// Most of what reaches over a short line reaches far beyond it, and what only just misses it has places far outside
// 0..1.
TEST(TipSegmentIndex, StaysSmallForAShortLineOnADenseMesh) {
  Random random;
  DropRig rig(TerrainSoup(random, 10, 71, 0.1), *ParseTool("flat:6"));
  for (int i = 0; i < 100; ++i) {
    const Vec3 from{random.Real(0, 10), random.Real(0, 10), 0};
    rig.Prepare(from, from + InXY(random.Direction()) * random.Magnitude(1e-3, 1));
    EXPECT_LE(rig.projector->index.entries.size(), 6 * rig.projector->tipSegments.size());
  }
}

TEST(TipSegmentIndex, FilesEachSegmentInTheBinsThatItSpans) {
  EXPECT_EQ(TPOS_CreateTipSegmentIndex({}, kAxisX, 0.1)->count, 10);
  // A remainder of the line gets a bin of its own.
  EXPECT_EQ(TPOS_CreateTipSegmentIndex({}, kAxisX * 1.05, 0.1)->count, 11);
  const Owned<TipSegmentIndex> index = TPOS_CreateTipSegmentIndex({}, kAxisX, 0.25);
  ElemArray<TipSegment> segments;
  array_Append({-7, 0.3}, segments);
  array_Append({0.26, 0.5}, segments);
  TPOS_FillTipSegmentIndex({}, kAxisX, segments, *index);
  // Bins are 0.25 wide. The first segment is cut off at the start of the line and fills bins 0 and
  // 1; the second lies in bin 1 and, as its end at 0.5 is where bin 2 begins, in that one too.
  for (const auto &[bin, count] : {std::pair{0, 1}, {1, 2}, {2, 1}, {3, 0}})
    EXPECT_EQ(std::ssize(index->Bin(bin)), count);
  int visits = 0;
  index->ForEachBetween(0.1, 0.9, [&](const TipSegment &) { ++visits; });
  // Both segments stand in two bins, yet a walk over all of these may visit each just once.
  EXPECT_EQ(visits, 2);
}

TEST(Triangle, NearestPointIsNoFartherThanAnyOther) {
  Random random;
  for (int i = 0; i < 300; ++i) {
    const Triangle c{random.Point(5), random.Point(5), random.Point(5)};
    PlaneEquation plane;
    ASSERT_OK(pln_FromThreePoints(c[0], c[1], c[2], plane));
    const Vec3 point = random.Point(4);
    const NearestPoint nearest = tri_ClosestPointTo(c, plane.normal, point);
    EXPECT_NEAR(Distance(point, nearest.point), nearest.distance, 1e-9);
    EXPECT_NEAR(Dot(nearest.point, plane.normal), plane.offset, 1e-9);
    double parts = 0;
    for (int j = 0; j < 3; ++j) {
      // For the nearest point of a triangle no corner lies on the side towards the query point;
      // this proves that nothing else in the triangle is nearer.
      EXPECT_LE(Dot(c[j] - nearest.point, point - nearest.point), 1e-9);
      // The three partial triangles add up to the whole area only if the nearest point lies within
      // the triangle.
      parts += tri_Area({nearest.point, c[j], c[(j + 1) % 3]});
    }
    EXPECT_NEAR(parts, tri_Area(c), 1e-9);
    EXPECT_TRUE(IsNear(*tri_PlaneHeightAt(InXY(c[1]), c[0], plane.normal), c[1], 1e-6));
  }
  PlaneEquation plane;
  EXPECT_EQ(pln_FromThreePoints({}, kAxisX, kAxisX * 2, plane), Status::Degenerate);
  EXPECT_FALSE(tri_PlaneHeightAt({}, {}, kAxisX));
}

TEST(Triangle, LocatesAPointOnAnyOfItsEdges) {
  const Owned<Mesh> mesh = MeshOf({{{{0, 0, 1}, {4, 0, 2}, {0, 4, 3}}}});
  const MeshTriangle &triangle = mesh->triangles[0];
  // The point lies at z = 0 while the triangle is 1.75 high there, so the search goes by XY alone.
  // A null edge stands for the interior.
  EXPECT_EQ(tri_LocatePointInMeshTriangle({1, 1, 0}, triangle)->edge, nullptr);
  for (MeshEdge *edge : triangle.edges) {
    EXPECT_EQ(tri_LocatePointInMeshTriangle(Midpoint(edge->Start(), edge->End()), triangle)->edge, edge);
    // A share of 2 lies as far beyond the end as the edge is long, on its line but outside the
    // triangle.
    EXPECT_FALSE(tri_LocatePointInMeshTriangle(Lerp(edge->Start(), edge->End(), 2), triangle));
  }
}

}  // namespace
