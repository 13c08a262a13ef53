// ColorButton: shows a member's colour, and lets the user choose another. `Then` runs only when he has.
//
//   {Label(tr("Grid Color")), ColorButton(1378, gridColor).Caption(tr("Set Grid Color")).Then(repaint)}
#pragma once

#include "cfiles/base/color.h"
#include "classlib/controls/Control.h"

// The system's colour dialog; none when it is cancelled. Without a caption it has its own.
std::optional<RgbColor> AskColor(RgbColor initial, const QString &caption = {}, QWidget *parent = nullptr);

class CColorButton;

class ColorButton : public Control {
 public:
  ColorButton(int controlId, RgbColor &color) : id(controlId), member(color) {}

  ColorButton &Caption(QString ofDialog);
  ColorButton &Then(Action action);

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override;

 private:
  int id;
  RgbColor &member;
  QString caption;
  Action followUp;
  CColorButton *button = nullptr;
};
