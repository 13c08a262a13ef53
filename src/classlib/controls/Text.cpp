/*
 * Edits a QString member in a line edit, or in a box of several lines if Lines has set a limit.
 * ShowText copies the member to the widget, and TakeText checks the text and writes it back. The
 * flag `typed` links the two: an edit sets it, and showing or successfully taking the text clears
 * it. Both reach the widget through a named property, so the same code serves either kind.
 */
#include "classlib/controls/Text.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>

#include "classlib/look/Look.h"

namespace {

// A text that is too long already can still be shortened.
class LimitedBox : public QPlainTextEdit {
 public:
  explicit LimitedBox(int mostCharacters) : limit(mostCharacters) { setTabChangesFocus(true); }
  QSize sizeHint() const override { return {Em(12), Em(6)}; }

 private:
  // Selected text counts as room because typing replaces it: with a limit of 100, 98 characters
  // and 5 of them selected, 7 fit. The result is negative when the text is already too long.
  qsizetype Room() const { return limit - toPlainText().size() + textCursor().selectedText().size(); }

  void keyPressEvent(QKeyEvent *event) override {
    const QString text = event->text();
    // Backspace and control shortcuts yield no printable character, so they pass even when the box
    // is full.
    const bool writes = !text.isEmpty() && (text[0].isPrint() || text[0] == '\r');
    if (!writes || Room() >= text.size()) QPlainTextEdit::keyPressEvent(event);
  }

  void insertFromMimeData(const QMimeData *source) override {
    // left() returns the whole string for a negative count, hence the floor of 0.
    insertPlainText(source->text().left(std::max<qsizetype>(Room(), 0)));
  }

  int limit;
};

}  // namespace

Text &Text::ReadOnly() {
  readOnly = true;
  return *this;
}

Text &Text::Wide() {
  wide = true;
  return *this;
}

Text &Text::Lines(int mostCharacters) {
  limit = mostCharacters;
  return *this;
}

Text &Text::Refusing(Check rule) {
  check = std::move(rule);
  return *this;
}

Text &Text::AtMost(int characters) {
  lineLimit = characters;
  return *this;
}

Text &Text::OnEdit(Action action) {
  onEdit = std::move(action);
  return *this;
}

QWidget *Text::Create(ControlSite &site) {
  widget = limit > 0 ? CreateBox(site) : CreateLine(site);
  widget->setProperty("readOnly", readOnly);
  site.Register(id, *widget, &member);
  return widget;
}

QWidget *Text::CreateLine(ControlSite &site) {
  auto *line = new QLineEdit;
  line->setMinimumWidth(Em(wide ? 20 : 10));
  if (lineLimit > 0) line->setMaxLength(lineLimit);
  QObject::connect(line, &QLineEdit::textEdited, [this, &site] {
    typed = true;
    site.Typed(onEdit);
  });
  return line;
}

QWidget *Text::CreateBox(ControlSite &site) {
  auto *box = new LimitedBox(limit);
  box->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  QObject::connect(box, &QPlainTextEdit::textChanged, [this, &site] {
    typed = true;
    site.Typed(onEdit);
  });
  return box;
}

void Text::ShowText() {
  // The box's textChanged also fires for changes made by code, which would mark the text as typed.
  const QSignalBlocker quiet(widget);
  widget->setProperty(TextProperty(), member);
  typed = false;
}

std::optional<Refusal> Text::TakeText() {
  // An untouched text is taken from the member, so a member of 12 characters survives a line that
  // shows only 8.
  const QString text = typed ? widget->property(TextProperty()).toString() : member;
  // A refusal leaves the member and `typed` alone, so the next call checks the widget's text
  // again.
  if (const std::optional<QString> objection = check ? check(text) : std::nullopt) return Refusal{*objection, widget};
  member = text;
  typed = false;
  return std::nullopt;
}
