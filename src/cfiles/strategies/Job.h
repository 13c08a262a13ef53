// What a driver is given: the operation, the workpiece that it is for, and the toolpath to append to.
//
// Rows of operations.cpp ask through the functions, which may make what is asked for only then.
#pragma once

#include <limits>

#include "cfiles/contact/projection/proj.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/machining/mop.h"
#include "cfiles/machining/pathparams.h"
#include "cfiles/toolpath/tools/Tool.h"

// What stands on the machine. Part, stock and the operation's regions are borrowed, and given in the machining frame.
struct Workpiece {
  bool metric = true;
  CoordFrame frame;  // where that frame lies in the world
  MachineRecord machine;
  Geom *part = nullptr;
  StockRecord *stock = nullptr;
  BoundingBox curves;                      // of all that the part has, chosen or not
  BoundingBox otherCurves;                 // of what is in view and not chosen
  std::vector<const MopRecord *> earlier;  // the operations before this one, in order
  std::vector<const MopRecord *> later;    // and those behind it
  // Newer toolpaths were generated in one go with this one, and nobody has accepted them.
  static constexpr ObjectId kAllAccepted = std::numeric_limits<ObjectId>::max();
  ObjectId acceptedUntil = kAllAccepted;

  // Kept from one operation to the next, and rebuilt only for another geometry, tool or tolerance (PathSetup.h).
  Owned<Projection> partProjection, stockProjection;
  bool countsCuts = false;  // the driver of the last operation has asked what earlier ones have cut
  StandingStock standing;   // what the earlier operations have left, when job_FollowStock was last called
  StandingStock standingPoints{.pointwise = true};  // the same, when job_FindStockPoints was
};

JobBoxes job_BoxesOf(const Workpiece &workpiece);

// Brings `standing` up to date. Call it before the part is projected: it may use the part's mesh offsets. Aborted.
Status job_FollowStock(Workpiece &workpiece);
// Copies what `standingPoints` shows, or a window of the same stock.
Status job_FindStockPoints(const StandingWindow &window, Workpiece &workpiece, StandingStock &points);

// The same for what must not take an unknown stock for air: without one the part, or what is drawn, counts as cut from
// a block that just holds it.
Status job_FollowBlank(Workpiece &workpiece);

// The operation has the blocks and the kind of tool that its type calls for.
struct Job {
  Workpiece &workpiece;
  const MopRecord &operation;
  ClsToolpath &toolpath;  // holds its header records

  const ToolEntry &Tool() const { return *operation.tool; }
  const MillToolRecord &MillTool() const { return *operation.tool->mill; }
  const MopCutParams &Cut() const { return operation.strategy->cut; }
  const MopEntryExitParams &EntryExit() const { return operation.strategy->entryExit; }
  const MopClearanceParams &Clearance() const { return *operation.clearance; }
  // Empty when none were chosen.
  const MopRegions &Regions() const;
  TraceList CopyRegions() const;
  JobBoxes Boxes() const { return job_BoxesOf(workpiece); }
};
