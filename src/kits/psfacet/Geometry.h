// The curves and surfaces of transmit data, each made once. Lengths are millimetres.
#pragma once

#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "kits/psfacet/Read.h"

// A surface that OpenCASCADE evaluates. Some of its kinds have their normal on the other side than those of the data.
struct Carrier {
  Handle(Geom_Surface) shape;
  bool isTurned = false;
};

class Surface {
 public:
  struct Foot {
    gp_Pnt place;
    gp_Vec normal;  // the natural one, with length 1
  };

  virtual ~Surface() = default;
  // The nearest point.
  virtual Foot FootOf(const gp_Pnt &point) const = 0;
  // The place at these parameters of the data, whose lengths are metres.
  virtual Foot At(double u, double v) const = 0;
  // For a face whose edges pass through `rim`; it has none where the face is the whole surface.
  virtual Carrier Under(const std::vector<gp_Pnt> &rim) const = 0;
  // The same, but going on beyond its end to the feet of all points. Null where it is long enough, can't go on, or
  // would miss one of them there by more than the given distance.
  virtual std::unique_ptr<Surface> LengthenedTo(const std::vector<gp_Pnt> &, double /*within*/) const { return {}; }
};

// A surface that is long enough for these points, for as long as they are looked at.
class SurfaceUpTo {
 public:
  // The lines of real parts keep to 1e-12 there, and the splines that replace them to 0.002.
  static constexpr double kOnSurface = 0.01;

  SurfaceUpTo(const std::vector<gp_Pnt> &points, const Surface &surface, double within = kOnSurface)
      : longer(surface.LengthenedTo(points, within)), used(longer ? longer.get() : &surface) {}
  const Surface &operator*() const { return *used; }
  const Surface *operator->() const { return used; }

 private:
  std::unique_ptr<Surface> longer;
  const Surface *used;
};

class Geometry {
 public:
  // The curve as it runs by itself, whatever its sense.
  Handle(Geom_Curve) CurveOf(const TransmitNode &node);
  const Surface &SurfaceOf(const TransmitNode &node);
  // Makes a surface. With an offset, its feet are looked for from the surface that lies so far along its natural
  // normal.
  std::unique_ptr<Surface> MakeSurface(const TransmitNode &node, double offset = 0);

 private:
  Handle(Geom_Curve) MakeCurve(const TransmitNode &node);

  std::map<const TransmitNode *, Handle(Geom_Curve)> curves;
  std::map<const TransmitNode *, std::unique_ptr<Surface>> surfaces;
  std::set<const TransmitNode *> begun;  // a surface may not rest on itself
};
