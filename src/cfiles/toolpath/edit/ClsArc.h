// Arc fitting: replaces runs of short straight moves that lie on a circle by one CIRCLE record.
//
// A run is four or more GOTO records with nothing between them, outside of hole cycles, helices and spirals. An arc
// begins and ends at points of its run and makes one turn at most. Afterwards all circles with a radius of up to five
// tolerances are turned back into points.
#pragma once

#include "cfiles/base/status.h"
#include "cfiles/toolpath/cls.h"

struct ClsArcParams {
  double tolerance = 0;     // the dialog's; not read here
  double fitTolerance = 0;  // how far points and chords may be from the circle, and points from its plane
  double minArcLength = 0;
  double reserved = 0;
  double maxRadius = 0;
  bool fitXY = false, fitXZ = false, fitYZ = false;
  bool sparesRamps = false;  // into material: part of an arc would fall more steeply than its chords
};

// What the dialog starts with.
ClsArcParams ClsArc_DefaultParams(bool metric);
// In all three planes: arcs of at least 10 tolerances with radii up to 100000.
ClsArcParams ClsArc_ParamsFor(double tolerance);

// In the planes that are asked for, one after the other. The arcs' axes are exactly those of the frame.
Status ClsArc_FitByPlanes(const ClsArcParams &params, ClsToolpath &toolpath);
// In tilted planes too, which few posts can write.
Status ClsArc_FitAnyPlane(const ClsArcParams &params, ClsToolpath &toolpath);
