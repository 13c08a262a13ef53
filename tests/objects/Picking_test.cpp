/*
 * Checks picking, snapping and the hole filters against answers worked out by brute force from the
 * same scene. The fixture owns a database and a camera: a test adds curves and meshes, takes a
 * pixel near known geometry, often from a random side, and compares the result with a list made
 * from sampled points, single triangles or noted positions. Where a sampled distance falls too
 * close to a limit, the object is passed over, since samples can't decide it. Pixel positions come
 * from Shown, so the camera's own projection is not checked against itself.
 */
#include "objects/Picking.h"

#include <gmock/gmock.h>

#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "objects/SeenFaces.h"
#include "objects/Snapping.h"
#include "support/check.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int kWidth = 640, kHeight = 480;
constexpr double kReach = 15;

class Picking : public testing::Test, public MOperationLinks {
 protected:
  // Tests that leave the camera alone look down the z axis: of two points with the same x and y,
  // the one with the greater z is in front.
  Picking() { camera.SetStandardView(StandardView::Top, kWidth, kHeight); }

  MGraphic *Add(Owned<Trace> trace) { return &database.AddObject(database.CreateCurve(std::move(trace))); }
  MGraphic *Add(const Soup &soup) { return &database.AddObject(database.CreateSurface(MeshOf(soup))); }

  // The view plane may cut the model, or lie behind it.
  void LookFromAnywhere() {
    const CoordFrame frame = random.Frame(2);
    camera.SetFromLookAt({frame.origin, frame.origin - frame.axes.z, frame.axes.y});
    camera.Zoom(random.Magnitude(0.3, 3));
  }

  // Without the projection that is under test.
  Vec3 Shown(const Vec3 &point) const {
    const Vec3 local = ToLocal(camera.GetFrame(), point);
    const ViewRect &window = camera.GetWindowExtents();
    // Pixels count downwards, so y is measured from yMax: the upper edge gives 0, the lower one
    // 480. With z at 0, a distance between two results is in pixels.
    return {(local.x - window.xMin) / window.Width() * kWidth, (window.yMax - local.y) / window.Height() * kHeight, 0};
  }
  double Pixels(const Vec3 &point, WindowPoint pixel) const {
    return Distance(Shown(point), {double(pixel.x), double(pixel.y), 0});
  }
  WindowPoint Near(const Vec3 &point, int spread) {
    const Vec3 at = Shown(point);
    return {int(at.x) + random.Int(-spread, spread), int(at.y) + random.Int(-spread, spread)};
  }
  template <class Items>
  const auto &AnyOf(const Items &items) {
    return items[random.Int(0, std::ssize(items) - 1)];
  }

  ObjectList Pick(WindowPoint pixel, ObjectScope scope) { return PickByRay(camera, pixel, database.GetObjects(scope)); }
  std::optional<SnapHit> Snap(WindowPoint pixel, int kinds) {
    return finder.FindSnapPoint(database, camera, pixel, kinds, kReach);
  }

  const OperationRing &GetOperations() const override { return operations; }
  void OnRegionsChanged() override {}
  void OnSurfacesChanged() override {}

  Random random;
  // Ring and layers come before the database, which is built with the layers and with this object;
  // members are destroyed in reverse, so both outlive it.
  OperationRing operations;
  CLayerMan layers;
  MDataBase database{layers, *this};
  CViewport camera;
  SnapFinder finder;
};

TEST_F(Picking, CurvesAreHitWithinFivePixelsNearestFirst) {
  std::map<MGraphic *, std::vector<Vec3>> samples;
  for (int i = 0; i < 6; ++i) {
    MGraphic *curve = Add(Moved(*RandomLoop(random, 5, {}, 3), random.Frame(2)));
    samples[curve] = Samples(*curve->GetTrace(), 1000);
  }
  for (int trial = 0; trial < Trials(200); ++trial) {
    LookFromAnywhere();
    const WindowPoint pixel = Near(AnyOf(samples[database.GetCurveAt(random.Int(0, 5))]), 7);
    const ObjectList hit = Pick(pixel, kAllCurves);
    std::map<MGraphic *, double> least;
    for (const auto &[curve, points] : samples) {
      least[curve] = HUGE_VAL;
      for (const Vec3 &point : points) least[curve] = std::min(least[curve], Pixels(point, pixel));
      // Samples leave gaps, so this close to the limit they can't tell a hit from a miss. The
      // distance stays stored for the order check.
      if (std::abs(least[curve] - kHitPixels) < 0.1) continue;
      ASSERT_EQ(std::ranges::count(hit, curve), least[curve] < kHitPixels) << least[curve];
    }
    // Curves almost equally far may change places: 2.3 before 2.0 passes, 2.6 before 2.0 does not.
    for (std::size_t i = 1; i < hit.size(); ++i) ASSERT_LT(least[hit[i - 1]], least[hit[i]] + 0.5);
  }
}

