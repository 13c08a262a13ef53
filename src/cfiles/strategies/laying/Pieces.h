// Finished passes on their way into the toolpath: kept within the regions, put in order, joined and written.
#pragma once

#include <vector>

#include "cfiles/strategies/PathRun.h"

// Keeps what lies in the run's regions, if it has any. The parts of a pass keep their direction, heights and order.
void path_ClipToRegions(const PathRun &run, TraceList &passes);

// The pieces of parallel lines in cutting order: on to the next line while that has a piece beside this one, so that
// one side of a hole is finished before the other.
TraceList path_OrderPieces(const Vec3 &direction, std::vector<TraceList> lines);

// Writes them under the markers of their pass codes, as cuts without one, and with placeholders for path_LinkRun
// between them. In skim mode those that lie within `reach` of each other, else within the tool's diameter, are joined
// by a cut over the part instead; with a greater reach than that none of these goes up or down a wall. Fails as the
// projector does; Aborted.
Status path_WritePieces(PathRun &run, TraceList pieces, double reach);
Status path_WritePieces(PathRun &run, TraceList pieces);
// Whether a piece that starts there would be joined to where the toolpath ends so far.
Status path_CanJoin(PathRun &run, const Vec3 &start, double reach, bool &canJoin);

// Makes a closed pass start as near as it can to where the toolpath ends so far.
void path_StartNearTool(const PathRun &run, Trace &loop);

// Whether the pass with this number, which as it was made is a climb cut, is to be reversed.
inline bool path_RunsBackward(CutDirection direction, int number) {
  return direction == CutDirection::Conventional || (direction == CutDirection::Mixed && number % 2 == 1);
}

// Where the toolpath ends so far.
std::optional<Vec3> path_LastPosition(const PathRun &run);
