/*
 * Paints axis systems, machine axes and curve directions over a picture with QPainter. Place turns
 * a world point into a pixel position and Step a world direction into a pixel offset;
 * DrawAxisTriad and DrawArrow combine the two, so that sizes are given in pixels whatever the
 * scale. Both draw with the pen they find, so SetPen must come first. The picture must outlive the
 * object, whose painter stays open on it.
 */
#include "cppfiles/view/scene/Symbols.h"

#include <QApplication>

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceElement.h"
#include "cppfiles/view/scene/layers.h"
#include "cppfiles/view/scene/shapes.h"

namespace {

// In pixels.
constexpr double kMcsAxis = 30, kOtherAxis = 50, kLabelGap = 8, kLabelHeight = 13;
constexpr double kCurveArrow = 20, kMachineArrow = 60, kBarb = 10, kMargin = 100;
constexpr double kLeastSeen = 1e-3;  // of a direction that does not point at the viewer

double LengthOf(QPointF v) { return std::hypot(v.x(), v.y()); }

}  // namespace

Symbols::Symbols(const CViewport &seenBy, QImage &picture) : camera(seenBy), painter(&picture) {
  painter.setRenderHint(QPainter::Antialiasing);
}

void Symbols::SetPen(RgbColor color, Weight weight) {
  const double width = weight == Weight::Bold ? kBoldAxisWidth : kThinAxisWidth;
  painter.setPen(QPen(QColor(color.red, color.green, color.blue), width, Qt::SolidLine, Qt::RoundCap));
}

// A symbol that starts just outside the picture is kept, as its arms, which are shorter than the
// margin, may still reach in.
std::optional<QPointF> Symbols::Place(const Vec3 &point) const {
  const ScreenPoint at = camera.GetProjection()(point);
  const QRectF near(-kMargin, -kMargin, camera.GetWidth() + 2 * kMargin, camera.GetHeight() + 2 * kMargin);
  return near.contains(at.x, at.y) ? std::optional(QPointF(at.x, at.y)) : std::nullopt;
}

// The length is 1 for a direction in the picture plane and falls to 0 for one that points at the
// viewer. Y changes sign because pixel rows count downwards.
QPointF Symbols::Step(const Vec3 &direction) const {
  const Vec3 seen = ToLocal(camera.GetFrame().axes, direction);
  return {seen.x, -seen.y};
}

void Symbols::DrawCoordinateSystems(const PartModel &part) {
  for (const Owned<Csys> &csys : part.csysMan.GetList()) {
    if (!csys->displayed) continue;
    const bool isMcs = csys.get() == &part.csysMan.GetMcs();
    QFont font = QApplication::font();
    font.setPixelSize(kLabelHeight);
    font.setBold(isMcs);
    painter.setFont(font);
    SetPen(csys->color, isMcs ? Weight::Bold : Weight::Thin);
    DrawAxisTriad(csys->frame, isMcs ? kMcsAxis : kOtherAxis);
  }
}

// A letter stands beside its axis, where the longer axis of another system doesn't strike it out.
void Symbols::DrawAxisTriad(const CoordFrame &frame, double pixels) {
  const std::optional<QPointF> origin = Place(frame.origin);
  if (!origin) return;
  for (const auto &[axis, letter] : {std::pair{frame.axes.x, "X"}, {frame.axes.y, "Y"}, {frame.axes.z, "Z"}}) {
    const QPointF step = Step(axis);
    // An axis seen end-on has no direction in the picture, and the division below needs a length.
    if (LengthOf(step) < kLeastSeen) continue;
    // Foreshortened: an axis of 50 pixels that is tilted 60 degrees out of the picture plane gets
    // 25.
    const QPointF end = *origin + step * pixels, unit = step / LengthOf(step);
    const QPointF aside = pixels == kMcsAxis ? QPointF(unit.y(), -unit.x()) : unit;
    const QPointF middle = end + aside * kLabelGap;
    painter.drawLine(*origin, end);
    // The rectangle has no size, so centring in it puts the middle of the letter on the point.
    painter.drawText(QRectF(middle, middle), Qt::AlignCenter | Qt::TextDontClip, letter);
  }
}

void Symbols::DrawArrow(const Vec3 &base, const Vec3 &direction, double pixels) {
  const std::optional<QPointF> start = Place(base);
  const QPointF step = Step(UnitOrZero(direction));
  if (!start || LengthOf(step) < kLeastSeen) return;
  // Unlike an axis, the shaft is not foreshortened: it is half of `pixels`, so 10 for a curve.
  const QPointF unit = step / LengthOf(step), across(unit.y(), -unit.x()), tip = *start + unit * pixels / 2;
  painter.drawLine(*start, tip);
  // The difference points 45 degrees back and is √2 long, so each barb measures kBarb.
  for (const QPointF side : {across, -across}) painter.drawLine(tip + (side - unit) * (kBarb / std::sqrt(2)), tip);
}

void Symbols::DrawMachineAxes(const PartModel &part) {
  const MachineRecord &machine = part.machine;
  const auto draw = [&](const Vec3 &centre, const Vec3 &axis) {
    if (const std::optional<QPointF> at = Place(centre)) painter.drawEllipse(*at, kMarkerSize / 2, kMarkerSize / 2);
    DrawArrow(centre, axis, kMachineArrow);
  };
  SetPen(part.csysMan.GetMcs().color, Weight::Bold);
  const bool hasTwo = machine.kind == MachineKind::FiveAxis;
  if (hasTwo || machine.kind == MachineKind::FourAxis) draw(machine.primaryCentre, machine.primaryAxis);
  if (hasTwo) draw(machine.secondaryCentre, machine.secondaryAxis);
}

void Symbols::DrawCurveArrows(const PartModel &part) {
  for (const MGraphic *curve : part.database.GetDisplayedCurves()) {
    DrawCurveArrow(*curve->GetTrace(),
                   curve->IsSelected() ? part.settings.selectionColor : scene_ColorOf(*curve, part.settings));
  }
}

void Symbols::DrawCurveArrow(const Trace &curve, RgbColor color) {
  const TraceElement last = trace_FindLastElement(kPointTolerance, curve);
  if (last.kind == ElementKind::None) return;
  const Vec3 middle = trace_ElementMidpoint(last);
  // A circle's normal, from three of its points, crossed with the way from start to middle gives
  // the tangent when the middle lies opposite the start. Start (1, 0), positions (0, 1) and (-1,
  // 0) and middle (-1, 0) give (0, -4), the way a counterclockwise circle runs there.
  const Vec3 along =
      last.kind == ElementKind::Circle
          ? Cross(Cross(last.Position(1) - last.Start(), last.Position(2) - last.Start()), middle - last.Start())
          : last.End() - last.Start();
  SetPen(color, Weight::Thin);
  DrawArrow(middle, along, kCurveArrow);
}
