/*
 * Serves the described rows to Qt's tree view. Each index carries a pointer to its TreeRow, so
 * finding parents, children and data needs no search. Replace swaps in a whole new tree and links
 * it; TakeLooks only refreshes texts, icons and marks in place, which is possible when HasShapeOf
 * has found the same keys in the same order.
 */
#include "ui/browser/TreeModel.h"

#include <algorithm>

#include "classlib/look/Look.h"

namespace {

bool SameShape(const TreeRows &a, const TreeRows &b) {
  return std::ranges::equal(
      a, b, [](const TreeRow &x, const TreeRow &y) { return x.Key() == y.Key() && SameShape(x.children, y.children); });
}

// Both trees must have the same shape, as `from` is read at the positions of `to`. `renamable` and
// `open` are not carried over.
void MoveLooks(TreeRows &from, TreeRows &to) {
  for (std::size_t i = 0; i < to.size(); ++i) {
    to[i].text = std::move(from[i].text);
    to[i].icon = from[i].icon;
    to[i].mark = from[i].mark;
    to[i].selectable = from[i].selectable;
    MoveLooks(from[i].children, to[i].children);
  }
}

QVariant MeaningOf(IconMark mark) {
  switch (mark) {
    case IconMark::Pending: return QObject::tr("Not simulated yet");
    case IconMark::Outdated: return QObject::tr("Out of date");
    case IconMark::Done: return QObject::tr("Simulated");
    case IconMark::Clashed: return QObject::tr("Simulated, with clashes");
    default: return {};
  }
}

}  // namespace

bool TreeModel::HasShapeOf(const TreeRows &other) const { return SameShape(rows, other); }

void TreeModel::TakeLooks(TreeRows other) { MoveLooks(other, rows); }

void TreeModel::Replace(TreeRows other) {
  beginResetModel();
  // The old rows now live in `other` until the function returns, which is after endResetModel.
  rows.swap(other);  // Qt may still look at the old ones
  all.clear();
  Link(rows, nullptr);
  endResetModel();
}

// Numbers the rows depth first: for A with a child A1, followed by B, `order` is 0, 1, 2 and
// `place` is 0, 0, 1. The pointers hold only while no vector of rows grows or moves, so linking
// has to follow the swap.
void TreeModel::Link(TreeRows &siblings, const TreeRow *above) {
  for (TreeRow &row : siblings) {
    row.parent = above;
    row.place = static_cast<int>(&row - siblings.data());
    row.order = static_cast<int>(all.size());
    all.push_back(&row);
    Link(row.children, &row);
  }
}

// If two rows have the same key, the upper one is found.
const TreeRow *TreeModel::Find(RowKey key) const {
  const auto found = std::ranges::find(all, key, &TreeRow::Key);
  return found == all.end() ? nullptr : *found;
}

QModelIndex TreeModel::index(int row, int column, const QModelIndex &above) const {
  const TreeRows &siblings = RowsBelow(above);
  return column == 0 && row >= 0 && row < std::ssize(siblings) ? IndexOf(&siblings[row]) : QModelIndex();
}

QModelIndex TreeModel::parent(const QModelIndex &child) const {
  // A row of the top level has no parent row, for which IndexOf gives the invalid index that Qt
  // expects there.
  return child.isValid() ? IndexOf(RowAt(child)->parent) : QModelIndex();
}

int TreeModel::rowCount(const QModelIndex &above) const { return static_cast<int>(RowsBelow(above).size()); }

Qt::ItemFlags TreeModel::flags(const QModelIndex &at) const {
  if (!at.isValid()) return {};
  Qt::ItemFlags given = Qt::ItemIsEnabled;
  return given.setFlag(Qt::ItemIsSelectable, RowAt(at)->selectable).setFlag(Qt::ItemIsEditable, RowAt(at)->renamable);
}

QVariant TreeModel::data(const QModelIndex &at, int role) const {
  if (!at.isValid()) return {};
  const TreeRow &row = *RowAt(at);
  switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole: return row.text;
    case Qt::DecorationRole: return FamilyIcon(row.icon, row.mark);
    case Qt::ToolTipRole: return MeaningOf(row.mark);
    case Qt::ForegroundRole: return row.selectable ? QVariant() : QVariant(kDisabledTextColor);
    default: return {};
  }
}

bool TreeModel::setData(const QModelIndex &at, const QVariant &value, int) {
  // The row's text stays as it is; a new name shows once the rows are described again and taken
  // over. `onRenamed` must be set, since calling an empty std::function throws.
  onRenamed(RowAt(at)->Key(), value.toString());
  return true;
}
