// CProgressBar: the message pane of the status bar. While it lives it is the bar of cfiles/base/host/progress.h, which
// shows to the right of its own text, in place of the message.
#pragma once

#include <QLabel>
#include <QProgressBar>

class CProgressBar : public QWidget {
 public:
  CProgressBar();
  ~CProgressBar() override;

  // Passed over while the bar runs.
  void SetMessage(const QString &text);

 private:
  void Start();
  void End();
  void SetText(const QString &text);
  void SetPos(long long newPosition);

  QLabel message;
  QProgressBar bar;
  int step = 1;
};
