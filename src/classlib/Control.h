// Control: what every kind of control has in common. A page only names controls in its description (controls.h,
// Number.h, Picture.h); this header is for whoever adds a kind.
#pragma once

#include <QString>
#include <functional>
#include <optional>

class QAbstractButton;
class QPainter;
class QWidget;

using Action = std::function<void()>;
// Paints on a canvas of kPictureCanvas or, as an icon, of kIconCanvas.
using Drawing = std::function<void(QPainter &)>;

// What a control asks of the form that it stands on.
class ControlSite {
 public:
  // Makes a widget known under a control id.
  virtual void Register(int id, QWidget &widget) = 0;
  // Option buttons of one member exclude each other.
  virtual void JoinOptions(const void *member, QAbstractButton &button) = 0;
  virtual Drawing FindPicture(int number) const = 0;
  virtual QWidget *FillPlaceholder(int id) = 0;

  // What the user did: `change` alters the control's member, `followUp` is the page's own and may be empty.
  virtual void Clicked(const Action &change, const Action &followUp) = 0;
  virtual void Stepped(const Action &change, const Action &followUp) = 0;
  virtual void Typed(const Action &followUp) = 0;
  virtual void Left(const Action &followUp) = 0;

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
  // Gives the message for a text that can't be taken.
  virtual std::optional<QString> TakeText() { return std::nullopt; }

  // The widget that takes the keyboard; null when there is none.
  virtual QWidget *Input() const { return nullptr; }
};