TEST_F(Picking, OfTheEdgesOfAnUprightWallTheOneNearestToTheViewerComesFirst) {
  const Owned<Trace> outline = RandomLoop(random, 5, {}, 3);
  ObjectList upwards;
  // Added at 1, 0, 2 and then swapped into 0, 1, 2, so neither expected order is that of creation.
  for (const double height : {1, 0, 2}) upwards.push_back(Add(Moved(*outline, {{0, 0, height}})));
  std::swap(upwards[0], upwards[1]);
  const ObjectList downwards(upwards.rbegin(), upwards.rend());
  const std::vector<Vec3> points = Samples(*outline, 1000);
  for (int trial = 0; trial < Trials(200); ++trial) {
    const bool above = trial % 2;
    camera.SetFromLookAt({{0, 0, above ? 9.0 : -9.0}, {}, {0, 1, 0}});
    // The three curves show in the same place, so depth alone decides: from z = 9 the one at
    // height 2 comes first, from z = -9 the one at 0.
    ASSERT_EQ(Pick(Near(AnyOf(points), 2), kAllCurves), above ? downwards : upwards);
  }
}

TEST_F(Picking, SurfacesComeInTheOrderInWhichARayMeetsThem) {
  for (int i = 0; i < 6; ++i)
    Add(Placed(i % 2 ? BoxSoup({{-2, -1, -1}, {2, 1, 1}}) : SphereSoup(2, 60), random.Frame(2)));
  int several = 0;
  for (int trial = 0; trial < Trials(400); ++trial) {
    LookFromAnywhere();
    const WindowPoint pixel = Near(random.Point(2), 0);
    const Vec3 from = camera.PointAt(pixel), towards = -camera.GetNormal();
    std::map<double, MGraphic *> met;
    for (MGraphic *surface : database.GetObjects(kAllSurfaces)) {
      for (const auto &[a, b, c] : SoupOf(*surface->GetMesh())) {
        const Vec3 normal = Cross(b - a, c - a);
        // Solves Dot(from + towards * t - a, normal) = 0 for t. A negative t counts too, for the
        // model may reach to both sides of the view plane.
        const double t = Dot(a - from, normal) / Dot(towards, normal);
        const auto inside = [&](Vec3 p, Vec3 q) { return Dot(Cross(q - p, from + towards * t - p), normal) >= 0; };
        if (inside(a, b) && inside(b, c) && inside(c, a)) met[t] = surface;
      }
    }
    ObjectList expected;
    for (const auto &[t, surface] : met) {
      // A closed mesh is met going in and coming out, but listed once, at its first crossing: A,
      // B, A, B gives A, B.
      if (std::ranges::count(expected, surface) == 0) expected.push_back(surface);
    }
    ASSERT_EQ(Pick(pixel, kAllSurfaces), expected);
    several += expected.size() > 1;
    const SeenFaces faces(camera, pixel, database.GetObjects(kAllSurfaces));
    ASSERT_EQ(faces.FindPoint().has_value(), !met.empty());
    if (met.empty()) continue;
    const double first = met.begin()->first, apart = camera.WorldLengthOfPixels(1);
    ASSERT_TRUE(IsNear(*faces.FindPoint(), from + towards * first, 1e-9));
    ASSERT_FALSE(faces.Cover(from + towards * (first - apart)));
    ASSERT_TRUE(faces.Cover(from + towards * (first + apart)));
  }
  // Without a ray through two surfaces the order would not have been tested at all.
  EXPECT_GT(several, 0);
}

