// Reads a G-code program into a toolpath: its moves, feeds and spindle speeds.
//
// It follows G0 to G3, the planes and units, absolute and incremental places and centres, M3 to M5, and the words
// X Y Z I J K R F S (GCodeWords.h), and ends at M2 or M30. The tool starts at the origin, but the moves before the
// first one that names a Z take that one's height, unless it is incremental.
//
// One rule keeps it from losing what cuts: a line that names a place beside a G code or a word that isn't known is
// refused, and so is a line that calls something, unless it is no more than a name: that may as well be harmless.
// Whatever else isn't known is passed over. A remark names the stops that are left out (M0, M1). Numbers that are no
// place on the part never become a move:
// - Dwells and table entries (G4, G10) are left out. G92 before the first move says where the tool starts.
// - Where the machine's own places lie (G28, G30, G53, G153, SUPA) is unknown. The tool rises as high as it has been.
// - What would cut in the wrong place or at the wrong feed further on is refused as well: variables, jumps and loops;
//   shifted, scaled, turned or polar coordinates (G92 or another work offset later on, G52, G51, G16); other axes away
//   from 0; arcs of several turns (by P or a pitch); feeds that are not by the minute (G93, G95); cutter compensation
//   (G41, G42), without which the tool's centre runs along the wall; a second tool that cuts (M6), but not one that is
//   only called or changed.
// The log names each of these lines, and a remark the one that is refused.
//
// A cut that follows a rapid move gets its feed again; before the program names one, a marker asks for the operation's.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/toolpath/cls.h"

// What I, J and K give.
enum class ArcCentreMode {
  Absolute = 0,   // the centre; a word that is left out keeps its value
  FromStart = 1,  // the way from the arc's start to it; a word that is left out is 0
  PlusStart = 2,  // the sum of the centre and the start
};

struct GCodeOptions {
  // As for cls_CreateToolpath.
  bool metric = true;
  std::string name, toolText;
  const ToolEntry *tool = nullptr;
  CoordFrame msys;

  bool speedsInRpm = true;                             // else they are marked as RPS
  ArcCentreMode centreMode = ArcCentreMode::Absolute;  // until the program names one (G90.1, G91.1)
  char commentCharacter = '(';
};

// Unsupported for a line that is refused; UnreadableProgram when the file can't be opened. Degenerate for an arc
// without a centre, whose R is too small for its ends, or whose radii at the two ends differ by more than 0.1 mm (0.004
// inch).
Status GCode_ReadFile(const std::string &path, const GCodeOptions &options, Owned<ClsToolpath> &toolpath);
Status GCode_Read(InputFile &file, const GCodeOptions &options, Owned<ClsToolpath> &toolpath);

// For a program of unknown origin, whatever the options' centre mode: centres count from the arc's start, as on most
// machines, and are absolute only if that gives Degenerate.
Status GCode_ReadForeignFile(const std::string &path, GCodeOptions options, Owned<ClsToolpath> &toolpath);
