/*
 * Draws the diagrams of how a tool enters and leaves a pass, and ties them to picture numbers in
 * two tables. Ramps, arcs and angled lines are built by a Lead, which draws the pass first and
 * then works backwards: a call adds the move that comes before the last one and shifts the tip to
 * where that move starts. Coordinates are worked out for an entry, and an exit is mirrored at the
 * moment of drawing. The plain approach and the wall pictures draw straight on the Sketch.
 */
#include "dialogs/pictures/leads.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

enum class End { Entry, Exit };

// Draws the entry of a pass that runs to the right. The exit is its mirror image, run backwards.
class Lead {
 public:
  Lead(Sketch &canvas, End passEnd, QPointF passStart) : sketch(canvas), end(passEnd), tip(passStart) {
    // The surface lies 5 below the pass, which keeps the stroke off its edge. The box spans the
    // full width, so it looks the same for an exit and needs no mirroring.
    sketch.Body(Box(kLeft, tip.y() + 5, kRight, kGround), Material::Part);
    Move(Polyline({tip, {kRight - 4, tip.y()}}), Stroke::Cut);
  }

  // Each puts a move before the one drawn last. This one is turned to the left of it.
  void Line(double length, double turn, const QString &lengthLetter, Stroke stroke = Stroke::Chosen) {
    // Angles grow counter-clockwise as seen, although y grows downwards. From a tip at (140, 96)
    // with back at 180, a length of 88 and a turn of 28 aim at 152 degrees, so the move starts
    // near (62, 55).
    const QPointF from = Polar(tip, length, back - turn);
    sketch.Line(At(tip), At(Polar(tip, length * 0.95, back)), Stroke::Guide);
    sketch.Angle(At(tip), length * 0.72, Turned(back), Turned(back - turn), "A");
    // The guide and the angle above need the old direction. The dimension below needs the new one,
    // because its offset stands at right angles to the move.
    back -= turn;
    sketch.Dimension(At(from), At(tip), Along(Polar({}, 10, back - 90)), lengthLetter);
    Move(Polyline({from, tip}), stroke);
    tip = from;
  }

  // The arc is tangent to a level pass at its lowest point, 270 degrees, and ignores back, so it
  // fits only right before the level pass.
  void Quarter(double radius) {
    const QPointF centre = tip - QPointF(0, radius);
    Move(Arc(centre, radius, 180, 270), Stroke::Chosen);
    sketch.Radius(At(centre), At(Polar(centre, radius - 1, 245)), "R", Along({9, 2}));
    tip = Polar(centre, radius, 180);
    back = 90;
  }

  // Leaves back as it was, so a Line added after it would turn from the older direction.
  void Vertical(double height) {
    const QPointF from = tip - QPointF(0, height);
    sketch.Dimension(At(from), At(tip), Along({-14, 0}), "D");
    Move(Polyline({from, tip}), Stroke::Chosen);
    tip = from;
  }

  // In the corner that the moves leave free.
  void Caption(const QString &text) {
    sketch.Caption(At({kRight, 14}), text, end == End::Entry ? Qt::AlignRight : Qt::AlignLeft, 60);
  }

 private:
  QPointF Along(QPointF vector) const { return end == End::Entry ? vector : QPointF(-vector.x(), vector.y()); }
  QPointF At(QPointF point) const { return end == End::Entry ? point : QPointF(kLeft + kRight, 0) + Along(point); }
  double Turned(double degrees) const { return end == End::Entry ? degrees : 180 - degrees; }

  void Move(const QPainterPath &path, Stroke stroke) {
    const QTransform mirror(-1, 0, 0, 1, kLeft + kRight, 0);
    // Mirroring alone would leave the exit running towards the pass, hence the reversal. A mark at
    // 0.4 of the entry must then sit at 0.6 to stay at the mirrored spot.
    sketch.Path(end == End::Entry ? path : mirror.map(path).toReversed(), stroke, {end == End::Entry ? 0.4 : 0.6});
  }

  Sketch &sketch;
  End end;
  QPointF tip;
  double back = 180;  // the direction from which the tool comes to the tip
};

template <End kEnd, LeadKind kKind>
void DrawSurfaceLead(Sketch &sketch) {
  Lead lead(sketch, kEnd, {140, 96});
  if (kKind == LeadKind::Ramp) {
    lead.Line(88, 28, "L");
  } else {
    lead.Quarter(48);
  }
  // The tool makes this move first on an entry, so it is added last.
  lead.Vertical(34);
  lead.Caption(tr("side view"));
}

