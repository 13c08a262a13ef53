// Reads a G-code program into a toolpath: its moves, feeds and spindle speeds.
//
// The reader follows G0 to G3, the planes and units, absolute and incremental places and centres, M3 to M5, and the
// words X Y Z I J K R F S (GCodeWords.h). The program ends at M2 or M30. The tool starts at the origin, but moves
// before the first line that names a Z take the height of that line, unless it is incremental.
//
// No cut may get lost because the reader doesn't know a word:
// - A line that names a place beside an unknown G code or word is refused.
// - A line that calls something is refused, unless it is only a name, which may as well be harmless.
// - All else that is unknown is skipped.
//
// Numbers that aren't a place on the part never become a move:
// - Dwells and table entries (G4, G10) are left out.
// - G92 before the first move says where the tool starts.
// - The machine's own places (G28, G30, G53, G153, SUPA) are unknown, so the tool only rises as high as it has been.
//
// A line is also refused if the program would cut in the wrong place or at the wrong feed from there on:
// - variables, jumps and loops
// - shifted, scaled, turned or polar coordinates (G92 or another work offset later on, G52, G51, G16)
// - other axes away from 0
// - arcs of several turns (by P or a pitch)
// - feeds that are not by the minute (G93, G95)
// - cutter compensation (G41, G42), without which the tool's centre would run along the wall
// - a second tool that cuts (M6), but not one that is only called or changed
//
// The log names each line that is refused or not followed. Remarks name the refused line, and the stops that are left
// out (M0, M1).
//
// A cut that follows a rapid move gets its feed again. Before the program names a feed, a marker asks for the
// operation's.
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
  // These are handed on to cls_CreateToolpath.
  bool metric = true;
  std::string name, toolText;
  const ToolEntry *tool = nullptr;
  CoordFrame msys;

  bool speedsInRpm = true;                             // else they are marked as RPS
  ArcCentreMode centreMode = ArcCentreMode::Absolute;  // until the program names one (G90.1, G91.1)
  char commentCharacter = '(';
};

// Unsupported for a line that is refused; UnreadableProgram when the file can't be opened. Degenerate for an arc that
// has no centre, whose R is too small for its ends, or whose radii at the two ends differ by more than 0.1 mm (0.004
// inch).
Status GCode_ReadFile(const std::string &path, const GCodeOptions &options, Owned<ClsToolpath> &toolpath);
Status GCode_Read(InputFile &file, const GCodeOptions &options, Owned<ClsToolpath> &toolpath);

// Reads a program of unknown origin; the centre mode of the options is ignored. Centres count from the arc's start, as
// on most machines. Only if that gives Degenerate is the program read again with absolute centres.
Status GCode_ReadForeignFile(const std::string &path, GCodeOptions options, Owned<ClsToolpath> &toolpath);
