#include "ui/bars/CCommandLineDlg.h"

#include <QKeyEvent>
#include <QScrollBar>
#include <QVBoxLayout>

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/host/appsup.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"

namespace {

constexpr int kLongestLine = 1023;

KeyRecord RecordOf(const QKeyEvent &key) {
  switch (key.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: return {KeyRecord::kEnter, key.count()};
    case Qt::Key_Shift: return {KeyRecord::kShift, key.count()};
    case Qt::Key_Control: return {KeyRecord::kControl, key.count()};
    case Qt::Key_Escape: return {KeyRecord::kEscape, key.count()};
    case Qt::Key_Delete: return {KeyRecord::kDelete, key.count()};
    default: return {0, key.count()};
  }
}

// A text that the user has not typed is a result. It is there to be read and copied, and holds no key back.
bool TakesEditingKeys(const QLineEdit &field) {
  return !field.text().isEmpty() && (field.isModified() || field.hasSelectedText());
}

}  // namespace

CCommandLineDlg::CCommandLineDlg(PartModel &model) : part(model) {
  history.setProperty(kControlIdProperty, kHistoryId);
  history.setReadOnly(true);
  history.setUndoRedoEnabled(false);
  history.setFrameShape(QFrame::NoFrame);
  history.setFocusPolicy(Qt::ClickFocus);
  history.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
  history.setMinimumHeight(1);
  history.document()->setDocumentMargin(1);
  history.viewport()->setBackgroundRole(QPalette::Window);
  input.setProperty(kControlIdProperty, kInputId);
  input.setMaxLength(kLongestLine);
  input.setPlaceholderText(tr("Command input"));
  input.installEventFilter(this);
  auto *column = new QVBoxLayout(this);
  column->setContentsMargins(0, Em(0.1), 0, 0);
  column->setSpacing(Em(0.1));
  column->addWidget(&history, 1);
  column->addWidget(&input);
}

QSize CCommandLineDlg::sizeHint() const { return {Em(30), Em(2.2) + 4 + input.sizeHint().height()}; }

// Beside one or two lines a scroll bar would only take their room; the wheel turns to the older ones.
void CCommandLineDlg::resizeEvent(QResizeEvent *) {
  history.setVerticalScrollBarPolicy(height() > 2 * sizeHint().height() ? Qt::ScrollBarAsNeeded
                                                                        : Qt::ScrollBarAlwaysOff);
}

void CCommandLineDlg::AddHistoryLine(const QString &line) {
  if (line.isEmpty()) return;
  lastSaid = line;
  interrupted.clear();
  Append(line);
}

void CCommandLineDlg::Interrupt(const QString &prompt) {
  const QString before = lastSaid;
  AddHistoryLine(prompt);
  interrupted = before;
}

void CCommandLineDlg::Append(const QString &line) {
  if (line.isEmpty() || line == lastLine) return;
  lastLine = line;
  history.appendPlainText(line);
  history.verticalScrollBar()->setValue(history.verticalScrollBar()->maximum());
}

bool CCommandLineDlg::TakeFocus() {
  if (input.isVisible()) input.setFocus();
  return input.isVisible();
}

// During a computation the line waits in the field.
void CCommandLineDlg::OnEnter() {
  if (appsup_IsBusy()) return;
  const QString line = input.text();
  Append(line);
  input.clear();
  typed = line.isEmpty() ? TypedValues{} : ParseInput(line, inputMode);
  onLine(line.isEmpty());
}

bool CCommandLineDlg::eventFilter(QObject *, QEvent *event) {
  switch (event->type()) {
    case QEvent::ShortcutOverride: return !TakesEditingKeys(input);  // not accepted, so the frame's key acts
    case QEvent::KeyPress: return OnKeyDown(*static_cast<QKeyEvent *>(event));
    case QEvent::KeyRelease: part.UpdateAllViews(HintKeyUp, RecordOf(*static_cast<QKeyEvent *>(event))); return false;
    case QEvent::Wheel:
      part.UpdateAllViews(HintWheel, static_cast<QWheelEvent *>(event)->angleDelta().y());
      return true;
    default: return false;
  }
}

// True when the field is not to see the key. Delete in a text takes a character, and not the selected geometry too.
bool CCommandLineDlg::OnKeyDown(const QKeyEvent &key) {
  const KeyRecord record = RecordOf(key);
  const bool types = !key.text().isEmpty() && key.text().front().isPrint();
  if (types && !TakesEditingKeys(input)) input.clear();
  const bool hasText = !input.text().isEmpty();
  if (record.code == KeyRecord::kEnter && (hasText || commandWaits())) {
    OnEnter();
  } else if (record.code != KeyRecord::kDelete || !TakesEditingKeys(input)) {
    part.UpdateAllViews(HintKeyDown, record);
  }
  return record.code == KeyRecord::kEnter;
}
