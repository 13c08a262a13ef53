/*
 * Draws how a tool gets down into material or up to it from the air, and how it crosses from one
 * cut to the next. Each Family hands its kind of move to one function, which picks the picture or
 * adjusts it. The move in question is in Stroke::Chosen and the cut that it joins in Stroke::Cut.
 * The vertical, linear and helical entries share the slab and the level of the cut; the ramp along
 * a path is drawn obliquely on a floor instead.
 */
#include "dialogs/pictures/entries.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

constexpr double kLevel = 98, kRampTop = 24;  // of the side views of a ramp

void DrawSlab(Sketch &sketch, double top) {
  // The stock goes on for 4 below the level of the cut, so the entry ends short of the part.
  sketch.Body(Box(kLeft, top, kRight, kLevel + 4), Material::Stock);
  sketch.Body(Box(kLeft, kLevel + 4, kRight, kGround), Material::Part);
}

void DrawRampHeight(Sketch &sketch, QPointF top, QPointF bottom) {
  constexpr double kAt = 38;
  sketch.Witness(top, {kAt - 3, top.y()});
  sketch.Witness(bottom, {kAt - 3, bottom.y()});
  sketch.Measure({kAt, top.y()}, {kAt, bottom.y()}, "H", {-10, 0});
}

void DrawVerticalEntry(Sketch &sketch) {
  constexpr QPointF kFrom{100, 44}, kTo{100, kLevel};
  DrawSlab(sketch, 64);
  sketch.Tool(kFrom, 22);
  sketch.Line(kTo, {216, kLevel}, Stroke::Cut, {0.6});
  sketch.Line(kFrom, kTo, Stroke::Chosen, {0.65});
  for (const QPointF &end : {kFrom, kTo}) sketch.Witness(end, {71, end.y()});
  sketch.Measure({74, kFrom.y()}, {74, kTo.y()}, "D", {-10, 0});
}

void DrawLinearRamp(Sketch &sketch) {
  constexpr double kNear = 62, kFar = 150, kFall = (kLevel - kRampTop) / 3;
  constexpr QPointF kStart{kNear, kRampTop}, kEnd{kFar, kLevel};
  DrawSlab(sketch, 38);
  DrawRampHeight(sketch, kStart, kEnd);
  sketch.Line(kEnd, {216, kLevel}, Stroke::Cut, {0.6});
  // Three legs of equal fall, 74 / 3 or about 24.7 each. An odd number makes the last one run to
  // the right, into the cut.
  sketch.Path(Polyline({kStart, {kFar, kRampTop + kFall}, {kNear, kLevel - kFall}, kEnd}), Stroke::Chosen,
              {0.2, 0.5, 0.86});
  sketch.Witness(kStart, {kNear, 13});
  sketch.Witness({kFar, kRampTop + kFall}, {kFar, 13});
  sketch.Measure({kNear, 16}, {kFar, 16}, "D", {0, -7});
  // Measured at the end, looking back along the last leg: left is 180 degrees, and a fall of 24.7
  // over 88 takes off about 15.7.
  sketch.Angle(kEnd, 62, 180 - std::atan2(kFall, kFar - kNear) * kDegreesPerRadian, 180, "A");
  sketch.Start(kStart, Stroke::Chosen);
}

