#include "classlib/forms/mnemonics.h"

#include <QAbstractButton>
#include <QLabel>
#include <QStackedWidget>

namespace {

bool CanHaveMnemonic(const QWidget *widget) {
  const auto *label = qobject_cast<const QLabel *>(widget);
  return label ? label->buddy() != nullptr : qobject_cast<const QAbstractButton *>(widget) != nullptr;
}

// Marks the first free letter of the widget's text; with `initialsOnly` it has to begin a word.
bool MarkFreeLetter(QWidget &widget, QString &taken, bool initialsOnly) {
  QString text = widget.property("text").toString();
  for (qsizetype i = 0; i < text.size(); ++i) {
    const QChar key = text[i].toUpper();
    if (!key.isLetterOrNumber() || taken.contains(key) || (initialsOnly && i > 0 && text[i - 1] != ' ')) continue;
    taken += key;
    widget.setProperty("text", text.insert(i, '&'));
    return true;
  }
  return false;
}

bool KeepOwnMnemonic(const QWidget &widget, QString &taken) {
  const QKeySequence own = QKeySequence::mnemonic(widget.property("text").toString());
  if (!own.isEmpty()) taken += QChar(own[0].key());
  return !own.isEmpty();
}

// What is always seen with a widget, and the pages of which one is seen at a time.
struct Contents {
  QList<QWidget *> labelled, pages;
};

void Collect(const QWidget &widget, Contents &contents) {
  for (QWidget *child : widget.findChildren<QWidget *>(Qt::FindDirectChildrenOnly)) {
    if (const auto *stack = qobject_cast<QStackedWidget *>(child)) {
      for (int index = 0; index < stack->count(); ++index) contents.pages += stack->widget(index);
    } else {
      if (CanHaveMnemonic(child)) contents.labelled += child;
      Collect(*child, contents);
    }
  }
}

// `taken` holds the keys in use, in capitals.
void Assign(const QWidget &widget, QString taken) {
  Contents contents;
  Collect(widget, contents);
  contents.labelled.removeIf([&](const QWidget *labelled) { return KeepOwnMnemonic(*labelled, taken); });
  for (const bool initialsOnly : {true, false}) {
    contents.labelled.removeIf([&](QWidget *labelled) { return MarkFreeLetter(*labelled, taken, initialsOnly); });
  }
  for (const QWidget *page : contents.pages) Assign(*page, taken);
}

}  // namespace

void AssignMnemonics(QWidget &window) { Assign(window, {}); }
