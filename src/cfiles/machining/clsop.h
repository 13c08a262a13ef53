// One operation of a program, in the two languages that leave the system. MopProgram.h frames them.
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

// How an operation stands in its program.
struct AptOperationOptions {
  bool toolChanged = true, metric = true;
  unsigned optionBits = 0;
  bool withToolComment = false;
  std::vector<ClsRecord> ending = {};  // behind the toolpath's own records; places at transfer speed (Crossing.h)
  bool coolantSwitched = false;        // by an operation before, and not back since
};

// APT CL text: name, comment, frame, feeds and records. A set-MCS operation writes nothing. NullReference, and nothing
// is written, when the toolpath asks for feeds that the operation lacks. Turning the rotary axes for a tilted frame
// sets the machine's current angles to 0. QRX_ZTRANS_FFACTOR gives the feed of Z translations in percent of the cut
// feed.
Status cls_WriteAptOperation(const AptOperationOptions &options, const MopRecord &operation, MachineRecord &machine,
                             OutputFile &file);

// A tool without a direction, as in old parts, turns clockwise.
bool cls_HasLeftHandTool(const MopRecord &operation);

// Whether its plunges are its cuts.
bool cls_CutsByPlunging(const MopRecord &operation);

// Whether that percentage is between 0 and 100, so that Z translations are worth marking.
bool cls_SlowsZTranslations();

// Commands of a desktop mill; none for an operation without a toolpath. Moves with a tool axis need the machine. The
// last moves are those of AptOperationOptions.
Status cls_WriteMachineOperation(bool toolChange, const MopRecord &operation, std::vector<ClsRecord> lastMoves,
                                 double stepsPerUnit, DesktopMillState &state, const MachineRecord *machine,
                                 OutputFile &file);

// What the Z-level routines of clslevels.h measure from: the primary rotary axis for a 4th-axis operation, else none.
std::optional<ClsRotaryLine> cls_LevelAxis(const MopRecord &operation, const MachineRecord &machine);
