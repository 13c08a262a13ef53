// What the drivers that clear an area share: the levels of every region, and their passes, which two functions of the
// driver make.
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
  // If it is set, what stands above the first level is cut in levels of its own.
  const StandingStock *standing = nullptr;
  // Makes the passes of an empty level, all flat at its height: calls path25_SetBorders, then a pattern. It is called
  // once for successive levels with the same walls and cut radius, which get copies of the passes.
  std::function<Status(AreaWalls &walls, ZLevel &level)> makePasses;
  // Adds the leads to the passes of each level.
  std::function<Status(const AreaWalls &walls, bool isLast, ZLevel &level)> addLeads;
};

// Makes the levels of all regions among the run's curves, and writes them (path25_WriteLevels).
Status path25_CutAreas(const AreaSteps &steps, PlanarRun &run);

// Makes the borders of the tool's centre the regions of a level, and their tree its nest. The places where the part is
// in the tool's way are taken out first.
Status path25_SetBorders(const AreaWalls &walls, PlanarRun &run, TraceList borders, ZLevel &level);

// Reads the values of a pattern from the block, with half the run's tolerance. BadStepover, also for more than
// kMaxSteps across the curves.
Status path25_GetPatternValues(const PlanarRun &run, PatternValues &values);

// Makes a pattern whose cuts run from wall to wall, and the passes along the walls. With compensation, these passes get
// a way in from the side away from the curves, and the other cuts keep off the walls.
using MakePattern = std::function<Status(const PatternValues &values, NestTree &tree)>;
Status path25_CutToWalls(const MakePattern &makePattern, const PatternValues &values, const PlanarRun &run,
                         const TraceList &curves, ZLevel &level);
// Joins lines that are all cut one way (LineReturns.h). Call it when the passes of a level are complete, but before the
// leads are added.
Status path25_JoinOneWayLines(const PlanarRun &run, ZLevel &level);
// Adds compensation and smooth connections to a pattern of offsets. Call it before the leads are added, for they are
// tried where they will lie.
void path25_FinishOffsets(const MopCutParams &cut, ZLevel &level);

// The rules for the leads of Pocketing, Facing or Profiling at a place. Leads stay `touchDistance` away from the walls,
// which is the cut radius and the stock, and keep off all that the part has in the way.
LeadRules path25_LeadRules(MopType type, const CurveIndex &walls, double touchDistance, const ToolPlace &place,
                           const PlanarRun &run);
// Tells where the ramps of a level begin: just above what stands at the place.
std::function<double(const Vec3 &place)> path25_RampFrom(const AreaWalls &walls);
// The rules for the leads and ramps of one level of an area.
LeadRules path25_AreaLeadRules(MopType type, const AreaWalls &walls, double levelZ, double stock, const PlanarRun &run);
// Adds leads by the rules (pathentryexit_AddEntryExitToTree) if they have a ramp. Without a ramp the passes of an area
// get no leads.
Status path25_AddAreaLeads(const LeadRules &rules, ZLevel &level);
