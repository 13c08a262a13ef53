/*
 * Draws a tool type from made-up sample measures, either as a small icon or as a widget with its
 * measures named. Sample gives the measures, SilhouetteOf turns them into the left half of an
 * outline, and DrawCutter mirrors, fills and strokes it. The widget then lets Callouts add the
 * holder and one caption per field, placed from the same sample and silhouette so that lines meet
 * the drawn edges. Silhouettes have the tip at the origin and y down, while heights passed between
 * the functions count upward from the tip.
 */
#include "dialogs/setup/tools/ToolPicture.h"

#include <QWidget>

#include "cfiles/toolpath/tools/ToolOutline.h"
#include "classlib/Language.h"
#include "classlib/look/Look.h"
#include "dialogs/pictures/Sketch.h"

namespace {

using V = ToolValues;
using Shape = MillToolShape;
using Drill = DrillToolKind;

constexpr QSizeF kCanvas{240, 262};
// Above the tip, 146 of tool and 44 of holder end at y = 34, which leaves room for the holder's
// width line; the 38 below the tip take the names under the tool.
constexpr QPointF kTip{120, 224};
// The dimension lines stand 48 to either side of the axis. Captions start 4 further out and are 64
// wide, so they end at x = 4 and x = 236, inside the canvas.
constexpr double kLeftLine = 72, kRightLine = 168, kRoom = 64;
constexpr QColor kFluteColor{0xF0, 0xC9, 0x75}, kSteelColor{0xB4, 0xBF, 0xCC}, kEdgeColor{0x56, 0x61, 0x6E};

// In units of the canvas.
ToolValues Sample(const ToolType &type) {
  ToolValues sample{.holderDiameter = 72,
                    .holderLength = 44,
                    .toolLength = 146,
                    .fluteLength = 88,
                    .diameter = 46,
                    .cornerRadius = 12,
                    .taperAngle = 10,
                    .shankDiameter = 26,
                    .threadPitch = 11,
                    .tipAngle = 110,
                    .tipDiameter = 18,
                    .tipLength = 26};
  if (type.Is(Shape::TaperFlat)) {
    std::tie(sample.diameter, sample.cornerRadius, sample.taperAngle) = std::tuple(20, 6, 18);
  }
  if (type.Is(Shape::Face)) std::tie(sample.diameter, sample.fluteLength) = std::pair(80, 34);
  if (type.Is(Shape::Lollipop)) std::tie(sample.diameter, sample.fluteLength) = std::pair(60, 57);
  // Half the diameter, which makes a ball. At the flute length of 57, that is 27 above its centre,
  // the ball's radius is sqrt(900 - 729), about 13, and so meets the shank of diameter 26.
  if (type.Is(Shape::Lollipop)) sample.cornerRadius = 30;
  if (type.Is(Shape::Dovetail) || type.Is(Drill::Bore) || type.Is(Drill::ReverseBore)) {
    std::tie(sample.diameter, sample.fluteLength) = std::pair(72, 50);
    std::tie(sample.taperAngle, sample.cornerRadius) = std::pair(27, 5);
  }
  // Twice the largest radius of SampleProfile, 20 + 13 = 33. Change the two together.
  if (type.Is(Shape::UserDefined)) sample.diameter = 66;
  if (type.Is(Drill::CenterDrill)) sample.taperAngle = 30;
  return sample;
}

// An ogee.
Owned<Trace> SampleProfile() {
  constexpr int kPieces = 16;
  Owned<Trace> profile = ring_Create<TracePoint>();
  ring_Append(*profile, TracePoint{});
  // Both ends are included, which gives 17 points: radius 7 at height 0, 20 at height 28 and 33 at
  // height 56. The point before them lies on the axis and closes the bottom.
  for (int i = 0; i <= kPieces; ++i) {
    const double share = static_cast<double>(i) / kPieces;
    ring_Append(*profile, TracePoint{.position = {20 - 13 * std::cos(share * kPi), 56 * share, 0}});
  }
  return profile;
}

// About the tip, y down.
struct Silhouette {
  QPolygonF left;  // from the top down
  // A height, so positive, unlike the y values in `left`. It stays 0 when no outline point is
  // marked as the flute top.
  double fluteTop = 0;

  QPainterPath Whole() const {
    // Down the left side, then up the mirrored right side. Reversing the points keeps the path
    // from crossing itself.
    QPainterPath path = Polyline(left + QTransform::fromScale(-1, 1).map(Reversed(left)));
    path.closeSubpath();
    return path;
  }

