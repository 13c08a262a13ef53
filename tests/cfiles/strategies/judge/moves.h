// A program as the straight moves of the tool's tip. It is read by the tests' own machine (ppg/NcMachine.h), so CL text
// and G-code come to the same.
#pragma once

#include <vector>

#include "cfiles/mesh/shapes.h"
#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/strategies/judge/Needles.h"
#include "ppg/NcMachine.h"

struct Move : Stretch {
  double feed = 0;       // 0 at rapid
  int tool = 0;          // its number
  int operation = 0;     // from 0; G-code does not tell
  int compensation = 0;  // as of its Motion
  bool onCurve = false;
  std::optional<Vec3> bend;  // of a rapid move, where each axis goes at its own full speed
};

// Curves are followed within `sagitta`, holes are spelled out. A new tool appears at its first position.
std::vector<Move> MovesOf(const std::vector<Motion> &motions, double sagitta);
// Those of the job's CL text, in the place and unit in which the job was written.
std::vector<Move> MovesOf(const MillJob &job, double sagitta);

// The job's own; without one, a box from the highest curve or the part's top that holds all cuts.
BoundingBox StockBoxOf(const MillJob &job, const std::vector<Move> &moves);

// Lowers the needles to the upper side of a solid, or of what lies `offset` around it.
void LowerTo(const Soup &soup, double offset, Needles &stock);

// Lowers a box of needles to the job's stock, where that is a mesh or an offset of the part.
void ShapeAsStock(const MillJob &job, Needles &stock);

Cutter CutterOf(const MillJob &job, const Move &move);

void CutAll(const MillJob &job, const std::vector<Move> &moves, Needles &stock);
