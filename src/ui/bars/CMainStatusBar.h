// CMainStatusBar: the message with the progress bar, the current tool, the number of the simulated move, the snaps, the
// units and the cursor's position. The snaps are commands, and their state is the document's settings.
#pragma once

#include <QStatusBar>

#include "cfiles/base/geometry/vec3.h"
#include "ui/bars/CProgressBar.h"

class CommandRouter;

class CMainStatusBar : public QStatusBar {
 public:
  static constexpr int kMessageLength = 64, kToolTextLength = 28;

  explicit CMainStatusBar(CommandRouter &router);

  // These two are cut to their lengths.
  void SetMessageText(const QString &text) { progress.SetMessage(text.left(kMessageLength)); }
  void SetToolText(const QString &text) { tool.setText(text.left(kToolTextLength)); }
  // What the command under the mouse does.
  void SetPrompt(const QString &text) { progress.SetMessage(text); }
  void SetGotoNumber(int number);
  void SetUnitsText(bool metric);
  void SetCursorPosition(const Vec3 &point);

 private:
  void AddPane(QLabel &pane, int id, const QString &widestText);
  void AddSnaps(CommandRouter &router);

  CProgressBar progress;
  QLabel tool, moveNumber, units, position;
};
