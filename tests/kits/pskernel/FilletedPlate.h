// A plate of known volume with one wavy wall, whose upper edge is rounded by a ball that rolls along it. The wall is
// told by a spline, along which the ball's centre runs, too.
//
//   FilletedPlate plate(random, 20, 0.001);
//   kernel.files["part"] = data.Write({.root = plate.AddTo(data)});
#pragma once

#include <vector>

#include "kits/transmit/TransmitBodies.h"

class FilletedPlate {
 public:
  // The plate goes on beyond both ends of a spline of so many pieces, or ends within its first and last one.
  FilletedPlate(Random &itsRandom, int pieces, double beyond);
  int AddTo(TransmitWriter &data);
  double Volume() const;

 private:
  // Of the wall's line, which lies across y: at x, and moved towards the outside.
  Vec3 PointAt(double x, double z, double outwards = 0) const;
  double HeightAt(double x, double &slope) const;
  std::vector<Vec3> LineAt(double z, double outwards) const;

  int AddPlane(const Vec3 &at, const Vec3 &outwards);
  int AddWall();
  int AddList(XType type, const std::vector<double> &values);
  int AddIntersection(int surface, int other, double z, double outwards);

  Random &random;
  TransmitWriter *data = nullptr;
  CoordFrame frame;
  std::vector<double> heights;  // y of the spline's control points
  int pieces;
  double beyond;
  double radius;
};
