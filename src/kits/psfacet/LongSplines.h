// Splines that go on beyond their ends. The data let B-surfaces and swept B-curves go straight on there, along their
// tangents, and some lines and rims leave them so.
#pragma once

#include <Geom_Surface.hxx>
#include <gp_Pnt2d.hxx>

// A range of a surface's parameters.
struct ParameterBox {
  double u0, u1, v0, v1;
  explicit ParameterBox(const Geom_Surface &surface) { surface.Bounds(u0, u1, v0, v1); }
  void Add(const gp_Pnt2d &place);
  bool Has(const gp_Pnt2d &place) const {
    return place.X() >= u0 && place.X() <= u1 && place.Y() >= v0 && place.Y() <= v1;
  }
};

// The point and the derivatives by parameters that may lie beyond the end of a spline.
void EvaluateStraightOn(const Geom_Surface &surface, const gp_Pnt2d &at, gp_Pnt &place, gp_Vec &du, gp_Vec &dv);

// Whether it has an end beyond which it can go on.
bool IsOpenSpline(const Geom_Surface &surface);
// The surface itself where it is long enough, or can't go on.
Handle(Geom_Surface) Lengthened(const Handle(Geom_Surface) & surface, const ParameterBox &box);
