// PostRun: all that one translation knows, handed to every routine of the post engine.
//
// The engine works in two steps. A "Set" routine turns a CL record into variables and marks what has changed; a "Write"
// routine expands macro lines of the definition, which leave out what has not. Values are in the units of the output
// and rounded as they are written, unless they are said to be those of the CL program.
#pragma once

#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "cfiles/base/files/OutputFile.h"
#include "ppg/cl/PostCommand.h"
#include "ppg/cl/postcl.h"
#include "ppg/postmath.h"
#include "ppg/variables/PostMacro.h"
#include "ppg/variables/PpgTabUtil.h"

// What the environment can change.
struct PostOptions {
  double zScale = 1;                         // QXPOST_ZSCALEFACTOR
  bool angleModal = false;                   // QXPOST_ANGLE_MODAL
  std::optional<double> linearizeTolerance;  // LINTOL
};

// One end of a move.
struct PostPlace {
  Vec3 cl;                // as in the CL program
  Vec3 absolute;          // as the machine reads it, whatever the mode
  double polarAngle = 0;  // about the Z axis, counting whole turns
};

// The values of COOLANT_MODE.
enum PostCoolantMode { kCoolantIdle = 0, kCoolantWritten = 1, kCoolantWithMove = 2, kCoolantOwnBlock = 3 };

// What starts afresh with each CL file.
struct PostFileState {
  ElemArray<int> toolNumbers;  // of all LOADTL records
  int toolsLoaded = 0;         // how many of them are past
  PostNames names;
  int recordNumber = 0;  // in the listing
  int unitCode = 0;      // of the last MODE; 0 when none has named it
  bool firstMotionDone = false;
  std::optional<double> feed;                 // of the last FEDRAT or RAPID; a cycle has its own
  std::optional<PostClFeedrate> fedrat;       // the last one; none after a RAPID
  std::map<int, PostClFeedClass> classFeeds;  // the last FEDSET of each class
  double speedShare = 1;  // what a limit of the post leaves of the speed, and so of every feed by the minute
  bool spindleOn = false, coolantOn = false;
  std::optional<bool> spindleClockwise;  // none until the spindle has a speed
  std::optional<std::string> cutcomDue;  // the side that waits for a tool change

  // What the next GOTO ends
  struct Curve {
    std::optional<PostClHelixSpiral> helix, spiral;
    std::optional<PostClCircle> circle;
  } curve;

  PostClCycle cycle;
  std::optional<double> travelHeight;  // of the last move that was no hole: where the tool goes from hole to hole
  bool holeDue = false;                // the next GOTO drills even where the tool already stands
  bool cycleRepeat = false;            // and needs only its position
};

struct PostRun {
  // With every variable at its value for the start of a run. The listing may be null.
  PostRun(PostDefinition &definition, OutputFile &nc, OutputFile *listing);
  PostRun(const PostRun &) = delete;

  PostDefinition &definition;
  OutputFile &nc;
  OutputFile *listing;
  PostVariableTable table;
  PostVariableSlots slots;
  PostMacroCache macros{slots};
  std::string block;  // the one being written
  std::vector<std::string> notes, reasons;
  PostOptions options;
  PostFileState file;

  PostPlace from, to;            // of the last move
  bool allAxesDue = false;       // a cycle has left the tool somewhere else
  bool absoluteStretch = false;  // see PostAbsolute.h
  bool inverseTime = false;      // see PostInverseTime.h
  bool tracksPolar = false;      // only where a macro asks for it: it costs as much as the rest of a move
  bool commentIsMacro = false;
  bool holesEndAtApproach = false;                     // G99 holds, not G98, whichever macro has said it
  std::map<std::string, double> rotaryAngles;          // where each rotary axis stands, by its letter
  std::map<std::string, double> anglesBeforeToolAxes;  // of those that tool axes have turned since the last plain move
  std::map<std::string, double> anglesBeforeTilt;      // of those that GOTO5AX has turned, for an operation's frame
  bool tiltIsOver = false;                             // that operation has ended, but they still stand so
  double uprightAngle = 0;                             // from which tool axes are reckoned: that of the last ROTABL

