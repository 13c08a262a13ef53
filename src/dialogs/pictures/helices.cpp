/*
 * Draws round holes cleared along helices, threads milled with their steps and leads, and the
 * chords that stand in for an arc. Helix turns a count of turns into a point of the picture and
 * draws its front and back halves separately, so that a function can put a body between the two.
 * The sign of the turns carries the sense of rotation: growing turns run counter-clockwise seen
 * from above. The tables and ThreadLeadPicture tie all this to picture numbers.
 */
#include "dialogs/pictures/helices.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

constexpr double kSlant = 0.25;  // what a level circle keeps of its depth, seen from the front and above

// Angles count counter-clockwise from above, in turns; the back is at a quarter.
QPointF OnLevel(QPointF centre, double radius, double turns) {
  // Turn 0 is at the right. A circle of radius 44 is 88 wide but only 22 high.
  return centre + radius * QPointF(std::cos(kTwoPi * turns), -kSlant * std::sin(kTwoPi * turns));
}

// As the tool runs it.
struct Helix {
  double axis, radius, fromY, toY, fromTurns, toTurns;

  QPointF At(double turns) const {
    // The height follows the share of turns done, so fromTurns and toTurns must differ, even for a
    // level ring.
    return OnLevel({axis, std::lerp(fromY, toY, (turns - fromTurns) / (toTurns - fromTurns))}, radius, turns);
  }
  Helix Backwards() const { return {axis, radius, toY, fromY, toTurns, fromTurns}; }

  // The half turns at the front, with an arrow each, or those at the back.
  void Draw(Sketch &sketch, bool front, Stroke stroke) const {
    const auto [low, high] = std::minmax(fromTurns, toTurns);
    // Front halves run from .5 to the next whole turn, back halves from a whole turn to .5.
    // Starting at or near the whole turn below the lower end catches a half that begins before the
    // helix does; the next line clips it.
    for (double start = std::floor(low) + (front ? 0.5 : 0); start < high; ++start) {
      const double from = std::max(start, low), to = std::min(start + 0.5, high);
      // A half can lie wholly before the start: from turn 0.7, the back half 0 to 0.5 would come
      // out reversed.
      if (to <= from) continue;
      const QPolygonF half = Sampled([&](double t) { return At(std::lerp(from, to, t)); }, 24);
      // The loop counts upwards, so a helix with falling turns is reversed to keep the arrow in
      // the tool's direction.
      const QPainterPath path = Polyline(fromTurns < toTurns ? half : Reversed(half));
      if (front && to - from > 0.3) {
        sketch.Path(path, stroke, {0.5});
      } else {
        sketch.Path(path, stroke);
      }
    }
  }
};

void DrawHoleSection(Sketch &sketch, double axis, double radius, double top, double bottom) {
  sketch.Body({{axis - radius - 16, top},
               {axis - radius, top},
               {axis - radius, bottom},
               {axis + radius, bottom},
               {axis + radius, top},
               {axis + radius + 16, top},
               {axis + radius + 16, kGround},
               {axis - radius - 16, kGround}},
              Material::Part);
}

// A climb cut runs counter-clockwise in a hole.
void DrawHolePocket(Sketch &sketch, bool climbs) {
  constexpr double kAxis = 124, kRadius = 70, kTop = 28, kLevel = 86, kBottom = 105, kInner = 22, kStep = 20;
  const double sense = climbs ? 1 : -1;
  const Helix helix{kAxis, kInner, kTop + 4, kLevel, 0, 3 * sense};
  DrawHoleSection(sketch, kAxis, kRadius, kTop, kBottom);
  // Starts where the helix ends, at radius 22 on the level of the cut, because three whole turns
  // bring that back to the right-hand side. Two more turns widen it by 20 each, to 62.
  const auto spiral = [&](double t) { return OnLevel({kAxis, kLevel}, kInner + 2 * kStep * t, 2 * sense * t); };
  sketch.Path(Polyline(Sampled(spiral, 160)), Stroke::Cut, {climbs ? 0.28 : 0.08, climbs ? 0.83 : 0.52});
  helix.Draw(sketch, false, Stroke::ChosenBehind);
  helix.Draw(sketch, true, Stroke::Chosen);
  sketch.Start(helix.At(0), Stroke::Chosen);
  sketch.Dimension({kAxis - kRadius, kTop}, {kAxis + kRadius, kTop}, {0, -9}, "D");
  sketch.Dimension({kAxis - kRadius - 16, kTop}, {kAxis - kRadius - 16, kBottom}, {-8, 0}, "H");
  // Half the spiral is one turn, so both ends are at the right and exactly one step apart, at
  // radius 42 and 62.
  sketch.Dimension(spiral(0.5), spiral(1), {0, -18}, "S");
}

