// The edges of a body as chains of points, which the faces on both sides share. So a mesh has no slits.
#pragma once

#include <map>
#include <vector>

#include "kits/psfacet/Geometry.h"

// Following a field from node to node. It ends, or leads back to the first.
std::vector<const TransmitNode *> ChainFrom(const TransmitNode *first, XField next);

class BodyEdges {
 public:
  // Points are added to `points`.
  BodyEdges(Geometry &all, std::vector<gp_Pnt> &points) : geometry(all), mesh(points) {}

  // Within which new chains lie on their edge.
  void SetTolerance(double within) { tolerance = within; }

  // The points of a loop, each once, with the face to the left as seen from outside. Empty for a tip or a pole.
  std::vector<int> PointsOf(const TransmitNode &loop);
  // Whether it runs along one edge and back along another, and both have become the same chord.
  bool IsChord(const TransmitNode &loop);
  // How far the edges so far may lie off their faces.
  double Gap() const { return gap; }

 private:
  std::vector<std::vector<int>> ChainsOf(const TransmitNode &loop);
  const std::vector<int> &ChainOf(const TransmitNode &edge);
  std::vector<int> MakeChain(const TransmitNode &edge);
  int PointOf(const TransmitNode &vertex);
  void NoteToleranceOf(const TransmitNode &node);
  int Add(const gp_Pnt &point);

  Geometry &geometry;
  double tolerance = 0;
  std::vector<gp_Pnt> &mesh;
  double gap = 0;
  std::map<const TransmitNode *, int> vertices;
  std::map<const TransmitNode *, std::vector<int>> chains;
};