TEST_F(Picking, ARectangleTakesWhatShowsWhollyInside) {
  std::map<MGraphic *, std::vector<Vec3>> samples;
  for (int i = 0; i < 10; ++i) {
    MGraphic *circle = Add(Moved(*Circle({}, 1), random.Frame(3)));
    samples[circle] = Samples(*circle->GetTrace(), 500);
    MGraphic *box = Add(Placed(BoxSoup({{}, {1, 1, 1}}), random.Frame(3)));
    // The corners are enough: a rectangle that holds them holds the whole box.
    for (const MeshVertex &vertex : box->GetMesh()->vertices) samples[box].push_back(vertex.position);
  }
  for (int trial = 0; trial < Trials(100); ++trial) {
    LookFromAnywhere();
    // The ranges leave a gap, so the rectangle is at least 40 pixels wide and 80 high and can't
    // turn over.
    const WindowPoint low{random.Int(0, 300), random.Int(0, 200)}, high{random.Int(340, 640), random.Int(280, 480)};
    const Owned<Trace> region = Polygon(
        {camera.PointAt(low), camera.PointAt({high.x, low.y}), camera.PointAt(high), camera.PointAt({low.x, high.y})});
    const ObjectList inside = PickInRegion(camera, *region, database.GetObjects(kAllObjects));
    for (const auto &[object, points] : samples) {
      double margin = HUGE_VAL;
      for (const Vec3 &point : points) {
        const Vec3 at = Shown(point);
        margin = std::min({margin, at.x - low.x, high.x - at.x, at.y - low.y, high.y - at.y});
      }
      // The outermost point of a circle may fall between two samples, so a margin this small
      // proves nothing.
      if (std::abs(margin) < 0.3) continue;
      ASSERT_EQ(std::ranges::count(inside, object), margin > 0) << margin;
    }
  }
}

TEST_F(Picking, ALineAcrossTheNotchOfAPolygonIsNotInside) {
  Add(Polyline({{-2, 2, 0}, {2, 2, 0}}));
  MGraphic *below = Add(Polyline({{-2, -2, 0}, {2, -2, 0}}));
  // The ends of the upper line are inside, for at x = 2 the notch's edge from (0, 0) to (3, 4) has
  // height 2.67, above 2. Its middle (0, 2) lies in the notch, so looking at the ends alone would
  // take it.
  const Owned<Trace> notched = Polygon({{-3, -3, 0}, {3, -3, 0}, {3, 4, 0}, {0, 0, 0}, {-3, 4, 0}});
  EXPECT_THAT(PickInRegion(camera, *notched, database.GetObjects(kAllCurves)), ElementsAre(below));
}

// A figure whose points are all known, in any plane.
TEST_F(Picking, TheNearestPointOfTheWantedKindsSnaps) {
  std::vector<SnapHit> known;
  for (int i = 0; i < 4; ++i) {
    const CoordFrame frame = random.Frame(3);
    const auto note = [&](int kind, const std::vector<Vec3> &points) {
      for (const Vec3 &point : points) known.push_back({ToWorld(frame, point), kind});
    };
    Add(Moved(*Polyline({{-1, 0, 0}, {3, 0, 0}}), frame));
    Add(Moved(*Polyline({{0.5, -1, 0}, {0.5, 0.5, 0}}), frame));
    Add(Moved(*Polyline({{-0.5, -1, 0.1}, {-0.5, 2, 0.1}}), frame));  // passes above
    // Radius 2 about the frame's origin, as 1.2 and 1.6 give length 2; it crosses the first line
    // at (2, 0, 0).
    Add(Moved(*trace_MakeArc3Points({0, -2, 0}, {2, 0, 0}, {1.2, 1.6, 0}), frame));
    Add(Moved(*Rectangle({4, 0, 0}, {6, 1, 0}), frame));
    note(kSnapEnd, {{-1, 0, 0}, {3, 0, 0}, {0.5, -1, 0}, {0.5, 0.5, 0}, {-0.5, -1, 0.1}, {-0.5, 2, 0.1}});
    note(kSnapEnd, {{0, -2, 0}, {1.2, 1.6, 0}, {4, 0, 0}, {6, 0, 0}, {6, 1, 0}, {4, 1, 0}});
    // The arc's middle is half-way between the directions (0, -1) and (0.6, 0.8): their sum (0.6,
    // -0.2) points along (3, -1), of length sqrt(10), which is drawn out to radius 2.
    note(kSnapMid, {{1, 0, 0}, {0.5, -0.25, 0}, {-0.5, 0.5, 0.1}, Vec3{3, -1, 0} * (2 / std::sqrt(10.0))});
    note(kSnapMid, {{5, 0, 0}, {6, 0.5, 0}, {5, 1, 0}, {4, 0.5, 0}});
    note(kSnapCentre, {{0, 0, 0}, {5, 0.5, 0}});
    note(kSnapIntersection, {{0.5, 0, 0}, {2, 0, 0}});
    MGraphic *ball = Add(Placed(SphereSoup(1, 30), random.Frame(3)));
    for (const MeshVertex &vertex : ball->GetMesh()->vertices) known.push_back({vertex.position, kSnapEnd});
  }
  for (int trial = 0; trial < Trials(3000); ++trial) {
    LookFromAnywhere();
    // Kinds combine as bits. A draw of 8 leaves none, and then nothing may snap.
    const int kinds = random.Int(1, 31) & ~8;
    const WindowPoint pixel = Near(AnyOf(known).point, 12);
    const SnapHit *best = nullptr;
    for (const SnapHit &snap : known) {
      if (snap.kind & kinds && Pixels(snap.point, pixel) < (best ? Pixels(best->point, pixel) : kReach)) best = &snap;
    }
    const std::optional<SnapHit> found = Snap(pixel, kinds);
    ASSERT_EQ(found.has_value(), best != nullptr);
    if (!best) continue;
    ASSERT_TRUE(IsNear(found->point, best->point));
    ASSERT_EQ(found->kind, best->kind);
  }
}

