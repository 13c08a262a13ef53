/*
 * Builds curves and surfaces from the data's nodes on demand. CurveOf and SurfaceOf keep them by
 * node, so later calls get the same shape. The makers receive this Geometry and can ask it for the
 * shapes that theirs rest on, while Begun marks the nodes under way, so that a ring of references
 * ends in Unbuildable and not in endless recursion.
 */
#include "kits/psfacet/Geometry.h"

#include <Geom_Circle.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>

#include "kits/psfacet/Splines.h"
#include "kits/psfacet/SurfaceCurves.h"
#include "kits/psfacet/Surfaces.h"

namespace {

// What is being made, for as long as it takes.
class Begun {
 public:
  Begun(std::set<const TransmitNode *> &all, const TransmitNode &node) : set(all), own(&node) {
    // When this throws, the destructor doesn't run, so the mark of the outer call stays until that
    // call ends.
    if (!set.insert(own).second) throw Unbuildable("a shape rests on itself");
  }
  ~Begun() { set.erase(own); }
  Begun(const Begun &) = delete;
  Begun &operator=(const Begun &) = delete;

 private:
  std::set<const TransmitNode *> &set;
  const TransmitNode *own;
};

// OpenCASCADE wants the longer axis first.
Handle(Geom_Curve) MakeEllipse(const TransmitNode &node) {
  const gp_Ax2 frame = FrameOf(node);
  const double radius = LengthOf(node, XField::Radius), other = LengthOf(node, XField::Radius2);
  if (radius >= other) return new Geom_Ellipse(frame, radius, other);
  // With radii 3 and 5 the frame makes a quarter turn about its normal, so the parameter runs 90
  // degrees behind the data's.
  return new Geom_Ellipse(gp_Ax2(frame.Location(), frame.Direction(), frame.YDirection()), other, radius);
}

}  // namespace

Handle(Geom_Curve) Geometry::CurveOf(const TransmitNode &node) {
  // Inner calls may add entries, but a std::map doesn't move the old ones. After an exception the
  // entry is still null, and the next call tries again.
  Handle(Geom_Curve) &curve = curves[&node];
  if (curve.IsNull()) {
    const Begun now(begun, node);
    curve = MakeCurve(node);
  }
  return curve;
}

const Surface &Geometry::SurfaceOf(const TransmitNode &node) {
  std::unique_ptr<Surface> &surface = surfaces[&node];
  if (!surface) surface = MakeSurface(node);
  return *surface;
}

Handle(Geom_Curve) Geometry::MakeCurve(const TransmitNode &node) {
  switch (node.Type()) {
    case XType::Line: return new Geom_Line(PlaceOf(node), DirectionOf(node, XField::D));
    case XType::Circle: return new Geom_Circle(FrameOf(node), LengthOf(node, XField::Radius));
    case XType::Ellipse: return MakeEllipse(node);
    case XType::BCurve: return SplineOf(node);
    case XType::Intersection: return MakeIntersection(node, *this);
    case XType::TrimmedCurve: return CurveOf(LinkOf(node, XField::Basis));
    case XType::SurfaceCurve: return MakeSurfaceCurve(node, *this);
    default: throw Unbuildable("a curve is of an unknown kind");
  }
}

std::unique_ptr<Surface> Geometry::MakeSurface(const TransmitNode &node, double offset) {
  const Begun now(begun, node);
  switch (node.Type()) {
    case XType::Offset: return MakeOffsetSurface(node, offset, *this);
    case XType::Blend: return MakeBlendSurface(node, *this);
    default: return MakePlainSurface(node, offset, *this);
  }
}
