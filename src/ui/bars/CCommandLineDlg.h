// CCommandLineDlg: the command line. Its history shows the prompts of the running command and what was typed; a line
// that is entered is read by the command's input mode (TypedValues.h).
//
// Its field nearly always has the keyboard, so it passes keys and wheel on to the 3D view, as hints, and while it is
// empty it leaves Ctrl+Z, Ctrl+X and the like to the frame.
#pragma once

#include <QLineEdit>
#include <QPlainTextEdit>
#include <functional>

#include "ui/bars/TypedValues.h"

class PartModel;

class CCommandLineDlg : public QWidget {
 public:
  static constexpr int kHistoryId = 1001, kInputId = 1002;

  explicit CCommandLineDlg(PartModel &model);

  // Unless it is empty, or the same as the last one.
  void AddHistoryLine(const QString &line);
  // Asks for something else meanwhile. Resume then repeats what was said before, unless there is news.
  void Interrupt(const QString &prompt);
  void Resume() { AddHistoryLine(std::exchange(interrupted, {})); }
  void SetInputText(const QString &text) { input.setText(text); }
  void ClearInput() { input.clear(); }
  // For the lines to come.
  void SetInputMode(InputMode mode) { inputMode = mode; }
  // False while it is hidden.
  bool TakeFocus();

  // Takes the field's text as a line.
  void OnEnter();
  // Of the last line.
  const TypedValues &GetTypedValues() const { return typed; }

  // Handed down by the frame. While no command waits for a line, Enter in an empty field goes to the view.
  std::function<void(bool empty)> onLine = [](bool) {};
  std::function<bool()> commandWaits = [] { return false; };

  QSize sizeHint() const override;

 private:
  void Append(const QString &line);
  void resizeEvent(QResizeEvent *) override;
  bool eventFilter(QObject *watched, QEvent *event) override;
  bool OnKeyDown(const QKeyEvent &key);

  PartModel &part;
  QPlainTextEdit history;
  QLineEdit input;
  QString lastLine;  // of all
  QString lastSaid;  // of those that the user has not typed
  QString interrupted;
  InputMode inputMode = InputMode::None;
  TypedValues typed;
};
