/*
 * Shows a toolpath listing as a table of three columns and turns its keys into callbacks. The
 * model keeps only a row count and asks the listing for a row's texts when Qt wants them. After a
 * change to the listing, Refill must run so that the count agrees with it again.
 */
#include "ui/editor/MotionList.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QScrollBar>

#include "CmdTargets/operations/editor/ToolpathListing.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"
#include "classlib/recordtext.h"

class MotionList::Rows : public QAbstractTableModel {
 public:
  enum Column { kNumber, kMajorWord, kMinorWords, kColumns };

  Rows(const ToolpathListing &shown, QObject *parent) : QAbstractTableModel(parent), listing(shown) {}

  void Reset() {
    // The count changes only between these two calls, so the view never sees it change
    // unannounced.
    beginResetModel();
    count = listing.GetRowCount();
    endResetModel();
  }

  // A table's cells have no children, so a valid parent has no rows.
  int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : count; }
  int columnCount(const QModelIndex &) const override { return kColumns; }

  QVariant data(const QModelIndex &index, int role) const override {
    if (role == Qt::ForegroundRole && index.column() == kNumber) return kQuietTextColor;
    // Other roles leave before the listing has to make a row. Only the last column gives its text
    // as a tooltip too.
    if (role != Qt::DisplayRole && (role != Qt::ToolTipRole || index.column() != kMinorWords)) return {};
    const ListingRow row = listing.GetRow(index.row());
    if (index.column() == kNumber) return QString::number(row.number);
    return FromRecordText(index.column() == kMajorWord ? row.majorWord : row.minorWords);
  }

  QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
    if (role != Qt::DisplayRole || orientation != Qt::Horizontal) return {};
    if (section == kNumber) return "#";
    return section == kMajorWord ? NumberedText(62140, "Major Word") : NumberedText(62141, "Minor Word");
  }

 private:
  const ToolpathListing &listing;
  int count = 0;
};

MotionList::MotionList(const ToolpathListing &listing) : rows(new Rows(listing, this)) {
  setProperty(kControlIdProperty, 1000);
  verticalScrollBar()->setProperty(kControlIdProperty, 1002);
  setSelectionBehavior(SelectRows);
  setSelectionMode(SingleSelection);
  setTabKeyNavigation(false);
  setWordWrap(false);
  verticalHeader()->hide();
  verticalHeader()->setMinimumSectionSize(Em(1.25));
  verticalHeader()->setDefaultSectionSize(Em(1.25));
  horizontalHeader()->setStretchLastSection(true);
  horizontalHeader()->setHighlightSections(false);
  horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
  setModel(rows);
  setColumnWidth(Rows::kMajorWord, horizontalHeader()->sectionSizeHint(Rows::kMajorWord));
}

void MotionList::Refill() {
  const QScopedValueRollback quiet(filling, true);
  // Both are read first, because the reset drops the current index.
  const int row = GetSelectedRow(), top = verticalScrollBar()->value();
  rows->Reset();
  setColumnWidth(Rows::kNumber, fontMetrics().horizontalAdvance(QString::number(rows->rowCount())) + Em(1));
  // Fits the scroll bar's range to the new rows; otherwise the old position could be cut to the
  // old range.
  updateGeometries();
  SelectRow(row);
  // SelectRow may have scrolled, so the position is put back after it.
  verticalScrollBar()->setValue(top);
}

void MotionList::SelectRow(int row, ScrollHint where) {
  // In a list of 10 rows, row 12 becomes 9 and -1 becomes 0. With no rows the upper limit is -1,
  // which gives an invalid index and no selection.
  const QModelIndex index = rows->index(std::min(std::max(row, 0), rows->rowCount() - 1), 0);
  setCurrentIndex(index);
  scrollTo(index, where);
}

void MotionList::currentChanged(const QModelIndex &current, const QModelIndex &previous) {
  QTableView::currentChanged(current, previous);
  if (!filling && current.isValid()) onSelected(current.row());
}

// Both event and keyPressEvent ask this, so the keys claimed from the shortcuts are the keys acted
// on. Null means the key is not the list's own.
const std::function<void(int)> *MotionList::ActionOf(const QKeyEvent &key) const {
  if (key.matches(QKeySequence::Cut) || key.key() == Qt::Key_Delete) return &onCut;
  if (key.matches(QKeySequence::Copy)) return &onCopy;
  return key.matches(QKeySequence::Paste) ? &onPaste : nullptr;
}

// The frame has the same keys for curves and surfaces.
bool MotionList::event(QEvent *event) {
  if (event->type() != QEvent::ShortcutOverride || !ActionOf(*static_cast<QKeyEvent *>(event)))
    return QTableView::event(event);
  // Accepting the override makes Qt send the key here as an ordinary key press instead of firing
  // the shortcut.
  event->accept();
  return true;
}

void MotionList::keyPressEvent(QKeyEvent *event) {
  if (const auto *action = ActionOf(*event)) return (*action)(GetSelectedRow());
  if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) QTableView::keyPressEvent(event);
}
