/*
 * Has the kernel turn bodies into facets and compares the result with volumes and areas known from
 * formulas or fine sums. A test puts nodes into a TransmitWriter, mostly through a TransmitBody,
 * finishes the body, writes it to `kernel.files["part"]`, receives it from there and facets it.
 * ExpectSolid does the last three steps for solids, and RoundSheet::ExpectArea for open sheets;
 * tests of bodies that are refused do them by themselves and compare `kernel.reason`. Changes to
 * nodes, as by PlaceAndRound, have to come before the writing.
 */
#include <map>

#include "kits/pskernel/FilletedPlate.h"
#include "kits/pskernel/KernelRig.h"
#include "kits/pskernel/TurnedPart.h"
#include "kits/pskernel/WindowTube.h"
#include "support/check.h"

namespace {

// In metres, so 0.01 mm. It is handed to the kernel and is also the measure for the tiny bulges,
// rims and ledges below.
constexpr double kTolerance = 1e-5;

// The area is looked at where it is given. Chords take a little of that of round faces; a skin across a hole adds some.
void ExpectSolid(TransmitWriter &data, int body, double volume, KernelRig &kernel, double area = 0) {
  kernel.files["part"] = data.Write({.form = TransmitForm::BigEndian, .root = body});
  const std::vector<KernelTag> parts = kernel.Receive("part");
  ASSERT_EQ(parts.size(), 1u) << kernel.reason;
  const FacetFacts facts = kernel.Facet(parts.front(), kTolerance);
  ASSERT_EQ(kernel.error, 0) << kernel.reason;
  EXPECT_EQ(facts.openFins, 0);
  // Facets that stray from the surface by the tolerance at most can shift the volume by no more
  // than a skin of that thickness over the whole area.
  EXPECT_NEAR(facts.volume, volume, kTolerance * facts.area);
  if (area == 0) return;
  EXPECT_LT(facts.area, area);
  EXPECT_GT(facts.area, 0.998 * area);
}

// Those that have the field, in the order in which they were added.
std::vector<int> NodesWith(XField field, const TransmitWriter &data) {
  std::vector<int> nodes;
  for (int node = 1; node <= data.Count(); ++node) {
    if (!data.Get(node, field).empty()) nodes.push_back(node);
  }
  return nodes;
}

// Its knots go on evenly beyond both ends, as those of a curve that closes smoothly are stored.
int AddClosedSpline(TransmitWriter &data, std::vector<Vec3> points) {
  constexpr int kDegree = 3;
  points.insert(points.end(), points.begin(), points.begin() + kDegree);
  std::vector<double> values, knots, mults;
  for (const Vec3 &point : points) {
    values.insert(values.end(), {point.x, point.y, point.z});
  }
  // One knot more than the points and the degree together: 8 stored points take the 12 knots from
  // 0 to 11, and the curve lives between 3 and 8, in five spans. The knots are single, as clamped
  // ends would spoil the smooth closing.
  for (int i = 0; i <= std::ssize(points) + kDegree; ++i) {
    knots.push_back(i);
    mults.push_back(1);
  }
  const auto list = [&](XType of, const std::vector<double> &all) { return data.Add(of, {{XField::Values, all}}); };
  const int nurbs = data.Add(XType::BCurveData, {{XField::Degree, kDegree},
                                                 {XField::Count, double(points.size())},
                                                 {XField::KnotCount, double(knots.size())},
                                                 {XField::Periodic, 1},
                                                 {XField::Dimension, 3},
                                                 {XField::ControlPoints, list(XType::ControlPoints, values)},
                                                 {XField::Mults, list(XType::Multiplicities, mults)},
                                                 {XField::Knots, list(XType::Knots, knots)}});
  return data.Add(XType::BCurve, {{XField::Nurbs, nurbs}});
}

// Within the even cubic spline that has these control points.
double AreaInside(const std::vector<Vec3> &points) {
  constexpr int kSteps = 1000;
  const std::size_t count = points.size();
  double twice = 0;
  Vec3 before;
  for (std::size_t i = 0; i <= count * kSteps; ++i) {
    const double t = double(i % kSteps) / kSteps, s = 1 - t;
    const auto point = [&](std::size_t k) { return points[(i / kSteps + k) % count]; };
    const Vec3 at = point(0) * (s * s * s / 6) + point(1) * ((3 * t * t * t - 6 * t * t + 4) / 6) +
                    point(2) * ((3 * s * s * s - 6 * s * s + 4) / 6) + point(3) * (t * t * t / 6);
    if (i > 0) twice += CrossXY(before, at);
    before = at;
  }
  return twice / 2;
}

// A shaft with a hole across. Each rim of the hole is told by the surfaces that meet there, or only by a curve of the
// hole's parameters.
class DrilledShaft {
 public:
  explicit DrilledShaft(Random &itsRandom)
      : random(itsRandom),
        frame(random.Frame(0.05)),
        radius(random.Real(0.01, 0.03)),
        hole(radius * random.Real(0.1, 0.9)) {}

  // Cuts the hole into slices across y, each as long as the shaft's chord there and twice `width`
  // high. As y is a cosine of the angle, a slice is `width` times the step of the angle thick,
  // hence the second `width`. The hole's radius is at most 0.027, so it fits into the half height
  // of 0.04.
  double Volume() const {
    constexpr int kSteps = 10'000;
    double drilled = 0;
    for (int i = 0; i < kSteps; ++i) {
      const double y = hole * std::cos(kPi * (i + 0.5) / kSteps), width = std::sqrt(hole * hole - y * y);
      drilled += 4 * std::sqrt(radius * radius - y * y) * width * width * kPi / kSteps;
    }
    return kPi * radius * radius * 2 * kHalfHeight - drilled;
  }