// Seen square on, so that its slope is true where it crosses the axis.
void DrawHelixRamp(Sketch &sketch) {
  constexpr double kAxis = 108, kRadius = 42, kTurns = 2.25, kFall = (kLevel - kRampTop) / kTurns;
  // Counts turns back from the end of the ramp, so that 0 is on the axis at the level of the cut.
  // With 2.25 turns left the sine is 1, which puts the start at the far left, (66, 24).
  const auto at = [&](double turnsLeft) {
    return QPointF(kAxis - kRadius * std::sin(kTwoPi * turnsLeft), kLevel - kFall * turnsLeft);
  };
  const auto piece = [&](double from, double to) {
    constexpr int kPieces = 24;
    QPolygonF points;
    for (int i = 0; i <= kPieces; ++i) points << at(std::lerp(from, to, static_cast<double>(i) / kPieces));
    return Polyline(points);
  };
  DrawSlab(sketch, 38);
  sketch.Tint(Polyline(Box(kAxis - kRadius, kRampTop, kAxis + kRadius, kLevel)), Stroke::Chosen);
  DrawRampHeight(sketch, at(kTurns), at(0));
  sketch.Line({kAxis, 12}, at(0), Stroke::Guide);
  sketch.Line(at(0), {216, kLevel}, Stroke::Cut, {0.7});
  // One turn unrolled is 2 * pi * 42, about 264 long, and falls about 32.9, which gives some 7.1
  // degrees. It is negative because the line goes down to the right.
  const double slope = -std::atan2(kFall, kTwoPi * kRadius) * kDegreesPerRadian;
  for (const double degrees : {0.0, slope}) sketch.Witness(at(1), Polar(at(1), 96, degrees));
  sketch.Angle(at(1), 90, slope, 0, "A");
  // Pieces change at the far left and right, where the helix passes from front to back. The front
  // ones cross the axis at whole turns, the back ones at half turns, and the back is drawn first
  // so that the front lies over it.
  for (const double from : {1.75, 0.75}) sketch.Path(piece(from, from - 0.5), Stroke::ChosenBehind);
  for (const double from : {2.25, 1.25}) sketch.Path(piece(from, from - 0.5), Stroke::Chosen, {0.3});
  sketch.Path(piece(0.25, 0), Stroke::Chosen);
  sketch.Witness({kAxis + kRadius, 13}, {kAxis + kRadius, kRampTop});
  sketch.Measure({kAxis, 16}, {kAxis + kRadius, 16}, "R", {0, -7});
  sketch.Start(at(kTurns), Stroke::Chosen);
}

// A view from the front, above and right: y leads into the picture.
QPointF Oblique(const Vec3 &point) { return {point.x + 0.5 * point.y, kLevel + 2 - 0.42 * point.y - point.z}; }

QPainterPath OnFloor(const QPainterPath &plan) {
  const QPointF origin = Oblique({}), depth = Oblique({0, 1, 0}) - origin;
  // Without height Oblique is linear, so a single transform can map a whole plan. The plan's y
  // leads into the picture: (40, 84) lands at about (82, 64.7).
  return QTransform(1, 0, depth.x(), depth.y(), origin.x(), origin.y()).map(plan);
}

void DrawFloor(Sketch &sketch) { sketch.Body(OnFloor(Polyline(Box(kLeft + 6, -20, 176, 104))), Material::Stock); }

void DrawPathRamp(Sketch &sketch) {
  constexpr double kHeight = 52;
  constexpr int kPieces = 60;
  const QPainterPath under = OnFloor(Rounded({{96, 84}, {40, 84}, {40, 0}, {136, 0}}, 24));
  QPolygonF ramp, shadow;
  for (int i = 0; i <= kPieces; ++i) {
    const double done = static_cast<double>(i) / kPieces;
    // Goes by length, since percent does not advance evenly along curves, and the ramp has to fall
    // evenly. The shadow is filled from the front and so runs backwards; ramp and shadow together
    // then go once round the curtain.
    shadow.prepend(under.pointAtPercent(under.percentAtLength(done * under.length())));
    ramp << shadow.first() - QPointF(0, kHeight * (1 - done));
  }
  DrawFloor(sketch);
  sketch.Path(OnFloor(RoundedBox({40, 0, 120, 84}, 24)), Stroke::Cut);
  sketch.Arrow(Oblique({160, 46, 0}), Oblique({0, 1, 0}) - Oblique({}), Stroke::Cut);
  QPainterPath curtain = Polyline(ramp + shadow);
  // The curtain overlaps itself where the path bends, and the default odd-even rule would leave
  // holes there.
  curtain.setFillRule(Qt::WindingFill);
  sketch.Tint(curtain, Stroke::Chosen);
  sketch.Path(Polyline(ramp), Stroke::Chosen, {0.15, 0.5, 0.88});
  for (const QPointF &end : {ramp.first(), shadow.last()}) sketch.Witness(end, end + QPointF(17, 0));
  sketch.Measure(ramp.first() + QPointF(14, 0), shadow.last() + QPointF(14, 0), "H", {10, 0});
  // Ten pieces back is still on the straight stretch at the front, so this is the slope as drawn.
  sketch.Angle(ramp.last(), 56, QLineF(ramp.last(), ramp[kPieces - 10]).angle(), 180, "A");
  sketch.Start(ramp.first(), Stroke::Chosen);
}