void DrawHoleLevels(Sketch &sketch) {
  constexpr double kAxis = 108, kRadius = 66, kTop = 18, kStep = 25;
  DrawHoleSection(sketch, kAxis, kRadius, kTop, 106);
  for (int level = 1; level <= 3; ++level) {
    const Helix ring{kAxis, kRadius - 22, kTop + level * kStep, kTop + level * kStep, 0, 1};
    ring.Draw(sketch, false, Stroke::CutBehind);
    ring.Draw(sketch, true, Stroke::Cut);
  }
  sketch.Dimension({kAxis + kRadius - 22, kTop + kStep}, {kAxis + kRadius - 22, kTop + 2 * kStep}, {48, 0}, "dZ");
}

void DrawHelixEntry(Sketch &sketch) {
  constexpr double kAxis = 120, kRadius = 44, kStart = 32, kTop = 48, kPitch = 26;
  // Starts 16 above the stock and falls 26 a turn, from 32 to 97.
  constexpr Helix kHelix{kAxis, kRadius, kStart, kStart + 2.5 * kPitch, 0, 2.5};
  sketch.Body(Box(34, kTop, 206, kGround), Material::Stock);
  kHelix.Draw(sketch, false, Stroke::ChosenBehind);
  kHelix.Draw(sketch, true, Stroke::Chosen);
  sketch.Dot({kAxis, kTop});
  sketch.Start(kHelix.At(0), Stroke::Chosen);
  sketch.Dimension({kAxis - kRadius, kStart}, {kAxis + kRadius, kStart}, {0, -14}, "d");
  sketch.Dimension(kHelix.At(0), {kAxis + kRadius, kTop}, {22, 0}, "D");
  sketch.Dimension(kHelix.At(0.5), kHelix.At(1.5), {-16, 0}, "H");
  // The nearest point of the circle, where the line runs to the right and downwards.
  const QPointF foot = kHelix.At(1.75);
  for (const double degrees : {0, -11}) sketch.Witness(foot, Polar(foot, 72, degrees));
  sketch.Angle(foot, 66, -11, 0, "A");
}

void DrawChordTolerance(Sketch &sketch) {
  constexpr QPointF kCentre{120, 128};
  constexpr double kRadius = 104;
  QPainterPath wall = Arc(kCentre, kRadius, 20, 160);
  // Joins the end of the inner arc to the start of the outer one, which runs back, so the two
  // enclose a band 8 thick.
  wall.connectPath(Arc(kCentre, kRadius + 8, 160, 20));
  sketch.Body(wall, Material::Part);
  QPolygonF chords;
  for (const double degrees : {20, 55, 125, 160}) chords << Polar(kCentre, kRadius, degrees);
  sketch.Path(Polyline(chords), Stroke::Cut, {0.13, 0.37, 0.87});
  for (const QPointF &point : chords) sketch.Dot(point);
  // The middle chord spans 70 degrees, twice the outer ones, so the gap is widest here: 104 * (1 -
  // cos 35°), about 18.8.
  sketch.Measure(Polar(kCentre, kRadius, 90), {kCentre.x(), chords[1].y()}, "t", {-8, 0});
}

// The flank of a thread in section, downwards; its teeth point to the right when `depth` is positive.
QPolygonF Teeth(double x, double depth, double top, double bottom, double pitch) {
  QPolygonF teeth;
  // The 0.01 keeps the last point from being lost to rounding. From 28 to 108 with pitch 80 there
  // are three points, which make a single tooth.
  for (int half = 0; top + half * pitch / 2 <= bottom + 0.01; ++half)
    teeth << QPointF(x + half % 2 * depth, top + half * pitch / 2);
  return teeth;
}

