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
  // For points of the surface's offset, by so much along its normal: their feet are where that comes nearest, which
  // isn't always where the surface itself does.
  explicit SurfaceFoot(const Handle(Geom_Surface) & of, double ofOffset = 0);
  // With a place on the surface near the point, which decides where the surface comes close to itself.
  gp_Pnt2d ParametersOf(const gp_Pnt &point, const gp_Pnt2d *near = nullptr) const;
  // The foot to which the way leads downhill from there.
  gp_Pnt2d ParametersFrom(const gp_Pnt2d &start, const gp_Pnt &point) const;

 private:
  void TakeGrid();
  void TakeProfile();
  gp_Pnt2d Search(const gp_Pnt &point, const gp_Pnt2d *near) const;
  double DistanceOf(std::size_t sample, const gp_Pnt &point) const;
  gp_Pnt2d StartAt(std::size_t sample, const gp_Pnt &point) const;
  gp_Pnt2d StartOnTurnedLine(const gp_Pnt &point) const;
  double TurnTo(const gp_Pnt &point, const gp_Pnt &ofProfile) const;

  GeomAdaptor_Surface surface;
  double offset;
  std::vector<gp_Pnt2d> parameters;  // of the samples; of a profile's samples only one counts
  std::vector<gp_Pnt> samples;
};
