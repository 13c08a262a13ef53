// The monkey: a user who does anything at any time. It clicks, types, picks, undoes and redoes, and starts commands.
//
//   Monkey({33096, 33123}).Play(3000);
//
// Whatever it has done, the view selects again after Escape, and once all is undone the geometry is as it was.
#pragma once

#include <QTimer>

#include "cfiles/toolpath/edit/clspick.h"
#include "command/base/PickRig.h"
#include "support/random.h"

class Monkey : private PickRig {
 public:
  // By their ids.
  explicit Monkey(std::vector<int> ofCommands);

  void Play(int steps);

 private:
  template <class T>
  T OneOf(const std::vector<T> &items) {
    return items[random.Int(0, std::ssize(items) - 1)];
  }

  void StartAnew();
  void UndoAll();
  std::vector<BoundingBox> Boxes() const;
  void AnswerDialog();
  bool UseSheet();
  void StartPicker();
  void Act();

  const std::vector<int> commands;
  Random random;
  QTimer answerer;
  MopRecord *operation = nullptr;
  ClsPickRing motions;
  std::vector<BoundingBox> first;  // of all objects
  bool extreme = false;            // types numbers after which rounding tells on the way back
  const std::string drawing;       // that it may import
};
