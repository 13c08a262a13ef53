// TrackBar: a slider for a member that is one of a few whole numbers. A move counts as a click.
//
//   TrackBar(1630, accuracy, 1, 10).Marks({tr("Standard"), tr("Fine")})
#pragma once

#include "classlib/controls/controls.h"

class TrackBar : public ChoiceControl<TrackBar, QSlider> {
 public:
  TrackBar(int controlId, std::int32_t &position, int lowest, int highest)
      : ChoiceControl(controlId, position), low(lowest), high(highest) {}

  // Words below it, spread from end to end.
  TrackBar &Marks(QStringList words);

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override;

 private:
  int low, high;
  QStringList marks;
};
