#include "classlib/controls/Embedded.h"

#include <QStackedWidget>

Embedded::Embedded(Form &page, std::vector<Form *> choices, std::function<Form *()> rule)
    : forms(std::move(choices)), chosen(std::move(rule)) {
  for (Form *form : forms) form->host = &page;
}

QWidget *Embedded::Create(ControlSite &) {
  stack = new QStackedWidget;
  stack->addWidget(new QWidget);
  for (Form *form : forms) stack->addWidget(form->CreateWidget(Framing::Embedded));
  return stack;
}

void Embedded::ShowChoice() {
  inView = chosen();
  if (inView && !inView->IsOpen()) inView->Open();
  stack->setCurrentWidget(inView ? inView->Widget() : stack->widget(0));
}

std::optional<Refusal> Embedded::TakeText() { return inView ? inView->TakeTexts() : std::nullopt; }

void Embedded::Close() {
  for (Form *form : forms) form->Close();
}