TEST_F(Picking, SnapsFollowTheCurves) {
  MGraphic *moved = Add(Polyline({{-2, -2, 0}, {2, 2, 0}}));
  Add(Polyline({{-2, 2, 0}, {2, -2, 0}}));
  MGraphic *circle = Add(Circle({0, 4, 0}, 0.5));
  EXPECT_TRUE(IsNear(Snap(Near({}, 3), kSnapIntersection).value().point, {}));
  EXPECT_TRUE(IsNear(Snap(Near({0, 3.5, 0}, 3), kSnapQuadrant).value().point, {0, 3.5, 0}));
  // The moved line is y = x - 2, which meets y = -x at (1, -1); its upper end goes to (4, 2).
  database.TransformList({moved}, MoveBy{{2, 0, 0}});
  database.DeleteObjects({circle}, Force::Yes);
  EXPECT_FALSE(Snap(Near({}, 3), kSnapIntersection));
  EXPECT_FALSE(Snap(Near({0, 3.5, 0}, 3), kSnapQuadrant));
  EXPECT_TRUE(IsNear(Snap(Near({1, -1, 0}, 3), kSnapIntersection).value().point, {1, -1, 0}));
  EXPECT_TRUE(IsNear(Snap(Near({4, 2, 0}, 3), kSnapEnd).value().point, {4, 2, 0}));
}

TEST_F(Picking, OfCornersThatHideOneAnotherTheOneInFrontSnapsButACurveFirst) {
  Add(BoxSoup({{0, 0, -1}, {2, 2, 3}}));
  Add(Polyline({{2, 0, 1}, {4, 0, 1}}));
  EXPECT_TRUE(IsNear(Snap(Near({2, 2, 0}, 3), kSnapEnd).value().point, {2, 2, 3}));
  EXPECT_TRUE(IsNear(Snap(Near({0, 0, 0}, 3), kSnapEnd).value().point, {0, 0, 3}));
  // The box's corner (2, 0, 3) is in front at this pixel, yet the end of the curve wins.
  EXPECT_TRUE(IsNear(Snap(Near({2, 0, 0}, 3), kSnapEnd).value().point, {2, 0, 1}));
}

TEST_F(Picking, NothingIsFoundOnALayerThatIsHiddenOrLocked) {
  Add(Polyline({{}}));
  Add(BoxSoup({{-0.1, -0.1, 0}, {0.1, 0.1, 1}}));
  LayerRecord &layer = *layers.GetCurrentLayer().record;
  for (bool *flag : {&layer.visible, &layer.selectable}) {
    EXPECT_EQ(Pick(Near({}, 2), kAllCurves).size() + Pick(Near({}, 2), kAllSurfaces).size(), 2);
    *flag = false;
    EXPECT_THAT(Pick(Near({}, 2), kAllObjects), IsEmpty());
    EXPECT_THAT(PickInRegion(camera, *Rectangle({-3, -3, 0}, {3, 3, 0}), database.GetObjects(kAllObjects)), IsEmpty());
    EXPECT_FALSE(Snap(Near({}, 2), kSnapEnd));
    *flag = true;
  }
}

TEST_F(Picking, HolesAreFilteredByRadiusAndPlane) {
  MGraphic *small = Add(Circle({0, 0, 7}, 2)), *large = Add(Circle({}, 5));
  MGraphic *upright = Add(Moved(*Circle({}, 3), {{}, {kAxisY, kAxisZ, kAxisX}}));
  Add(Polyline({{}, {1, 0, 0}}));
  EXPECT_THAT(FilterHoles(2, 3, database.GetObjects(kAllCurves)), ElementsAre(small, upright));
  // Height does not matter, for the circle at z = 7 passes; the straight line fails though it lies
  // in the plane.
  EXPECT_THAT(FilterCurvesByPlane({}, database.GetObjects(kAllCurves)), ElementsAre(small, large));
}

