// The parameters of the nearest point on a curve or a surface. OpenCASCADE's own search takes a hundred times as long.
#pragma once

#include <GeomAdaptor_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <vector>

class CurveFoot {
 public:
  explicit CurveFoot(const Handle(Geom_Curve) & of);
  double ParameterOf(const gp_Pnt &point) const;
  gp_Pnt Of(const gp_Pnt &point) const { return curve.Value(ParameterOf(point)); }

 private:
  GeomAdaptor_Curve curve;
  std::vector<double> parameters;
  std::vector<gp_Pnt> samples;
};

class SurfaceFoot {
 public:
  explicit SurfaceFoot(const Handle(Geom_Surface) & of);
  gp_Pnt2d ParametersOf(const gp_Pnt &point) const;

 private:
  void TakeGrid();
  void TakeProfile();
  gp_Pnt2d Start(const gp_Pnt &point) const;
  gp_Pnt2d StartOfExtrusion(const gp_Pnt &point) const;
  gp_Pnt2d StartOfRevolution(const gp_Pnt &point) const;

  GeomAdaptor_Surface surface;
  std::vector<gp_Pnt2d> parameters;  // of the samples; of a profile's samples only one counts
  std::vector<gp_Pnt> samples;
};
