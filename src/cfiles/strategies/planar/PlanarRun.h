// One call of a 2.5-axis driver: the steps that all nine take, in the order in which they take them.
//
//   Status path25_Scribing(const PlanarJob &job, ClsToolpath &toolpath) {
//     return path25_Run({"Scribing"}, ToleranceRule::Inside, job, toolpath, [](PlanarRun &run) {
//       QX_TRY(path25_PrepareCurves({.keepOpen = true}, run));
//       QX_TRY(WriteScratches(run));  // with placeholders at run.transferHeight
//       return path25_LinkRun(nullptr, run);
//     });
//   }
#pragma once

#include <map>
#include <optional>

#include "cfiles/contact/projection/proj.h"
#include "cfiles/passes/levels/tah.h"
#include "cfiles/strategies/DriverFrame.h"
#include "cfiles/strategies/planar/Path2.h"
#include "cfiles/strategies/planar/curves/BrokenEdges.h"
#include "cfiles/strategies/planar/curves/StackedCurves.h"
#include "cfiles/trace/regions/TraceRegions.h"

class PartInTheWay;

// How the tolerance of a run follows from the block's `intol` and `outtol`, neither of which may be negative.
enum class ToleranceRule {
  Inside,           // `intol`, at least 1e-6
  Mean,             // of both, at least that
  InsideOrGeneral,  // `intol`, or the general tolerance when there is none
};

struct DepthNotes {
  struct Move {
    Vec3 from, to;
  };

  double deepestLevel = 0;                  // below the one above it, or below its curve
  std::vector<Move> firstMoves, lastMoves;  // on the highest and on the lowest level of each region
  bool hasIslands = false;                  // an area that is cleared
  bool millsOffLips = false;                // LineDoubts.h
};

// What is known of a curve.
struct CurveFacts {
  // Whether the curve is drawn off the part, and spares something on lower ground that is no higher than the curve.
  bool sparesLowTop = false;
  // The height at which the curve was drawn, if it has been raised since: any curve to "Top (T)", or an island to the
  // top of the part in it. Raising an island doesn't raise the first level.
  std::optional<double> drawnAt;
  std::optional<double> wallFoot;      // of a boundary, where the other end of a slanting wall was among the curves
  std::optional<double> groundBeside;  // most of the part along it, on the side that is cut
  bool isIslandOfPart = false;         // as high as the part is there, also below "Top (T)"
  double partFrom = 0;                 // only what the part has above that stands in the way of its cut
};

// The job's cut block. Without a part the typed side and depth count, whatever the block asks for.
MopCutParams path25_CutOf(const PlanarJob &job);

struct PlanarRun {
  const PlanarJob &job;
  ClsToolpath &toolpath;
  const MopCutParams cut = path25_CutOf(job);
  // The run's own copy, which the linker reads. The linker's leads know no walls, so both are Plunge unless a driver
  // changes them.
  MopEntryExitParams entryExit = job.entryExit;
  double tolerance = 0;
  double radius = 0;                                   // the largest of the tool
  double stock = cut.stock;                            // that is left in the end
  double cutDepth = cut.roughDepth + cut.finishDepth;  // below a curve; a thread has its length
  double longestWayIn = 0;      // for a driver that comes in from beside the block: how far beyond its leads it starts
  Owned<Projection> partProbe;  // the thin flat tool on the part that tells depths and sides, as long as it is needed
  bool runsOnCurves = false;    // the tool's axis, in place of beside them
  bool stepsDown = false;       // for the linker: passes lie farther from the wall as a ball or a taper goes deeper

