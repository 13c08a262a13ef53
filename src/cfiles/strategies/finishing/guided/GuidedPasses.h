// The steps that the drivers of Guided.h share, with each other and with the strips of valleys.
#pragma once

#include <vector>

#include "cfiles/strategies/PathRun.h"

// Each of a run's passes may come in several traces.
using PlannedPasses = std::vector<TraceList>;

// The number of cuts that the block gives; or 0, and the run has its step-over. BadStepover.
Status guided_CountOrStepover(PathRun &run, int &count);
// The fewest steps, and at least one, that cover a length at the run's step-over. BadStepover for too many.
Status guided_CountSteps(double length, const PathRun &run, int &count);

// The job's curves as polylines at the height 0, joined where their ends meet.
Status guided_PrepareCurves(const PathRun &run, TraceList &curves);

// Reverses every second pass, unless all are to run one way.
void guided_Alternate(const PathRun &run, PlannedPasses &passes);
// Lays and writes them in order. It fills the phase of the progress bar.
Status guided_Cut(PathRun &run, PlannedPasses passes);

TraceList guided_PassThrough(std::span<const Vec3> points);

// The places on a polyline that has a length, by their share of it.
class Ruler {
 public:
  explicit Ruler(const Trace &polyline);

  // A share below 0 or above 1 goes on round a closed polyline, and stops at the end of an open one.
  Vec3 At(double share) const;

  double length = 0;
  bool closed = false;
  std::vector<double> shares;  // of its points, rising

 private:
  std::vector<Vec3> points;
};