  // Finds the stretch of the left side that spans the height and interpolates on it: between (-13,
  // -90) and (-23, -80), height 85 gives 18. At a step the part below it counts. Heights that no
  // stretch spans give 0, the axis.
  double RadiusAt(double height) const {
    for (qsizetype i = 1; i < left.size(); ++i) {
      const QPointF above = left[i - 1], below = left[i];
      // Level stretches are skipped here too, so the division below never has a zero divisor.
      if (below.y() <= -height || above.y() > -height) continue;
      return -std::lerp(above.x(), below.x(), (-height - above.y()) / (below.y() - above.y()));
    }
    return 0;
  }
};

bool IsThreaded(const ToolType &type) { return type.Has(&V::threadPitch); }

Silhouette ThreadedSilhouette(const ToolValues &sample) {
  // For the sample, the crest is at 46 / 2 = 23 and the root at 23 - 6.6 = 16.4.
  const double crest = sample.diameter / 2, root = crest - sample.threadPitch * 0.6;
  Silhouette shape{{{0, -sample.toolLength}, {-root, -sample.toolLength}}, sample.fluteLength};
  // Each pass adds one tooth: a root point and, half a pitch lower, a crest. With 88 of flute and
  // a pitch of 11 that makes eight teeth, with crests at heights 82.5, 71.5 and so on down to 5.5.
  // Pitch relies on these heights.
  for (double height = sample.fluteLength; height > 0; height -= sample.threadPitch) {
    shape.left << QPointF(-root, -height) << QPointF(-crest, sample.threadPitch / 2 - height);
  }
  shape.left << QPointF(-root, 0) << QPointF();
  return shape;
}

Silhouette SilhouetteOf(const ToolType &type) {
  if (IsThreaded(type)) return ThreadedSilhouette(Sample(type));
  Owned<ToolEntry> tool;
  Silhouette shape;
  // If the tool can't be built the silhouette stays empty.
  if (CreateTool(type, Sample(type), SampleProfile().get(), tool) != Status::Ok) return shape;
  for (const TracePoint &point : tool->mill ? *tool->mill->outline : *tool->drill->profile) {
    // The points are taken as they come, with only the height turned over. RadiusAt and Whole need
    // them to run from the top down at negative x.
    shape.left << QPointF(point.position.x, -point.position.z);
    if (point.flags & kPointFluteTop) shape.fluteTop = point.position.z;
  }
  return shape;
}

// Straight in reamers and taps; else they wind.
void DrawFlutes(const ToolType &type, double top, const QPen &pen, double spacing, QPainter &painter) {
  // Just beyond the radius of 40 of the widest sample diameter, so that the clip path ends the
  // curves at the tool's edge.
  constexpr double kReach = 42;
  if (type.Is(Drill::Reamer) || type.Is(Drill::Tap)) {
    for (const double x : {-7.0, 7.0}) painter.strokePath(Polyline({{x, 0}, {x, -top}}), pen);
    return;
  }
  if (IsThreaded(type)) return;
  // Each edge climbs 40 from left to right. Starting one spacing below the tip lets the right end
  // of the first curve still cross the lowest part of the tool.
  for (double y = spacing; y > -top; y -= spacing) {
    QPainterPath edge({-kReach, y + 6});
    edge.cubicTo(0, y + 6, 0, y - 34, kReach, y - 34);
    painter.strokePath(edge, pen);
  }
}

void DrawCutter(const ToolType &type, const Silhouette &shape, double lineWidth, QPainter &painter) {
  const QPainterPath whole = shape.Whole();
  const QPen pen(kEdgeColor, lineWidth, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin);
  QPainterPath flutes;
  flutes.addRect(-kCanvas.width() / 2, -shape.fluteTop, kCanvas.width(), shape.fluteTop);
  flutes &= whole;
  painter.fillPath(whole, kSteelColor);
  painter.fillPath(flutes, type.IsMill() ? kFluteColor : kPressedColor);
  // The clip holds for the flutes only. Were it still set for the last stroke, the outer half of
  // the outline would be cut off.
  painter.save();
  painter.setClipPath(flutes, Qt::IntersectClip);
  DrawFlutes(type, shape.fluteTop, QPen(kEdgeColor, lineWidth * 0.6), 24 + 3 * lineWidth, painter);
  painter.restore();
  painter.strokePath(whole, pen);
}

// Writes the names of the measures beside the tool.
class Callouts {
 public:
  // Type and silhouette are kept by reference, so both must outlive the callouts.
  Callouts(const ToolType &toolType, const Silhouette &silhouette, QPainter &painter)
      : type(toolType), sample(Sample(type)), shape(silhouette), sketch(painter) {}

