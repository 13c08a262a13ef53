// A distance loop as runs: stretches that each follow one line or circle. It serves vor_LoopToTraces.
#pragma once

#include "VRONI/VorDiagram.h"

// From `start` to the start of the next run.
struct VorRun {
  Vec3 start;
  Vec3 centre;     // of an arc; a point of a line
  Vec3 direction;  // of a line: unit; zero for an arc
  double radius = 0;
  double sweep = 0;              // below 0 when clockwise
  VorSide side = VorSide::Both;  // Both: round an open end
  bool openSide = false;
  bool besideFold = false;  // where the trace runs back for a hair, so that `side` may be wrong

  bool IsLine() const { return direction != Vec3{}; }
};

// One run for each element and corner that the loop passes, on their true offsets; empty when these don't fit together.
std::vector<VorRun> vor_ExactRuns(const VorDiagram &diagram, const VorLoop &loop, double distance);
// All round a circle.
VorRun vor_CircleRun(const VorElement &circle, double distance, VorSide side);
// One run for each piece: always right within an eighth of the tolerance.
std::vector<VorRun> vor_PieceRuns(const VorDiagram &diagram, const VorLoop &loop);
