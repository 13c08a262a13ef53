// IGES and STEP files for tests and benchmarks: small ones written here, and the real ones where they are at hand.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/geometry/bbox.h"

struct IgesEntity {
  int type = 0;
  std::vector<double> parameters;  // entity n, counted from 0, is referred to as 2 n + 1
  int color = 0, level = 0;
  std::string label;
  bool subordinate = false;
  bool blanked = false;
  int form = 0;
};

std::string IgesFileOf(int unitFlag, const std::string &unitName, const std::vector<IgesEntity> &entities);

IgesEntity IgesPolyline(const std::vector<Vec3> &points);
// Level, between two corners.
IgesEntity IgesPatch(const Vec3 &low, const Vec3 &high);

// A solid named "Würfel" from the origin to `size` millimetres.
std::string StepCube(double size);

struct CadSample {
  std::string path, unit;
  int faces = 0;
  double area = 0, volume = 0;  // no volume for loose faces
  BoundingBox box;
  int referenceTriangles = 0;
};

// Other people's files with their exact figures, from beside the source tree; none where they are absent.
std::vector<CadSample> CadSamples();
