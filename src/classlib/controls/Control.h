// Control: what every kind of control has in common. A page only names controls in its description (controls.h,
// Number.h, Text.h, Picture.h, Embedded.h); this header is for whoever adds a kind.
#pragma once

#include <QString>
#include <functional>
#include <optional>

class QAbstractButton;
class QPainter;
class QWidget;
struct Dialog;

using Action = std::function<void()>;
// Paints on a canvas of kPictureCanvas or, as an icon, of kIconCanvas.
using Drawing = std::function<void(QPainter &)>;

// The id of a control that needs none.
inline constexpr int kNoId = 0;

// A text that could not be taken.
struct Refusal {
  QString message;
  QWidget *field;
};

// What a control asks of the form that it stands on.
class ControlSite {
 public:
  // Makes a widget known under a control id, and under the member that it shows or steps.
  virtual void Register(int id, QWidget &widget, const void *member = nullptr) = 0;
  virtual void RegisterSpin(int id, QWidget &arrows, const void *member) = 0;
  // Option buttons of one member exclude each other.
  virtual void JoinOptions(const void *member, QAbstractButton &button) = 0;
  virtual const Dialog &Description() const = 0;
  virtual Drawing FindPicture(int number) const = 0;
  virtual QWidget *FillPlaceholder(int id) = 0;

  // What the user did: `change` alters the control's member, `followUp` is the page's own and may be empty.
  virtual void Clicked(const Action &change, const Action &followUp) = 0;
  virtual void Stepped(const Action &change, const Action &followUp) = 0;
  virtual void Typed(const Action &followUp) = 0;
  virtual void Left() = 0;

 protected:
  ~ControlSite() = default;
};

class Control {
 public:
  virtual ~Control() = default;

  // Makes the widget for the control's place in its row. Called once.
  virtual QWidget *Create(ControlSite &site) = 0;

  // A choice writes its member at once and is shown again after every click; a text is shown and taken on demand.
  virtual void ShowChoice() {}
  virtual void ShowText() {}
  virtual std::optional<Refusal> TakeText() { return std::nullopt; }
  // All texts of the form have been taken.
  virtual void AfterTexts() {}
  virtual void Close() {}

  // The widget that takes the keyboard; null when there is none.
  virtual QWidget *Input() const { return nullptr; }
};
