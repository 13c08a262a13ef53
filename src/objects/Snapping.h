// SnapFinder: the point of a curve or surface that the mouse is drawn to.
//
//   finder.FindSnapPoint(database, camera, pixel, kSnapEnd | kSnapIntersection, 15)
//
// It keeps the points of the curves until these change, and notices that by itself. Crossings are never kept: they are
// worked out among the few elements that pass by the mouse.
#pragma once

#include <functional>

#include "objects/MDataBase.h"
#include "objects/SnapKinds.h"
#include "objects/Viewport.h"

struct SnapHit {
  Vec3 point;
  int kind = 0;
  double distance = 0;  // in pixels
};

class SnapFinder {
 public:
  using IsCovered = std::function<bool(const Vec3 &)>;

  // The nearest one within `reach` pixels, of objects that can be picked. Of points that hide one another it is the one
  // in front, but a curve's before a surface's. With `isCovered` points for which it holds are passed over, and the one
  // in front comes first, whatever it is of.
  std::optional<SnapHit> FindSnapPoint(const MDataBase &database, const CViewport &camera, WindowPoint pixel, int kinds,
                                       double reach, const IsCovered &isCovered = {});

 private:
  struct CurvePoints {
    ModelSphere sphere;  // around the curve and its points
    const MGraphic *curve = nullptr;
    ObjectId shapeStamp = 0;
    std::vector<SnapHit> points;
  };

  static CurvePoints PointsOf(const MGraphic &curve);
  void Follow(const MObjectList &list);

  std::vector<CurvePoints> curves;
  ObjectId stamp = 0;
};