template <End kEnd, LeadKind kKind>
void DrawAngledLead(Sketch &sketch) {
  Lead lead(sketch, kEnd, {kKind == LeadKind::Line ? 166.0 : 136.0, 98});
  if (kKind == LeadKind::Line) {
    lead.Line(80, 24, "L");
    lead.Line(56, 36, "L");
  } else {
    lead.Quarter(44);
    // The quarter has set back to 90, so the 28 degrees count from the vertical and the line leans
    // to the right, at 62 degrees.
    lead.Line(48, 28, "L");
  }
  lead.Caption(tr("top view"));
}

void DrawRampAlone(Sketch &sketch) { Lead(sketch, End::Entry, {150, 96}).Line(118, 28, "D"); }
void DrawArcAlone(Sketch &sketch) { Lead(sketch, End::Entry, {130, 96}).Quarter(72); }

void DrawApproach(Sketch &sketch) {
  constexpr QPointF kFrom{120, 38}, kTo{120, 72};
  sketch.Body(Box(kLeft, kTo.y(), kRight, 102), Material::Stock);
  sketch.Body(Box(kLeft, 102, kRight, kGround), Material::Part);
  sketch.Tool(kFrom, 22);
  // The cut carries on from the top of the stock and stops 4 above the part.
  sketch.Line(kTo, {kTo.x(), 98}, Stroke::Cut, {1});
  sketch.Line(kFrom, kTo, Stroke::Chosen, {0.55});
  sketch.Dimension(kFrom, kTo, {-26, 0}, "D");
}

void DrawVerticalWallLeads(Sketch &sketch) {
  constexpr QPointF kStart{70, 88}, kEnd{180, 88}, kUp{0, -44};
  sketch.Body({{kLeft, kGround}, {34, 62}, {206, 62}, {kRight, kGround}}, Material::Part);
  sketch.Tool(kStart + kUp, 20);
  sketch.Line(kStart, kEnd, Stroke::Cut, {0.5});
  sketch.Line(kStart + kUp, kStart, Stroke::Chosen, {0.6});
  sketch.Line(kEnd, kEnd + kUp, Stroke::Chosen, {1});
  sketch.Dimension(kStart + kUp, kStart, {-42, 0}, "D");
  sketch.Caption({kRight, 14}, tr("side view"), Qt::AlignRight, 60);
}

// The pass is closed, so it ends where it began.
void DrawWallLeads(Sketch &sketch, LeadKind kind) {
  if (kind == LeadKind::VerticalApproach) return DrawVerticalWallLeads(sketch);
  constexpr double kRadius = 52;
  constexpr QPointF kJoint{120, 88}, kCentre{kJoint.x(), kJoint.y() - kRadius};
  sketch.Body(Box(kLeft, 98, kRight, kGround), Material::Part);
  sketch.Line({kLeft + 4, kJoint.y()}, {kRight - 4, kJoint.y()}, Stroke::Cut, {0.15, 0.85});
  if (kind == LeadKind::Line) {
    sketch.Path(Polyline({Polar(kJoint, 80, 135), kJoint, Polar(kJoint, 80, 45)}), Stroke::Chosen, {0.25, 0.75});
    sketch.Dimension(Polar(kJoint, 80, 135), kJoint, Polar({}, 12, 45), "L");
  } else {
    // The half circle passes its lowest point, the joint, at 270 degrees, so one path holds both
    // entry and exit, with a mark on either side.
    sketch.Path(Arc(kCentre, kRadius, 180, 360), Stroke::Chosen, {0.2, 0.8});
    sketch.Radius(kCentre, Polar(kCentre, kRadius - 1, 245), "R", {10, 0});
  }
  sketch.Caption({kRight, 14}, tr("top view"), Qt::AlignRight, 60);
}

using enum End;

}  // namespace

const Singles kLeadPictures{{179, DrawApproach},
                            {182, DrawRampAlone},
                            {183, DrawArcAlone},
                            {514, DrawSurfaceLead<Entry, LeadKind::Ramp>},
                            {515, DrawSurfaceLead<Entry, LeadKind::VerticalArc>},
                            {516, DrawSurfaceLead<Exit, LeadKind::Ramp>},
                            {517, DrawSurfaceLead<Exit, LeadKind::VerticalArc>},
                            {593, DrawAngledLead<Entry, LeadKind::Line>},
                            {591, DrawAngledLead<Entry, LeadKind::Arc>},
                            {592, DrawAngledLead<Exit, LeadKind::Line>},
                            {590, DrawAngledLead<Exit, LeadKind::Arc>}};
const Family<LeadKind> kWallLeadPictures{
    DrawWallLeads, {{217, LeadKind::VerticalApproach}, {245, LeadKind::Line}, {215, LeadKind::Arc}}};
