/*
 * Collects the clicks of a figure and draws its rubber band. Mouse moves and clicks both set the
 * cursor point; the stored clicks and that point together give the outline, which serves for the
 * feedback as well as for the finished region. Subclasses receive points, regions or an abandoned
 * figure through virtual functions.
 */
#include "command/base/picking/PickHandler.h"

#include "cfiles/trace/TraceMake.h"
#include "cppfiles/view/CLumView.h"

namespace {

constexpr int kCircleSegments = 99, kFewestCorners = 3;

std::vector<Vec3> Circle(const Vec3 &centre, double radius, const Matrix3 &axes) {
  std::vector<Vec3> points;
  for (int i = 0; i <= kCircleSegments; ++i) {
    // The modulo brings the hundredth point back to angle 0, so it equals the first exactly and
    // the ring is closed without a rounding gap.
    const double angle = 2 * kPi * (i % kCircleSegments) / kCircleSegments;
    points.push_back(centre + (axes.x * std::cos(angle) + axes.y * std::sin(angle)) * radius);
  }
  return points;
}

CursorId CursorOf(PickFigure figure) {
  switch (figure) {
    case PickFigure::Rectangle: return CursorId::PickRectangle;
    case PickFigure::Polygon: return CursorId::PickPolygon;
    case PickFigure::Circle: return CursorId::PickCircle;
    default: return CursorId::Cross;
  }
}

}  // namespace

std::vector<Vec3> RubberBandFeedback::Outline(PickFigure figure, const CViewport &camera) const {
  if (clicks.empty()) return {};
  const Matrix3 axes = camera.GetFrame().axes;
  // The way from the first click to the cursor is split along the axes of the view, so a rectangle
  // stays upright on the screen however the model is turned.
  const Vec3 first = clicks.front(), way = ToLocal(axes, cursor - first), across = axes.x * way.x;
  // In view axes, a first click at (0,0) and a cursor at (3,2) give (0,0), (3,0), (3,2), (0,2),
  // (0,0).
  if (figure == PickFigure::Rectangle) return {first, first + across, cursor, cursor - across, first};
  if (figure == PickFigure::Circle) return Circle(first, std::hypot(way.x, way.y), axes);
  std::vector<Vec3> points = clicks;
  points.push_back(cursor);
  if (clicks.size() > 1) points.push_back(first);  // there and back would flip its pixels twice
  return points;
}

PickHandler::PickHandler(PickFigure pickFigure) : figure(pickFigure) { cursorId = CursorOf(figure); }

void PickHandler::OnMouseMove(const ViewEvent &event) { band.cursor = event.view.GetCamera().PointAt(event.pixel); }

void PickHandler::OnLButtonDown(const ViewEvent &event) {
  // The click itself sets the cursor, as its position may differ from that of the last move.
  OnMouseMove(event);
  if (figure == PickFigure::Point) return OnPointPicked(event);
  if (!band.clicks.empty() && band.clicks.back() == band.cursor) return;  // the second half of a double click
  const bool first = band.clicks.empty();
  // Rectangle, circle and two points keep just the first click; the second is the cursor. For two
  // points nothing is cleared after the second click, so that is left to the subclass.
  if (first || figure == PickFigure::Polygon) band.clicks.push_back(band.cursor);
  if (figure == PickFigure::TwoPoints) return OnPointPicked(event);
  if (!first && figure != PickFigure::Polygon) CompleteRegion(event);
}

void PickHandler::OnRButtonDown(const ViewEvent &event) {
  OnMouseMove(event);
  if (figure == PickFigure::Polygon && band.clicks.size() >= kFewestCorners) return CompleteRegion(event);
  band.clicks.clear();
  OnAbandoned();
}

void PickHandler::CompleteRegion(const ViewEvent &event) {
  // The outline must be taken before the clicks are cleared, as it is empty without them. The
  // region lives until this function returns, so a subclass that needs it longer must copy it.
  const Owned<Trace> region = trace_MakePolyline(band.Outline(figure, event.view.GetCamera()));
  band.clicks.clear();
  OnRegionPicked(event, *region);
}

void PickHandler::RedrawFeedback(CLumView &view) {
  // In XOR mode, drawing the same outline a second time removes it.
  view.BeginFrontXor();
  display_DrawPolyline(band.Outline(figure, view.GetCamera()));
  view.EndFrontXor();
}
