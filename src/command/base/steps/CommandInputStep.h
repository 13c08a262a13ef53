// The steps in which a command asks for its input, and the rubber band that it shows meanwhile.
#pragma once

#include <functional>
#include <optional>

#include "command/base/picking/SelectionMan.h"
#include "ui/bars/TypedValues.h"

enum class PickMode {
  None,      // a click gives a point
  Single,    // ends with the first click
  Repeated,  // each click adds or takes away; ends with the right button or an empty line
  Rectangle,
  Polygon,
};

// What a step asks for besides points and objects. The prompt shows the values as they stand, and an empty line or a
// click keeps them.
struct StepValues {
  std::function<std::string()> show;
  std::function<bool(std::span<const double> typed)> take;  // false for what it has no use for, and nothing has changed
};

struct CommandInputStep {
  UserText prompt;
  UserText message;  // what an error line says before the prompt
  InputMode inputMode = InputMode::Numbers;
  bool takesPoints = true;  // a click gives one, with the snap marker
  PickMode pickMode = PickMode::None;
  KindFlags typeMask = kFilteredTypes;
  StepValues values;
  // Asked when the steps before are done: whether there is still something to ask for. Otherwise it is passed over.
  std::function<bool()> isNeeded = [] { return true; };

  std::string Prompt() const { return appsup_Text(prompt) + (values.show ? values.show() : ""); }
};

// Clicked and snapped, or typed: "x,y,z" in the world, "x,y" on the construction plane.
inline CommandInputStep PointStep(const UserText &prompt, const UserText &message = {62348, "Invalid point"}) {
  return {prompt, message};
}

inline constexpr UserText kInvalidValue{62381, "Invalid value"};

enum class Sign { Kept, Dropped };
// A single number, which outlives the step.
StepValues SingleValue(const char *label, double &value, Sign sign = Sign::Kept);

// A single number that has no value yet. False for one of no use.
inline StepValues NewValue(std::function<bool(double)> take) {
  return {.take = [=](std::span<const double> typed) { return typed.size() == 1 && take(typed[0]); }};
}

// A single number, shown as "PROMPT[R=2.000000]" for the label "[R=".
inline CommandInputStep ValueStep(const UserText &prompt, const char *label, double &value, Sign sign = Sign::Kept) {
  return {.prompt = prompt,
          .message = kInvalidValue,
          .inputMode = InputMode::Number,
          .takesPoints = false,
          .values = SingleValue(label, value, sign)};
}
// Several numbers.
inline CommandInputStep ValuesStep(const UserText &prompt, StepValues values) {
  return {.prompt = prompt,
          .message = kInvalidValue,
          .inputMode = InputMode::MoreNumbers,
          .takesPoints = false,
          .values = std::move(values)};
}
// A text, which the command takes itself.
inline CommandInputStep TextStep(const UserText &prompt, const UserText &message = kInvalidValue) {
  return {prompt, message, InputMode::Text, false};
}
// A point, or a number in its place.
inline CommandInputStep PointOrValueStep(const UserText &prompt, const char *label, double &value,
                                         Sign sign = Sign::Kept) {
  CommandInputStep step = PointStep(prompt);
  step.values = SingleValue(label, value, sign);
  return step;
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
  std::optional<RgbColor> color;             // without one it inverts what lies below
  int style = 1;                             // the width of its lines

  void Add(std::span<const Vec3> points) { polylines.emplace_back(points.begin(), points.end()); }
  // From three points on it is closed.
  void AddPolygon(std::span<const Vec3> points) {
    Add(points);
    if (points.size() > 2) polylines.back().push_back(points.front());
  }
  void Draw(CLumView &view) const;
};
