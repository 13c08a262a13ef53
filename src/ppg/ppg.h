// PostDefinition: how the programs of one machine are written; the content of one *.spm file (see ppgfile.h).
//
// A member is named by the section and the key that store it. Switches are ints, 0 for off, since files may hold any
// number there. A "block" or "macro" is text with bracketed variables such as [NEXT_X] (see PostSlot.h). The defaults,
// the widths of the texts and the order in the file stand in PostKeys.cpp.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/base/containers/array.h"
#include "cfiles/base/containers/owned.h"

// The lines of a macro, without their line ends.
using PostLines = ElemArray<std::string>;

// What the switches with more than two positions mean.
enum PostMode { kAbsoluteMode = 0, kIncrementalMode = 1, kAbsCenterMode = 2 };
enum PostDelimiter { kNoDelimiter = 0, kSpaceDelimiter = 1, kTabDelimiter = 2, kUserDelimiter = 3 };
enum PostArcCenter { kCenterAbsolute = 0, kCenterMinusStart = 1, kStartMinusCenter = 2, kCenterUnsigned = 3 };
enum PostArcFormat { kCenterAndRadius = 0, kCenterOnly = 1, kRadiusOnly = 2 };
enum class PostPlane { XY = 0, ZX = 1, YZ = 2 };

struct PostDefinition;
void ppg_FreeDefinition(PostDefinition *&definition);

struct PostDefinition {
  static constexpr auto kFree = &ppg_FreeDefinition;

  std::string GENERAL_Extension;  // of the machine's program, without the point
  std::string GENERAL_StartReadingChar, GENERAL_StopReadingChar;
  // Sequence numbers
  int GENERAL_UseSequencNo = 0;
  std::string GENERAL_PrefixLetter;
  int GENERAL_Increment = 0, GENERAL_SequenceStartNo = 0;
  int GENERAL_ShowLeadingZeros = 0, GENERAL_LeadingZerosNumOfDigit = 0;
  int GENERAL_Mode = 0;  // a PostMode
  std::string GENERAL_AbsCode, GENERAL_IncCode, GENERAL_AbsCenterCode;
  int GENERAL_Units = 0;  // 0 inches, else millimetres
  std::string GENERAL_InchCode, GENERAL_MetricCode;
  // A modal word is written only when it changes.
  int GENERAL_ModalGCode = 0, GENERAL_ModalXYZ = 0, GENERAL_ModalFeedrate = 0, GENERAL_ModalSpindle = 0;
  int GENERAL_Delimiter = 0;  // a PostDelimiter
  std::string GENERAL_UserDefinedDelimiter, GENERAL_EndBlockCharacter;
  int GENERAL_OutputPlusSign = 0;
  int GENERAL_CommentOutput = 0;
  std::string GENERAL_CommentStartChar, GENERAL_CommentEndChar;
  int GENERAL_CommentSequenceMode = 0;  // comments are numbered too
  std::string GENERAL_XRegister, GENERAL_YRegister, GENERAL_ZRegister;
  int GENERAL_XYZShowLeadingZeros = 0, GENERAL_XYZLeadingZerosNumOfDigit = 0;
  PostLines STARTUP_ProgramCode;

  // Prefix, postfix and axis order only describe the linear block of files before version 1.1.
  std::string MOTION_BlockPrefix, MOTION_LinearMotionCode, MOTION_RapidMotionCode, MOTION_BlockPostfix;
  int MOTION_Order = 0;
  int MOTION_RapidFormat = 0;  // kept, without effect
  double MOTION_ScaleFactorX = 0, MOTION_ScaleFactorY = 0, MOTION_ScaleFactorZ = 0;
  int MOTION_NumOfDecimalPlaces = 0;
  std::string MOTION_LinearBlock;
  PostLines MOTION_RapidBlock;
  int MOTION_ShowMotionTrailingZeros = 0;

