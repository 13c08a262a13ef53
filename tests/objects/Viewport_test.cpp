/*
 * Checks how CViewport converts between pixels and model points, fits, turns and is stored, and
 * how a trace is picked through it. RandomCamera supplies the views; known points are sent through
 * the projection and compared with the expected pixels.
 */
#include "objects/Viewport.h"

#include "cfiles/trace/figures.h"
#include "objects/HitTests.h"
#include "support/check.h"
#include "support/random.h"

namespace {

CViewport RandomCamera(Random &random) {
  CViewport camera;
  camera.Resize(random.Int(200, 2000), random.Int(200, 2000));
  const CoordFrame frame = random.Frame(5000);
  camera.SetFromLookAt({frame.origin + frame.axes.z * 10, frame.origin, frame.axes.y});
  camera.Zoom(random.Magnitude(0.01, 10));
  return camera;
}

TEST(Viewport, ZoomingAndPanningKeepThePointUnderTheMouse) {
  Random random;
  for (int trial = 0; trial < 200; ++trial) {
    CViewport camera = RandomCamera(random);
    const WindowPoint from{random.Int(0, 200), random.Int(0, 200)}, to{random.Int(0, 200), random.Int(0, 200)};
    // Off the view plane by up to 50: the depth must not change the pixel at which the point
    // shows.
    const Vec3 point = camera.PointAt(from) + camera.GetNormal() * random.Real(-50, 50);
    camera.ZoomAt(point, random.Magnitude(0.1, 10));
    camera.Pan(camera.PointAt(from), camera.PointAt(to));
    const ScreenPoint shown = camera.GetProjection()(point);
    EXPECT_TRUE(IsNear({shown.x, shown.y}, {double(to.x), double(to.y)}, 1e-4));
    // PixelOf gives whole pixels, hence the tolerance of one.
    EXPECT_NEAR(camera.PixelOf(point).y, to.y, 1);
  }
}

TEST(Viewport, FitsAndTurns) {
  CViewport camera;
  camera.Resize(800, 600);
  // Half the window's height is 5 units here, and 5 * 800 / 600 = 6.667.
  EXPECT_NEAR(camera.GetWindowExtents().xMax, 6.667, 1e-3);
  camera.ResetView(StandardView::Front);
  camera.RotateAboutZ({}, 90);
  EXPECT_TRUE(IsNear(camera.GetEye(), {10, 0, 0}));
  camera.SetModelSphere({{1, 2, 3}, 10});
  camera.FitModel();
  EXPECT_NEAR(camera.GetProjection()({1, 2, 13}).y, 0, 1e-9);
  // The radius of 10 fills half the height, 300 pixels, so a unit takes 30: 400 + 10 * 30 = 700.
  EXPECT_NEAR(camera.GetProjection()({1, 12, 3}).x, 700, 1e-9);
  EXPECT_DOUBLE_EQ(camera.GetScale(), 0.5);
}

TEST(Viewport, IsStoredAndRefusesNonsense) {
  Random random;
  const CViewport camera = RandomCamera(random);
  OutputFile out;
  ASSERT_OK(camera.Write(out));
  ASSERT_EQ(out.Bytes().size(), 404u);
  CViewport read;
  InputFile whole(out.Bytes()), cut(out.Bytes().substr(0, 403));
  ASSERT_OK(read.Read(whole));
  EXPECT_EQ(read.Read(cut), Status::ReadFailed);
  for (const int offset : {12, 20, 84, 180, 348}) {  // width, extents, eye, axes, radius
    // Eight bytes of 0xFF are NaN as a double and -1 as an int.
    InputFile spoilt(std::string(out.Bytes()).replace(offset, 8, 8, '\xFF'));
    EXPECT_EQ(read.Read(spoilt), Status::ReadFailed) << offset;
  }
  // The six failed reads must have left the camera as it was.
  EXPECT_EQ(read.PointAt({7, 9}), camera.PointAt({7, 9}));
}

TEST(HitTests, ACircleIsHitWhereItShows) {
  Random random;
  for (int trial = 0; trial < 200; ++trial) {
    CViewport camera = RandomCamera(random);
    camera.SetModelSphere({{}, 12});
    camera.FitModel();
    const WindowPoint pixel{camera.GetWidth() / 2 + random.Int(-100, 100),
                            camera.GetHeight() / 2 + random.Int(-100, 100)};
    double nearest = 1e9;
    for (double angle = 0; angle < kTwoPi; angle += 1e-3) {
      const ScreenPoint at = camera.GetProjection()({2 * std::cos(angle), 2 * std::sin(angle), 0});
      nearest = std::min(nearest, std::hypot(at.x - pixel.x, at.y - pixel.y));
    }
    const std::optional<Vec3> hit = PickTrace(camera, pixel, *Circle({}, 2));
    // Between 3 and 7 pixels both answers pass; a hit must also lie within 0.07 of the radius.
    EXPECT_TRUE(hit ? nearest < 7 && std::abs(Length(*hit) - 2) < 0.07 : nearest > 3) << nearest;
  }
}

}  // namespace
