// What milling and hole-making tools have in common: the main dimensions, and what a tool library and a post-processor
// keep. Lengths are in the part's unit and count from the tip; angles are in degrees; texts are code page 1252.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <string>

#include "cfiles/base/objectid.h"

// The numbers are stored in part files.
enum class SpindleDirection : std::int32_t { Unset = 0, Clockwise = 1, CounterClockwise = 2 };
enum class Coolant : std::int32_t { None = 0, Flood = 1, Mist = 2, Through = 3 };

struct CuttingTool {
  ObjectId id = 0;  // new whenever the tool is built or copied
  std::string name;
  double radius = 0;
  double cornerRadius = 0;
  double fluteLength = 0;
  double totalLength = 0;
  double taperAngle = 0;  // of the side, from the axis
  double tipAngle = 0;    // the whole angle of a drill's point
  double threadPitch = 0;
  double shankDiameter = 0;

  SpindleDirection direction = SpindleDirection::Unset;
  std::int32_t flutes = 0;
  std::int32_t toolNumber = 0;
  std::int32_t adjustRegister = 0;  // of the length
  std::int32_t cutcomRegister = 0;
  double zOffset = 0;
  Coolant coolant = Coolant::None;
  std::int32_t materialIndex = 0;  // in the tool dialog's list
  std::string material;
  std::string comment;
  int unitIndex = 0;  // the tool dialog's; not stored
};

// The widths of the texts in a part file, closing zero included. Longer texts are cut there.
inline constexpr int kToolNameBytes = 129, kToolMaterialBytes = 258, kToolCommentBytes = 1024;

// The versions of the part file in which tools gained fields.
inline constexpr double kToolRegistersVersion = 2.5, kToolCommentVersion = 4, kToolShankVersion = 5;

inline bool AllFinite(std::initializer_list<double> dimensions) {
  return std::all_of(dimensions.begin(), dimensions.end(), [](double value) { return std::isfinite(value); });
}