  void DrawHolder() {
    const double radius = sample.holderDiameter / 2, bottom = sample.toolLength, top = bottom + sample.holderLength;
    // The left side of the holder, with a groove 5 deep that runs from 12 to 22 below its top. It
    // stands on the top end of the tool.
    const Silhouette holder{{{0, -top},
                             {-radius, -top},
                             {-radius, 12 - top},
                             {5 - radius, 15 - top},
                             {5 - radius, 19 - top},
                             {-radius, 22 - top},
                             {-radius, -bottom},
                             {0, -bottom}}};
    sketch.Body(holder.Whole().translated(kTip), Material::Steel);
  }

  void Name(const ToolField &field) {
    const ToolMeasure measure = field.measure;
    const QString name = tr(field.label);
    const double holderTop = sample.toolLength + sample.holderLength, corner = sample.cornerRadius;
    // With a pilot the space under the tip belongs to the tip diameter, so the main diameter is
    // named across the shank instead.
    const bool hasPilot = type.Has(&V::tipDiameter);
    if (measure == &V::holderDiameter) Width(sample.holderDiameter, holderTop, -9, name);
    if (measure == &V::holderLength) Height(sample.toolLength, holderTop, kRightLine, 0.5, name);
    if (measure == &V::toolLength) Height(0, sample.toolLength, kRightLine, 0.72, name);
    if (measure == &V::fluteLength) Height(0, shape.fluteTop, kLeftLine, hasPilot ? 0.7 : 0.5, name);
    if (measure == &V::diameter && !hasPilot) Width(sample.diameter, WidestHeight(), WidestHeight() + 14, name);
    if (measure == &V::shankDiameter || (measure == &V::diameter && hasPilot)) AcrossShank(name);
    if (measure == &V::tipDiameter) Width(sample.tipDiameter, 6, 20, name);
    if (measure == &V::tipLength) Height(0, sample.tipLength, kLeftLine + 18, 0.5, name);
    if (measure == &V::cornerRadius) Leader(corner * 0.3, -16, name);
    if (measure == &V::tipAngle) Leader(3, -16, name);
    if (measure == &V::taperAngle)
      Taper(hasPilot ? sample.tipLength + 20 : shape.fluteTop * (type.Is(Shape::Dovetail) ? 0.5 : 0.75), name);
    if (measure == &V::threadPitch) Pitch(name);
  }

 private:
  static QPointF At(double radius, double height) { return kTip + QPointF(radius, -height); }

  // The height at which the tool is taken to have its full diameter, where the witness lines of
  // the diameter start.
  double WidestHeight() const {
    if (type.Is(Shape::UserDefined) || type.Is(Drill::ReverseBore)) return shape.fluteTop;
    return type.Is(Shape::Ball) || type.Is(Shape::Lollipop) ? sample.diameter / 2 : 6;
  }

  // The line stands so far below that height.
  void Width(double width, double height, double below, const QString &name) {
    const QPointF left = At(-width / 2, height), right = At(width / 2, height), offset(0, below);
    // The sign of `below` decides the side. For the holder, whose top is at y = 34, -9 puts the
    // line at 25, the witness ends at 22 and the name at 15.
    const QPointF outward(0, std::copysign(1, below));
    for (const QPointF &end : {left, right}) sketch.Witness(end, end + offset + 3 * outward);
    sketch.Measure(left + offset, right + offset, {}, {});
    sketch.Caption(At(0, height) + offset + 10 * outward, name, Qt::AlignHCenter, 2 * kRoom);
  }

  void Height(double low, double high, double x, double nameShare, const QString &name) {
    const double side = x < kTip.x() ? -1 : 1;
    for (const double height : {low, high}) {
      // A height above the outline, such as the holder's top, has radius 0, so its witness line
      // starts at the axis.
      const QPointF edge = At(side * shape.RadiusAt(height), height);
      sketch.Witness(edge, {x + 3 * side, edge.y()});
    }
    sketch.Measure({x, At(0, low).y()}, {x, At(0, high).y()}, {}, {});
    const double y = At(0, std::lerp(low, high, nameShare)).y();
    if (side < 0) {
      sketch.Caption({kLeftLine - 4, y}, name, Qt::AlignRight, kRoom);
    } else {
      sketch.Caption({kRightLine + 4, y}, name, Qt::AlignLeft, kRoom);
    }
  }

