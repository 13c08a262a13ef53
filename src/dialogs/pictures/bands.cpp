/*
 * Draws the passes on, beside and between curves, and tells which options each picture number
 * stands for. A curve is a function from a share of its length, 0 to 1, to a point. DrawBetween
 * fills the space between any two such edges, so the drawing functions differ mainly in the edges
 * they pass to it.
 */
#include "dialogs/pictures/bands.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

using Edge = std::function<QPointF(double along)>;

// It runs to the right, so its right side is below.
QPointF OnCurve(double along) { return {std::lerp(30, 210, along), 60 - 9 * std::sin(kTwoPi * along)}; }

QPointF BesideCurve(double along, double toTheRight) {
  // The heading comes from a short step ahead. Turned to (-y, x) with y down, a heading to the
  // right gives a vector pointing below, so positive distances lie on the right side and negative
  // ones on the left.
  const QPointF ahead = OnCurve(along + 0.001) - OnCurve(along);
  return OnCurve(along) + QPointF(-ahead.y(), ahead.x()) * toTheRight / std::hypot(ahead.x(), ahead.y());
}

void DrawGround(Sketch &sketch) {
  sketch.Body(RoundedBox({QPointF(kLeft, kSky), QPointF(kRight, kGround)}, 2), Material::Stock);
}

void DrawBetween(Sketch &sketch, const Edge &first, const Edge &second, BandOptions options) {
  const int count = options.cut == CurveCut::Along ? 4 : 9;
  std::vector<QPolygonF> passes;
  for (int i = 0; i < count; ++i) {
    // Dividing by one less than the count puts the first and last pass on the edges themselves:
    // four passes lie at 0, 1/3, 2/3 and 1. The 1.0 prevents integer division.
    const double share = i / (count - 1.0);
    QPolygonF pass{first(share), second(share)};
    if (options.cut == CurveCut::Along)
      pass = Sampled([&](double t) { return first(t) + (second(t) - first(t)) * share; });
    // In a zigzag every second pass is reversed, so that each starts on the side where the one
    // before it ended and the solid link between them stays short.
    passes.push_back(options.oneWay || i % 2 == 0 ? pass : Reversed(pass));
  }
  if (options.cut == CurveCut::Along) return sketch.Passes(passes, !options.oneWay, {0.25, 0.75});
  sketch.Passes(passes, !options.oneWay, {0.3});
}

// The band lies on both sides; its half on the start side is tinted.
void DrawCurvePasses(Sketch &sketch, BandOptions options) {
  DrawGround(sketch);
  if (options.cut == CurveCut::On) {
    sketch.Path(Polyline(Sampled(OnCurve)), Stroke::Curve);
    sketch.Passes({Sampled(OnCurve)}, false, {0.2, 0.5, 1});
    return sketch.ToolFromAbove(OnCurve(0.72), 15);
  }
  const double width = options.start == CutSide::Right ? 35 : -35;
  const Edge start = [=](double along) { return BesideCurve(along, width); };
  // The curve is appended backwards so that the points run around the tinted half; in the same
  // direction, the outline would cross itself.
  sketch.Tint(Polyline(Sampled(start) + Reversed(Sampled(OnCurve))), Stroke::Chosen);
  // The curve runs a little past both ends of the band, so that it can be told from the passes.
  sketch.Path(Polyline(Sampled([](double t) { return OnCurve(std::lerp(-0.04, 1.06, t)); })), Stroke::Curve, {1});
  DrawBetween(
      sketch, start, [=](double along) { return BesideCurve(along, -width); }, options);
}

void DrawTwoCurves(Sketch &sketch, BandOptions options) {
  const Edge upper = [](double t) { return QPointF(std::lerp(36, 204, t), 28 - 9 * std::sin(kTwoPi * t)); };
  const Edge lower = [](double t) { return QPointF(std::lerp(28, 212, t), 86 + 16 * std::sin(kPi * t)); };
  DrawGround(sketch);
  DrawBetween(
      sketch, [&](double t) { return upper(t) + QPointF(0, 3); }, [&](double t) { return lower(t) - QPointF(0, 3); },
      options);
  for (const Edge &curve : {upper, lower}) {
    sketch.Path(Polyline(Sampled([&](double t) { return curve(std::lerp(-0.05, 1.05, t)); })), Stroke::Curve);
  }
}

using enum CurveCut;
constexpr bool kZigZag = false, kZig = true;

}  // namespace

// clang-format off
const Family<BandOptions> kCurvePictures{DrawCurvePasses, {
    {262, {On}},
    {264, {Along, kZigZag, CutSide::Right}},  {265, {Along, kZigZag, CutSide::Left}},
    {263, {Along, kZig, CutSide::Right}},     {266, {Along, kZig, CutSide::Left}},
    {269, {Across, kZigZag, CutSide::Right}}, {270, {Across, kZigZag, CutSide::Left}},
    {268, {Across, kZig, CutSide::Right}},    {267, {Across, kZig, CutSide::Left}}}};
// `start` stays at its default here, and the comparison includes it, so a lookup must leave it at
// Right to find a number.
const Family<BandOptions> kBetweenPictures{DrawTwoCurves, {
    {472, {Along, kZig}}, {469, {Along, kZigZag}}, {471, {Across, kZig}}, {470, {Across, kZigZag}}}};
// clang-format on

int CurvePicture(const BandOptions &options) {
  // On is listed only with the defaults of the other options. On together with oneWay finds
  // nothing at first, and the second lookup then gives 262.
  const int number = kCurvePictures.NumberOf(options);
  return number != kNoPicture ? number : kCurvePictures.NumberOf({On});
}
