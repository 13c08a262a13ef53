// Which point of the model the mouse means. The snaps that are on are the settings' snapModes and objectSnaps.
#pragma once

#include "cppfiles/frame/MouseHandler.h"
#include "objects/Snapping.h"

class PartModel;

struct SnappedPoint {
  Vec3 point;
  int snapType = 0;  // kSnapToGrid, kSnapOrtho or kSnapToOrigins; or
  int snapKind = 0;  // one of the object snaps; or neither
};

// Only a handler that takes points gets snaps; for any other, and for none, the point on the construction plane. One
// that takes heights gets the end of an edge or curve, else the point of the face under the mouse. Without a face it
// gets snaps, but never to the toolpath.
SnappedPoint SnapPoint(PartModel &part, SnapFinder &finder, const CViewport &camera, const MouseHandler *handler,
                       WindowPoint pixel);
