// CheckList: a list of check boxes. A click on a row, or the space bar, flips its flag and counts as a click.
//
//   CheckList(1552, layers, [this] { Store(); })
#pragma once

#include <vector>

#include "cfiles/base/color.h"
#include "classlib/controls/Control.h"

class QListWidget;

struct CheckRow {
  QString text;
  bool checked = false;
  std::optional<RgbColor> swatch;  // shown in place of the text; such rows stand side by side
};

class CheckList : public Control {
 public:
  // The rows are a member of the page. Only their flags may change.
  CheckList(int controlId, std::vector<CheckRow> &checkRows, Action then)
      : id(controlId), rows(checkRows), followUp(std::move(then)) {}

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override;

 private:
  int id;
  std::vector<CheckRow> &rows;
  Action followUp;
  QListWidget *list = nullptr;
};
