/*
 * Builds the controls of the pages and carries texts between them and the members. Typing sets
 * `typed` and tells the site; TakeText later converts the text, lets Objection refuse it and
 * stores it, while ShowText goes the other way with signals blocked. VariableHook leads focus and
 * right clicks to the Variables List, which changes an edit through InsertIntoEdit. Selector
 * stores the texts of the old choice before it refreshes the page for the new one.
 */
#include "postgen/editor/fields.h"

#include <QComboBox>
#include <QFontDatabase>
#include <QHeaderView>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QTimer>
#include <QTreeWidget>

#include "cfiles/base/text/text.h"
#include "classlib/look/Look.h"
#include "postgen/editor/CPPGPropertySheet.h"
#include "postgen/editor/PostPage.h"

namespace {

constexpr double kCodeWidth = 6, kFormatWidth = 20, kListWidth = 12;  // in heights of a line

QFont ProgramFont() {
  QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
  font.setPointSizeF(QApplication::font().pointSizeF());
  return font;
}

// Wrapped, one of its lines would look like two blocks.
constexpr int kLinesOfAMacro = 8;

class LinesEdit : public QPlainTextEdit {
 public:
  explicit LinesEdit(int lineCount) : lines(lineCount) {
    setTabChangesFocus(true);
    // The lines of a short block format are broken even inside a word, so that a long one can be
    // seen whole.
    setWordWrapMode(lines >= kLinesOfAMacro ? QTextOption::NoWrap : QTextOption::WrapAnywhere);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  }

  QSize sizeHint() const override { return {Em(kFormatWidth), lines * fontMetrics().lineSpacing() + Em(0.7)}; }
  QSize minimumSizeHint() const override { return sizeHint(); }

 private:
  int lines;
};

// Binds the Variables List to an edit that gets the keyboard, and shows it at a right click.
class VariableHook : public QObject {
 public:
  VariableHook(QWidget &hookedEdit, PostPage &owner) : QObject(&hookedEdit), edit(hookedEdit), page(owner) {
    // With this policy Qt delivers a right click as a mouse press, and the edit's own menu does
    // not open.
    edit.setContextMenuPolicy(Qt::PreventContextMenu);
    edit.installEventFilter(this);
    // In a scroll area the mouse presses go to the viewport and the focus events to the edit
    // itself, so both are watched.
    if (auto *area = qobject_cast<QAbstractScrollArea *>(&edit)) area->viewport()->installEventFilter(this);
  }

 private:
  bool eventFilter(QObject *, QEvent *event) override {
    const auto *click = event->type() == QEvent::MouseButtonPress ? static_cast<QMouseEvent *>(event) : nullptr;
    if (event->type() == QEvent::FocusIn) page.Sheet().AttachVariablesList(edit);
    if (!click || click->button() != Qt::RightButton) return false;
    edit.setFocus();
    // An edit that already has the keyboard gets no FocusIn from setFocus, so it is bound here
    // too; Bind ignores a repeat.
    page.Sheet().AttachVariablesList(edit);
    page.Sheet().PlaceVariablesList(click->globalPosition().toPoint());
    page.Sheet().ShowVariablesList();
    return false;
  }

  QWidget &edit;
  PostPage &page;
};

// Makes what was typed so far a step to undo: such a step ends where the cursor moves.
void EndTyping(QLineEdit &line) {
  // Moving the cursor would drop the selection, which the insertion is to replace.
  if (line.hasSelectedText()) return;
  const int place = line.cursorPosition();
  line.home(false);
  line.setCursorPosition(place);
}

}  // namespace

QString ShownText(std::string_view text) { return QString::fromStdString(text_Cp1252ToUtf8(text)).remove('\r'); }

std::string StoredText(const QString &text) {
  // The way back from ShownText: "A", LF, "B" grows from 3 bytes to 4. A CR already before the LF
  // would be doubled, so the text must have none.
  return text_Utf8ToCp1252(QString(text).replace('\n', "\r\n").toStdString());
}

QString TextOfEdit(const QWidget &edit) {
  const auto *box = qobject_cast<const QPlainTextEdit *>(&edit);
  return box ? box->toPlainText() : static_cast<const QLineEdit &>(edit).text();
}

void InsertIntoEdit(const QString &text, QWidget &edit) {
  if (auto *box = qobject_cast<QPlainTextEdit *>(&edit)) {
    QTextCursor step(box->document());
    step.beginEditBlock();
    box->insertPlainText(text);
    step.endEditBlock();
  } else {
    auto &line = static_cast<QLineEdit &>(edit);
    EndTyping(line);
    line.insert(text);
  }
}

QWidget &PostField::CreateEdit(ControlSite &site) {
  const auto onKey = [this, &site] {
    typed = true;
    site.Typed({});
  };
  if (lines > 1) {
    auto *box = new LinesEdit(lines);
    QObject::connect(box, &QPlainTextEdit::textChanged, onKey);
    widget = box;
  } else {
    auto *line = new QLineEdit;
    QObject::connect(line, &QLineEdit::textChanged, onKey);
    widget = line;
  }
  widget->setFont(ProgramFont());
  site.Register(id, *widget, &*member);
  return *widget;
}

