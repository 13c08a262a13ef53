// A tool that runs out over the edge of a face may come to the islands of the face beside it, or to a higher face.
#pragma once

#include "cfiles/strategies/planar/AreaLevels.h"

class OtherFaces {
 public:
  // Of the run's curves, which must outlive it.
  explicit OtherFaces(PlanarRun &run);

  // Takes the ground near those out of the borders of the tool's centre for one face; their edges become walls.
  Status KeepOff(const AreaWalls &face, double tolerance, TraceList &borders) const;

 private:
  struct Obstacle {
    const Trace *outline;
    BoundingBox box;
    bool isFace;
  };

  double stock;
  std::vector<Obstacle> obstacles;
};
