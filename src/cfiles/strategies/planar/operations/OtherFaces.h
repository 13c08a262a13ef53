// A tool that runs out over the edge of a face may come to the islands of the face beside it, or to a higher face.
#pragma once

#include "cfiles/strategies/planar/levels/AreaLevels.h"

class OtherFaces {
 public:
  // Of the run's curves, which must outlive it.
  explicit OtherFaces(PlanarRun &run);

  // Takes the ground near those out of the borders of the tool's centre for one face; their edges become walls.
  Status KeepOff(const AreaWalls &face, double tolerance, TraceList &borders) const;
  // Whether one is in the way of a lead, which begins on that ground's edge.
  bool Block(const AreaWalls &face, double tolerance, const Trace &lead) const;

 private:
  struct Obstacle {
    const Trace *outline;
    CurveIndex index;  // of it
    BoundingBox box;
    double top;
    bool isFace;
  };

  // Those within reach of the box, with the distance to keep from each.
  void ForEachNear(const AreaWalls &face, double tolerance, const BoundingBox &box,
                   const std::function<void(const Obstacle &obstacle, double distance)> &visit) const;

  double stock;
  std::vector<Obstacle> obstacles;
};