void DrawMaterialEntry(Sketch &sketch, MaterialEntry kind) {
  switch (kind) {
    case MaterialEntry::PathRamp: return DrawPathRamp(sketch);
    case MaterialEntry::LinearRamp: return DrawLinearRamp(sketch);
    case MaterialEntry::HelixRamp: return DrawHelixRamp(sketch);
    // Takes Vertical, and also any kind without a picture of its own.
    default: return DrawVerticalEntry(sketch);
  }
}

void DrawAirEntry(Sketch &sketch, AirEntry kind) {
  constexpr double kEdge = 128, kCut = 84;
  // Half the tool's width of 22 before the edge, so that its side just touches the stock.
  constexpr QPointF kPassStart{kEdge - 11, kCut};
  sketch.Body(Box(kEdge, 56, kRight, kGround), Material::Stock);
  sketch.Body(Box(160, 96, kRight, kGround), Material::Part);
  const QPointF from = kind == AirEntry::Vertical ? QPointF(kPassStart.x(), 40) : QPointF(44, kCut);
  sketch.Tool(from, 22);
  sketch.Line(kPassStart, {216, kCut}, Stroke::Cut, {0.6});
  sketch.Line(from, kPassStart, Stroke::Chosen, {0.6});
  const QPointF aside = kind == AirEntry::Vertical ? QPointF(-26, 0) : QPointF(0, 14);
  for (const QPointF &end : {from, kPassStart}) sketch.Witness(end, end + 1.15 * aside);
  // Scales the shift to a length of 10 for the label. The Manhattan length serves because one
  // coordinate is zero: (-26, 0) becomes (-10, 0).
  sketch.Measure(from + aside, kPassStart + aside, "D", aside * 10 / aside.manhattanLength());
}

void DrawTransfer(Sketch &sketch, LinkMode kind) {
  constexpr double kPlane = 20, kWallTop = 66, kFloor = 100, kCut = 96, kUp = 80, kDown = 160;
  // Skimming passes 20 above the wall, at 46; other modes go up to the clearance plane.
  const double height = kind == LinkMode::Skim ? kWallTop - 20 : kPlane;
  sketch.Body({{kLeft, kGround},
               {kLeft, kFloor},
               {96, kFloor},
               {96, kWallTop},
               {144, kWallTop},
               {144, kFloor},
               {kRight, kFloor},
               {kRight, kGround}},
              Material::Part);
  sketch.Line({kLeft, kPlane}, {kRight, kPlane}, Stroke::Guide);
  sketch.Caption({kRight, kPlane - 8}, tr("Clearance Plane"), Qt::AlignRight, kRight - kLeft);
  sketch.Line({24, kCut}, {kUp, kCut}, Stroke::Cut, {0.5});
  sketch.Line({kDown, kCut}, {216, kCut}, Stroke::Cut, {0.5});
  const QPolygonF way{{kUp, kCut}, {kUp, height}, {kDown, height}, {kDown, kCut}};
  sketch.Path(Polyline(way), Stroke::Chosen, {0.16, 0.44, 0.84});
  if (kind == LinkMode::Skim) sketch.Measure({128, height + 1}, {128, kWallTop}, "C", {9, 0});
}

}  // namespace

const Family<MaterialEntry> kMaterialEntryPictures{DrawMaterialEntry,
                                                   {{221, MaterialEntry::Vertical},
                                                    {220, MaterialEntry::PathRamp},
                                                    {317, MaterialEntry::LinearRamp},
                                                    {318, MaterialEntry::HelixRamp}}};
const Family<AirEntry> kAirEntryPictures{DrawAirEntry, {{224, AirEntry::Vertical}, {223, AirEntry::Extension}}};
const Family<LinkMode> kTransferPictures{DrawTransfer, {{180, LinkMode::ClearancePlane}, {181, LinkMode::Skim}}};
