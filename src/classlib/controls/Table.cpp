/*
 * Shows the page's rows in a flat QTreeWidget and keeps the index of the selected one in an int of
 * the page. ShowRows fills the list and remembers a copy of the rows, so that ShowChoice refills
 * it only when they differ. A selection by the user goes the other way, through site.Clicked into
 * the int. Create has to come first, since the other methods use the list it makes.
 */
#include "classlib/controls/Table.h"

#include <QHeaderView>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QTreeWidget>

#include "classlib/look/Look.h"

namespace {

class RuledCells : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

 private:
  QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override {
    // The height is the same for every cell, as setUniformRowHeights requires.
    return {QStyledItemDelegate::sizeHint(option, index).width() + Em(0.75), Em(1.3)};
  }

  void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override {
    constexpr QColor kRule{0, 0, 0, 28};
    // The cell is painted first, so that the rules also lie over a selection's background.
    QStyledItemDelegate::paint(painter, option, index);
    const QRect &cell = option.rect;
    painter->fillRect(cell.left(), cell.bottom(), cell.width(), 1, kRule);
    painter->fillRect(cell.right(), cell.top(), 1, cell.height(), kRule);
  }
};

class WholeWidthList : public QTreeWidget {
 public:
  // Columns wider than Em(60) together don't widen the list further.
  QSize sizeHint() const override { return {std::min(wantedWidth, Em(60)) + Em(1.2), Em(17)}; }
  int wantedWidth = 0;
};

}  // namespace

Table &Table::Selecting(int &row, Action then) {
  selected = &row;
  followUp = std::move(then);
  return *this;
}

Table &Table::OnDoubleClick(Action action) {
  onDoubleClick = std::move(action);
  return *this;
}

Table &Table::Background(QColor color) {
  background = color;
  return *this;
}

QWidget *Table::Create(ControlSite &site) {
  auto *wide = new WholeWidthList;
  list = wide;
  list->setRootIsDecorated(false);
  list->setUniformRowHeights(true);
  list->setAllColumnsShowFocus(true);
  list->setItemDelegate(new RuledCells(list));
  list->header()->setSectionsMovable(false);
  for (int i = 0; const TableColumn &column : columns) list->headerItem()->setText(i++, column.title);
  if (background.isValid()) {
    QPalette colors = list->palette();
    colors.setColor(QPalette::Base, background);
    list->setPalette(colors);
  }
  // A stretched last section would fill the view, and length() would then give the view's width
  // instead of what the columns need. So stretching waits until the width is taken.
  list->header()->setStretchLastSection(false);
  ShowRows();
  wide->wantedWidth = list->header()->length();
  list->header()->setStretchLastSection(true);
  site.Register(id, *list);
  if (selected) {
    QObject::connect(list, &QTreeWidget::itemSelectionChanged, [this, &site] {
      // With nothing selected, value(0) is null and the index is -1, which is then written to the
      // member.
      const int row = list->indexOfTopLevelItem(list->selectedItems().value(0));
      site.Clicked([&] { *selected = row; }, followUp);
    });
  }
  if (onDoubleClick) QObject::connect(list, &QTreeWidget::itemDoubleClicked, onDoubleClick);
  return list;
}

void Table::ShowRows() {
  shownRows = rows;
  // Clearing can change the selection. Create calls this before it connects the handler, and
  // ShowChoice with signals blocked, so a refill never overwrites the selected row.
  list->clear();
  for (const QStringList &row : rows) list->addTopLevelItem(new QTreeWidgetItem(row));
  for (int i = 0; const TableColumn &column : columns) {
    list->resizeColumnToContents(i);
    // With a least width of 167, contents of 120 give 167 and contents of 200 stay at 200.
    list->setColumnWidth(i, std::max(list->columnWidth(i), column.leastWidth));
    ++i;
  }
}

void Table::ShowChoice() {
  const QSignalBlocker quiet(list);
  if (rows != shownRows) ShowRows();
  // A row outside the list, such as -1, gives a null item, so no row becomes current.
  if (selected) list->setCurrentItem(list->topLevelItem(*selected));
}

QWidget *Table::Input() const { return list; }
