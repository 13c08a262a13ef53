// Reads a G-code program into a toolpath: its moves, feeds and spindle speeds.
//
// It knows G0 to G3, G17 to G21, G90 and G91 (also as M90 and M91), M3 to M5, and the words X Y Z I J K R F S. A line
// is read from its first such letter in capitals on, and up to its comment or a semicolon. The tool starts at the
// origin.
//
// Other codes are passed over, work offsets too, but numbers that are no place on the part never become a move:
// - Dwells and table entries (G4, G10) are left out. G92 before the first move says where the tool starts.
// - Where the machine's own places lie (G28, G30, G53) is unknown; for them the tool rises as high as it has been.
// - Canned cycles, macro calls, and shifting, scaling or turning the coordinates (G92 later on, G52, G51, G68) are
//   refused, because the rest would cut in the wrong place.
// The log names each of these lines.
//
// A cut that follows a rapid move gets its feed again; before the program names one, a marker asks for the operation's.
#pragma once

#include "cfiles/base/InputFile.h"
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

  bool speedsInRpm = true;  // else they are marked as RPS
  ArcCentreMode centreMode = ArcCentreMode::Absolute;
  char commentCharacter = '(';
};

// Unsupported for a line that is refused; Degenerate for an arc without a centre, or whose R is too small for its
// ends; UnreadableProgram when the file can't be opened.
Status GCode_ReadFile(const std::string &path, const GCodeOptions &options, Owned<ClsToolpath> &toolpath);
Status GCode_Read(InputFile &file, const GCodeOptions &options, Owned<ClsToolpath> &toolpath);
