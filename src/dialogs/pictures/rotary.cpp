#include "dialogs/pictures/rotary.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

// A cylinder whose axis runs to the right, seen from the front and a little from its high end.
constexpr double kAxis = 54, kRadius = 40, kSlant = 0.36, kLowEnd = 42, kHighEnd = 196;

// The angle counts from the top towards the viewer.
QPointF OnCylinder(double station, double degrees, double radius = kRadius) {
  const double angle = degrees * kRadiansPerDegree;
  return {station - kSlant * radius * std::sin(angle), kAxis - radius * std::cos(angle)};
}

QPolygonF Ring(double station, double from, double to, double radius = kRadius) {
  return Sampled([=](double t) { return OnCylinder(station, std::lerp(from, to, t), radius); });
}

void DrawCylinder(Sketch &sketch, double lowEnd, double highEnd, double radius, Material material) {
  sketch.Body(Ring(lowEnd, 0, 180, radius) + Ring(highEnd, 180, 0, radius), material);
  sketch.Body(Ring(highEnd, 0, 360, radius), material);
}

void DrawRotaryPasses(Sketch &sketch, RotaryOptions options) {
  constexpr double kLow = 58, kHigh = 180, kStart = 32, kEnd = 148;
  const double first = options.highToLow ? kHigh : kLow, last = options.highToLow ? kLow : kHigh;
  const bool across = options.cut == RotaryCut::AcrossAxis;
  sketch.Line({kLeft, kAxis}, {kLowEnd, kAxis}, Stroke::Guide);
  DrawCylinder(sketch, kLowEnd, kHighEnd, kRadius, Material::Part);
  sketch.Line({kHighEnd, kAxis}, {kRight + 4, kAxis}, Stroke::Guide, {1});
  const int count = across ? 7 : 5;
  std::vector<QPolygonF> passes;
  for (int i = 0; i < count; ++i) {
    const double share = i / (count - 1.0), degrees = std::lerp(kStart, kEnd, share);
    const QPolygonF pass = across ? Ring(std::lerp(first, last, share), kStart, kEnd)
                                  : QPolygonF{OnCylinder(first, degrees), OnCylinder(last, degrees)};
    passes.push_back(options.oneWay || i % 2 == 0 ? pass : Reversed(pass));
  }
  sketch.Passes(passes, !options.oneWay, {0.3, 0.72});
  for (const auto &[station, letter] : {std::pair{kLow, "L"}, {kHigh, "H"}}) {
    const QPointF foot = OnCylinder(station, kEnd);
    sketch.Witness(foot, {foot.x(), 101});
    sketch.Letter({foot.x(), 109}, letter);
  }
  for (const auto &[degrees, letter] : {std::pair{kStart, "S"}, {kEnd, "E"}}) {
    const QPointF end = OnCylinder(kLow, degrees);
    sketch.Witness(end, {24, end.y()});
    sketch.Letter({17, end.y()}, letter);
  }
}

// Counter-clockwise is seen from the high end of the axis.
void DrawTable(Sketch &sketch) {
  constexpr double kFace = 150, kTurn = 36;
  sketch.Body(Box(26, 100, 92, kGround), Material::Part);
  DrawCylinder(sketch, 44, 68, 47, Material::Part);
  DrawCylinder(sketch, 68, kFace, 24, Material::Stock);
  sketch.Line({kFace, kAxis}, {kRight + 4, kAxis}, Stroke::Guide, {1});
  sketch.Dot({kFace, kAxis});
  sketch.Witness({kFace, kAxis}, {kFace, 96});
  sketch.Caption({kFace, 104}, tr("Rotation Center"), Qt::AlignHCenter, 100);
  sketch.Path(Polyline(Ring(196, -110, 170, kTurn)), Stroke::Chosen, {0.72});
  sketch.Letter({213, 20}, "+");
}

// From here on the part is seen along its axis, and mostly only its top.
QPainterPath Shell(QPointF centre, double inner, double outer, double halfAngle) {
  QPainterPath shell = Arc(centre, inner, 90 - halfAngle, 90 + halfAngle);
  shell.connectPath(Arc(centre, outer, 90 + halfAngle, 90 - halfAngle));
  return shell;
}

constexpr QPointF kFarCentre{112, 214};
constexpr double kHalfAngle = 24;

void DrawLayer(Sketch &sketch, double radius, Stroke stroke) {
  sketch.Path(Arc(kFarCentre, radius, 90 + kHalfAngle, 90 - kHalfAngle), stroke, {0.25});
}

void DrawRadialMeasure(Sketch &sketch, double inner, double outer, double side, const QString &name) {
  const double degrees = 90 - side * kHalfAngle;
  sketch.Dimension(Polar(kFarCentre, inner, degrees), Polar(kFarCentre, outer, degrees),
                   Polar({}, 10, degrees - side * 90), name);
}

