#include "dialogs/pictures/preferences.h"

#include <cmath>

#include "dialogs/pictures/Sketch.h"

namespace {

void DrawChord(Sketch &sketch) {
  constexpr QPointF kCentre{120, 130};
  constexpr double kRadius = 104;
  QPolygonF facets;
  for (const double degrees : {15, 55, 125, 165}) facets << Polar(kCentre, kRadius, degrees);
  sketch.Body(facets, Material::Part);
  sketch.Path(Arc(kCentre, kRadius, 15, 165), Stroke::Curve);
  sketch.Measure(Polar(kCentre, kRadius, 90), (facets[1] + facets[2]) / 2, "t", {9, 1});
}

void DrawHookup(Sketch &sketch) {
  constexpr QPointF kEnd{102, 56}, kStart{138, 56};
  sketch.Path(Rounded({{30, 104}, {30, 56}, kEnd}, 24), Stroke::Curve);
  sketch.Path(Rounded({kStart, {210, 56}, {210, 104}}, 24), Stroke::Curve);
  sketch.Start(kEnd, Stroke::Chosen);
  sketch.Start(kStart, Stroke::Chosen);
  sketch.Dimension(kEnd, kStart, {0, -20}, "d");
}

// A drum, seen a little from above; its near half runs from 0 to 1.
constexpr double kDrumTop = 28, kDrumBottom = 92;

QPointF OnDrum(double share, double height) {
  return {120 - 62 * std::cos(share * M_PI), height + 16 * std::sin(share * M_PI)};
}

QPolygonF DrumRim(double height, int pieces) {
  return Sampled([height](double share) { return OnDrum(2 * share, height); }, pieces);
}

void DrawEdges(Sketch &sketch, bool all) {
  constexpr int kFacets = 8;
  for (int i = 0; all && i < kFacets; ++i) {
    const double share = 1.0 * i / kFacets;
    sketch.Line(OnDrum(share, kDrumTop), OnDrum(share, kDrumBottom), Stroke::Cut);
    sketch.Line(OnDrum(share, kDrumBottom), OnDrum(share + 1.0 / kFacets, kDrumTop), Stroke::CutBehind);
  }
  for (const double height : {kDrumTop, kDrumBottom})
    sketch.Path(Polyline(DrumRim(height, 2 * kFacets)), Stroke::Curve);
  for (const double share : {0, 1}) sketch.Line(OnDrum(share, kDrumTop), OnDrum(share, kDrumBottom), Stroke::Guide);
}

void DrawShading(Sketch &sketch, bool smooth) {
  const int facets = smooth ? 48 : 6;
  for (int i = 0; i < facets; ++i) {
    const double from = 1.0 * i / facets, to = (i + 1.0) / facets;
    sketch.Shade({OnDrum(from, kDrumTop), OnDrum(to, kDrumTop), OnDrum(to, kDrumBottom), OnDrum(from, kDrumBottom)},
                 std::cos(((from + to) / 2 - 0.35) * M_PI * 0.75));
  }
  sketch.Body(DrumRim(kDrumTop, 2 * facets), Material::Part);
}

void DrawProgrammedPoint(Sketch &sketch, bool centre) {
  constexpr double kFloor = 92, kWidth = 52;
  const double height = centre ? kFloor - kWidth / 2 : kFloor;
  sketch.Body(Box(kLeft, kFloor, kRight, kGround), Material::Part);
  sketch.Tool({120, kFloor}, kWidth, ToolTip::Ball);
  sketch.Line({kLeft, height}, {kRight, height}, Stroke::Cut, {0.2, 0.85});
  sketch.Start({120, height}, Stroke::Chosen);
}

}  // namespace

const Singles kTolerancePictures{{kChordPicture, DrawChord}, {kHookupPicture, DrawHookup}};
const Family<bool> kAllEdgesPictures{DrawEdges, {{236, false}, {237, true}}};
const Family<bool> kSmoothShadingPictures{DrawShading, {{229, false}, {157, true}}};
const Family<bool> kToolCentrePictures{DrawProgrammedPoint, {{396, false}, {395, true}}};
