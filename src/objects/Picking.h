// Which objects, and which move of a toolpath, the user means with a click or an outline in the 3D view. Snapping.h has
// the points.
//
//   const ObjectList hit = PickByRay(camera, pixel, database.GetObjects(kAllCurves));
//
// Only objects on a visible and selectable layer are found. Nothing is kept between calls: an object that can't reach
// the pixel is passed over by its box.
#pragma once

#include <bitset>

#include "cfiles/toolpath/clscircle.h"
#include "cfiles/trace/TraceElement.h"
#include "objects/HitTests.h"
#include "objects/MGraphic.h"

// Measures in pixels, unrounded, from one pixel of a view. Arcs are followed to kArcPixels.
class PixelRuler {
 public:
  static constexpr double kArcPixels = 0.05;

  PixelRuler(const CViewport &camera, WindowPoint from);

  // With the pixel as the origin.
  ScreenPoint Project(const Vec3 &point) const { return project(point); }
  double To(const Vec3 &point) const;
  double To(const Vec3 &start, const Vec3 &end) const;
  // For what lies beyond `reach`, these give any figure that is no less.
  double To(const TraceElement &element, double reach) const;
  double To(const FittedCurve &curve, double reach) const;
  // False only when all of it lies beyond `reach`.
  bool MayReach(const ModelSphere &sphere, double reach) const {
    const ScreenPoint at = project(sphere.centre);
    const double within = reach + sphere.radius * pixelsPerUnit;
    return at.x * at.x + at.y * at.y <= within * within;
  }

 private:
  ScreenProjection project;
  double pixelsPerUnit;
};

inline ModelSphere SphereAround(const BoundingBox &box) { return {bbox_Centre(box), Length(bbox_Size(box)) / 2}; }

// The depth of a triangle at the origin; none if the origin is outside. Neighbours work out their shared edge alike, so
// no ray slips between them.
std::optional<double> DepthAtOrigin(const ScreenPoint &a, const ScreenPoint &b, const ScreenPoint &c);

// Less is nearer. Of a curve within kHitPixels its distance in pixels; of a surface under the pixel how far its nearest
// triangle there lies behind the view plane, which may be negative.
std::optional<double> HitTest(const PixelRuler &ruler, const MGraphic &object);
// Curves or surfaces, not both: those that are hit, nearest first. Of curves that show in one place, the one nearer to
// the viewer comes first.
ObjectList PickByRay(const CViewport &camera, WindowPoint pixel, const ObjectList &objects);
// The objects that show wholly inside the closed region, in their order.
ObjectList PickInRegion(const CViewport &camera, const Trace &region, const ObjectList &objects);

// Filters. All keep the order.

struct PickFilter {
  static constexpr int kColors = 48;

  KindFlags typeMask = kKindCurve | kKindSurface;  // an object needs one of the bits
  std::optional<std::bitset<kColors>> colors;      // of the palette, in which it must be shown; none: any
};
bool MatchesFilter(const PickFilter &filter, const MGraphic &object);
ObjectList QueryByFilter(const PickFilter &filter, ObjectList objects);

// The closed curves that run round one circle, within the general tolerance: in its arcs, or in more than six straight
// sides. Both ends of the radius are included.
ObjectList FilterHoles(double minimum, double maximum, ObjectList objects);
// Leaves out the rims of round plates and bosses: circles that hold other closed curves of their level, which show, but
// for those about their own centre, as a counterbore's do; and the circles of their size above or below them.
ObjectList FilterOutPlates(const ObjectList &curves, ObjectList objects);
// Keeps the curves in any plane parallel to the frame's XY plane.
ObjectList FilterCurvesByPlane(const CoordFrame &frame, ObjectList objects);

struct PickedMotion {
  ClsMove move;
  int index = 0;  // of the record at which it starts
};
// The first of those that show nearest to the pixel, however far that is. A hole is picked at its place, as the motion
// that leads there.
std::optional<PickedMotion> PickMotion(const CViewport &camera, WindowPoint pixel, const ClsToolpath &toolpath);
