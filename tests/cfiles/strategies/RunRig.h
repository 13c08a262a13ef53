// A run that has begun, for tests of the services that the 3-axis drivers share. It throws what fails.
#pragma once

#include "cfiles/contact/dropping.h"
#include "cfiles/strategies/PathRun.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tracer.h"

struct RunRig {
  static constexpr double kTolerance = 0.01;

  // The order of the steps counts: the allowance is set first, then the projection is made with
  // the same allowance, and only then does the run begin.
  RunRig(const Soup &soup, std::string_view tool, double allowance = 0) : part(GeomOf(soup)) {
    cut.stock = allowance;
    Require(proj_CreateOrUpdate(ProjectionMode::Grid, {kTolerance, kTolerance, allowance}, *ParseTool(tool), *part,
                                projection));
    Require(path_BeginRun(RegionNeed::Optional, run));
  }

  Owned<Geom> part;
  Owned<Projection> projection;
  MopCutParams cut{.intol = kTolerance, .outtol = kTolerance};
  MopEntryExitParams entryExit;
  MopClearanceParams clearance;
  TraceList regions;
  Owned<ClsToolpath> toolpath = ToolpathOf("MOTION/START");
  // Members are initialised in the order of their declaration, so job must stay below the
  // parameters and run below both job and toolpath, which it dereferences.
  PathJob job{.projection = projection,
              .cut = cut,
              .entryExit = entryExit,
              .clearance = clearance,
              .regions = regions,
              .samplingStep = 1};
  PathRun run{.job = job, .toolpath = *toolpath};
};
