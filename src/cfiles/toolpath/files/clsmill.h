// Writes a toolpath in the command language of the desktop mills, which know only straight moves in whole steps: arcs
// are stroked with the general tolerance and hole cycles spelled out. Feeds go out in whole millimetres a minute: those
// of the operation are in the unit of the tolerances (bs.h), and so is a FEDRAT that names none.
// cls_WriteMachineOperation (machining/clsop.h) calls these for an operation.
//
// All give WriteFailed, or NoValidData for a number that the mill can't take.
#pragma once

#include <optional>
#include <vector>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/toolpath/cls.h"

// What the mill was last told; it lasts for a whole program.
struct DesktopMillState {
  double lastFeed = -1, lastSpindle = -1;
};

// The line about which the fourth axis turns the part.
struct ClsRotaryLine {
  Vec3 centre, direction;
};

double cls_DistanceFromRotaryLine(const Vec3 &point, const ClsRotaryLine &line);

struct DesktopMillSettings {
  double stepsPerUnit = 100;
  std::optional<ClsFeeds> feeds;            // without them markers leave the feed alone
  std::optional<ClsRotaryLine> fourthAxis;  // without it moves with a tool axis are left out
  std::vector<ClsRecord> lastMoves;         // positions that the toolpath lacks, to which the tool goes as a transfer
};

// The speed code, if the speed has changed.
Status cls_WriteMillSpindle(double speed, DesktopMillState &state, OutputFile &file);

// Unsupported for a cycle in another system's words, whose holes would stay undrilled.
Status cls_WriteMillRecords(const DesktopMillSettings &settings, const ClsToolpath &toolpath, DesktopMillState &state,
                            OutputFile &file);

// For the toolpath of a table rotation: clears the part, then turns the table.
Status cls_WriteTableRotation(const ClsToolpath &toolpath, double stepsPerUnit, OutputFile &file);