void PostField::ShowText() {
  typed = false;
  const QString text = ShownText(*member);
  if (text == TextOfEdit(*widget)) return;  // the cursor stays, and so do the steps to undo
  // Otherwise textChanged would take this text for typing and report a change.
  const QSignalBlocker quiet(widget);
  widget->setProperty(lines > 1 ? "plainText" : "text", text);
  if (auto *line = qobject_cast<QLineEdit *>(widget)) line->setCursorPosition(0);
}

std::optional<Refusal> PostField::TakeText() {
  if (!typed) return std::nullopt;
  QString text = TextOfEdit(*widget);
  if (lines == 1) text.remove('\n').remove('\r');  // pasted
  std::string stored = StoredText(text);
  if (const std::optional<QString> objection = Objection(stored)) {
    // Asks only about the edit and its parents below the window, so a window that is disabled
    // itself does not count.
    if (widget->isEnabledTo(widget->window())) return Refusal{*objection, widget};
    ShowText();  // the user can't mend what is grey
    return std::nullopt;
  }
  *member = std::move(stored);
  typed = false;
  return std::nullopt;
}

QWidget *Code::Create(ControlSite &site) {
  QWidget &edit = CreateEdit(site);
  edit.setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  edit.setFixedWidth(Em(kCodeWidth));
  return &edit;
}

void Code::ShowText() {
  // The limit only grows: a text of 40 from the file raises 31 to 40, and it stays 40 when a
  // shorter one is shown later.
  limit = std::max(limit, (*member).size());
  PostField::ShowText();
}

std::optional<QString> Code::Objection(const std::string &text) const {
  // The stored text has one byte for each character, so size() counts characters.
  if (text.size() <= limit) return std::nullopt;
  return NumberedText(61716, "Please enter no more than %1 characters.").arg(limit);
}

QWidget *CVariableEdit::Create(ControlSite &site) {
  QWidget &edit = CreateEdit(site);
  edit.setMinimumWidth(Em(kFormatWidth));
  edit.setToolTip(tr("A right click lists the variables."));
  new VariableHook(edit, page);
  return &edit;
}

QWidget *Sample::Create(ControlSite &site) {
  QWidget &edit = CreateEdit(site);
  edit.setProperty("readOnly", true);
  QPalette palette = edit.palette();
  palette.setColor(QPalette::Base, kHoverColor);
  palette.setColor(QPalette::Text, kAccentColor.darker(130));
  edit.setPalette(palette);
  return &edit;
}

QWidget *Selector::Create(ControlSite &site) {
  widget = title.isEmpty() ? CreateDropDown() : CreateList();
  site.Register(id, *widget, &member);
  return widget;
}

QWidget *Selector::CreateList() {
  auto *list = new QTreeWidget;
  list->setHeaderLabel(title);
  list->setRootIsDecorated(false);
  for (const QString &text : items) list->addTopLevelItem(new QTreeWidgetItem({text}));
  // Room for the header and all rows, so that nothing scrolls: 24 pixels and 5 rows of 18 give
  // 114. The items must be there first, because sizeHintForRow measures one of them.
  const int rows = list->header()->sizeHint().height() + items.size() * list->sizeHintForRow(0);
  list->setFixedSize(Em(kListWidth), rows + Em(0.4));
  QObject::connect(list, &QTreeWidget::currentItemChanged, [this, list] { Choose(list->currentIndex().row()); });
  return list;
}

QWidget *Selector::CreateDropDown() {
  auto *combo = new QComboBox;
  combo->addItems(items);
  combo->setMaxVisibleItems(items.size());
  // Connected after the items are added, because that makes the first one current, which is no
  // choice of the user.
  QObject::connect(combo, &QComboBox::currentIndexChanged, [this](int index) { Choose(index); });
  return combo;
}

// Goes on to another choice. A text that is refused belongs to the old choice, which then stays.
void Selector::Choose(int index) {
  // ShowChoice sets off the same signals, and its index, equal to `member`, ends them here. A
  // negative index means that no item is current.
  if (index < 0 || index == member) return;
  // `member` still has the old choice here, so a text goes to where it was typed. Refresh must
  // come after the change and before the rebinding, which records the text then shown.
  if (page.UpdateData(true)) {
    member = index;
    page.Refresh();
    page.Sheet().RebindVariablesList();
  } else {
    // The reset waits until the control is done with the change it is reporting. With `widget` as
    // context, the call is dropped if the control is destroyed first.
    QTimer::singleShot(0, widget, [this] { ShowChoice(); });
  }
}

void Selector::ShowChoice() {
  if (auto *list = qobject_cast<QTreeWidget *>(widget)) {
    list->setCurrentItem(list->topLevelItem(member));
  } else {
    static_cast<QComboBox *>(widget)->setCurrentIndex(member);
  }
}
