// PickHandler: a mouse handler with which the user clicks a point or draws a figure over the picture. It shows the
// rubber band; what the figure then picks is the subclass's. Escape and the right button leave it.
#pragma once

#include <vector>

#include "cfiles/trace/trace.h"
#include "cppfiles/frame/MouseHandler.h"

class CViewport;

enum class PickFigure {
  Point,
  TwoPoints,
  Rectangle,  // two opposite corners
  Circle,     // the centre and a point of the edge
  Polygon,    // three corners or more; the right button gives the last
};

// The clicks of a figure, as points of the view plane, so that they stay on the model under the wheel.
struct RubberBandFeedback {
  std::vector<Vec3> clicks;
  Vec3 cursor;

  // Through the cursor; closed for all but two points, and empty before the first click.
  std::vector<Vec3> Outline(PickFigure figure, const CViewport &camera) const;
};

class PickHandler : public MouseHandler {
 public:
  explicit PickHandler(PickFigure pickFigure);

  const PickFigure figure;

  HandlerKind GetKind() const override { return HandlerKind::Pick; }
  void OnLButtonDown(const ViewEvent &event) override;
  void OnMouseMove(const ViewEvent &event) override;
  void OnRButtonDown(const ViewEvent &event) override;
  bool AcceptsRightButton() const override { return !band.clicks.empty(); }
  void RedrawFeedback(CLumView &view) override;

 protected:
  // Each click of Point and TwoPoints.
  virtual void OnPointPicked(const ViewEvent &) {}
  // The other figures, once complete. The next click begins a new one.
  virtual void OnRegionPicked(const ViewEvent &, const Trace & /*region*/) {}
  // A right click that closes no polygon.
  virtual void OnAbandoned() { Cancel(); }

  RubberBandFeedback band;

 private:
  void CompleteRegion(const ViewEvent &event);
};