// A right-hand thread goes down clockwise. A climb cut runs counter-clockwise in a hole, clockwise round a pin.
void DrawThread(Sketch &sketch, ThreadOptions options) {
  constexpr double kAxis = 126, kRadius = 52, kTop = 27, kPitch = 24, kBottom = kTop + 3 * kPitch, kStart = 1.0 / 6;
  const bool internal = options.type == ThreadType::Internal, downIsClockwise = options.hand == ThreadHand::Right;
  const Helix down{kAxis, kRadius, kTop, kBottom, kStart, kStart + (downIsClockwise ? -3 : 3)};
  // In a hole a climb cut is counter-clockwise, round a pin clockwise, hence the comparison. If
  // that is also how the thread goes down, the tool starts at the top; if not, the same helix is
  // run from the bottom up. A right-hand internal thread cut by climbing runs upwards.
  const bool runsClockwise = internal != options.climbs;
  const Helix helix = runsClockwise == downIsClockwise ? down : down.Backwards();
  const auto flank = [&](double x, double depth) { return Teeth(kAxis + x, depth, kTop, kBottom, kPitch / 2); };
  // The back goes under the body and the front over it, or the helix would not seem to wind round
  // a pin.
  helix.Draw(sketch, false, Stroke::CutBehind);
  if (internal) {
    for (const double side : {-1, 1}) {
      sketch.Body(flank(side * 60, side * 6) + QPolygonF{{kAxis + side * 84, kBottom}, {kAxis + side * 84, kTop}},
                  Material::Part);
    }
  } else {
    sketch.Body(flank(-38, -6) + QPolygonF{{kAxis - 38, kGround}, {kAxis + 38, kGround}} + Reversed(flank(38, 6)),
                Material::Part);
    sketch.Body(Oval({kAxis, kTop}, 38, 38 * kSlant), Material::Part);
  }
  helix.Draw(sketch, true, Stroke::Cut);
  sketch.Start(helix.At(helix.fromTurns), Stroke::Cut);
  for (const double turns : {0.0, kStart}) sketch.Witness({kAxis, kTop}, OnLevel({kAxis, kTop}, kRadius + 4, turns));
  sketch.Path(Polyline(Sampled([&](double t) { return OnLevel({kAxis, kTop}, kRadius, kStart * t); })), Stroke::Chosen);
  sketch.Letter({kAxis + kRadius + 4, kTop - 13}, "A");
  const double left = kAxis - (internal ? 84 : 44);
  // The shift puts the dimension at x = 32 for both types, from 42 in a hole and from 82 at a pin.
  sketch.Dimension({left, kTop}, {left, kBottom}, {32 - left, 0}, "L");
}

void DrawThreadSteps(Sketch &sketch) {
  constexpr double kCrest = 110, kRoot = 176, kTop = 28, kBottom = 108;
  sketch.Body(Box(kCrest, kTop, kRoot, kBottom), Material::Stock);
  sketch.Body(Teeth(kCrest, kRoot - kCrest, kTop, kBottom, 80) + QPolygonF{{kRight, kBottom}, {kRight, kTop}},
              Material::Part);
  for (int step = 1; step <= 3; ++step) {
    // Width and height grow together, so each step keeps the angle of the flanks; the third, 66
    // deep and 40 to each side, fills the tooth.
    const double reach = (kRoot - kCrest) * step / 3, half = 40 * step / 3.0, middle = (kTop + kBottom) / 2;
    sketch.Path(Polyline({{kCrest, middle - half}, {kCrest + reach, middle}, {kCrest, middle + half}}),
                step == 3 ? Stroke::Chosen : Stroke::Cut);
    sketch.Badge({kCrest + reach - 17, middle}, step);
  }
  sketch.Body({{30, kSky}, {62, kSky}, {62, 54}, {86, 68}, {62, 82}, {62, 90}, {30, 90}}, Material::Steel);
  sketch.Dimension({kCrest, kTop}, {kRoot, kTop}, {0, -8}, "W");
}

