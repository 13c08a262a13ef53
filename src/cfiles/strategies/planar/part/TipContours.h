// Ground on which a tool can't stand at a level, where the part rises in slopes. It is found as the contours of
// finishing are (field/LevelBorders.h): one map of tips serves all levels.
//
//   TipContours ground(triangles, run);
//   QX_TRY(ground.At(-5, 0.1, outlines, byShank));
#pragma once

#include "cfiles/strategies/field/LevelBorders.h"
#include "cfiles/strategies/planar/PlanarRun.h"

class TipContours {
 public:
  // Borrows the run. Seen from above, nothing outside the area is looked at.
  TipContours(const BoundingBox &lookedAt, const std::vector<Triangle> &part, const PlanarRun &planarRun);

  // Appends the ground at a level as a region, which is drawn in by the inset, a hair. `byShank` tells whether the
  // flutes alone would be free on some of it. Fails as a projection does; Aborted.
  Status At(double levelZ, double inset, TraceList &outlines, bool &byShank);

 private:
  struct Level {
    TraceList borders;  // a region
    bool byShank = false;
  };

  Status Prepare();
  Status GoRoundCorners(double levelZ, Trace &contour);
  Status TraceBorders(double levelZ, Level &level);

  const BoundingBox within;
  const PlanarRun &run;
  Owned<Geom> part;
  Owned<Projection> projection;
  TipProbe probe;
  HeightMap tips, tipsOfFlutes;  // the second only with a wider shank
  std::map<double, Level> levels;
};
