// A face's surface unrolled into a plane, in which the face is meshed. Lengths there are about those on the surface.
// Where the surface closes on itself the plane repeats: along x, and on a ring also along y.
//
//   FaceMap map(surface);
//   loops.push_back(map.LoopOf(points, facets.points));   // for each loop
//   map.Align(loops);                                     // from now on everything is in the plane
#pragma once

#include <GeomAdaptor_Surface.hxx>
#include <gp_XY.hxx>
#include <optional>
#include <vector>

#include "kits/psfacet/Foot.h"

// A corner of the face's triangles.
struct Corner {
  int point;      // of the body's mesh
  gp_XY place;    // in the plane
  gp_XYZ onFace;  // the point itself may lie off by the tolerance of its edge
};

// A closed line with the face to its left. Its last corner is not its first one again.
struct FaceLoop {
  std::vector<Corner> corners;
  gp_XY advance;  // of the place after one turn, which may have led around the surface
};

class FaceMap {
 public:
  explicit FaceMap(const Handle(Geom_Surface) & of);

  FaceLoop LoopOf(const std::vector<int> &points, const std::vector<gp_Pnt> &all) const;
  // Turns the plane so that no loop leads around along y, and scales it.
  void Align(std::vector<FaceLoop> &loops);

  struct Local {
    gp_XYZ place;
    gp_Vec dx, dy;
  };
  Local LocalAt(const gp_XY &place) const;
  gp_XYZ At(const gp_XY &place) const;
  // How lengths count there: by how far a chord of that length and direction lies off the surface. A step (x, y) has
  // the length of (xx x + xy y, yy y).
  struct Metric {
    double xx = 1, xy = 0, yy = 1;
  };
  Metric MetricAt(const gp_XY &place) const;
  Corner CornerAt(int point, const gp_XY &place) const { return {point, place, At(place)}; }

  // How often the surface can bend to and fro within a step: the pieces of its splines there.
  int WavesAlong(const gp_XY &step) const;

  bool IsFlat() const { return surface.GetType() == GeomAbs_Plane; }
  const gp_XY &Period() const { return period; }  // 0 where it doesn't repeat
  // The y beyond the given one at which the whole line is one point: a tip or a pole.
  std::optional<double> PoleAbove(double y) const { return Pole(y, true); }
  std::optional<double> PoleBelow(double y) const { return Pole(y, false); }

 private:
  // A point of a loop. At a pole one of its parameters can be anything.
  struct Located {
    int point;
    gp_Pnt2d parameters;
    bool isAnyU, isAnyV;
    bool IsPole() const { return isAnyU || isAnyV; }
  };
  gp_XY Follow(const gp_XY &from, const gp_XY &to) const;
  gp_XY FollowPoles(const std::vector<Located> &poles, const Located &next, FaceLoop &loop) const;

  gp_Pnt2d ParametersAt(const gp_XY &place) const;
  gp_XY PlaceAt(const gp_Pnt2d &parameters) const;
  gp_XY Spans() const;
  std::optional<double> Pole(double y, bool above) const;
  std::optional<double> PoleOfCone(double y) const;
  std::optional<double> PoleUpTo(double from, double end) const;
  double LengthAround(double y) const;

  GeomAdaptor_Surface surface;
  SurfaceFoot foot;
  gp_XY scale{1, 1}, period;
  gp_XY waves;            // per unit of the parameters
  bool isTurned = false;  // x is v, and y is u backwards
};
