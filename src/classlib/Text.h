// Text: the field of a member that holds words. As with a Number, only a text that the user changed is read back.
#pragma once

#include "classlib/Control.h"

class Text : public Control {
 public:
  // Gives the message for a text that can't be taken.
  using Check = std::function<std::optional<QString>(const QString &)>;

  Text(int controlId, QString &value) : id(controlId), member(value) {}

  Text &ReadOnly();
  // A box of several lines, into which the user can't type more than so many characters.
  Text &Lines(int mostCharacters);
  Text &Refusing(Check rule);

  QWidget *Create(ControlSite &site) override;
  void ShowText() override;
  std::optional<Refusal> TakeText() override;
  QWidget *Input() const override { return widget; }

 private:
  QWidget *CreateLine(ControlSite &site);
  QWidget *CreateBox(ControlSite &site);
  const char *TextProperty() const { return limit > 0 ? "plainText" : "text"; }

  int id;
  QString &member;
  bool readOnly = false, typed = false;
  int limit = 0;
  Check check;
  QWidget *widget = nullptr;
};