// The upper half of the leads, from the pass outwards; the lower one is its mirror image. In a hole the line points to
// the axis, round a pin it goes on in the way that the tool runs.
void DrawThreadLeads(Sketch &sketch, ThreadLeadOptions options) {
  const bool internal = options.type == ThreadType::Internal;
  // The pass keeps 8 from the wall in both cases: radius 40 in a hole of 48, 38 round a pin of 30.
  const QPointF axis{internal ? 120.0 : 104.0, 60}, joint = axis + QPointF(internal ? 40 : 38, 0);
  if (internal) sketch.Body(RoundedBox({QPointF(kLeft, kSky), QPointF(kRight, kGround)}, 2), Material::Part);
  sketch.Body(internal ? Oval(axis, 48, 48) : Oval(axis, 30, 30), internal ? Material::Gone : Material::Part);
  sketch.Path(Arc(axis, joint.x() - axis.x(), internal ? 0 : 360, internal ? 360 : 0), Stroke::Cut, {0.3, 0.7});
  sketch.Dot(axis);
  // Begins at the joint, so that a line without an arc before it starts from there.
  QPainterPath lead(joint);
  if (options.radial)
    lead = internal ? Arc(joint - QPointF(22, 0), 22, 0, 90) : Arc(joint + QPointF(42, 0), 42, 180, 90);
  const QPointF inHole = options.radial ? QPointF(0, 19) : QPointF(-34, -3),
                roundPin = options.radial ? QPointF(46, 0) : QPointF(0, -48);
  if (options.linear) lead.lineTo(lead.currentPosition() + (internal ? inHole : roundPin));
  if (!options.linear && !options.radial) return sketch.Start(joint, Stroke::Chosen);
  const QPainterPath lower = QTransform(1, 0, 0, -1, 0, 2 * axis.y()).map(lead);
  // At the joint, on the right, the pass runs upwards in a hole and downwards round a pin. The
  // tool therefore comes in from below in a hole and from above at a pin. Leads are built
  // outwards, so the one coming in is reversed.
  const QPainterPath in = (internal ? lower : lead).toReversed(), out = internal ? lead : lower;
  sketch.Path(out, Stroke::ChosenBehind, {0.6});
  sketch.Path(in, Stroke::Chosen, {0.6});
  sketch.Start(in.pointAtPercent(0), Stroke::Chosen);
  if (!internal) sketch.Caption({kLeft, 14}, tr("top view"), Qt::AlignLeft, 50);
}

using enum ThreadType;
using enum ThreadHand;
constexpr bool kClimb = true, kConventional = false;

}  // namespace

const Singles kHelixPictures{
    {316, DrawHoleLevels}, {499, DrawHelixEntry}, {457, DrawChordTolerance}, {487, DrawThreadSteps}};
const Family<bool> kHolePocketPictures{DrawHolePocket, {{500, kClimb}, {501, kConventional}}};
// clang-format off
const Family<ThreadOptions> kThreadPictures{DrawThread, {
    {460, {Internal, Right, kConventional}}, {461, {Internal, Right, kClimb}},
    {462, {Internal, Left, kConventional}},  {463, {Internal, Left, kClimb}},
    {464, {External, Right, kConventional}}, {466, {External, Right, kClimb}},
    {467, {External, Left, kConventional}},  {486, {External, Left, kClimb}}}};
const Family<ThreadLeadOptions> kThreadLeadPictures{DrawThreadLeads, {
    {526, {Internal, true, false}}, {527, {Internal, false, true}}, {528, {Internal, true, true}},
    {529, {External, true, false}}, {530, {External, false, true}}, {531, {External, true, true}},
    {532, {Internal, false, false}}}};
// clang-format on

int ThreadLeadPicture(ThreadLeadOptions options) {
  // The table holds the picture without leads only under Internal, so an external thread without
  // leads takes 532 as well.
  if (!options.linear && !options.radial) options.type = Internal;
  return kThreadLeadPictures.NumberOf(options);
}