  int AddTo(TransmitWriter &data) const {
    const Matrix3 &axes = frame.axes;
    const auto add = [&](XType type, const Vec3 &at, const Vec3 &axis, const Vec3 &across, double wide) {
      return data.Add(
          type, {{XField::P, ToWorld(frame, at)}, {XField::A, axis}, {XField::X, across}, {XField::Radius, wide}});
    };
    // The bore measures its angles from y towards z, as RimAt does. AddFlatRim relies on it, since
    // its curve is given in the bore's own angle and height.
    const int shaft = add(XType::Cylinder, {}, axes.z, axes.y, radius),
              bore = add(XType::Cylinder, {}, axes.x, axes.y, hole);
    const Vec3 top = kAxisZ * kHalfHeight;
    TransmitBody body(data);
    const int low = body.AddEdge(add(XType::Circle, -top, axes.z, axes.x, radius));
    const int high = body.AddEdge(add(XType::Circle, top, axes.z, axes.x, radius));
    const int right = AddRim(1, shaft, bore, data, body), left = AddRim(-1, shaft, bore, data, body);
    body.AddFace(add(XType::Plane, -top, -axes.z, axes.x, 0), '+', {{{low, false}}});
    body.AddFace(add(XType::Plane, top, axes.z, axes.x, 0), '+', {{{high}}});
    // Both rims turn the same way about the hole's axis, so seen from outside the shaft one runs
    // counterclockwise and the other clockwise. Hence their opposite directions here; the bore
    // takes each the other way.
    body.AddFace(shaft, '+', {{{low}}, {{high, false}}, {{right, false}}, {{left}}});
    body.AddFace(bore, '-', {{{right}}, {{left, false}}});
    const int solid = body.Finish();
    // Only now, as the curves belong to fins, which are found through the edge after the faces
    // that use it have been added.
    for (const auto &[edge, curve] : curvesOfFins) data.Set(int(data.Get(edge, XField::Fin)[0]), XField::Curve, curve);
    return solid;
  }

 private:
  static constexpr double kHalfHeight = 0.04;

  Vec3 RimAt(double side, double angle) const {
    const double y = hole * std::cos(angle), z = hole * std::sin(angle);
    return {side * std::sqrt(radius * radius - y * y), y, z};
  }

  // It turns about the hole's axis.
  int AddRim(double side, int shaft, int bore, TransmitWriter &data, TransmitBody &body) const {
    const int points = random.Int(8, 30);
    std::vector<Vec3> rim;
    for (int i = 0; i <= points; ++i) rim.push_back(ToWorld(frame, RimAt(side, kTwoPi * i / points)));
    if (random.Chance()) {
      const int limit = data.Add(XType::Limit, {{XField::Kind, 'H'}, {XField::Points, std::vector{rim[0]}}});
      return body.AddEdge(
          data.Add(XType::Intersection, {{XField::Surfaces, std::vector{shaft, bore}},
                                         {XField::Chart, data.Add(XType::Chart, {{XField::Points, rim}})},
                                         {XField::Start, limit},
                                         {XField::End, limit}}));
    }
    // An edge without a curve. Its node is the one added last, so the number must be read before
    // anything else is added.
    const int edge = body.AddEdge(0), node = data.Count();
    data.Set(node, XField::Tolerance, kTolerance);
    curvesOfFins[node] = AddFlatRim(side, bore, rim[0], data);
    return edge;
  }

  // Gives the rim as a polyline of 500 chords in the bore's parameters: the angle about the hole
  // and the place along it. The angle ends at 2 pi, not at 0 again, so the flat curve is open;
  // that the rim closes is told by `start` being both of its ends.
  int AddFlatRim(double side, int bore, const Vec3 &start, TransmitWriter &data) const {
    constexpr int kPoints = 500;
    std::vector<double> values, knots, mults(kPoints + 1, 1);
    for (int i = 0; i <= kPoints; ++i) {
      const double angle = kTwoPi * i / kPoints;
      values.insert(values.end(), {angle, RimAt(side, angle).x});
      knots.push_back(i);
    }
    // Clamps the ends: 499 single knots and two double ones make 503, which is 501 points plus the
    // degree plus 1.
    mults.front() = mults.back() = 2;
    const auto list = [&](XType of, const std::vector<double> &all) { return data.Add(of, {{XField::Values, all}}); };
    const int nurbs = data.Add(XType::BCurveData, {{XField::Degree, 1},
                                                   {XField::Count, kPoints + 1},
                                                   {XField::KnotCount, kPoints + 1},
                                                   {XField::Dimension, 2},
                                                   {XField::ControlPoints, list(XType::ControlPoints, values)},
                                                   {XField::Mults, list(XType::Multiplicities, mults)},
                                                   {XField::Knots, list(XType::Knots, knots)}});
    const int flat = data.Add(XType::BCurve, {{XField::Nurbs, nurbs}});
    const int onBore = data.Add(XType::SurfaceCurve, {{XField::Surface, bore}, {XField::BCurve, flat}});
    return data.Add(
        XType::TrimmedCurve,
        {{XField::Basis, onBore}, {XField::P1, start}, {XField::P2, start}, {XField::T1, 0}, {XField::T2, kPoints}});
  }

  Random &random;
  CoordFrame frame;
  // `hole` is drawn from `radius`, so it has to stay behind it: members are initialised in the
  // order of their declaration.
  double radius, hole;
  // AddRim fills it while AddTo, which is const, is running, hence `mutable`. The numbers belong
  // to one writer, so a shaft is to be added once.
  mutable std::map<int, int> curvesOfFins;  // by edge
};

TEST(FacetsTest, TurnedPartsHaveTheirVolume) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(200); ++trial) {
    TurnedPart part(random);
    TransmitWriter data;
    const int body = part.AddTo(data);
    SCOPED_TRACE("trial " + std::to_string(trial) + ": " + part.Story());
    ExpectSolid(data, body, part.Volume(), kernel);
  }
}

