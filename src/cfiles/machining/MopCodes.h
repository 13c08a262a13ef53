// The codes of the parameter blocks (MopParams.h), by name: the one set that strategies, sheets and pictures share.
//
// The numbers are stored in part files, and a file may hold numbers without a name here. Where strategies read one
// number in different ways, it has a name for each.
#pragma once

#include <cstdint>

enum class MopType : std::int32_t {
  None = 0,
  HorizontalRoughing = 1,
  PencilTracing = 2,
  PlungeRoughing = 3,
  ParallelFinishing = 10,
  HorizontalFinishing = 11,
  PlateauMachining = 20,
  ParallelHillMachining = 21,
  ValleyReMachining = 22,
  HorizontalHillMachining = 23,
  PocketFinishing = 30,  // 3-axis pocketing
  RadialMachining = 31,
  SpiralMachining = 32,
  CurveMachining = 33,
  Pocketing = 34,
  Profiling = 35,
  Facing = 36,
  Between2Curves = 37,
  ReMachining = 38,
  Engraving = 40,
  HorizontalReRoughing = 45,
  PlungeReRoughing = 46,
  HolePocketing = 50,
  ThreadMilling = 51,
  AdvancedPocketing = 60,
  AdvancedProfiling = 61,
  ReversePostMilling = 80,
  Drilling = 100,
  RotateTable = 101,
  FourthAxisFinishing = 102,
  FourthAxisEngraving = 103,
  Tapping = 110,
  Boring = 120,
  ReverseBoring = 130,
  SetMcs = 150,
};

enum class CutDirection : std::int32_t { Climb = 0, Conventional = 1, Mixed = 2 };

enum class StepoverMode : std::int32_t {
  PassCount = 0,
  Distance = 1,
  Percent = 2,  // of the tool's effective diameter
  Scallop = 3,
  PercentOfWidth = 4,  // thread milling
};

enum class StepdownMode : std::int32_t { Count = 0, Distance = 1, Percent = 2 };

// How an area is filled.
enum class CutPattern : std::int32_t {
  Linear = 0,
  Offset = 1,      // of the area's border. Roughing: of the stock
  PartOffset = 2,  // roughing, plateaus and facing: of the islands
  Spiral = 2,      // pocketing
  Radial = 3,      // pocketing
  Offset3D = 3,    // 3-axis pocketing: measured along the surface
};

// Operations that fill no area store one of these codes in MopCutParams::pattern.
enum class CurveCut : std::int32_t { On = 0, Along = 1, Across = 2 };
enum class RotaryCut : std::int32_t { AlongAxis = 0, AcrossAxis = 1 };
enum class ReferenceKind : std::int32_t { PartOffset = 0, StockOffset = 1, Profiling = 2 };  // what went before
enum class EngraveControl : std::int32_t { OnCurves = 0, ToCurves = 1 };                     // any other: ToCurves

enum class CutSide : std::int32_t {
  Bottom = 0,  // where lines start
  Top = 1,
  Inside = 0,  // where offsets, spirals and rays start
  Outside = 1,
  Right = 0,  // profiling: the tool's side of the curve
  Left = 1,
};

enum class SteepOption : std::int32_t {
  CrossOnly = 0,  // hills
  BothDirections = 2,
  Ascending = 0,  // pencil
  Descending = 1,
};

enum class PencilOutput : std::int32_t { All = 0, Flat = 1, Steep = 2 };
enum class ThreadType : std::int32_t { Internal = 0, External = 1 };
enum class ThreadHand : std::int32_t { Right = 0, Left = 1 };

// The bits of MopCutParams::arcFitFlags.
inline constexpr std::int32_t kFitArcsInXY = 1, kFitArcsInXZ = 2, kFitArcsInYZ = 4;

// As MopCutParams::totalCutWidth: the tool of a profile runs on the curves, not beside them.
inline constexpr double kOnCurves = -1;

// The way into a pass, or out of it.
enum class LeadKind : std::int32_t {
  Plunge = -1,           // straight down or up, for passes that carry their own leads; so is any number without a name
  None = 0,              // vertical, with the approach or departure if there is one
  VerticalApproach = 1,  // vertical, the last stretch (relinkEngageLength, relinkRetractLength) at a feed
  Ramp = 2,
  VerticalArc = 3,
  Line = 4,  // from the side
  Arc = 5,   // from the side, level
};

// What comes before the way in, or after the way out.
enum class Approach : std::int32_t { None = 0, Vertical = 1, Line = 3 };

// The way down into material.
enum class MaterialEntry : std::int32_t { None = 0, Vertical = 1, PathRamp = 2, LinearRamp = 7, HelixRamp = 8 };

// The way in from beside the material.
enum class AirEntry : std::int32_t { None = 0, Vertical = 1, Extension = 6 };

// Where the tool crosses from one cut to the next: at the clearance height, or just over what lies between.
enum class LinkMode : std::int32_t { ClearancePlane = 0, Skim = 1 };

enum class ClearanceMode : std::int32_t { Automatic = 0, AbovePart = 1, AboveStock = 2, Absolute = 3 };

// Whether the toolpath, or a question about it, took into account what earlier operations had cut. Not stored.
enum class CutsBefore { Unknown, Counted, Ignored };

// Hole cycles have no codes here: they use those of their CL records, ClsCycleSubType and ClsTapVariant.
enum class DwellMode : std::int32_t { Off = 0, Time = 2, Revolutions = 3 };  // any other number: off
enum class HoleRetract : std::int32_t { ClearancePlane = 0, Skim = 1 };
