// CLumView: what is drawn in front of the scene.
#include "cfiles/curves/cvArcStroke.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/view/CLumView.h"
#include "cppfiles/view/front/palette.h"
#include "cppfiles/view/scene/Symbols.h"
#include "cppfiles/view/scene/shapes.h"

namespace {

// The stroke size is in pixels and becomes a world length at the current zoom, so arcs look
// equally smooth near and far.
constexpr double kTempPointSize = 4, kStrokePixels = 0.5;

std::span<const Vec3> SpanOf(const ElemArray<Vec3> &points) { return {points.data(), std::size_t(points.size())}; }

}  // namespace

// Lets the engine draw through this view. The temporary calls bring their own colour and a pen of
// width 1, while the polyline calls use frontPen, which keeps its colour and width from call to
// call. The functions hold this view's pointer, so they may be called only while it lives.
void CLumView::FillHostTable() {
  using Point = const Vec3 &;
  HostDisplay &host = host_Table().display;
  host.drawTempPoint = [this](DisplayColor color, Point point) { DrawTempPoint(color, point); };
  host.drawTempLine = [this](DisplayColor color, Point a, Point b) { DrawTempLine(color, 1, a, b); };
  host.drawTempArc = [this](DisplayColor color, Point a, Point b, Point c) { DrawTempArc3Points(color, 1, a, b, c); };
  host.drawTempCircle = [this](DisplayColor color, Point a, Point b, Point c) {
    DrawTempCircle3Points(color, 1, a, b, c);
  };
  host.setColor = [this](RgbColor color) { frontPen.color = color; };
  // Hands back the old width, so that a caller can restore it.
  host.setLineWidth = [this](double width) { return std::exchange(frontPen.width, width); };
  host.drawPolyline = [this](std::span<const Vec3> points) {
    // A single point becomes a dot; the polyline call after it then finds no pair to join.
    if (points.size() == 1) DrawFrontPoint(points.front(), {frontPen.color, kMarkerSize, frontPen.flips});
    DrawFrontPolyline(points, frontPen);
  };
  host.drawColoredLine = [this](DisplayColor color, Point a, Point b) {
    // Here 0 means the current colour, whereas ColorIndexToColorRef by itself takes 0 for red. The
    // colour stays in frontPen for later polylines.
    frontPen.color = ColorIndexToColorRef(color == DisplayColor{0} ? kCurrentColor : color);
    DrawFrontPolyline({{a, b}}, frontPen);
  };
  host.worldToWindow = [this](Point point) { return camera.PixelOf(point); };
}

// Each line leaves out its last pixel, so a joint between two lines is drawn by the second one
// alone.
void CLumView::DrawFrontPolyline(std::span<const Vec3> points, const Pen &pen) {
  const ScreenProjection project = camera.GetProjection();
  for (std::size_t i = 1; i < points.size(); ++i) Front().DrawLine(project(points[i - 1]), project(points[i]), pen);
  NoteFrontChanged();
}

void CLumView::DrawFrontPoint(const Vec3 &point, const Pen &pen) {
  Front().DrawDot(camera.GetProjection()(point), pen);
  NoteFrontChanged();
}

// The first change asks for a repaint and later ones find showingDue already set. While composing,
// the flag is left untouched.
void CLumView::NoteFrontChanged() {
  if (!composing && !std::exchange(showingDue, true)) update();
}

RgbColor CLumView::ColorIndexToColorRef(DisplayColor color) const {
  if (color == kCurrentColor) return currentColor;
  return PaletteColor(color == DisplayColor{0} ? DisplayColor::Red : color);
}

// The temporary pens never flip, so they overwrite pixels even between BeginFrontXor and
// EndFrontXor.
void CLumView::DrawTempPoint(DisplayColor color, const Vec3 &point) {
  DrawFrontPoint(point, {ColorIndexToColorRef(color), kTempPointSize});
}

void CLumView::DrawTempLine(DisplayColor color, int width, const Vec3 &a, const Vec3 &b) {
  DrawTempPolyline(color, width, {{a, b}});
}

void CLumView::DrawTempPolyline(DisplayColor color, int width, std::span<const Vec3> points) {
  DrawFrontPolyline(points, {ColorIndexToColorRef(color), double(width)});
}

void CLumView::DrawTempArc3Points(DisplayColor color, int width, const Vec3 &start, const Vec3 &interior,
                                  const Vec3 &end) {
  ElemArray<Vec3> points;
  const Status stroked =
      cvArc_StrokeThrough3Points(camera.WorldLengthOfPixels(kStrokePixels), start, interior, end, points);
  // An arc that can't be stroked is shown as its chord, without the interior point.
  if (stroked != Status::Ok) return DrawTempLine(color, width, start, end);
  DrawTempPolyline(color, width, SpanOf(points));
}

void CLumView::DrawTempCircle3Points(DisplayColor color, int width, const Vec3 &a, const Vec3 &b, const Vec3 &c) {
  ElemArray<Vec3> points;
  const Status stroked = cvArc_StrokeCircleThrough3Points(camera.WorldLengthOfPixels(kStrokePixels), a, b, c, points);
  // A circle has no ends to join, so a failure draws nothing.
  if (stroked == Status::Ok) DrawTempPolyline(color, width, SpanOf(points));
}

// Marks the start and the direction of a curve, each if its setting is on; the curve's own line is
// not drawn here.
void CLumView::DrawObjectHighlighted(RgbColor color, const Trace &curve) {
  if (curve.empty() || Front().Image().isNull()) return;
  if (doc.settings.dispCurveStart) DrawFrontPoint(trace_FirstPosition(curve), {color, kMarkerSize});
  if (doc.settings.dispCurveArrow) Symbols(camera, Front().Image()).DrawCurveArrow(curve, color);
  // Symbols writes into the image directly, so the change has to be reported here.
  NoteFrontChanged();
}

void CLumView::DrawObjectInverse(const Trace &curve) {
  DrawObjectHighlighted(InverseOf(doc.settings.backgroundColor), curve);
}

// The region colour remains the current colour afterwards, for later calls that name
// kCurrentColor.
void CLumView::DrawObjectInColor(const Trace &curve) {
  currentColor = doc.settings.regionColor;
  DrawObjectHighlighted(currentColor, curve);
}

// The pen starts again as white and one pixel wide, so colour and width must be set after this
// call. The new run lets lines drawn earlier be flipped back.
void CLumView::BeginFrontXor() {
  frontPen = {.flips = true};
  Front().BeginFlips();
}

// Resets colour and width too, not just the flipping.
void CLumView::EndFrontXor() { frontPen = {}; }
