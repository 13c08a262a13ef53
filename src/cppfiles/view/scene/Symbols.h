// Symbols: axes, arrows and letters, which keep their size in pixels and show through everything.
#pragma once

#include <QPainter>

#include "cfiles/trace/trace.h"
#include "objects/Viewport.h"

class PartModel;

class Symbols {
 public:
  Symbols(const CViewport &seenBy, QImage &picture);

  void DrawCoordinateSystems(const PartModel &part);
  void DrawMachineAxes(const PartModel &part);
  // On the last piece of each curve, or of one.
  void DrawCurveArrows(const PartModel &part);
  void DrawCurveArrow(const Trace &curve, RgbColor color);

 private:
  enum class Weight { Thin, Bold };

  void SetPen(RgbColor color, Weight weight);
  // Where the point is in the picture; none when it lies far outside.
  std::optional<QPointF> Place(const Vec3 &point) const;
  // One pixel along a unit direction, as seen in the picture.
  QPointF Step(const Vec3 &direction) const;
  void DrawAxisTriad(const CoordFrame &frame, double pixels);
  void DrawArrow(const Vec3 &base, const Vec3 &direction, double pixels);

  const CViewport &camera;
  QPainter painter;
};
