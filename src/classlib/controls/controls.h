// The controls of a description, but for Number.h, Text.h, Picture.h and Embedded.h. Each is given its id, its text and
// the member of the page that it shows; the member must outlive the window.
//
// A click writes the member, runs what `Then` names, and then the page's UpdateControls. A code that no choice stands
// for shows none, and stays in the member until the user chooses.
#pragma once

#include <QStringList>
#include <cstdint>
#include <type_traits>
#include <vector>

#include "classlib/controls/Control.h"

class QComboBox;
class QSlider;

// A member that holds a code: an int32, or an enum.
class CodeMember {
 public:
  template <class Code>
  requires std::is_enum_v<Code> || std::is_same_v<Code, std::int32_t> CodeMember(Code &member)
      : address(&member),
        get([](const void *at) { return static_cast<int>(*static_cast<const Code *>(at)); }),
        set([](void *at, int code) { *static_cast<Code *>(at) = static_cast<Code>(code); }) {}

  int Get() const { return get(address); }
  void Set(int code) const { set(address, code); }
  const void *Address() const { return address; }

 private:
  void *address;
  int (*get)(const void *);
  void (*set)(void *, int);
};

template <class Kind, class Widget>
class ChoiceControl : public Control {
 public:
  Kind &Then(Action action) {
    followUp = std::move(action);
    return static_cast<Kind &>(*this);
  }

 protected:
  ChoiceControl(int controlId, CodeMember code) : id(controlId), member(code) {}

  int id;
  CodeMember member;
  Action followUp;
  Widget *widget = nullptr;
};

// Names the next input of its group: it is grey and hidden with it, and its mnemonic leads there.
class Label : public Control {
 public:
  explicit Label(QString label) : text(std::move(label)) {}
  QWidget *Create(ControlSite &site) override;

 private:
  QString text;
};

// Words that name no input.
class Note : public Control {
 public:
  explicit Note(QString words) : text(std::move(words)) {}
  QWidget *Create(ControlSite &site) override;

 private:
  QString text;
};

// Stands behind a field, and is grey with it.
class UnitLabel : public Control {
 public:
  explicit UnitLabel(QString unit) : text(std::move(unit)) {}
  QWidget *Create(ControlSite &site) override;

 private:
  QString text;
};

// A title over the rows that follow it in a group.
class Heading : public Control {
 public:
  explicit Heading(QString title) : text(std::move(title)) {}
  QWidget *Create(ControlSite &site) override;

 private:
  QString text;
};

// A radio button that stands for one code of its member.
class Option : public ChoiceControl<Option, QAbstractButton> {
 public:
  template <class Code>
  Option(int controlId, QString label, Code &codeMember, std::type_identity_t<Code> ownCode)
      : ChoiceControl(controlId, codeMember), text(std::move(label)), code(static_cast<int>(ownCode)) {}

  // The option is also shown as chosen while `condition` holds: for codes that have no button of their own.
  Option &AlsoWhile(std::function<bool()> condition);

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override;

 private:
  QString text;
  int code;
  std::function<bool()> standsIn;
};

// A check box for a member that is 0 or 1. A member outside 0 to 2 becomes 0 when it is shown.
class Check : public ChoiceControl<Check, QAbstractButton> {
 public:
  Check(int controlId, QString label, std::int32_t &flag) : ChoiceControl(controlId, flag), text(std::move(label)) {}

  // Every code but 0 is shown as checked, and kept.
  Check &AnyCode();
  // The box stands for this bit of the member and leaves the others.
  Check &Bit(int value);

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override;

 private:
  int CodeAfterClick() const;

  QString text;
  bool anyCode = false;
  int bit = 0;
};

// A drop-down list.
class Combo : public ChoiceControl<Combo, QComboBox> {
 public:
  struct Item {
    template <class Code>
    Item(QString label, Code ownCode) : text(std::move(label)), code(static_cast<int>(ownCode)) {}

    QString text;
    int code;
  };

  Combo(int controlId, std::vector<Item> choices, CodeMember code)
      : ChoiceControl(controlId, code), items(std::move(choices)) {}
  // Items whose codes are their places.
  static std::vector<Item> Numbered(const QStringList &texts);

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override;

 private:
  std::vector<Item> items;
};

// Shows and sets a member as a share of another, in tenths. A move counts as the step of a spin; `rule` follows it.
class Slider : public Control {
 public:
  Slider(int controlId, double &share, const double &ofWhole, Action rule = {})
      : id(controlId), part(share), whole(ofWhole), onChange(std::move(rule)) {}

  // A move that would leave nothing is not made.
  Slider &AboveZero();

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override;

 private:
  void Move(int position);

  int id;
  double &part;
  const double &whole;
  Action onChange;
  bool aboveZero = false;
  QSlider *widget = nullptr;
};

class Button : public Control {
 public:
  Button(int controlId, QString label, Action onClick)
      : id(controlId), text(std::move(label)), action(std::move(onClick)) {}

  // The button shows a drawing on kIconCanvas, and its text as a tool tip.
  Button &Icon(Drawing drawing);

  QWidget *Create(ControlSite &site) override;
  QWidget *Input() const override { return widget; }

 private:
  int id;
  QString text;
  Action action;
  Drawing icon;
  QWidget *widget = nullptr;
};

// Room for a widget of the page's own, which its FillPlaceholder makes.
class Placeholder : public Control {
 public:
  explicit Placeholder(int controlId) : id(controlId) {}
  QWidget *Create(ControlSite &site) override;

 private:
  int id;
};