  std::string CIRCLE_ClockwiseArcCode, CIRCLE_CClockwiseArcCode;
  std::string CIRCLE_XYPlaneCode, CIRCLE_YZPlaneCode, CIRCLE_ZXPlaneCode;
  int CIRCLE_ArcCenterCoordinate = 0;  // a PostArcCenter
  int CIRCLE_Format = 0;               // a PostArcFormat
  int CIRCLE_Modal = 0;
  int CIRCLE_SignedRadius = 0;  // negative for clockwise arcs
  int CIRCLE_SwitchPlanes = 0;  // kept, without effect
  int CIRCLE_LimitArcs = 0;
  double CIRCLE_LimitAngle = 0;  // degrees
  PostLines CIRCLE_BlockXY, CIRCLE_BlockZX, CIRCLE_BlockYZ;
  PostPlane CIRCLE_Plane = PostPlane::XY;  // of the arc that a post run is at; not in the file
  std::string CIRCLE_IRegister, CIRCLE_JRegister, CIRCLE_KRegister, CIRCLE_RRegister;

  std::string SPINDLE_BlockPrefix, SPINDLE_Code, SPINDLE_BlockPostfix;
  std::string SPINDLE_ClockwiseRotationCode, SPINDLE_CClockwiseRotationCode, SPINDLE_OffCode;
  double SPINDLE_HighValue = 0, SPINDLE_LowValue = 0, SPINDLE_ScaleFactor = 0;
  int SPINDLE_NumOfDecimalPlaces = 0;
  std::string SPINDLE_Block;
  int SPINDLE_ShowSpindleTrailingZeros = 0;
  std::string SPINDLE_ConstantRotationSpeed, SPINDLE_ConstantSurfaceSpeed;

  std::string FEEDRATE_BlockPrefix, FEEDRATE_Code, FEEDRATE_BlockPostfix;
  double FEEDRATE_HighValue = 0, FEEDRATE_LowValue = 0;  // in the units of the output
  int FEEDRATE_OutputPlace = 0;                          // 0 in a block of its own, else with the next move
  std::string FEEDRATE_Block;
  double FEEDRATE_ScaleFactor = 0;
  int FEEDRATE_NumOfDecimalPlaces = 0, FEEDRATE_ShowTrailingZeros = 0;
  // The feed of rotary moves
  double FEEDRATE_FeedScaleFactor = 0;
  int FEEDRATE_FeedNumOfDecimalPlaces = 0, FEEDRATE_FeedShowTrailingZeros = 0;
  double FEEDRATE_ZScaleFactor = 0;  // [ZFEEDRATE] over [FEEDRATE]
  std::string FEEDRATE_UnitsPerRevolution, FEEDRATE_UnitsPerMinute;
  std::string FEEDRATE_InverseTime;  // empty: F is per minute in all moves

  PostLines TOOLCHANGE_FirstMacro, TOOLCHANGE_Macro;
  PostLines TOOLCHANGE_CutComLeft, TOOLCHANGE_CutComRight, TOOLCHANGE_CutComOff;
  std::string TOOLCHANGE_AdjustRegister;
  int TOOLCHANGE_Use2DigitFormat = 0;

  // Rotary axes
  std::string GENERALMOTION_ClockwiseRotation, GENERALMOTION_CClockwiseRotation;
  std::string GENERALMOTION_Aaxis, GENERALMOTION_Baxis, GENERALMOTION_Caxis;
  double GENERALMOTION_ScaleFactor = 0;  // output units in a radian
  int GENERALMOTION_NumOfDecimalPlaces = 0, GENERALMOTION_ShowTrailingZeros = 0;
  int GENERALMOTION_RestrictToPositiveAngles = 0;  // within one turn; the sign tells the way to go
  PostLines GENERALMOTION_LinearBlock;
  PostLines GENERALMOTION_RapidBlock;  // empty: those of LinearBlock

  PostLines END_ProgramCode;

  std::string MISCELLANEOUS_CoolantOff, MISCELLANEOUS_CoolantOn, MISCELLANEOUS_CoolantMist;
  std::string MISCELLANEOUS_CoolantFlood, MISCELLANEOUS_CoolantThru, MISCELLANEOUS_CoolantTap;
  std::string MISCELLANEOUS_CompensationOff, MISCELLANEOUS_CompensationLeft, MISCELLANEOUS_CompensationRight;
  std::string MISCELLANEOUS_CompensationLength;

  double INFORMATION_Version = 0, INFORMATION_MacroVersion = 0;

