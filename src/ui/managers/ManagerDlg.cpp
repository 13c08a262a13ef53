/*
 * Shows records of the document as a grid and carries the user's clicks, renames and button
 * presses to a derived class. Refill asks that class for GetCount and GetRow and rebuilds the
 * cells. OnCell, OnRenamed and the button actions change the document, after which the grid is
 * filled again, so the cells are only a picture of it. RunManager does the first filling and runs
 * the dialog modally; a modeless dialog has to call Refill by itself.
 */
#include "ui/managers/ManagerDlg.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>

#include "classlib/Application.h"
#include "classlib/controls/ColorButton.h"
#include "classlib/forms/Form.h"
#include "classlib/help.h"
#include "classlib/look/Look.h"
#include "classlib/look/NameDelegate.h"
#include "classlib/look/icons.h"
#include "classlib/recordtext.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"

ManagerDlg::ManagerDlg(const QString &caption, int topic, int gridId, const QStringList &columns,
                       const QString &closeText)
    : QDialog(&CMainFrame::Get()) {
  setWindowTitle(caption);
  setProperty(kTopicProperty, topic);
  buttons.setIconSize(kButtonIconSize);
  grid.setProperty(kControlIdProperty, gridId);
  grid.setColumnCount(static_cast<int>(columns.size()));
  grid.setHorizontalHeaderLabels(columns);
  grid.setItemDelegate(new NameDelegate(&grid));
  grid.setSelectionBehavior(QAbstractItemView::SelectRows);
  grid.setSelectionMode(QAbstractItemView::ContiguousSelection);
  grid.setEditTriggers(QAbstractItemView::DoubleClicked | QAbstractItemView::EditKeyPressed);
  grid.setShowGrid(false);
  grid.setWordWrap(false);
  grid.verticalHeader()->hide();
  grid.verticalHeader()->setDefaultSectionSize(Em(1.5));
  QHeaderView &titles = *grid.horizontalHeader();
  titles.setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
  titles.setDefaultSectionSize(Em(4));
  titles.setHighlightSections(false);
  titles.setSectionsClickable(false);
  titles.setSectionResizeMode(0, QHeaderView::Stretch);
  UseQuietSelection(grid);
  grid.installEventFilter(this);
  // Column 0 is left alone, so that the first click of a double click doesn't replace the cell
  // about to be renamed.
  connect(&grid, &QTableWidget::cellClicked, this, [this](int entry, int column) {
    OnCell(entry, column);
    if (column > 0) Refill();
  });
  connect(&grid, &QTableWidget::itemChanged, this, [this](const QTableWidgetItem *cell) {
    OnRenamed(cell->row(), ToRecordText(cell->text()));
    QMetaObject::invokeMethod(
        this, [this] { Refill(); }, Qt::QueuedConnection);  // Qt is still at the cell
  });

  auto *close = new QPushButton(closeText);
  close->setProperty(kControlIdProperty, 1);
  close->setProperty(kAccentProperty, true);
  // Otherwise Return in the grid could press this button and close the window.
  close->setAutoDefault(false);
  connect(close, &QPushButton::clicked, this, &QDialog::accept);
  auto *column = new QVBoxLayout(this);
  column->addWidget(&buttons);
  column->addWidget(&grid);
  column->addWidget(close, 0, Qt::AlignRight);
  // One column gives a width of Em(14), five give Em(30).
  resize(Em(10 + 4.0 * columns.size()), Em(20));
}

void ManagerDlg::AddButton(int id, const QString &name, const Action &run) {
  QAction *action = buttons.addAction(FamilyIcon(id), name);
  buttons.widgetForAction(action)->setProperty(kControlIdProperty, id);
  connect(action, &QAction::triggered, this, [this, run] {
    grid.setFocus();  // ends a renaming
    run();
    Refill();
  });
}

void ManagerDlg::Refill() {
  // Setting a cell emits itemChanged, which would be taken for a rename and queue another Refill,
  // and so on without end.
  const QSignalBlocker notByUser(grid);
  grid.setRowCount(GetCount());
  for (int entry = 0; entry < grid.rowCount(); ++entry) {
    int column = 0;
    // The grid takes ownership of the new cell and deletes the one it replaces, so a pointer to a
    // cell doesn't outlive a Refill.
    for (QTableWidgetItem *cell : GetRow(entry)) grid.setItem(entry, column++, cell);
  }
}

QTableWidgetItem *ManagerDlg::TextCell(const QString &text) {
  auto *cell = new QTableWidgetItem(text);
  cell->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
  return cell;
}

QTableWidgetItem *ManagerDlg::NameCell(const std::string &name) {
  QTableWidgetItem *cell = TextCell(FromRecordText(name));
  cell->setFlags(cell->flags() | Qt::ItemIsEditable);
  return cell;
}

// Not checkable by the user: a click goes only through OnCell, and the mark follows the document
// at the next Refill.
QTableWidgetItem *ManagerDlg::CheckCell(bool checked) {
  QTableWidgetItem *cell = TextCell({});
  cell->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
  return cell;
}

QTableWidgetItem *ManagerDlg::ColorCell(RgbColor color) {
  QTableWidgetItem *cell = TextCell({});
  cell->setIcon(SwatchIcon({color.red, color.green, color.blue}));
  return cell;
}

bool ManagerDlg::ChooseColor(RgbColor &color, const QString &caption) {
  const std::optional<RgbColor> chosen = AskColor(color, caption, this);
  color = chosen.value_or(color);
  return chosen.has_value();
}

// The grid copies a cell's text by itself.
bool ManagerDlg::eventFilter(QObject *watched, QEvent *event) {
  QTableWidgetItem *cell = watched == &grid && event->type() == QEvent::KeyPress ? grid.currentItem() : nullptr;
  if (!cell) return QDialog::eventFilter(watched, event);
  const auto &key = *static_cast<QKeyEvent *>(event);
  // Of several lines only the first is pasted. setText then emits itemChanged, so a paste runs
  // through OnRenamed just as typing does.
  const QString pasted = key.matches(QKeySequence::Paste) ? QApplication::clipboard()->text().section('\n', 0, 0) : "";
  if (!pasted.isEmpty() && cell->flags().testFlag(Qt::ItemIsEditable)) cell->setText(pasted);
  if (key.matches(QKeySequence::Cut)) QApplication::clipboard()->setText(cell->text());
  // Comes last, because the Refill that follows a click beyond column 0 deletes the cell.
  if (key.key() == Qt::Key_Space) Q_EMIT grid.cellClicked(cell->row(), cell->column());
  return false;
}

void RunManager(ManagerDlg &&dialog) {
  new QShortcut(QKeySequence::HelpContents, &dialog, [&dialog] {  // a modeless one is served by the frame's own key
    ShowHelp(Application::Get().GetHelpFilePath(), dialog.property(kTopicProperty).toString());
  });
  {
    // The pause ends with this block, before the last repaint, so the views are drawn under the
    // restored mode.
    const StockMode::Pause usersVisibility(Doc().stockMode);
    // Not done by the base constructor, where the derived class's GetCount and GetRow can't be
    // reached yet.
    dialog.Refill();
    dialog.exec();
  }
  Doc().UpdateAllViews(HintRepaint);
}
