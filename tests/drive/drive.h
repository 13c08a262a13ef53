// drive works in a real program with mouse and keys; README.md has its steps. This is what a step is written with:
//
//   const Step kHover{"hover", [](Words &words) { MoveMouse(TakeTarget(words)); }};
//   const ReadOut kTitle{"title", [](Words &) { Print("title " + FrontWindow().windowTitle()); }};
//
// A step only plans: what it does goes through Later (or input.h), one piece in each turn of whichever event loop is
// running then. So a click may open a modal dialog or start a computation, and the script goes on inside it.
//
// targets.h finds what a step names, input.h sends the events, Driver.h runs a script.
#pragma once

#include <QString>
#include <functional>
#include <stdexcept>

#include "classlib/controls/Control.h"

// Why a step can't be done. It ends the script.
struct StepFailure : std::runtime_error {
  using runtime_error::runtime_error;
};
void Require(bool condition, const QString &otherwise);

// What is left of a step's line.
class StepWords {
 public:
  explicit StepWords(const QString &line) : rest(line.trimmed()) {}

  bool AtEnd() const { return rest.isEmpty(); }
  bool StartsWith(QChar character) const { return rest.startsWith(character); }
  QString Take();
  // Takes the word if it comes next.
  bool Take(const QString &word);
  int TakeInt();
  // What stands between the first character and `closing`.
  QString TakeEnclosed(QChar closing);
  QString TakeRest() { return std::exchange(rest, {}); }

 private:
  QString rest;
};

using StepFunction = std::function<void(StepWords &)>;

// Each makes its name known. Words that the function leaves are an error.
struct Step {
  Step(const QString &name, StepFunction function);
};
struct ReadOut {
  ReadOut(const QString &name, StepFunction function);
};
// Null for a name that there isn't.
const StepFunction *FindStep(const QString &name);
const StepFunction *FindReadOut(const QString &name);

// Does this in a later turn: after what was planned before it by the same piece, and before all else.
void Later(Action piece);
// Lets the program run for so long before the next piece.
void Pause(int milliseconds);

// A line for the standard output, and for `expect`.
void Print(const QString &line);
// " (chosen)" and the like, where they hold.
QString Marks(bool chosen, bool disabled = false, bool hidden = false);
// A text as it is printed: without the "&" of its mnemonic, and a key behind a tab.
QString Shown(QString text);
// Whether a text of the program is the one that the script names.
bool Reads(const QString &shown, const QString &wanted);
