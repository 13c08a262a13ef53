// Embedded: the place in a page where one of several forms stands, such as the dialog of the chosen pattern.
//
//   const Group details{{}, {{Embedded(*this, {&offsets, &lines}, [this] { return Chosen(); })}}};
//
// The forms are the page's own members. The one in view is exchanged with the page, and a text that it refuses is the
// page's refusal; the others keep their values and are not asked.
#pragma once

#include <vector>

#include "classlib/forms/Form.h"

class QStackedWidget;

class Embedded : public Control {
 public:
  // The rule gives one of the forms, or null for none.
  Embedded(Form &page, std::vector<Form *> choices, std::function<Form *()> rule);

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  std::optional<Refusal> TakeText() override;
  void Close() override;

 private:
  std::vector<Form *> forms;
  std::function<Form *()> chosen;
  Form *inView = nullptr;
  QStackedWidget *stack = nullptr;
};
