// What stands beside a face. A tool that runs out over the edge of one face may come to the islands of the next, or to
// a higher face.
#pragma once

#include "cfiles/strategies/planar/levels/AreaLevels.h"

class OtherFaces {
 public:
  // Takes the faces and islands from the run's curves, which must outlive this.
  explicit OtherFaces(PlanarRun &run);

  // Takes the ground near other faces and their islands out of the borders of the tool's centre for one face. The edges
  // of that ground become walls.
  Status KeepOff(const AreaWalls &face, double tolerance, TraceList &borders) const;
  // Whether another face or island is in the way of a lead, which may begin on the edge of that ground.
  bool Block(const AreaWalls &face, double tolerance, const Trace &lead) const;

 private:
  struct Obstacle {
    const Trace *outline;
    CurveIndex index;  // of it
    BoundingBox box;
    double top;
    bool isFace;
  };

  // Visits the obstacles within reach of the box, with the distance to keep from each.
  void ForEachNear(const AreaWalls &face, double tolerance, const BoundingBox &box,
                   const std::function<void(const Obstacle &obstacle, double distance)> &visit) const;

  double stock;
  std::vector<Obstacle> obstacles;
};
