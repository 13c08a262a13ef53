// CSplashWnd: the program's picture and name, over its first window for a moment. It closes and deletes itself.
#pragma once

#include <QWidget>

#include "classlib/controls/Control.h"

class CSplashWnd : public QWidget {
 public:
  static constexpr int kUsualMilliseconds = 3000;

  // The drawing is on kPictureCanvas. Nothing happens while one is shown, or unless Application::splashAllowed.
  static void ShowSplashScreen(QWidget &parent, Drawing emblem, int milliseconds = kUsualMilliseconds);

 private:
  CSplashWnd(QWidget &parent, Drawing emblem);
  void paintEvent(QPaintEvent *) override;

  Drawing drawing;
};
