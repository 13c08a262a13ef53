// Every post variable has a fixed number, its slot, by which the engine reaches it without a search. A slot is named
// after its variable: [CYCL_Z+CLEAR] is CyclZPlusClear. What each variable means stands in PostCatalogue.cpp.
#pragma once

#include <array>

#include "ppg/variables/Tab.h"

// clang-format off
enum class PostSlot {
  Eob = 0, SeqPrechar, StartChar, StopChar, OutputUnitsCode,
  OutputModeCode = 5, StartPositionX, StartPositionY, StartPositionZ, CcwArc,
  CwArc = 10, CompOff, Seqnum, Delimiter, CompLeft,
  CompRight = 15, Comment, FeedrateBlk, Feedrate, FeedrateCode,
  Date = 20, Time, SpindleBlk, SpindleSpd, SpindleArc,
  SpindleCode = 25, Linear, Rapid, GCode, ProgramName,
  BefGcode = 30, BefUrmode, CyclClearPlusDepth, CyclIpm, CyclIpr,
  CyclTpi = 35, CyclInverseTpi, CyclScaledDwell, CyclDwell, CyclOrient,
  CyclIncr = 40, CoolantMode, CyclClear, CyclDepth, CyclZPlusClear,
  CyclCsinkDepth = 45, CyclCsinkDepthPlusClear, CyclZMinusDepth, CyclZPlusDepth, CyclNegClearPlusDepth,
  CyclZPlusDepthPlusClear = 50, CyclType, NextAbsX, CyclClearPlusIncr, CyclNumSteps,
  FirstToolNum = 55, PrevToolNum, PrevToolNumFlutes, PrevToolAdjstReg, PrevToolCutcomReg,
  PrevToolZoffset = 60, ToolNum, ToolDia, ToolRad, ToolLength,
  ToolNumFlutes = 65, ToolAdjstReg, ToolCutcomReg, ToolZoffset, NextToolNum,
  NextAbsY = 70, CirPlane, NextAbsZ, PrevI, NextI,
  NextJ = 75, NextK, NextR, PrevJ, PrevK,
  FlgTlchangetimes = 80, CyclCode, StartX, StartY, StartZ,
  CurrX = 85, CurrY, CurrZ, NextX, NextY,
  NextZ = 90, NextNonmdlX, NextNonmdlY, NextNonmdlZ, ClntCode,
  BefPmode = 95, TransError, TransWarning, CyclTlangl, PostName,
  PostNameLong = 100, InputfileName, InputfileNameLong, QxpfileName, QxpfileNameLong,
  MopName = 105, RotationAxis, RotationMode, Angle, RotationDir,
  RotationFeedvalue = 110, AbsAngle, CyclDia, ScaleForUnits, PreLine,
  CenterX = 115, CenterY, CenterZ, Partnum, Partname,
  Zfeedrate = 120, NextNonmdlL, NextNonmdlE, HelixRadius, HelixLead,
  HelixNumRev = 125, HelixTotalDepth, HelixAngle, SpiralStartRadius, SpiralEndRadius,
  SpiralLead = 130, SpiralNumRev, SpiralTotalLength, SpiralAngle, HelixCcwArc,
  HelixCwArc = 135, SpiralCcwArc, SpiralCwArc, StockMinX, StockMinY,
  StockMinZ = 140, StockMaxX, StockMaxY, StockMaxZ, StockLengthX,
  StockLengthY = 145, StockLengthZ, PlungeFeed, ApproachFeed, EngageFeed,
  CutFeed = 150, RetractFeed, DepartFeed, RapidFeed, ToolChgPtX,
  ToolChgPtY = 155, ToolChgPtZ, ThreadDepth, ThreadFirstDepth, ThreadMajorDia,
  ThreadMinorDia = 160, ThreadAngle, ThreadPitch, ThreadTaper, ThreadLength,
  ThreadDir = 165, ThreadFinishStock, ThreadFinishNumcuts, ThreadInfeedType, FeedrateUnitsCode,
  SpindleSpdType = 170, SpindleSpdMax, RotationAxisSecondary, RotationDirSecondary, AbsAngleSecondary,
  AngleSecondary = 175, ThreadMinDepth,
  Count
};
// clang-format on

// The slot for axis 0, 1 or 2 of a variable that comes as X, Y and Z (or I, J and K) in a row.
constexpr PostSlot ppg_AxisSlot(PostSlot ofX, int axis) { return static_cast<PostSlot>(static_cast<int>(ofX) + axis); }

// Variables of three axes that don't stand in a row.
inline constexpr PostSlot kNextAbsSlots[] = {PostSlot::NextAbsX, PostSlot::NextAbsY, PostSlot::NextAbsZ};
inline constexpr PostSlot kPrevAxisSlots[] = {PostSlot::PrevI, PostSlot::PrevJ, PostSlot::PrevK};

// Where the variables of one table lie; null for those that it doesn't have.
struct PostVariableSlots {
  std::array<PostVariable *, static_cast<int>(PostSlot::Count)> places{};

  PostVariable *&operator[](PostSlot slot) { return places[static_cast<int>(slot)]; }
  PostVariable *operator[](PostSlot slot) const { return places[static_cast<int>(slot)]; }
};