TEST_F(Picking, ARoundPlateIsNoHoleButACounterboreIs) {
  const CoordFrame upright{{90, 0, 0}, {kAxisY, kAxisZ, kAxisX}};
  for (const CoordFrame &frame : {CoordFrame{}, upright}) {
    const auto add = [&](const Vec3 &centre, double radius) { return Add(Moved(*Circle(centre, radius), frame)); };
    // The plate has a circle off its centre in its own plane: the bolt reaches from 17 to 23,
    // within 30.
    MGraphic *plate = add({0, 0, 5}, 30), *bolt = add({20, 0, 5}, 3);
    // The step holds a narrower circle in its plane too, but about the same centre, and stays a
    // hole.
    MGraphic *bore = add({0, 0, 5}, 8), *step = add({0, 0, 2}, 8), *through = add({0, 0, 2}, 4);
    // The circle in the floor is 5 below the pocket's rim, so it does not make a plate of the
    // pocket.
    MGraphic *pocket = add({100, 0, 5}, 30), *inFloor = add({110, 0, 0}, 3);
    Add(Moved(*Polyline({{105, 0, 5}}), frame));
    Add(Moved(*Polyline({{90, 0, 5}, {110, 0, 5}}), frame));
    const ObjectList curves = database.GetObjects(kAllCurves);
    EXPECT_THAT(FilterOutPlates(curves, {plate, bolt, bore, step, through, pocket, inFloor}),
                ElementsAre(bolt, bore, step, through, pocket, inFloor));
    // Circles on a hidden layer do not count, so nothing is left that makes this one a plate.
    bolt->layer->record->visible = false;
    EXPECT_THAT(FilterOutPlates(curves, {plate}), ElementsAre(plate));
    bolt->layer->record->visible = true;
  }
}

TEST_F(Picking, AHoleRunsRoundOneCircle) {
  const auto arcs = [](std::vector<Vec3> points) {  // each arc's end begins the next
    Owned<Trace> trace = Polyline({points[0]});
    for (std::size_t i = 2; i < points.size(); i += 2) trace_AppendArc(*trace, points[i - 1], points[i]);
    return trace;
  };
  // Takes the first corners of a regular polygon of radius 5, squeezed in y by ratio, and closes
  // them: 21 of 40 run from 0 to 180 degrees.
  const auto polygon = [](int sides, int used, double ratio) {
    std::vector<Vec3> corners;
    for (int i = 0; i < used; ++i)
      corners.push_back({5 * std::cos(i * kTwoPi / sides), 5 * ratio * std::sin(i * kTwoPi / sides), 0});
    corners.push_back(corners[0]);
    return Polyline(corners);
  };
  ObjectList holes;
  for (const double size : {1.0, 0.002}) {  // the tolerance is 0.001
    const auto add = [&](Owned<Trace> trace) {
      for (TracePoint &point : *trace) point.position = point.position * size;
      return Add(std::move(trace));
    };
    holes.push_back(add(arcs({{2, 0, 0}, {0, 2, 0}, {-2, 0, 0}, {0, -2, 0}, {2, 0, 0}})));
    // Seven corners on a circle make a hole; the six of the hexagon and the four of the rectangle
    // do not.
    holes.push_back(add(polygon(7, 7, 1)));
    // Closed, but made of two circles: radius 1 about (1, 0), then sqrt(2) about (1, -1).
    add(arcs({{2, 0, 0}, {1, 1, 0}, {0, 0, 0}, {0, -2, 0}, {2, 0, 0}}));
    add(trace_MakeArc3Points({}, {1, 1, 0}, {2, 0, 0}));
    add(Rectangle({}, {3, 1, 0}));
    add(polygon(6, 6, 1));
    add(polygon(40, 21, 1));  // half a disc
    add(polygon(40, 40, 0.9));
  }
  // Added at full size alone: there it is 5 * 0.02 = 0.1 out of round, but at 0.002 the difference
  // of 0.0002 would be within the tolerance.
  Add(polygon(40, 40, 0.98));
  EXPECT_EQ(FilterHoles(0, HUGE_VAL, database.GetObjects(kAllCurves)), holes);
}

}  // namespace
