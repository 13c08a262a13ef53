// Text: the field of a member that holds words. As with a Number, only a text that the user changed is read back.
#pragma once

#include "classlib/controls/Control.h"

class Text : public Control {
 public:
  // Gives the message for a text that can't be taken.
  using Check = std::function<std::optional<QString>(const QString &)>;

  Text(int controlId, QString &value) : id(controlId), member(value) {}

  Text &ReadOnly();
  // For paths and other long texts.
  Text &Wide();
  // A box of several lines, into which the user can't type more than so many characters.
  Text &Lines(int mostCharacters);
  // The same limit for one line.
  Text &AtMost(int characters);
  Text &Refusing(Check rule);
  // After each key, as for a Number.
  Text &OnEdit(Action action);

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
  bool readOnly = false, wide = false, typed = false;
  int limit = 0, lineLimit = 0;
  Check check;
  Action onEdit;
  QWidget *widget = nullptr;
};