  void AcrossShank(const QString &name) {
    // On the shank: above the longest sample flutes, 88, and below the holder at 146.
    constexpr double kHeight = 122;
    const double radius = shape.RadiusAt(kHeight);
    sketch.Measure(At(-radius, kHeight), At(radius, kHeight), {}, {});
    sketch.Caption(At(-radius - 5, kHeight), name, Qt::AlignRight, kRoom);
  }

  // From the right edge at one height to a name at another.
  void Leader(double height, double nameHeight, const QString &name) {
    const QPointF from = At(shape.RadiusAt(height), height), to(kRightLine + 2, At(0, nameHeight).y());
    sketch.Witness(from, to);
    sketch.Dot(from);
    sketch.Caption(to + QPointF(2, 0), name, Qt::AlignLeft, kRoom);
  }

  // From the tool's axis to its side, which pass through this height: where the two would meet is the apex.
  void Taper(double height, const QString &name) {
    // With radius 20 at height 66 and 10 degrees, the apex is 20 / tan(10°), about 113, further
    // down, at height -47. A dovetail narrows upward, so its apex lies above and the angles start
    // from -90. The sample angle must not be 0.
    const double toApex = shape.RadiusAt(height) / std::tan(sample.taperAngle * kRadiansPerDegree);
    const bool widensUp = !type.Is(Shape::Dovetail);
    const double up = widensUp ? 1 : -1, axis = 90 * up, side = axis - sample.taperAngle * up;
    const QPointF apex = At(0, height - toApex * up), edge = At(shape.RadiusAt(height), height);
    const double reach = std::hypot(edge.x() - apex.x(), edge.y() - apex.y());
    QPainterPath sector = Arc(apex, reach, axis, side);
    sector.lineTo(apex);
    sector.closeSubpath();
    sketch.Tint(sector & shape.Whole().translated(kTip), type.IsMill() ? Stroke::Cut : Stroke::Chosen);
    sketch.Line(At(0, -8), At(0, sample.toolLength), Stroke::Guide);
    sketch.Angle(apex, reach, axis, side, {});
    const QPointF arc = Polar(apex, reach, std::midpoint(axis, side));
    sketch.Witness(arc, {kRightLine + 2, arc.y()});
    sketch.Caption({kRightLine + 4, arc.y()}, name, Qt::AlignLeft, kRoom);
  }

  void Pitch(const QString &name) {
    // Heights 38.5 and 49.5 for the sample pitch of 11, which are two neighbouring crests of
    // ThreadedSilhouette.
    const double low = 3.5 * sample.threadPitch, high = low + sample.threadPitch, radius = sample.diameter / 2;
    for (const double height : {low, high}) sketch.Witness(At(radius, height), At(radius + 15, height));
    sketch.Measure(At(radius + 12, low), At(radius + 12, high), {}, {});
    sketch.Caption({kRightLine + 4, At(0, (low + high) / 2).y()}, name, Qt::AlignLeft, kRoom);
  }

  const ToolType &type;
  const ToolValues sample;
  const Silhouette &shape;
  Sketch sketch;
};

class ToolPicture : public QWidget {
 public:
  explicit ToolPicture(const ToolType &shown) : type(shown) {
    setFixedSize((kCanvas * Em(15) / kCanvas.width()).toSize());
  }

 private:
  void paintEvent(QPaintEvent *) override {
    QPainter painter(this);
    DrawPanel(painter, rect(), kPaperColor, kPaperColor);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(width() / kCanvas.width(), height() / kCanvas.height());
    const Silhouette shape = SilhouetteOf(type);
    // DrawCutter works about the tip, but Callouts adds kTip itself, so the shift has to be undone
    // before the callouts are drawn.
    painter.translate(kTip);
    DrawCutter(type, shape, 0.9, painter);
    painter.translate(-kTip);
    Callouts callouts(type, shape, painter);
    callouts.DrawHolder();
    for (const ToolField &field : type.Fields()) callouts.Name(field);
  }

  const ToolType &type;
};

}  // namespace

Drawing ToolIcon(const ToolType &type) {
  // The drawing refers to the type and must not outlive it.
  return [&type](QPainter &painter) {
    // The tool's 146 become about 33, more than the icon is high. The clip, set before the shift
    // and so in icon units, leaves roughly the lowest 95: the flutes and the start of the shank.
    // The line width of 4 comes out as 0.9.
    constexpr double kScale = 0.225;
    painter.setClipRect(QRectF(0, 1, 24, 23));
    painter.translate(12, 22.5);
    painter.scale(kScale, kScale);
    DrawCutter(type, SilhouetteOf(type), 4, painter);
  };
}

QWidget *MakeToolPicture(const ToolType &type) { return new ToolPicture(type); }
