// The steps in which a command asks for its input, and the rubber band that it shows meanwhile.
#pragma once

#include "command/base/picking/SelectionMan.h"
#include "ui/bars/TypedValues.h"

enum class PickMode {
  None,      // a click gives a point
  Single,    // ends with the first click
  Repeated,  // each click adds or takes away; ends with the right button
  Rectangle,
  Polygon,
};

struct CommandInputStep {
  UserText prompt;
  UserText message;  // what an error line says before the prompt
  InputMode inputMode = InputMode::Numbers;
  bool snapMarker = true;
  PickMode pickMode = PickMode::None;
  KindFlags typeMask = kFilteredTypes;
};

// Clicked and snapped, or typed: "x,y,z" in the world, "x,y" on the construction plane.
inline CommandInputStep PointStep(const UserText &prompt, const UserText &message = {62348, "Invalid point"}) {
  return {prompt, message};
}

inline CommandInputStep PickStep(PickMode mode, KindFlags typeMask, const UserText &prompt, const UserText &message) {
  return {prompt, message, InputMode::Pick, false, mode, typeMask};
}

inline CommandInputStep SelectObjectsStep() {
  return PickStep(PickMode::Repeated, kFilteredTypes, {62392, "Select objects - hit right mouse to end"},
                  {62393, "Invalid selection"});
}

// What a command fills in DrawFeedback. It starts empty each time.
struct TempDrawable {
  std::vector<std::vector<Vec3>> polylines;  // one of a single point is a marker
  RgbColor color{255, 255, 255};             // the bits that it flips
  int style = 1;                             // the width of its lines

  void Add(std::span<const Vec3> points) { polylines.emplace_back(points.begin(), points.end()); }
  void Draw(CLumView &view) const;
};
