// What a move is for. Traces, passes and toolpaths carry the code; it decides the feed and the colour of the move.
#pragma once

#include <cstdint>

// The numbers are stored in part files.
enum class MotionCode : std::int32_t {
  None = -1,  // a pass that has none
  Unset = 0,  // a new trace
  Plunge = 96,
  Approach = 97,
  Engage = 98,
  Depart = 99,
  Transfer = 100,
  Cut = 101,
  CutTransition = 102,
  Unnamed103 = 103,
  Approach104 = 104,
  Approach105 = 105,
  VerticalEngage = 106,
  PathRampEngage = 107,
  LinearRampEngage = 108,
  HelixRampEngage = 109,
  HExtensionEngage = 110,
  Engage111 = 111,
  HRadialEngage = 112,
  RampEngage = 113,
  RadialEngage = 114,
  Retract = 115,
  Retract116 = 116,  // a plunge that was reversed
  HRadialRetract = 117,
  Departure = 118,
  Departure119 = 119,
  ZLevel = 201,  // marks the start of a Z level
  ZTranslation = 202,
};
