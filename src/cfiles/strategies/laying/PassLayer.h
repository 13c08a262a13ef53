// Passes that were planned flat, laid onto the part.
//
//   TraceList pieces;
//   QX_TRY(path_LayPass({run}, passList, pieces));
//   QX_TRY(path_WritePieces(run, std::move(pieces)));
//
// A piece is a polyline of tool tips, with the contacts as second positions and their normals as vectors. Between two
// points it lies within the run's tolerance of the part.
//
//   PassLayer.h      laying                           Pieces.h         clipping, ordering and writing
//   ParallelLines.h  lines across a region            FillArea.h       a pattern in a region
//   LiftOverPart.h   for passes with their own heights     Drops.h     single questions to the part
//   MaterialEntry.h  the ramp into a pass             Outline.h        where a pass leaves the part
//   WayIntoStock.h   the feed on the way down
#pragma once

#include <optional>

#include "cfiles/strategies/PathRun.h"

struct PassLayer {
  PathRun &run;
  // A pass ends here; without one, at path_LowestTip.
  std::optional<double> lowestZ;
  // Where the tool touches nothing it stays at this height; without one the pass ends.
  std::optional<double> missHeight;
};

// Append the pieces. Traces of the list whose ends meet are laid as one. Both fail as the projector does; Aborted.

// A pass goes half a step-over beyond the part's outline, farther only to reach a ledge below a wall, and does not run
// down its outer walls.
Status path_LayPass(const PassLayer &layer, const TraceList &passes, TraceList &pieces);
Status path_LayPass(const PassLayer &layer, const Trace &pass, TraceList &pieces);
// All of it, and nowhere below that height.
Status path_LayOnFloor(PathRun &run, double height, const TraceList &passes, TraceList &pieces);

// The bottom of the part, below which lies the table. A rounded outline has no edge at which a pass would end, and on a
// drafted wall a ball's tip gets there before its contact.
double path_LowestTip(const PathRun &run);

// Polylines: the traces, those whose ends meet as one, with arcs stroked finely enough for the run.
TraceList path_JoinPasses(const PathRun &run, const TraceList &passes);
