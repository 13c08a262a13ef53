// What the drivers that clear an area share: the levels of every region, and the passes of each level by the driver's
// own two steps.
//
//   QX_TRY(path25_PrepareAreas({}, run));
//   QX_TRY(path25_CutAreas({.makePasses = ..., .addLeads = ...}, run));
//   return path25_LinkRun(nullptr, run);
#pragma once

#include "cfiles/passes/leads/pathentryexit.h"
#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/strategies/planar/levels/LevelsAbove.h"
#include "cfiles/strategies/planar/part/PartInTheWay.h"

// What stands around the tool at one level of a region.
struct AreaWalls {
  TraceList curves;  // the boundary, at the top of the region, and the islands that reach up to the level
  NestTree tree;     // of them
  CurveIndex index;
  double cutRadius = 0;               // of the tool, at the height of the boundary
  double highestRadius = 0;           // of the tool, at the height of the highest curve of all
  double partFrom = 0;                // only what the part has above that stands in the way
  LevelsAbove *above = nullptr;       // those of the region that are cut before
  std::optional<double> standingTop;  // over its passes, where that is known
  double lowestLevel = 0;             // of the region
  bool hasIslandsBelow = false;       // on a lower level there are more curves
};

struct AreaSteps {
  bool splitNested = true;                // a region inside an island has levels of its own
  std::function<NestTree()> makeRegions;  // curves that are profiled, in place of the nest of the run's curves
  double radiusBefore = 0;                // of a tool that has done the same: the levels go as deep as it went
  // Where this is there, what stands above the first level goes in levels of its own.
  const StandingStock *standing = nullptr;
  // Fills an empty level: path25_SetBorders, then a pattern; all flat at its height. While walls and cut radius stay
  // the same it is called once, and the levels get copies.
  std::function<Status(AreaWalls &walls, ZLevel &level)> makePasses;
  // For each copy.
  std::function<Status(const AreaWalls &walls, bool isLast, ZLevel &level)> addLeads;
};

// Makes the levels of all regions among the run's curves, and writes them (path25_WriteLevels).
Status path25_CutAreas(const AreaSteps &steps, PlanarRun &run);

// The borders of the tool's centre, less what the part has in its way above the curves, become the level's regions, and
// their tree its nest.
Status path25_SetBorders(const AreaWalls &walls, PlanarRun &run, TraceList borders, ZLevel &level);

// From the block, with half the run's tolerance. BadStepover, also for more than kMaxSteps across the curves.
Status path25_GetPatternValues(const PlanarRun &run, PatternValues &values);

// A pattern whose cuts run from wall to wall, and its wall passes. Where these have compensation they get their way in,
// from the side away from the curves, and the other cuts keep off their walls.
using MakePattern = std::function<Status(const PatternValues &values, NestTree &tree)>;
Status path25_CutToWalls(const MakePattern &makePattern, const PatternValues &values, const PlanarRun &run,
                         const TraceList &curves, ZLevel &level);
// Joins lines that are all cut one way (LineReturns.h); of a finished level, before the leads.
Status path25_JoinOneWayLines(const PlanarRun &run, ZLevel &level);
// Compensation and smooth connections for a pattern of offsets; before the leads, which are tried where they will lie.
void path25_FinishOffsets(const MopCutParams &cut, ZLevel &level);

// The leads of Pocketing, Facing or Profiling at a place. They keep the cut radius and the stock away from the walls,
// and off all that the part has in the way.
LeadRules path25_LeadRules(MopType type, const CurveIndex &walls, double touchDistance, const ToolPlace &place,
                           const PlanarRun &run);
// For the ramps of a level, which begin just above what stands there.
std::function<double(const Vec3 &place)> path25_RampFrom(const AreaWalls &walls);
// All of these for one level of an area.
LeadRules path25_AreaLeadRules(MopType type, const AreaWalls &walls, double levelZ, double stock, const PlanarRun &run);
// pathentryexit_AddEntryExitToTree by those rules, if they have a ramp: without one the passes of an area get no leads.
Status path25_AddAreaLeads(const LeadRules &rules, ZLevel &level);
