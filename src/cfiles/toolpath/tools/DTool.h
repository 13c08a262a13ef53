// The hole-making tool: drills, taps, boring bars and reamers. Its kind follows from its dimensions.
//
//   Owned<DrillToolRecord> drill;
//   QX_TRY(DTool_Create({.diameter = 6, .fluteLength = 30, .totalLength = 60, .tipAngle = 118}, drill));
#pragma once

#include "cfiles/toolpath/tools/CuttingTool.h"
#include "cfiles/trace/trace.h"

class InputFile;
class OutputFile;

// The numbers are stored in part files; old ones hold 10 less for the first four.
enum class DrillToolKind : std::int32_t {
  Drill = 20,        // has a tip angle
  Tap = 21,          // has no tip angle, and a thread pitch
  Bore = 22,         // has neither
  ReverseBore = 23,  // kReverseBorePitch
  CenterDrill = 24,  // has a tip angle and a tip diameter
  Reamer = 25,       // kReamerPitch
};

// In place of a thread pitch these choose the kind of a tool without a point.
inline constexpr double kReverseBorePitch = -1, kReamerPitch = -2;

// All of a hole-making tool that is copied by assignment. Of a centre drill, `taperAngle` is that of the chamfer
// between body and pilot.
struct DrillToolValues : CuttingTool {
  DrillToolKind kind = DrillToolKind::Drill;
  double tipDiameter = 0;  // the pilot of a centre drill
  double tipLength = 0;
};

// Of the cone at its end: a centre drill has it on its pilot, unless it has no chamfer and so no pilot.
double DTool_PointRadius(const DrillToolValues &tool);
// From the tip to where that cone has this radius; 0 without a cone.
double DTool_PointLength(const DrillToolValues &tool, double radius);

struct DrillToolRecord;
void DTool_Free(DrillToolRecord *&tool);

struct DrillToolRecord : DrillToolValues {
  static constexpr auto kFree = &DTool_Free;

  Owned<Trace> profile;  // its outline (ToolOutline.h); null in a copy
};

// What a tool is made from.
struct DrillToolSpec {
  std::string name;
  bool clockwise = true;
  double diameter = 0;
  double fluteLength = 0;
  double totalLength = 0;
  double tipAngle = 0;
  double threadPitch = 0;
  double tipDiameter = 0;
  double shankDiameter = 0;  // of a boring bar
  double taperAngle = 0;
  double tipLength = 0;
};

// BadArgument unless the flutes are shorter than the tool.
Status DTool_Create(const DrillToolSpec &spec, Owned<DrillToolRecord> &tool);
// Gives a tool new dimensions, its outline and a new id, and keeps its other data. A failure changes nothing.
Status DTool_Init(const DrillToolSpec &spec, DrillToolRecord &tool);
inline Status DTool_Rebuild(const DrillToolSpec &spec, DrillToolRecord &tool) { return DTool_Init(spec, tool); }
// What would make this tool again.
DrillToolSpec DTool_SpecOf(const DrillToolRecord &tool);

// With a new id, and without the outline.
Owned<DrillToolRecord> DTool_Copy(const DrillToolRecord &tool);

// Makes the outline from the dimensions; a kind without a name gets none.
void DTool_BuildProfile(DrillToolRecord &tool);

// Completes a tool of a part file before version 5: today's kind, clockwise, a shank as wide as the head, no pilot and
// no coolant. The id stays.
void DTool_UpgradeOld(DrillToolRecord &tool);

// The tool in a part file. It is written in the newest form; reading rebuilds it, and keeps the stored id and kind.
Status DTool_Write(OutputFile &file, const DrillToolRecord &tool);
Status DTool_Read(double version, InputFile &file, Owned<DrillToolRecord> &tool);