TEST(FacetsTest, AHoleAcrossAShaft) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(60); ++trial) {
    SCOPED_TRACE(trial);
    const DrilledShaft shaft(random);
    TransmitWriter data;
    const int body = shaft.AddTo(data);
    ExpectSolid(data, body, shaft.Volume(), kernel);
  }
}

// A block of 10 by 8 by 5 mm with one wall that bulges by less than a hair. The strip of the top above the bulge is a
// face of its own, which the chords of its edges may leave without a width, or turn over.
int AddBlockWithStrip(double bulge, Random &random, TransmitWriter &data) {
  constexpr double kLength = 0.01, kWidth = 0.008, kHeight = 0.005, kFar = 1;
  // From the chord and its rise: a bulge of 1e-5 over 0.01 gives (2.5e-5 + 1e-10) / 2e-5, about
  // 1.25, so the wall is nearly flat. The bulge must not be 0.
  const double radius = (kLength * kLength / 4 + bulge * bulge) / (2 * bulge);
  const Vec3 feet[] = {{}, {kLength, 0, 0}, {kLength, kWidth, 0}, {0, kWidth, 0}}, up{0, 0, kHeight};
  // With its axis here the circle passes through the first two feet and is farthest out, by
  // `bulge`, midway between them. `middle` is halfway along the straight line between their upper
  // corners.
  const Vec3 axis{kLength / 2, radius - bulge, 0}, middle{kLength / 2, 0, kHeight};
  const auto add = [&](XType type, const Vec3 &at, const Vec3 &along, double wide = 0, double ring = 0) {
    const Vec3 across = along.z == 0 ? kAxisZ : kAxisX;
    return data.Add(
        type,
        {{XField::P, at}, {XField::A, along}, {XField::X, across}, {XField::Radius, wide}, {XField::Radius2, ring}});
  };
  TransmitBody block(data);
  int low[4], high[4], lower[4], upper[4], posts[4];
  for (int i = 0; i < 4; ++i) {
    low[i] = block.AddVertex(feet[i]);
    high[i] = block.AddVertex(feet[i] + up);
    posts[i] = block.AddLine(low[i], high[i]);
  }
  lower[0] = block.AddEdge(add(XType::Circle, axis, kAxisZ, radius), low[0], low[1]);
  upper[0] = block.AddEdge(add(XType::Circle, axis + up, kAxisZ, radius), high[0], high[1]);
  for (int i = 1; i < 4; ++i) {
    lower[i] = block.AddLine(low[i], low[(i + 1) % 4]);
    upper[i] = block.AddLine(high[i], high[(i + 1) % 4]);
  }
  for (int i = 0; i < 4; ++i) {
    const int wall = i == 0 ? add(XType::Cylinder, axis, kAxisZ, radius)
                            : add(XType::Plane, feet[i], Cross(UnitOrZero(feet[(i + 1) % 4] - feet[i]), kAxisZ));
    block.AddFace(wall, '+', {{{lower[i]}, {posts[(i + 1) % 4]}, {upper[i], false}, {posts[i], false}}});
  }
  block.AddFace(add(XType::Plane, {}, -kAxisZ), '+',
                {{{lower[3], false}, {lower[2], false}, {lower[1], false}, {lower[0], false}}});

  TransmitBody::Loop top{{upper[1]}, {upper[2]}, {upper[3]}}, strip{{upper[0]}};
  if (random.Chance()) {
    // Lies in the strip, a tenth to half of the bulge away from the straight line, so the border
    // gets a corner that doesn't reach the round edge.
    const int corner = block.AddVertex(middle - kAxisY * bulge * random.Real(0.1, 0.5));
    const int first = block.AddLine(high[0], corner), second = block.AddLine(corner, high[1]);
    top.insert(top.end(), {{first}, {second}});
    strip.insert(strip.end(), {{second, false}, {first, false}});
  } else {
    const int line = block.AddLine(high[0], high[1]);
    top.push_back({line});
    strip.push_back({line, false});
  }
  block.AddFace(add(XType::Plane, up, kAxisZ), '+', {top});
  // So large that they are flat there.
  const int under[] = {add(XType::Plane, up, kAxisZ), add(XType::Sphere, middle - kAxisZ * kFar, kAxisZ, kFar),
                       add(XType::Torus, middle - Vec3{kFar, 0, kFar / 2}, kAxisZ, kFar, kFar / 2)};
  block.AddFace(under[random.Int(0, 2)], '+', {strip});
  return block.Finish();
}

TEST(FacetsTest, AFaceMayBeNarrowerThanTheTolerance) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(100); ++trial) {
    TransmitWriter data;
    const double bulge = kTolerance * random.Real(0.35, 2);
    SCOPED_TRACE(trial);
    // The bulge is left out of the volume: even one of 2e-5 adds only about 7e-10, while
    // ExpectSolid lets about 3.4e-9 pass. The block is added as an argument, hence before the file
    // is written.
    ExpectSolid(data, AddBlockWithStrip(bulge, random, data), 0.01 * 0.008 * 0.005, kernel);
  }
}