  // The code word of each cycle
  std::string CYCLES_DrillDwell, CYCLES_DrillNoDwell, CYCLES_Deep, CYCLES_BreakChip;
  std::string CYCLES_TapClockwise, CYCLES_TapCClockwise, CYCLES_BoreDragDwell, CYCLES_BoreDragNoDwell;
  std::string CYCLES_BoreNoDragDwellOrient, CYCLES_BoreNoDragNoDwellOrient;
  std::string CYCLES_BoreNoDragDwellNoOrient, CYCLES_BoreNoDragNoDwellNoOrient;
  std::string CYCLES_BoreManualDwell, CYCLES_BoreManualNoDwell, CYCLES_BoreReverseDwell, CYCLES_BoreReverseNoDwell;
  std::string CYCLES_CounterSink, CYCLES_CycleOff, CYCLES_RigidTapClockwise, CYCLES_RigidTapCClockwise;
  std::string CYCLES_UDDrill01, CYCLES_UDDrill02, CYCLES_UDTap01, CYCLES_UDTap02;  // UD: the user's own
  std::string CYCLES_UDBore01, CYCLES_UDBore02, CYCLES_UDRBore01, CYCLES_UDRBore02;
  int CYCLES_Optimize = 0;        // equal holes after the first are only a position
  double CYCLES_ScaleFactor = 0;  // of the dwell
  // The macro of each cycle. D: dwell, O: orient, N: no. Files spell "CCWode" so.
  PostLines CYCLES_DrillDwellCode, CYCLES_DrillNoDwellCode, CYCLES_DeepCode, CYCLES_BreakChipCode;
  PostLines CYCLES_TapCWCode, CYCLES_TapCCWode, CYCLES_BoreDragDwellCode, CYCLES_BoreDragNoDwellCode;
  PostLines CYCLES_BoreNoDragDOCode, CYCLES_BoreNoDragDNOCode, CYCLES_BoreNoDragNDOCode, CYCLES_BoreNoDragNDNOCode;
  PostLines CYCLES_BoreManualDwellCode, CYCLES_BoreManualNoDwellCode;
  PostLines CYCLES_BoreReverseDwellCode, CYCLES_BoreReverseNoDwellCode;
  PostLines CYCLES_CounterSinkCode, CYCLES_CycleOffCode, CYCLES_RigidTapClockwiseCode, CYCLES_RigidTapCClockwiseCode;
  PostLines CYCLES_UDDrill01Code, CYCLES_UDDrill02Code, CYCLES_UDTap01Code, CYCLES_UDTap02Code;
  PostLines CYCLES_UDBore01Code, CYCLES_UDBore02Code, CYCLES_UDRBore01Code, CYCLES_UDRBore02Code;
  // Threads on a lathe
  std::string CYCLES_TurnCycleThreadAutomatic;
  PostLines CYCLES_TurnCycleThreadAutomaticCode;
  std::string CYCLES_TurnCycleThreadBoxCycle;
  PostLines CYCLES_TurnCycleThreadBoxCycleCode;
  std::string CYCLES_TurnCycleThreadSingleBlock;
  PostLines CYCLES_TurnCycleThreadSingleBlockCode;
  std::string CYCLES_FeedrateRegister, CYCLES_IncRegister, CYCLES_DwellRegister, CYCLES_OrientRegister;
  std::string CYCLES_ClearRegister;

  // A helix or spiral whose code is the linear motion code is written as straight moves.
  std::string HELIXSPIRAL_ClockwiseArcCodeHelix, HELIXSPIRAL_CClockwiseArcCodeHelix;
  PostLines HELIXSPIRAL_BlockXYHelix, HELIXSPIRAL_BlockZXHelix, HELIXSPIRAL_BlockYZHelix;
  std::string HELIXSPIRAL_ClockwiseArcCodeSpiral, HELIXSPIRAL_CClockwiseArcCodeSpiral;
  PostLines HELIXSPIRAL_BlockXYSpiral, HELIXSPIRAL_BlockZXSpiral, HELIXSPIRAL_BlockYZSpiral;
};

// All zero and empty.
Owned<PostDefinition> ppg_CreateDefinition();

// Leaves the macros, the versions and the members without a default as they are.
void ppg_SetDefaults(PostDefinition &definition);

// Empties all macros.
void ppg_ClearBlocks(PostDefinition &definition);

// Whether a variable's name, or the start of one, stands in a macro; in any text or macro.
bool ppg_Mentions(const PostLines &lines, std::string_view name);
bool ppg_Mentions(const PostDefinition &definition, std::string_view name);

// Whether a macro has a line that is not empty.
bool ppg_HasText(const PostLines &lines);
