// Passes beside a curve, from the farthest to the one that finishes the wall. The tool runs on the left of the curve,
// so a pass in the curve's direction is climb milling. A node stands for one curve, its boundary, and gets the pass
// lists.
//
//   QX_TRY(TraceProfile_MakeLevelProfiles(values, distance, levelZ, node));
//   for (TraceListHolder &list : node.passLists) QX_TRY(TraceProfile_MakeMultiplePasses(values, passes, list.traces));
//   TraceProfile_SetPassDirection(values, curves, node);
//
// No room for the tool is no failure, only no pass. All fail as the offsets do (offsets/traceoffset.h).
#pragma once

#include <functional>

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/patterns/PatternValues.h"

// Left keeps the curves as they are and Right reverses them. Of other numbers, which only turn closed curves, bit 2
// makes them counter-clockwise and bit 4 clockwise.
void TraceProfile_OrientBySide(CutSide side, TraceList &curves);

// Replaces the pass lists by one for each piece of the offset; a negative distance lies to the right.
Status TraceProfile_MakeLevelProfiles(const PatternValues &values, double distance, double levelZ, NestNode &node);
// With the values' corner radius, if any. That leaves material in inner corners, and never takes any from the part.
void TraceProfile_RoundCorners(const PatternValues &values, Trace &pass);

// Finishing passes lie next to the wall, roughing passes outside them.
struct SidePasses {
  int roughCount = 0;
  double roughStep = 0;
  int finishCount = 0;
  double finishStep = 0;

  double FinishWidth() const { return finishCount * finishStep; }
  // From the last pass, in the order of cutting; that one alone without any count.
  std::vector<double> Distances() const;
};

// The list holds the pass at the wall; the others are put before it, each starting beside its start.
Status TraceProfile_MakeMultiplePasses(const PatternValues &values, const SidePasses &passes, TraceList &list);

// With `cleanup`, and a step-over above the radius, spurs cut what would stand between the passes in corners.
Status TraceUncut_CheckProfileRest(const PatternValues &values, TraceList &list);

// Cuts the passes at the limits, and keeps the pieces whose middle is wanted.
void TraceProfile_KeepPieces(const TraceList &limits, const std::function<bool(const Vec3 &middle)> &isWanted,
                             TraceList &passes);
// Takes out of the passes what is nearer than the distance to other parts, or in them. These are closed, with their
// material on the right.
Status TraceProfile_KeepClearOf(const std::vector<const Trace *> &parts, double distance, double tolerance,
                                TraceList &list);

// Turns the passes as the direction asks; in mixed cuts the last is climb. One that starts within two step-overs of the
// last one's end is joined to it, unless the way there leads nearer to the curves; any other opens a list of its own.
void TraceProfile_SetPassDirection(const PatternValues &values, const CurveIndex &curves, NestNode &node);

// Bends the connections between closed passes, unless that brings one nearer to the curves than the distance.
void TraceProfile_SmoothConnections(double distance, const CurveIndex &curves, NestNode &node);
// Takes out the connections that are blocked. What one led to opens a list of its own.
void TraceProfile_RemoveConnections(const std::function<bool(const Trace &way)> &isBlocked, NestNode &node);
