#include "dialogs/pictures/rounds.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

constexpr QPointF kCentre{120, 60};
constexpr double kWide = 96, kHigh = 46, kRayCount = 12, kReach = 0.84;

// At a share of the way to the rim, and so many turns counter-clockwise.
QPointF OnDisc(double share, double turns) {
  return kCentre + share * QPointF(kWide * std::cos(kTwoPi * turns), -kHigh * std::sin(kTwoPi * turns));
}

void DrawGround(Sketch &sketch, bool pocket) {
  sketch.Body(RoundedBox({QPointF(kLeft, kSky), QPointF(kRight, kGround)}, 2),
              pocket ? Material::Part : Material::Stock);
  sketch.Body(Oval(kCentre, kWide, kHigh), pocket ? Material::Stock : Material::Part);
}

void DrawCleanup(Sketch &sketch, const RoundOptions &options) {
  if (!options.cleanup) return;
  const QPolygonF wall = Sampled([](double turns) { return OnDisc(0.94, turns); }, 96);
  sketch.Path(Polyline(options.direction == CutDirection::Conventional ? Reversed(wall) : wall), Stroke::Chosen,
              {0.3, 0.7});
}

// Counter-clockwise when positive.
double RayTurns(const RoundOptions &options, int index) {
  const bool clockwise = options.fromOutside == (options.direction == CutDirection::Conventional);
  return (clockwise ? -index : index) / kRayCount;
}

void DrawRayPasses(Sketch &sketch, const RoundOptions &options) {
  const std::vector<QPolygonF> rays = RayPasses(options);
  if (options.oneWay) {
    for (const QPolygonF &ray : rays) sketch.Path(Polyline(ray), Stroke::Cut, {0.5});
    sketch.Start(rays.front().first(), Stroke::Cut);
  } else {
    sketch.Passes(rays, true, {0.5});
  }
  DrawCleanup(sketch, options);
  for (int i = 0; i < 3; ++i) sketch.Badge(OnDisc(1.02, RayTurns(options, i)), i + 1);
}

void DrawRays(Sketch &sketch, RoundOptions options) {
  DrawGround(sketch, false);
  DrawRayPasses(sketch, options);
}

void DrawPocketRays(Sketch &sketch, RoundOptions options) {
  options.oneWay = options.direction != CutDirection::Mixed;
  DrawGround(sketch, true);
  DrawRayPasses(sketch, options);
}

template <bool kInPocket>
void DrawSpiral(Sketch &sketch, RoundOptions options) {
  DrawGround(sketch, kInPocket);
  sketch.Passes({SpiralPass(options)}, true, {0.1, 0.3, 0.52, 0.72, 0.9, 1});
  DrawCleanup(sketch, options);
}

// The step is taken where the rays are farthest apart.
void DrawRayStep(Sketch &sketch) {
  constexpr QPointF kApex{24, 60};
  constexpr double kRadius = 172, kStep = 10;
  QPainterPath sector = Arc(kApex, kRadius, -17, 17);
  sector.lineTo(kApex);
  sketch.Body(sector, Material::Stock);
  for (const double place : {-1.5, -0.5, 0.5, 1.5}) {
    sketch.Line(Polar(kApex, 20, place * kStep), Polar(kApex, kRadius, place * kStep), Stroke::Cut, {0.65});
  }
  sketch.Dot(kApex);
  sketch.Dimension(Polar(kApex, kRadius, kStep / 2), Polar(kApex, kRadius, -kStep / 2), {12, 0}, "S");
}

void DrawSpiralStep(Sketch &sketch) {
  constexpr double kTurns = 2.5, kOuter = 0.92;
  const auto at = [](double turns) { return OnDisc(kOuter * turns / kTurns, turns); };
  sketch.Body(Oval(kCentre, kWide, kHigh), Material::Stock);
  sketch.Path(Polyline(Sampled([&](double t) { return at(kTurns * t); }, 200)), Stroke::Cut, {0.3, 0.78});
  sketch.Dot(kCentre);
  sketch.Measure(at(1), at(2), "S", {0, -9});
}

using enum CutDirection;
constexpr bool kInside = false, kOutside = true, kZigZag = false, kZig = true, kCleanup = true;

}  // namespace

std::vector<QPolygonF> RayPasses(const RoundOptions &options) {
  std::vector<QPolygonF> rays;
  for (int i = 0; i < kRayCount; ++i) {
    const QPolygonF outward{OnDisc(0.22, RayTurns(options, i)), OnDisc(kReach, RayTurns(options, i))};
    const bool runsBack = !options.oneWay && i % 2 == 1;
    rays.push_back(options.fromOutside == runsBack ? outward : Reversed(outward));
  }
  return rays;
}

// Outwards and counter-clockwise is a climb cut, and so is its reverse.
QPolygonF SpiralPass(const RoundOptions &options) {
  const double turns = options.direction == Conventional ? -3.5 : 3.5;
  const QPolygonF outward = Sampled([=](double t) { return OnDisc(std::lerp(0.06, kReach, t), turns * t); }, 240);
  return options.fromOutside ? Reversed(outward) : outward;
}

const Singles kRoundStepPictures{{246, DrawRayStep}, {251, DrawSpiralStep}};

// clang-format off
const Family<RoundOptions> kRayPictures{DrawRays, {
    {240, {Climb, kOutside, kZig}},    {350, {Conventional, kOutside, kZig}},
    {239, {Climb, kInside, kZig}},     {351, {Conventional, kInside, kZig}},
    {242, {Climb, kOutside, kZigZag}}, {353, {Conventional, kOutside, kZigZag}},
    {243, {Climb, kInside, kZigZag}},  {352, {Conventional, kInside, kZigZag}}}};
const Family<RoundOptions> kSpiralPictures{DrawSpiral<false>, {
    {250, {Climb, kInside}}, {249, {Climb, kOutside}}, {247, {Conventional, kInside}}, {248, {Conventional, kOutside}}}};
const Family<RoundOptions> kPocketRayPictures{DrawPocketRays, {
    {550, {Climb, kInside}},         {554, {Climb, kInside, {}, kCleanup}},
    {551, {Climb, kOutside}},        {555, {Climb, kOutside, {}, kCleanup}},
    {552, {Conventional, kInside}},  {556, {Conventional, kInside, {}, kCleanup}},
    {553, {Conventional, kOutside}}, {557, {Conventional, kOutside, {}, kCleanup}},
    {540, {Mixed, kInside}},         {558, {Mixed, kInside, {}, kCleanup}},
    {547, {Mixed, kOutside}},        {559, {Mixed, kOutside, {}, kCleanup}}}};
const Family<RoundOptions> kPocketSpiralPictures{DrawSpiral<true>, {
    {560, {Climb, kInside}},         {561, {Climb, kInside, {}, kCleanup}},
    {562, {Climb, kOutside}},        {563, {Climb, kOutside, {}, kCleanup}},
    {567, {Conventional, kInside}},  {565, {Conventional, kInside, {}, kCleanup}},
    {564, {Conventional, kOutside}}, {566, {Conventional, kOutside, {}, kCleanup}}}};
// clang-format on