// The ball's only rim, far narrower than the tolerance.
TEST(FacetsTest, ABallWithATinyFlat) {
  constexpr double kRadius = 0.01;
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(30); ++trial) {
    // Keeps the circle on the ball. A rim of 2e-4, 20 tolerances, takes off a cap only 2e-6 high,
    // so the volume of a whole ball is expected all the same.
    const double rim = kTolerance * random.Magnitude(0.02, 20), height = std::sqrt(kRadius * kRadius - rim * rim);
    TransmitWriter data;
    const auto add = [&](XType type, double z, double radius) {
      return data.Add(type,
                      {{XField::P, Vec3{0, 0, z}}, {XField::A, kAxisZ}, {XField::X, kAxisX}, {XField::Radius, radius}});
    };
    TransmitBody ball(data);
    const int edge = ball.AddEdge(add(XType::Circle, height, rim));
    ball.AddFace(add(XType::Sphere, 0, kRadius), '+', {{{edge, false}}});
    ball.AddFace(add(XType::Plane, height, 0), '+', {{{edge}}});
    SCOPED_TRACE("rim " + std::to_string(rim / kTolerance));
    ExpectSolid(data, ball.Finish(), 4 * kPi / 3 * kRadius * kRadius * kRadius, kernel);
  }
}

TEST(FacetsTest, ABodyWithoutWidthIsRefused) {
  TransmitWriter data;
  TransmitBody body(data);
  const int from = body.AddVertex({}), to = body.AddVertex({0.01, 0, 0});
  // Two edges on the same line, so that the faces on either side of the plane have loops that
  // enclose nothing.
  const int first = body.AddLine(from, to), second = body.AddLine(from, to);
  const int plane = data.Add(XType::Plane, {{XField::A, kAxisZ}, {XField::X, kAxisX}});
  body.AddFace(plane, '+', {{{first}, {second, false}}});
  body.AddFace(plane, '-', {{{second}, {first, false}}});
  KernelRig kernel;
  kernel.files["part"] = data.Write({.root = body.Finish()});
  kernel.Facet(kernel.Receive("part").front());
  EXPECT_EQ(kernel.reason, "2 faces could not be built. Please export the part as STEP.");
}

// Also where the wall and the fillet's centre line go on beyond the end of the wall's spline.
TEST(FacetsTest, LongFillets) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(25); ++trial) {
    const double beyond = random.Chance(0.3) ? -0.0025 : random.Magnitude(1e-5, 0.02);
    FilletedPlate plate(random, random.Int(5, 60), beyond);
    TransmitWriter data;
    const int body = plate.AddTo(data);
    SCOPED_TRACE("trial " + std::to_string(trial) + ": beyond by " + std::to_string(beyond));
    ExpectSolid(data, body, plate.Volume(), kernel);
  }
}

// All holes of a face are bridged to each other.
TEST(FacetsTest, ManyHolesInAPlate) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(40); ++trial) {
    const int columns = random.Int(1, 12), rows = random.Int(1, 12);
    const double pitch = 0.01, height = 0.005;
    std::vector<TransmitHole> holes;
    double area = columns * rows * pitch * pitch;
    for (int i = 0; i < columns * rows; ++i) {
      // How far a hole may move within its cell with 0.1 mm to spare, so two holes stay at least
      // 0.2 mm apart. The widest, with a radius of 4.5 mm, still has 0.4 mm, so `play` is never
      // negative.
      const double radius = random.Real(0.0005, 0.0045), play = pitch / 2 - radius - 1e-4;
      const Vec3 centre{(i % columns + 0.5) * pitch, (i / columns + 0.5) * pitch};
      holes.push_back({centre + Vec3{random.Real(-play, play), random.Real(-play, play)}, radius});
      // Shuffles while adding: each new hole changes places with an earlier one or with itself, so
      // that the holes don't come in the order of the grid.
      std::swap(holes.back(), holes[random.Int(0, i)]);
      area -= kPi * radius * radius;
    }
    TransmitWriter data;
    SCOPED_TRACE(trial);
    ExpectSolid(data, transmit_AddPlate(data, {columns * pitch, rows * pitch, height}, holes), area * height, kernel);
  }
}

// Numbers that should be the same differ in the last bit, as those that a CAD system has reached in different ways.
void PlaceAndRound(const CoordFrame &frame, TransmitWriter &data, Random &random) {
  for (int node = 1; node <= data.Count(); ++node) {
    for (const XField field : {XField::P, XField::A, XField::X, XField::D}) {
      const std::vector<double> &old = data.Get(node, field);
      if (old.empty()) continue;
      const Vec3 local{old[0], old[1], old[2]};
      Vec3 placed = field == XField::P ? ToWorld(frame, local) : ToWorld(frame.axes, local);
      for (double *number : {&placed.x, &placed.y, &placed.z}) {
        // One number in ten goes one step. For those between -1 and 1, aiming at 1 or -1 means the
        // next one up or down.
        if (random.Chance(0.1)) *number = std::nextafter(*number, random.Chance() ? 1 : -1);
      }
      data.Set(node, field, placed);
    }
  }
}

// Their ends lie in lines.
TEST(FacetsTest, RowsOfSlotsInAPlate) {
  constexpr double kCell = 0.05, kHeight = 0.002;
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const int rows = random.Int(2, 7), columns = random.Int(1, 3);
    const double radius = random.Real(0.0005, 0.002), pitch = 2 * radius + random.Real(0.0005, 0.01);
    // A slot is straight between these two, and its round ends reach a radius farther, 2 mm at
    // most. The 3 mm or more left at either side of a cell keep them inside it.
    const double left = random.Real(0.003, 0.02), right = kCell - random.Real(0.003, 0.02);
    const bool isUpright = random.Chance();
    const auto turned = [&](double x, double y) { return isUpright ? Vec3{y, x} : Vec3{x, y}; };
    std::vector<TransmitHole> slots;
    for (int i = 0; i < rows * columns; ++i) {
      const Vec3 reach = turned((right - left) / 2, 0);
      slots.push_back({turned(i % columns * kCell + (left + right) / 2, (i / columns + 0.5) * pitch), radius,
                       random.Chance() ? reach : -reach});
    }
    const Vec3 size = turned(columns * kCell, rows * pitch) + kAxisZ * kHeight;
    const double ofSlot = kPi * radius * radius + 2 * radius * (right - left);
    TransmitWriter data;
    const int plate = transmit_AddPlate(data, size, slots);
    PlaceAndRound(random.Frame(0.05), data, random);
    SCOPED_TRACE(trial);
    ExpectSolid(data, plate, (size.x * size.y - rows * columns * ofSlot) * kHeight, kernel);
  }
}

