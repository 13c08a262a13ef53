// CLumColorDialog: the one way to ask for a colour. It is Qt's own on every desktop, so `drive` can work in it.
#pragma once

#include <QApplication>
#include <QColorDialog>

#include "cfiles/base/color.h"

class CLumColorDialog : public QColorDialog {
 public:
  // False, and the colour stays, when the user cancels.
  static bool Ask(RgbColor &color, const QString &caption) {
    const QColor chosen =
        getColor({color.red, color.green, color.blue}, QApplication::activeWindow(), caption, DontUseNativeDialog);
    if (chosen.isValid()) color = bs_SetRgb(chosen.red(), chosen.green(), chosen.blue());
    return chosen.isValid();
  }
};