  // Known from path25_SetCurves on.
  TraceList curves;
  std::map<const Trace *, CurveFacts> facts;  // of those about which there are any
  double top = 0;                             // of them all
  double lowestCurve = 0;                     // as they were set
  double transferHeight = 0;                  // above that, the stock and the part
  double bottom = -DBL_MAX;                   // for a driver that leaves its leads to the linker: none may go lower
  std::shared_ptr<PartInTheWay> inTheWay;     // what the tool keeps off: all above the top, or what a driver sets
  int contoursWithoutLead = 0;                // that were to have one
  int tightCurves = 0;                        // TightCurves.h
  DepthNotes depths;                          // DepthDoubts.h
  std::vector<CutWall> cutWalls;              // below their curves the part keeps no tool off
  const StandingStock *standing = nullptr;    // for a driver that has asked the job; else all below the top stands
  bool heldOffByShank = false;                // somewhere material stays that the flutes alone could reach
  bool shankRubs = false;                     // then also on what stays
  bool endsLinesEarly = false;                // carved ones, before the part beside them
  bool cutsUnderPart = false;                 // all that a curve at the part's bottom stands for
  std::vector<Vec3> takenBehindLines;         // by a wide profile that comes through other selected lines
  bool leavesGaps = false;                    // beside a contour, where the tool does not fit

  // Where the levels below a curve begin. The curve itself tells how high the wall stands.
  double TopOf(double curveHeight) const { return cut.useGivenZ ? cut.givenZ : curveHeight; }

  CurveFacts FactsOf(const Trace &curve) const;
  // The height at which the curve was drawn.
  double DrawnAt(const Trace &curve) const;
};

// Checks the curves and tolerances, does the `work` of a driver, and adds the remarks on what the run has noted, all
// within path_RunDriver.
Status path25_Run(const DriverLog &log, ToleranceRule rule, const PlanarJob &job, ClsToolpath &toolpath,
                  const std::function<Status(PlanarRun &)> &work);

// Takes the curves as they are, and works out the heights. BadClearance; NoToolpath without a curve.
Status path25_SetCurves(TraceList curves, PlanarRun &run);
// The same for the job's regions, which are tidied first (trace_PrepareRegions), within a quarter of the tolerance. Of
// curves above each other only the highest stays, and of an area's boundary that was drawn twice only the last copy. If
// `givenZ` is in use, curves below it are raised to it, except islands of the part, and curves above the material are
// lowered to its top.
Status path25_PrepareCurves(const PrepareOptions &options, PlanarRun &run);
// The same for curves that are profiled. The curves at the two ends of a slanting wall become one, too.
Status path25_PrepareProfiles(const PrepareOptions &options, PlanarRun &run);
// The same for curves that bound areas. The part tells which of them are islands, and how high (StackedCurves.h).
Status path25_PrepareAreas(const PrepareOptions &options, PlanarRun &run);

// Replaces the levels that are too deep for the shank, which would touch what stands beside the groove, by one as deep
// as the flutes are long. For a tool whose axis runs on its curve.
void path25_KeepShankOut(double curveTop, ZLevels &levels, PlanarRun &run);

// Reads the block's depths and steps, which are counted from a top. BadZLevels for a depth below 0, BadStepdown for a
// step that doesn't cover its depth in kMaxSteps.
Status path25_GetStepDown(double top, const MopCutParams &cut, StepDown &steps);

// Makes the run's part probe, if it has none yet. BadArgument without a part.
Status path25_MakePartProbe(PlanarRun &run);
// Makes a probe of any radius, on any part.
Status path25_MakeThinProbe(double radius, const PlanarRun &run, Geom &part, Owned<Projection> &probe);

// How high material may stand at a place before the operation.
double path25_StandingTop(const Vec3 &place, const PlanarRun &run);

// The radius that the tool clears, as the patterns want it: that of its flat end, but always more than half the
// step-over.
double path25_PatternRadius(double stepover, const PlanarRun &run);

// More than cutter compensation ever has to move a worn tool; 0 if it isn't in use. Moves without compensation stay
// that much farther off the walls.
inline double path25_LargestOffset(const PlanarRun &run) { return run.cut.compensation() ? 0.1 * run.radius : 0; }

// Replaces the placeholders, adds entry and exit, and slows the ways down in material. With a floor (LinkFloors.h) and
// in skim mode, close passes are joined directly where the floor lets the tool through, and other links skim over the
// stock. NoToolpath when no move was written.
Status path25_LinkRun(Projection *floor, PlanarRun &run);
// The same with a floor that is made only if it is needed. If that fails, the tool crosses at the transfer height.
Status path25_LinkOverFloor(const std::function<Owned<Geom>()> &makeFloor, PlanarRun &run);