// Where the chords of one rim cross those of the other.
TEST(FacetsTest, LedgesNarrowerThanTheTolerance) {
  constexpr double kStep = 0.01;
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(100); ++trial) {
    TransmitWriter data;
    TransmitBody rod(data);
    const auto add = [&](XType type, double z, double radius) {
      // Each circle begins at an angle of its own, so that the corners of the chords of two
      // neighbouring rims don't line up.
      const double turn = random.Real(0, kTwoPi);
      return data.Add(type, {{XField::P, Vec3{0, 0, z}},
                             {XField::A, kAxisZ},
                             {XField::X, Vec3{std::cos(turn), std::sin(turn), 0}},
                             {XField::Radius, radius}});
    };
    double radius = random.Magnitude(0.0002, 0.02), z = 0, volume = 0;
    std::string story = "radius " + std::to_string(radius / kTolerance) + ", ledges";
    int rim = rod.AddEdge(add(XType::Circle, z, radius));
    rod.AddFace(add(XType::Plane, z, 0), '-', {{{rim, false}}});
    // Builds the rod upwards, a cylinder in each round, and so one more than there are ledges.
    // `rim` hands the lower edge of the next cylinder on; in the last round, at 0, the flat end
    // closes the rod.
    for (int ledges = random.Int(1, 3); ledges >= 0; --ledges) {
      const int foot = rim, head = rod.AddEdge(add(XType::Circle, z + kStep, radius));
      rod.AddFace(add(XType::Cylinder, z, radius), '+', {{{foot}}, {{head, false}}});
      volume += kPi * radius * radius * kStep;
      z += kStep;
      TransmitBody::Loop outer{{head}};
      if (ledges == 0) {
        rod.AddFace(add(XType::Plane, z, 0), '+', {outer});
        break;
      }
      const double width = kTolerance * random.Magnitude(0.02, 1);
      story += ' ' + std::to_string(width / kTolerance);
      radius -= width;
      rim = rod.AddEdge(add(XType::Circle, z, radius));
      rod.AddFace(add(XType::Plane, z, 0), '+', {outer, {{rim, false}}});
    }
    SCOPED_TRACE(story);
    ExpectSolid(data, rod.Finish(), volume, kernel);
  }
}

// A block whose upright edge is broken by so little that the curve of an edge above it is a point.
TEST(FacetsTest, AnEdgeWhoseCurveIsAPoint) {
  KernelRig kernel;
  for (const double broken : {5e-8, 7e-6, 2e-5, 8e-5}) {
    constexpr double kSide = 0.01;
    // A square with its corner at 0 cut off; corner `i + 5` is right above corner `i`. Of the
    // faces below, 1 is the top, and 6 is the narrow one along the cut.
    std::vector<Vec3> corners{{broken, 0}, {kSide, 0}, {kSide, kSide}, {0, kSide}, {0, broken}};
    for (int i = 0; i < 5; ++i) corners.push_back(corners[i] + kAxisZ * kSide);
    TransmitWriter data;
    TransmitBody block(data);
    block.AddPolyhedron(
        corners,
        {{4, 3, 2, 1, 0}, {5, 6, 7, 8, 9}, {0, 1, 6, 5}, {1, 2, 7, 6}, {2, 3, 8, 7}, {3, 4, 9, 8}, {4, 0, 5, 9}});
    const int body = block.Finish();
    const std::vector<int> faces = NodesWith(XField::Surface, data);
    const auto planeOf = [&](int face) { return int(data.Get(faces[face], XField::Surface)[0]); };
    const Vec3 middle = (corners[5] + corners[9]) / 2;
    const int point =
        data.Add(XType::Intersection,
                 {{XField::Surfaces, std::vector{planeOf(1), planeOf(6)}},
                  {XField::Chart, data.Add(XType::Chart, {{XField::Points, std::vector{middle, middle}}})}});
    for (const int edge : NodesWith(XField::Curve, data)) {
      const int line = int(data.Get(edge, XField::Curve)[0]);
      const std::vector<double> &from = data.Get(line, XField::P), &along = data.Get(line, XField::D);
      // Finds the cut's upper edge by its line: it alone lies at the top and runs neither along x
      // nor along y. The heights can be compared exactly, as they come from 0 plus kSide.
      if (from[2] == kSide && along[0] * along[1] != 0) data.Set(edge, XField::Curve, point);
    }
    SCOPED_TRACE(broken);
    // At 2e-5 the ends of the edge are 1.4e-5 away from the point, and the face is still built. At
    // 8e-5 they are 5.7e-5 away, and the body is refused.
    if (broken < 3e-5) {
      ExpectSolid(data, body, kSide * kSide * kSide, kernel);
      continue;
    }
    kernel.files["part"] = data.Write({.root = body});
    kernel.Facet(kernel.Receive("part").front());
    EXPECT_EQ(kernel.reason, "A face could not be built. Please export the part as STEP.");
  }
}

// A part of a tube or a ball about z. Places are angles about the axis, and heights or latitudes.
class RoundSheet {
 public:
  RoundSheet(bool itIsBall, double itsRadius) : isBall(itIsBall), radius(itsRadius), body(data) {}

