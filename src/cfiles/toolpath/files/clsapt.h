// Writes the records of a toolpath as APT CL text, the input of the post-processor. cls_WriteAptOperation
// (machining/clsop.h) puts an operation's opening lines in front and fills in the settings.
//
// Markers become FEDRAT and RAPID lines where the speed changes. A GOTO that repeats the line before it is left out.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/files/clsaptwords.h"

struct AptSettings {
  bool metric = true;
  std::optional<ClsFeeds> feeds;
  bool leftHandTool = false;         // turns counter-clockwise, also where its speed is above 0
  double zTranslationPercent = 100;  // of the cut feed
  // Whether the post takes a helix or a spiral as its two records; else it gets the points.
  bool helixRecords = false, spiralRecords = false;
  bool toolChanged = true;       // else the first LOADTL is left out
  bool coolantSwitched = false;  // before, so that the lines after a tool change come also without one
  // Whole lines, with their line ends.
  std::string linesAfterMode, linesAfterToolChange;
  // For a head that tilts about a pivot this far above the tip: positions are written in the machine's frame.
  std::optional<double> pivotLength;
  // The first GOTO also turns the rotary axes, as a GOTO5AX.
  std::optional<std::pair<ClsRotaryAngle, ClsRotaryAngle>> firstGotoAngles;
  // What the toolpath lacks at its end. The tool goes to these places at transfer speed; a RAPID only follows a feed.
  std::vector<ClsRecord> ending;
};

// What follows "SPINDL/". Tapping turns as its hand says, whatever the tool and the sign of the speed.
std::string cls_AptSpindleText(const ClsToolpath &toolpath, bool leftHandTool, double speed);

// Whether a marker or a paint record asks for a feed. Without feeds only transfers can be written, as RAPID.
bool cls_NeedsFeeds(const ClsToolpath &toolpath);

// Whether the first move comes before any speed, and would thus run at that of the operation before.
bool cls_StartsWithoutSpeed(const ClsToolpath &toolpath);

// NullReference, and nothing is written, when feeds are needed and missing; NoValidData for a number that is not
// finite; WriteFailed.
Status cls_WriteAptRecords(const AptSettings &settings, const ClsToolpath &toolpath, OutputFile &file);
