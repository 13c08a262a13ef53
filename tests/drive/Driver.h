// Driver: runs a script in the application that exists, from timers, so that it gets its turn in every event loop.
#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QPointer>
#include <QStringList>
#include <deque>

#include "classlib/controls/Control.h"
#include "drive/Script.h"

class QMessageBox;

struct DriveOptions {
  bool strict = false;  // a message that no `expect` names is a failure
  bool times = false;
  bool keepGoing = false;  // a step that can't be done is passed over: for scripts that are made up
};

class Driver : public QObject {
 public:
  // Stores the script's settings at once; the other steps begin when the program waits.
  Driver(Script driven, DriveOptions driveOptions);
  ~Driver() override;

  // For when the program has ended: what is left of the script. False if a step has failed.
  bool Finish();

 private:
  friend void Later(Action), Pause(int), Print(const QString &);

  void AskForTurn();
  void Turn();
  void Attempt(const Action &action);
  void DoPiece();
  bool MeetMessageBox();
  bool MayBeginStep();
  void BeginStep();
  void EndStep();
  void Expect(const QString &text);
  void ShutDown();

  Script script;
  const DriveOptions options;
  ScriptLine current;
  QString stepText;  // of the last step but `expect`

  std::deque<Action> pieces;
  std::size_t planned = 0;  // of the pieces, by the one that runs
  QElapsedTimer stepTime, pauseTime;
  int pauseMilliseconds = 0, quietTurns = 0;

  QStringList printed, unexpected;  // since the last step but `expect`
  QPointer<QMessageBox> knownBox;
  bool failed = false, closing = false, mainWasAsked = false;
};
