// Faces and edges as plain rational B-splines. What can't be converted throws.
#pragma once

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pnt.hxx>
#include <optional>
#include <vector>

struct Knots {
  int degree = 1;
  std::vector<double> values;  // each as often as it counts
};

struct Pole {
  gp_Pnt position;
  double weight = 1;
};

struct SplineCurve {
  Knots knots;
  std::vector<Pole> poles;
};

using SplineLoop = std::vector<SplineCurve>;

struct SplineFace {
  Knots u, v;
  std::vector<Pole> net;          // the row of each u after the other
  std::vector<SplineLoop> loops;  // in the parameter plane
};

// Both leave out the shape's own place and orientation.
SplineCurve SplineOfEdge(const TopoDS_Edge &edge);
// The surface keeps its parameters, so that the file's trim curves stay good. None for a face that has no width.
std::optional<SplineFace> SplineOfFace(const TopoDS_Face &face);

// Makes the face look, or the curve run, the other way.
void TurnOver(SplineFace &face);
void Reverse(SplineCurve &curve);
