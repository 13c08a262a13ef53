// A bent strip of known volume, one wall of which has its upper edge rounded by a ball that rolls along it. The wall is
// told by a spline, and so is all that follows it: the wall behind, and the way of the ball's centre.
//
//   FilletedPlate plate(random, 20, 0.001);
//   kernel.files["part"] = data.Write({.root = plate.AddTo(data)});
#pragma once

#include <vector>

#include "kits/transmit/TransmitBodies.h"

class FilletedPlate {
 public:
  // The strip goes on beyond both ends of a spline of so many pieces, or ends before them.
  FilletedPlate(Random &itsRandom, int itsPieces, double isBeyond);
  int AddTo(TransmitWriter &data);
  double Volume() const;

 private:
  // Of the wall's line, straight beyond the ends of the spline. It has a length of one piece for each t.
  Vec3 WallAt(double t, Vec3 &tangent) const;
  Vec3 PointAt(double t, double z, double outwards = 0) const;
  double From() const { return -beyond; }
  double To() const { return pieces + beyond; }

  int AddPlane(const Vec3 &at, const Vec3 &outwards);
  int AddWall();
  int AddList(XType type, const std::vector<double> &values);
  int AddIntersection(int surface, int other, double z, double outwards, double more = 0);

  Random &random;
  TransmitWriter *data = nullptr;
  CoordFrame frame;
  std::vector<Vec3> poles;  // of the wall's line
  int pieces;
  double beyond;  // in pieces
  double radius;
};