  struct Place {
    double angle, height;
  };
  // Between one corner and the next only one of the two changes. Seen from outside, the face is to the left. The angle
  // grows by `advance` from turn to turn.
  void AddLoop(std::vector<Place> corners, double advance = 0) {
    std::vector<int> vertices;
    for (const Place &corner : corners) vertices.push_back(body.AddVertex(At(corner)));
    vertices.push_back(vertices.front());
    corners.push_back({corners.front().angle + advance, corners.front().height});
    TransmitBody::Loop loop;
    for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
      const Place &from = corners[i], &to = corners[i + 1];
      const bool isLevel = from.height == to.height,
                 isForward = isLevel ? to.angle > from.angle : to.height > from.height;
      // Edges themselves run towards greater angles or heights, as the circles and lines beneath
      // them do; the loop notes if it takes them backwards.
      const int first = vertices[isForward ? i : i + 1], last = vertices[isForward ? i + 1 : i];
      const int edge = !isLevel && !isBall
                           ? body.AddLine(first, last)
                           : body.AddEdge(isLevel ? AddRing(from.height) : AddMeridian(from.angle), first, last);
      loop.push_back({edge, isForward});
    }
    loops.push_back(loop);
  }
  void AddRim(double height, bool isForward) { loops.push_back({{body.AddEdge(AddRing(height)), isForward}}); }

  // Comes last and once: it adds the only face, with the loops collected so far, finishes the body
  // and moves it. An open sheet encloses no volume, so the area is compared instead, within 0.1 %
  // for a tube and 0.2 % for a ball.
  void ExpectArea(double area, KernelRig &kernel, Random &random) {
    body.AddFace(AddRound(isBall ? XType::Sphere : XType::Cylinder, {}, kAxisZ, kAxisX, radius), '+', loops);
    const int sheet = body.Finish(3);
    PlaceAndRound(random.Frame(0.05), data, random);
    kernel.files["part"] = data.Write({.root = sheet});
    const std::vector<KernelTag> parts = kernel.Receive("part");
    ASSERT_EQ(parts.size(), 1u) << kernel.reason;
    const FacetFacts facts = kernel.Facet(parts.front(), kTolerance);
    ASSERT_EQ(kernel.error, 0) << kernel.reason;
    EXPECT_NEAR(facts.area / area, 1, isBall ? 2e-3 : 1e-3);
  }

 private:
  Vec3 At(const Place &place) const {
    const double wide = isBall ? radius * std::cos(place.height) : radius;
    return {wide * std::cos(place.angle), wide * std::sin(place.angle),
            isBall ? radius * std::sin(place.height) : place.height};
  }
  int AddRound(XType type, const Vec3 &centre, const Vec3 &axis, const Vec3 &across, double itsRadius) {
    return data.Add(type, {{XField::P, centre}, {XField::A, axis}, {XField::X, across}, {XField::Radius, itsRadius}});
  }
  int AddRing(double height) {
    const Vec3 place = At({0, height});
    return AddRound(XType::Circle, {0, 0, place.z}, kAxisZ, kAxisX, place.x);
  }
  int AddMeridian(double angle) {
    // With this axis and X the angle of the circle is the latitude, so it runs upwards, as AddLoop
    // expects.
    const Vec3 outwards{std::cos(angle), std::sin(angle)};
    return AddRound(XType::Circle, {}, Cross(outwards, kAxisZ), outwards, radius);
  }

  bool isBall;
  double radius;
  // Has to stay before `body`, which is built from it.
  TransmitWriter data;
  TransmitBody body;
  std::vector<TransmitBody::Loop> loops;
};

// On a surface that closes on itself, also across its seam. Stepped ones have corners in line amid their sides, one
// column of them at the seam.
TEST(FacetsTest, ManyWindowsInATube) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const int columns = random.Int(1, 12), rows = random.Int(1, 16);
    const bool isInLine = random.Chance(0.7);
    // Puts `middle` of column `i` at `cell * i`, hence that of column 0 at the seam, which lies at
    // an angle of 0.
    const double radius = 0.02, pitch = 0.006, cell = kTwoPi / columns,
                 turn = isInLine ? -0.45 * cell : random.Real(0, kTwoPi);
    RoundSheet tube(false, radius);
    tube.AddRim(0, true);
    tube.AddRim(rows * pitch, false);
    double area = kTwoPi * radius * rows * pitch;
    for (int i = 0; i < columns * rows; ++i) {
      const double from = turn + cell * (i % columns), left = from + cell * random.Real(0.05, 0.4),
                   right = left + cell * random.Real(0.1, 0.55), low = pitch * (i / columns + random.Real(0.05, 0.4)),
                   high = low + pitch * random.Real(0.1, 0.55), middle = from + 0.45 * cell;
      if (isInLine && right > middle + 0.01 * cell) {
        const double sill = (low + high) / 2;
        // The window without its lower left part, and with a corner at `middle` in the line of its
        // upper side. The part is given back to the area here, as the whole window is taken off
        // below.
        tube.AddLoop(
            {{middle, low}, {middle, sill}, {left, sill}, {left, high}, {middle, high}, {right, high}, {right, low}});
        area += radius * (middle - left) * (sill - low);
      } else {
        tube.AddLoop({{left, low}, {left, high}, {right, high}, {right, low}});
      }
      area -= radius * (right - left) * (high - low);
    }
    SCOPED_TRACE(trial);
    tube.ExpectArea(area, kernel, random);
  }
}