  PostVariable &operator[](PostSlot slot) { return *slots[slot]; }
  const std::string &Text(PostSlot slot) const { return slots[slot]->Text(); }
  double Real(PostSlot slot) const { return slots[slot]->realValue; }
  int Int(PostSlot slot) const { return slots[slot]->intValue; }

  void SetText(PostSlot slot, std::string_view text) { Tab_SetText(*slots[slot], text); }
  void SetInt(PostSlot slot, int value) { Tab_SetInt(*slots[slot], value); }
  void SetNumber(PostSlot slot, double value, PostNumberFormat format) { Tab_FormatReal(*slots[slot], value, format); }
  // In the format of coordinates
  void SetLength(PostSlot slot, double value) { SetNumber(slot, value, PpgTabUtil_MotionFormat(definition)); }
  double Round(double length) const { return postmath_RoundToDecimals(length, definition.MOTION_NumOfDecimalPlaces); }
  bool Differ(double a, double b) const { return postmath_Differ(a, b, definition.MOTION_NumOfDecimalPlaces); }

  bool IsChanged(PostSlot slot) const { return slots[slot]->outputState == PostOutputState::Changed; }
  void MarkChanged(PostSlot slot) { slots[slot]->outputState = PostOutputState::Changed; }
  void MarkWritten(PostSlot slot) { slots[slot]->outputState = PostOutputState::Written; }

  // [G_CODE] holds the name of the variable with the code of the next move.
  bool MotionIs(PostSlot code) const { return Text(PostSlot::GCode) == slots[code]->name; }
  void SetMotion(PostSlot code) { SetText(PostSlot::GCode, slots[code]->name); }
  // Back from a rapid move or an arc to the last linear or cycle motion.
  void ResumeMotion() { SetText(PostSlot::GCode, Text(PostSlot::BefUrmode)); }
  // For BEF_GCODE and BEF_PMODE, when the machine may have been told something else.
  void Forget(PostSlot memory) { SetText(memory, slots[memory]->name); }

  bool IsIncremental() const { return definition.GENERAL_Mode == kIncrementalMode && !absoluteStretch; }
  // Output units in one unit of the CL program
  double UnitScale() const { return Real(PostSlot::ScaleForUnits); }
  Vec3 AxisFactors() const {
    return {definition.MOTION_ScaleFactorX, definition.MOTION_ScaleFactorY, definition.MOTION_ScaleFactorZ};
  }
  // A length along axis 0, 1 or 2, not yet rounded
  double Scaled(double length, int axis) const { return UnitScale() * length * AxisFactors()[axis]; }
  // A length that lies along no axis, such as a radius. A factor below 0 mirrors the part, and this stays as it is.
  double ScaledSize(double length) const { return UnitScale() * length * std::abs(AxisFactors().x); }
  // Whether the factors turn clockwise into anticlockwise, and left into right, in the plane across this axis.
  bool IsMirrored(int normalAxis) const {
    const Vec3 factors = AxisFactors();
    return factors[(normalAxis + 1) % 3] * factors[(normalAxis + 2) % 3] < 0;
  }

  // An error means that the machine's program does not do what the CL program says.
  void CountError() { SetInt(PostSlot::TransError, Int(PostSlot::TransError) + 1); }
  // With its reason, which the listing gets each time and the user once.
  void CountError(const std::string &reason);
  void CountWarning() { SetInt(PostSlot::TransWarning, Int(PostSlot::TransWarning) + 1); }

  // Writes the text into the listing, with an empty line after it.
  void Remark(std::string_view text);
  // To the user, once for each text
  void Note(const std::string &text);
  void ListRecordNumber();
};
