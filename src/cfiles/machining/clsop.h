// Writes one operation as a part of a program: as APT CL text for the post-processor, or as commands of a desktop mill.
// MopProgram.h writes what comes before and after.
//
// Moves that come before a toolpath's first speed run at the operation's cut feed.
// Both writers give WriteFailed when the file has failed, and NoValidData for a number that is not finite.
#pragma once

#include <vector>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/machining/mop.h"
#include "cfiles/toolpath/files/clsmill.h"

// Option bits of a post that takes a helix or a spiral as such, not as points.
inline constexpr unsigned kAptHelixRecords = 2, kAptSpiralRecords = 4;

// What the program around an operation decides about its text.
struct AptOperationOptions {
  bool toolChanged = true, metric = true;
  unsigned optionBits = 0;
  bool withToolComment = false;
  std::vector<ClsRecord> ending = {};  // behind the toolpath's own records; places at transfer speed (Crossing.h)
  bool coolantSwitched = false;        // by an operation before, and not back since
};

// Writes the operation as APT CL text: name, comment, frame, feeds and records. A set-MCS operation writes nothing.
//
// NullReference when the toolpath asks for feeds that the operation lacks; then nothing is written. Where the frame
// isn't the world's, the rotary axes turn to it, and the machine's current angles become 0. The environment variable
// QRX_ZTRANS_FFACTOR gives the feed of Z translations in percent of the cut feed.
Status cls_WriteAptOperation(const AptOperationOptions &options, const MopRecord &operation, MachineRecord &machine,
                             OutputFile &file);

// Whether the tool turns counterclockwise. A tool without a direction, as in old parts, turns clockwise.
bool cls_HasLeftHandTool(const MopRecord &operation);

bool cls_CutsByPlunging(const MopRecord &operation);

// Whether QRX_ZTRANS_FFACTOR is between 0 and 100, so that Z translations are worth marking.
bool cls_SlowsZTranslations();

// Writes the operation as commands of a desktop mill; without a toolpath it writes nothing. Without a machine, moves
// with a tool axis are left out. `lastMoves` come behind the toolpath's own moves, at transfer speed (Crossing.h).
Status cls_WriteMachineOperation(bool toolChange, const MopRecord &operation, std::vector<ClsRecord> lastMoves,
                                 double stepsPerUnit, DesktopMillState &state, const MachineRecord *machine,
                                 OutputFile &file);

// What the Z-level routines of clslevels.h measure from: the primary rotary axis for a 4th-axis operation, else none.
std::optional<ClsRotaryLine> cls_LevelAxis(const MopRecord &operation, const MachineRecord &machine);