// In each column one touches the rim, and the others lie below it.
TEST(FacetsTest, WindowsInABall) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const int columns = random.Int(2, 8), rows = random.Int(1, 4);
    // The lowest window ends above a latitude of -1.1, well short of the pole at about -1.57,
    // which is thus inside the face.
    const double radius = 0.02, cell = kTwoPi / columns, rim = random.Real(-0.2, 0.8), pitch = (rim + 1.1) / rows,
                 left = cell * random.Real(0.05, 0.4), right = left + cell * random.Real(0.1, 0.5);
    RoundSheet ball(true, radius);
    std::vector<RoundSheet::Place> corners;
    // For a radius of 1: what lies below a latitude is 2 pi times 1 plus its sine, and a window
    // takes its width times the difference of two sines. The square of the radius comes in at the
    // end.
    double area = kTwoPi * (1 + std::sin(rim));
    // Backwards, since the border goes towards smaller angles with the face below it on its left.
    // A window of the first row is a notch in it: down its right side, along its foot and up its
    // left side.
    for (int i = columns - 1; i >= 0; --i) {
      for (int row = 0; row < rows; ++row) {
        const double from = cell * i + left, to = cell * i + right, high = rim - pitch * row, low = high - 0.6 * pitch;
        if (row == 0) {
          corners.insert(corners.end(), {{to, high}, {to, low}, {from, low}, {from, high}});
        } else {
          ball.AddLoop({{from, low}, {from, high}, {to, high}, {to, low}});
        }
        area -= (to - from) * (std::sin(high) - std::sin(low));
      }
    }
    ball.AddLoop(corners, -kTwoPi);
    SCOPED_TRACE(trial);
    ball.ExpectArea(area * radius * radius, kernel, random);
  }
}

// The only solids here whose area is compared as well. Moving them changes neither area nor
// volume, so the tube's own numbers still hold.
TEST(FacetsTest, WindowsInLine) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const WindowTube tube(random);
    TransmitWriter data;
    const int body = tube.AddTo(data);
    PlaceAndRound(random.Frame(0.05), data, random);
    SCOPED_TRACE("trial " + std::to_string(trial) + ": " + tube.Story());
    ExpectSolid(data, body, tube.Volume(), kernel, tube.Area());
  }
}

// Closed both ways, so its one face has no loop at all. The volume is the tube's disc, pi * 0.01 *
// 0.01, times the way of its centre, 2 pi * 0.03.
TEST(FacetsTest, AWholeRing) {
  TransmitWriter data;
  TransmitBody body(data);
  body.AddFace(data.Add(XType::Torus, {{XField::P, Vec3{0.1, 0.2, 0.3}},
                                       {XField::A, kAxisX},
                                       {XField::X, kAxisZ},
                                       {XField::Radius, 0.03},
                                       {XField::Radius2, 0.01}}),
               '+', {});
  KernelRig kernel;
  ExpectSolid(data, body.Finish(), 2 * kPi * kPi * 0.03 * 0.01 * 0.01, kernel);
}

// The same closed curve bounds the ends and is swept, aslant.
TEST(FacetsTest, ASweptCurveThatClosesSmoothly) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(30); ++trial) {
    std::vector<Vec3> low, high;
    const Vec3 along{random.Real(-0.01, 0.01), random.Real(-0.01, 0.01), random.Real(0.01, 0.03)};
    const int corners = random.Int(5, 12);
    for (int i = 0; i < corners; ++i) {
      const double angle = kTwoPi * i / corners, radius = random.Real(0.015, 0.025);
      low.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
      high.push_back(low.back() + along);
    }
    TransmitWriter data;
    TransmitBody body(data);
    const int foot = AddClosedSpline(data, low), head = AddClosedSpline(data, high);
    const int bottom = body.AddEdge(foot), top = body.AddEdge(head);
    const auto addPlane = [&](const Vec3 &at, const Vec3 &out) {
      return data.Add(XType::Plane, {{XField::P, at}, {XField::A, out}, {XField::X, kAxisX}});
    };
    body.AddFace(addPlane({}, -kAxisZ), '+', {{{bottom, false}}});
    body.AddFace(addPlane(along, kAxisZ), '+', {{{top}}});
    // The swept surface takes the very node that is the curve of the lower edge. Its direction has
    // a length of 1; how far the face goes is told by its loops.
    body.AddFace(data.Add(XType::Swept, {{XField::Curve, foot}, {XField::D, UnitOrZero(along)}}), '+',
                 {{{bottom}}, {{top, false}}});
    SCOPED_TRACE(trial);
    // Only the height counts, not the length of `along`: a slanted prism has the volume of an
    // upright one with the same base.
    ExpectSolid(data, body.Finish(), AreaInside(low) * along.z, kernel);
  }
}

// A sheet of 15 by 15 control points, even but for one, as a B-surface. Its normal is z.
int AddBumpySheet(TransmitWriter &data, const Vec3 &low, const Vec3 &high, int row, int column, double bump) {
  constexpr int kPieces = 12, kCount = kPieces + 3;
  const auto place = [&](int i) {  // which keeps a cubic spline even up to its ends
    // Each place is the mean of three neighbouring knots: (0 + 0 + 1) / 3 for the second point, (0
    // + 1 + 2) / 3 for the third. So x and y grow evenly with the parameters.
    const double ends[] = {0, 1.0 / 3, 1};
    const double at = i < 3 ? ends[i] : i >= kCount - 3 ? kPieces - ends[kCount - 1 - i] : i - 1;
    return at / kPieces;
  };
  std::vector<double> values, knots, mults(kPieces + 1, 1);
  for (int i = 0; i < kCount; ++i) {
    for (int k = 0; k < kCount; ++k) {
      const double z = high.z + (i == row && k == column ? bump : 0);
      values.insert(values.end(), {low.x + (high.x - low.x) * place(i), low.y + (high.y - low.y) * place(k), z});
    }
  }
  for (int i = 0; i <= kPieces; ++i) knots.push_back(i);
  mults.front() = mults.back() = 4;
  const auto list = [&](XType of, const std::vector<double> &all) { return data.Add(of, {{XField::Values, all}}); };
  const int allKnots = list(XType::Knots, knots), allMults = list(XType::Multiplicities, mults);
  const int nurbs = data.Add(XType::BSurfaceData, {{XField::UDegree, 3},
                                                   {XField::VDegree, 3},
                                                   {XField::UCount, kCount},
                                                   {XField::VCount, kCount},
                                                   {XField::UKnotCount, kPieces + 1},
                                                   {XField::VKnotCount, kPieces + 1},
                                                   {XField::Dimension, 3},
                                                   {XField::ControlPoints, list(XType::ControlPoints, values)},
                                                   {XField::UMults, allMults},
                                                   {XField::VMults, allMults},
                                                   {XField::UKnots, allKnots},
                                                   {XField::VKnots, allKnots}});
  return data.Add(XType::BSurface, {{XField::Nurbs, nurbs}});
}