void DrawLayersOverPart(Sketch &sketch) {
  constexpr double kSurface = 134, kBottom = 150, kTop = 200;
  sketch.Body(Shell(kFarCentre, kSurface, kTop, kHalfAngle), Material::Stock);
  sketch.Body(Shell(kFarCentre, 113, kSurface, kHalfAngle), Material::Part);
  for (int layer = 0; layer < 3; ++layer) DrawLayer(sketch, std::lerp(kBottom, kTop, layer / 3.0), Stroke::Cut);
  DrawRadialMeasure(sketch, kSurface, kTop, 1, "T");
  DrawRadialMeasure(sketch, kSurface, kBottom, -1, "B");
  DrawRadialMeasure(sketch, std::lerp(kBottom, kTop, 1 / 3.0), std::lerp(kBottom, kTop, 2 / 3.0), -1, "dZ");
}

void DrawEngravedLayers(Sketch &sketch) {
  constexpr double kSurface = 184, kRough = 146, kFinish = 126;
  sketch.Body(Shell(kFarCentre, kFinish, kSurface, kHalfAngle), Material::Stock);
  sketch.Body(Shell(kFarCentre, 113, kFinish, kHalfAngle), Material::Part);
  for (const double radius : {(kSurface + kRough) / 2, kRough}) DrawLayer(sketch, radius, Stroke::Cut);
  for (const double radius : {(kRough + kFinish) / 2, kFinish}) DrawLayer(sketch, radius, Stroke::Chosen);
  sketch.Tool(Polar(kFarCentre, (kSurface + kRough) / 2, 90), 22, ToolTip::Vee);
  DrawRadialMeasure(sketch, kRough, kSurface, 1, "Rr");
  DrawRadialMeasure(sketch, kFinish, kRough, 1, "Rf");
}

void DrawLayersFromTheSide(Sketch &sketch) {
  constexpr double kTop = 18, kBottom = 62, kSurface = 76, kEnd = 196;
  sketch.Body(Box(kLeft, kTop, kEnd, kSurface), Material::Stock);
  sketch.Body(Box(kLeft, kSurface, kEnd, 104), Material::Part);
  sketch.Line({kLeft - 4, 104}, {kRight, 104}, Stroke::Guide, {1});
  for (int layer = 1; layer <= 3; ++layer) {
    const double y = std::lerp(kTop, kBottom, layer / 3.0);
    sketch.Line({kLeft + 4, y}, {kEnd - 4, y}, Stroke::Cut, {0.5});
  }
  for (const auto &[y, letter] : {std::pair{kTop, "T"}, {kBottom, "B"}}) {
    sketch.Witness({kEnd + 2, y}, {210, y});
    sketch.Letter({218, y}, letter);
  }
}

void DrawClearanceRadius(Sketch &sketch) {
  constexpr QPointF kCentre{72, 60};
  constexpr double kPart = 26, kStock = 36, kClear = 52;
  sketch.Body(Oval(kCentre, kStock, kStock), Material::Stock);
  sketch.Body(Oval(kCentre, kPart, kPart * 0.72), Material::Part);
  sketch.Path(Oval(kCentre, kClear, kClear), Stroke::Guide);
  QPainterPath way(Polar(kCentre, kPart, 200));
  way.connectPath(Arc(kCentre, kClear, 200, 100));
  way.lineTo(Polar(kCentre, kPart - 4, 100));
  sketch.Path(way, Stroke::Chosen, {0.5, 0.9});
  sketch.Dot(kCentre);
  const auto name = [&](double radius, double degrees, double y, const QString &text) {
    sketch.Witness(Polar(kCentre, radius, degrees), {140, y});
    sketch.Caption({143, y}, text, Qt::AlignLeft, 90);
  };
  name(kClear, 45, 23, tr("Clearance Radius"));
  name(kPart, 0, 60, tr("Part Max R"));
  name(kStock, -45, 85, tr("Stock Max R"));
}

using enum RotaryCut;
constexpr bool kUp = false, kDown = true, kZigZag = false, kZig = true;

}  // namespace

const Singles kRotaryPictures{{390, DrawTable},
                              {428, DrawLayersOverPart},
                              {429, DrawEngravedLayers},
                              {421, DrawLayersFromTheSide},
                              {244, DrawClearanceRadius}};
// clang-format off
const Family<RotaryOptions> kRotaryPassPictures{DrawRotaryPasses, {
    {420, {AcrossAxis, kUp, kZigZag}},   {423, {AcrossAxis, kUp, kZig}},
    {422, {AcrossAxis, kDown, kZigZag}}, {424, {AcrossAxis, kDown, kZig}},
    {430, {AlongAxis, kUp, kZigZag}},    {432, {AlongAxis, kUp, kZig}},
    {431, {AlongAxis, kDown, kZigZag}},  {433, {AlongAxis, kDown, kZig}}}};
// clang-format on
