// Form: members, and the controls that show them. It is the base of every page.
//
// A form has its members, Describe (see Description.h) and UpdateControls. The members exist, and can be filled and
// read, without any window. What the user does runs like this:
//
//   a click     the texts that can be read are taken, the member is written, UpdateControls runs
//   a spin      UpdateData(true), the step and its bound, UpdateData(false), whether or not a text was refused
#pragma once

#include <QPointer>
#include <QWidget>
#include <initializer_list>
#include <map>

#include "classlib/Description.h"
#include "classlib/Language.h"
#include "classlib/Number.h"
#include "classlib/Picture.h"
#include "classlib/controls.h"

class QButtonGroup;

// The Qt property in which every control's widget carries its id.
inline constexpr char kControlIdProperty[] = "controlId";

// A text that could not be taken.
struct Refusal {
  QString message;
  QWidget *field;
};

// Brings the field's tabs to the front, gives it the keyboard and shows the message.
void Report(const Refusal &refusal);

class Form : private ControlSite {
 public:
  Form() = default;
  virtual ~Form();
  Form(const Form &) = delete;
  Form &operator=(const Form &) = delete;

  // With `save` the texts go into the members: all that can be read, and the first that can't is reported and makes the
  // result false. Without, the members are shown.
  bool UpdateData(bool save);

  // For the sheet or dialog around the form, in this order. The widget is made early so that it counts in the window's
  // size; the form takes part in the exchange only from Open to Close.
  QWidget *CreateWidget();
  void Open();
  bool IsOpen() const { return open; }
  bool WasShown() const { return shown; }
  virtual std::optional<Refusal> TakeTexts();
  virtual void Close() { open = false; }

 protected:
  // Called once, when the members have been filled.
  virtual Dialog Describe() = 0;
  // Enables, shows and picks pictures by the members; it reads no control and changes no member.
  virtual void UpdateControls() {}
  // The form is about to be seen for the first time; afterwards its members are shown.
  virtual void OnInitDialog() {}
  // The user changed something.
  virtual void OnChanged() {}
  Drawing FindPicture(int /*number*/) const override { return {}; }
  QWidget *FillPlaceholder(int /*id*/) override { return new QWidget; }

  // An id that the description lacks ends the program: it is a slip of the pen, seen at the first try.
  QWidget &Item(int id) const;
  void Enable(int id, bool enabled) const { Item(id).setEnabled(enabled); }
  void Enable(std::initializer_list<int> ids, bool enabled) const;
  void Show(int id, bool visible) const { Item(id).setVisible(visible); }
  void SetPicture(int id, int number) const;
  QWidget *Widget() const { return widget; }

 private:
  void Register(int id, QWidget &item) override;
  void JoinOptions(const void *member, QAbstractButton &button) override;
  void Clicked(const Action &change, const Action &followUp) override;
  void Stepped(const Action &change, const Action &followUp) override;
  void Typed(const Action &followUp) override;
  void Left(const Action &followUp) override;
  void ShowChoices();

  Dialog description;
  std::vector<Control *> controls;  // those of the description, in its order
  std::map<int, QWidget *> items;
  std::map<const void *, QButtonGroup *> optionGroups;
  QPointer<QWidget> widget;
  bool open = false, shown = false;
};
