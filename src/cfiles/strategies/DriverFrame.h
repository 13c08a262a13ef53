// The drivers turn an operation's blocks, tool and geometry into a linked toolpath:
//
//   planar/   2.5-axis milling, from curves (Path2.h)
//   roughing/ 3-axis roughing, in levels and by plunges (Roughing.h)
//   finishing/ 3-axis finishing of the whole part, its hills and its plateaus (Finishing.h)
//             finishing/guided/ along regions, curves and programs (Guided.h); finishing/valleys/ in corners
//             (Valleys.h)
//   rotary/   the 4th axis (Path4.h)
//   PathRun.h what the 3-axis and 4th-axis drivers, which work from the part, have in common
//
// A driver appends to a toolpath that has its header records, and never changes the blocks that it is given. Here is
// the frame that all run in.
#pragma once

#include <functional>
#include <string>

#include "cfiles/base/status.h"
#include "cfiles/machining/MopParams.h"
#include "cfiles/toolpath/cls.h"

// The log gets "Starting " and "Ending ", each with the name, so many blanks and a row of asterisks.
struct DriverLog {
  std::string_view name;
  int blanksAtStart = 7, blanksAtEnd = 7;
};

// Writes the first line now, and the second when it goes.
class [[nodiscard]] LoggedDriver {
 public:
  explicit LoggedDriver(const DriverLog &lines);
  ~LoggedDriver();
  LoggedDriver(const LoggedDriver &) = delete;

 private:
  const DriverLog log;
};

struct MillToolRecord;

// Runs `work` between the two log lines, as a computation that can be cancelled and may run out of memory, and ends
// with path_EndRun.
Status path_RunDriver(const DriverLog &log, ClsToolpath &toolpath, const std::function<Status()> &work);

// A toolpath without a position is NoToolpath. Success tidies the toolpath, any failure empties it.
Status path_EndRun(Status status, ClsToolpath &toolpath);

// NoToolpath when nothing was written that could be linked.
Status path_RequireMoves(const ClsToolpath &toolpath);

// BadTolerances when one is negative or not finite, or both are below 1e-6.
Status path_CheckTolerances(const MopCutParams &cut);

// Remarks that the shank leaves material which the flutes alone could reach. The remark also says that the shank keeps
// off, unless it `rubs` on other stock.
void path_RemarkShank(const MillToolRecord &tool, bool rubs = false);
// Remarks that the shank ploughs through what earlier operations have left.
void path_RemarkShankInStock(const MillToolRecord &tool, double depth);

enum class ArcFitting {
  Passes,  // of 2.5 axes, which get their links later: upright planes, and limits that follow from the tolerance
  Linked,  // tilted planes too when all three are asked for, the block's limits, and no arcs in ramps
};

// In the planes that the block asks for, if any.
Status path_FitArcs(ArcFitting fitting, const MopCutParams &cut, ClsToolpath &toolpath);
