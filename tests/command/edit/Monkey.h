// The monkey: a user who does anything at any time. It clicks, types, picks, undoes and redoes, and starts commands.
//
//   Monkey({33096, 33123}).Play(3000);
//
// Whatever it has done, the view selects again after Escape.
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
  void AnswerDialog();
  bool UseSheet();
  void StartPicker();
  void Act();

  const std::vector<int> commands;
  Random random;
  QTimer answerer;
  MopRecord *operation = nullptr;
  ClsPickRing motions;
};