// Its rim says nothing of it.
TEST(FacetsTest, ASmallBumpInALargeFace) {
  Random random;
  KernelRig kernel;
  const Vec3 low{-0.1, -0.2, 0}, high{0.1, 0.1, 0.02};
  const Vec3 size = high - low;
  for (int trial = 0; trial < Trials(40); ++trial) {
    TransmitWriter data;
    const int box = transmit_AddBox(data, low, high);
    const double bump = random.Real(0.01, 0.02);
    // Control points 3 to 11 are those whose weight spreads over four whole pieces. It is 0 at the
    // rim, so the sheet still fits the box's edges, which stay as they are.
    data.Set(NodesWith(XField::Surface, data)[1], XField::Surface,
             AddBumpySheet(data, low, high, random.Int(3, 11), random.Int(3, 11), bump));  // the box's top
    SCOPED_TRACE(trial);
    const double areaOfPiece = size.x * size.y / (12 * 12);
    // Over the whole sheet the weight of such a control point adds up to the area of one piece, so
    // the bump adds its height times that.
    ExpectSolid(data, box, size.x * size.y * size.z + bump * areaOfPiece, kernel);
  }
}

TEST(FacetsTest, ARoundRimBeginsAnywhere) {
  constexpr double kRadius = 0.01, kHeight = 0.03;
  KernelRig kernel;
  for (const double start : {1.0, 3.14, 5.0}) {
    for (const double gap : {0.0, 0.005}) {  // between the upper face and its rim
      TransmitWriter data;
      const int rod = transmit_AddCylinder(data, {}, kRadius, kHeight);
      // The first edge is the lower rim, and the last face is the upper one. Both are looked up
      // before nodes are added or changed.
      const int edge = NodesWith(XField::Curve, data).front(), top = NodesWith(XField::Surface, data).back();
      const Vec3 begin{kRadius * std::cos(start), kRadius * std::sin(start), 0};
      data.Set(edge, XField::Curve,
               data.Add(XType::TrimmedCurve,
                        {{XField::Basis, data.Get(edge, XField::Curve)}, {XField::P1, begin}, {XField::P2, begin}}));
      data.Set(int(data.Get(top, XField::Surface)[0]), XField::P, Vec3{0, 0, kHeight + gap});
      SCOPED_TRACE(start);
      if (gap == 0) {
        ExpectSolid(data, rod, kPi * kRadius * kRadius * kHeight, kernel);
        continue;
      }
      kernel.files["part"] = data.Write({.root = rod});
      kernel.Facet(kernel.Receive("part").front());
      EXPECT_EQ(kernel.reason, "A face could not be built. Please export the part as STEP.");
    }
  }
}

TEST(FacetsTest, OnlyASheetMayBeOpen) {
  const std::vector<Vec3> corners{{0, 0, 0}, {0.01, 0, 0}, {0.01, 0.01, 0}, {0, 0.01, 0}, {0.005, 0.005, 0.01}};
  const std::vector<std::vector<int>> sides{{0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}};  // of a pyramid without a base
  KernelRig kernel;
  // As a solid, 1, the pyramid is refused, with its four sides counted and no facets. As a sheet,
  // 3, it is built: a triangle for each side, and four open fins along the missing base.
  for (const int kind : {1, 3}) {
    TransmitWriter data;
    TransmitBody body(data);
    body.AddPolyhedron(corners, sides);
    const int root = body.Finish(kind);
    kernel.files["part"] = data.Write({.root = root});
    const std::vector<KernelTag> parts = kernel.Receive("part");
    ASSERT_EQ(parts.size(), 1u) << kernel.reason;
    const FacetFacts facts = kernel.Facet(parts.front());
    EXPECT_EQ(kernel.reason, kind == 3 ? "" : "4 faces could not be built. Please export the part as STEP.");
    EXPECT_EQ(facts.openFins, kind == 3 ? 4 : 0);
    EXPECT_EQ(facts.facets, kind == 3 ? 4 : 0);
  }
}

// The others would only take time.
TEST(FacetsTest, TheFirstFaceThatFailsEndsTheBody) {
  TransmitWriter data;
  const int box = transmit_AddBox(data, {}, {0.01, 0.02, 0.03});
  const int farOff = data.Add(
      XType::Plane, {{XField::P, Vec3{0, 0, 1}}, {XField::A, kAxisZ}, {XField::X, kAxisX}, {XField::Sense, '+'}});
  // The faces all get one plane at a height of 1, far from a box that is 0.03 high. None can be
  // built, yet the message tells of a single one, where that of the pyramid counts four.
  for (const int face : NodesWith(XField::Surface, data)) data.Set(face, XField::Surface, farOff);
  KernelRig kernel;
  kernel.files["part"] = data.Write({.root = box});
  const std::vector<KernelTag> parts = kernel.Receive("part");
  ASSERT_EQ(parts.size(), 1u) << kernel.reason;
  kernel.Facet(parts.front());
  EXPECT_EQ(kernel.reason, "A face could not be built. Please export the part as STEP.");
}

}  // namespace
