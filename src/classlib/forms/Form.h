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

#include "classlib/Language.h"
#include "classlib/controls/Number.h"
#include "classlib/controls/Picture.h"
#include "classlib/controls/controls.h"
#include "classlib/forms/Description.h"
#include "classlib/forms/layout.h"

class QButtonGroup;

// The Qt property in which every control's widget carries its id.
inline constexpr char kControlIdProperty[] = "controlId";

// The id of a control that has no member to itself, such as a button or one option of several:
//
//   static constexpr ControlId kPickTop{1338};
enum ControlId : int {};

// What Enable and Show act on: all controls of a member, or the one with an id.
struct Subject {
  template <class Member>
  Subject(const Member &shown) : member(&shown) {}
  template <class Value>
  Subject(const Value &&) = delete;  // a bare number
  Subject(ControlId control) : id(control) {}

  const void *member = nullptr;
  int id = kNoId;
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

  // For UpdateControls. A subject that the description lacks ends the program: it is a slip of the pen, seen at the
  // first try. The spin of a field stays enabled, but for EnableWithSpin.
  void Enable(Subject subject, bool enabled) const;
  void Enable(std::initializer_list<Subject> subjects, bool enabled) const;
  void EnableWithSpin(Subject subject, bool enabled) const;
  void Show(Subject subject, bool visible) const;
  // For a group that several forms have: its share of UpdateControls, which runs before the form's own.
  void AlsoUpdate(Action update) { updates.push_back(std::move(update)); }

  // For the sheet or dialog around the form, in this order. The widget is made early so that it counts in the window's
  // size; the form takes part in the exchange only from Open to Close.
  QWidget *CreateWidget(Framing framing = Framing::Page);
  void Open();
  bool IsOpen() const { return open; }
  bool WasShown() const { return shown; }
  virtual std::optional<Refusal> TakeTexts();
  virtual void Close();

 protected:
  // Called once, when the members have been filled.
  virtual Dialog Describe() = 0;
  // Enables and shows by the members; it reads no control and changes no member.
  virtual void UpdateControls() {}
  // The form is about to be seen for the first time; afterwards its members are shown.
  virtual void OnInitDialog() {}
  // The user changed something.
  virtual void OnChanged();
  Drawing FindPicture(int number) const override;
  QWidget *FillPlaceholder(int /*id*/) override { return new QWidget; }

  QWidget *Widget() const { return widget; }
  // As UpdateData(false), but the texts stay as they are.
  void ShowChoices();
  // Only these, so that a text which is being typed stays as it is.
  void ShowTexts(std::initializer_list<Subject> subjects);

 private:
  friend class Embedded;

  struct Item {
    int id;
    const void *member;
    QWidget *widget;
    bool isSpin;
  };

  void Register(int id, QWidget &item, const void *member) override { Add({id, member, &item, false}); }
  void RegisterSpin(int id, QWidget &arrows, const void *member) override { Add({id, member, &arrows, true}); }
  void JoinOptions(const void *member, QAbstractButton &button) override;
  const Dialog &Description() const override { return description; }
  void Clicked(const Action &change, const Action &followUp) override;
  void Stepped(const Action &change, const Action &followUp) override;
  void Typed(const Action &followUp) override;
  void Left() override;
  void Add(const Item &item);
  std::vector<Item> ItemsOf(Subject subject) const;

  Dialog description;
  std::vector<Control *> controls;  // those of the description, in its order
  std::vector<Item> items;
  std::vector<Action> updates;
  std::map<const void *, QButtonGroup *> optionGroups;
  QPointer<QWidget> widget;
  Form *host = nullptr;  // of an embedded form: it has the pictures, and hears of changes
  bool open = false, shown = false;
};
