// The rows of trees, lists and grids.
#include <QHeaderView>
#include <QListView>
#include <QRegularExpression>
#include <QTableView>
#include <QTreeView>

#include "classlib/forms/Form.h"
#include "drive/targets.h"

namespace {

struct FoundRow {
  QAbstractItemView *view;
  QModelIndex row;
};

// A tree numbers its rows below each parent, so only there the parent is needed. In any other kind
// of view no row counts as hidden.
bool IsHidden(const QAbstractItemView &view, int row, const QModelIndex &parent) {
  if (auto *tree = qobject_cast<const QTreeView *>(&view)) return tree->isRowHidden(row, parent);
  if (auto *grid = qobject_cast<const QTableView *>(&view)) return grid->isRowHidden(row);
  auto *list = qobject_cast<const QListView *>(&view);
  return list && list->isRowHidden(row);
}

// Adds the rows from top to bottom as the view shows them, children right behind their parent.
// Only trees are descended into, and a hidden row is left out with all below it.
void CollectRows(QAbstractItemView &view, const QModelIndex &parent, bool collapsedToo, QModelIndexList &rows) {
  QAbstractItemModel &model = *view.model();
  const auto *tree = qobject_cast<QTreeView *>(&view);
  for (int i = 0; i < model.rowCount(parent); ++i) {
    if (IsHidden(view, i, parent)) continue;
    const QModelIndex row = model.index(i, 0, parent);
    rows << row;
    if (tree && (collapsedToo || tree->isExpanded(row))) CollectRows(view, row, collapsedToo, rows);
  }
}

// `names` end with the row's own; "#2" is the second below its parent.
bool Fits(const QAbstractItemView &view, QModelIndex row, QStringList names) {
  // Goes up from the row while it takes names from the end, so "Holes > Drill" fits a row Drill
  // directly below Holes, however deep Holes lies. Names left over at the top mean that the path
  // is too long.
  for (; !names.isEmpty() && row.isValid(); row = row.parent()) {
    const QString name = names.takeLast().trimmed();
    const QStringList cells = CellTexts(view, row);
    const auto first = std::ranges::find_if(cells, [](const QString &text) { return !text.isEmpty(); });
    // The number counts the model's rows, hidden ones too. Otherwise the first cell with a text
    // decides, as the leading columns may be empty.
    if (name != '#' + QString::number(row.row() + 1) && (first == cells.end() || !Reads(*first, name))) return false;
  }
  return names.isEmpty();
}

QList<FoundRow> RowsNamed(const QList<QAbstractItemView *> &views, const QString &path) {
  QList<FoundRow> found;
  // "#5" alone is the fifth row on view, without those in collapsed branches. "#2 > Drill" is no
  // number, gives 0 and goes by names, which also finds collapsed rows.
  const int number = path.startsWith('#') ? path.mid(1).toInt() : 0;
  for (QAbstractItemView *view : views) {
    const QModelIndexList rows = RowsOf(*view, number == 0);
    for (int i = 0; i < rows.size(); ++i) {
      if (number > 0 ? i + 1 == number : Fits(*view, rows[i], path.split(" > "))) found << FoundRow{view, rows[i]};
    }
  }
  return found;
}

// On the text, or on the check box of a cell that has nothing else.
QPoint PointOf(const QAbstractItemView &view, const QModelIndex &cell) {
  const QRect box = view.visualRect(cell) & view.viewport()->rect();
  const bool onlyCheck = cell.data(Qt::CheckStateRole).isValid() && cell.data().toString().isEmpty();
  // In a cell 300 wide and 20 high this is 40 from the left, or 10 for a lone check box; in one
  // only 30 wide it is the middle, 15. Far to the right of a short text there might be nothing to
  // hit.
  return {box.left() + std::min(box.width() / 2, onlyCheck ? box.height() / 2 : 2 * box.height()), box.center().y()};
}

void PrintRows(StepWords &words) {
  QAbstractItemView &view = *Only(ItemViews(words.AtEnd() ? std::nullopt : std::optional(words.TakeInt())), "list");
  for (const QModelIndex &row : RowsOf(view, false)) {
    QString indent;
    // Counts up to the view's root, which may itself be a row of the model, and indents by two
    // spaces for each level.
    for (QModelIndex above = row.parent(); above != view.rootIndex(); above = above.parent()) indent += "  ";
    const bool chosen = view.selectionModel()->rowIntersectsSelection(row.row(), row.parent());
    Print("row " + indent + CellTexts(view, row).join(" | ") + Marks(chosen));
  }
}

void PrintMarks(StepWords &) {
  for (const QModelIndex &row : RowsOf(*Only(ItemViews(), "list"), false)) {
    const QString meaning = row.data(Qt::ToolTipRole).toString();
    Print("mark " + row.data().toString() + ": " + (meaning.isEmpty() ? "none" : meaning));
  }
}

const ReadOut kMarks{"marks", PrintMarks};
const ReadOut kRows{"rows", PrintRows};

}  // namespace

QList<QAbstractItemView *> ItemViews(std::optional<int> id) {
  QList<QAbstractItemView *> views = InView<QAbstractItemView>();
  views.removeIf([&](QAbstractItemView *view) {
    // A header is an item view too, but has no rows of its own to offer. Views without a model
    // must go because RowsOf uses the model unasked.
    return qobject_cast<QHeaderView *>(view) || !view->model() || (id && view->property(kControlIdProperty) != *id);
  });
  return views;
}

QModelIndexList RowsOf(QAbstractItemView &view, bool collapsedToo) {
  QModelIndexList rows;
  CollectRows(view, view.rootIndex(), collapsedToo, rows);
  return rows;
}

// A check box without a text reads "x" when it is checked.
QStringList CellTexts(const QAbstractItemView &view, const QModelIndex &row) {
  QStringList texts;
  // A list shows a single column even when its model has more.
  const int columns = qobject_cast<const QListView *>(&view) ? 1 : row.model()->columnCount(row.parent());
  for (int column = 0; column < columns; ++column) {
    const QModelIndex cell = row.siblingAtColumn(column);
    const QString text = cell.data().toString();
    // Without a check state the variant reads as 0, which is Unchecked, so the text stays empty;
    // so it does for a partly checked box.
    texts << (text.isEmpty() && cell.data(Qt::CheckStateRole).toInt() == Qt::Checked ? "x" : text);
  }
  return texts;
}

Target FindRow(const QString &text) {
  // An optional list id, the path and an optional cell: "12: Holes > Drill | 3" gives 12, "Holes >
  // Drill" and 3. The colon needs a space behind it, so "10:30" is still a name.
  static const QRegularExpression form("^\\s*(?:(\\d+):\\s)?(.*?)(?:\\s*\\|\\s*(\\d+))?\\s*$");
  const QRegularExpressionMatch parts = form.match(text);
  const std::optional<int> id = parts.hasCaptured(1) ? std::optional(parts.captured(1).toInt()) : std::nullopt;
  const auto [view, row] = Only(RowsNamed(ItemViews(id), parts.captured(2).trimmed()), "row");
  // Cells count from 1 in a script. "| 0" asks for column -1 and, like a number that is too high,
  // gives an invalid index, which the next line reports.
  const QModelIndex cell = row.siblingAtColumn(parts.hasCaptured(3) ? parts.captured(3).toInt() - 1 : 0);
  Require(cell.isValid(), "the row has no such cell");
  Require(view->isEnabled(), "the list is disabled");
  // Must come before PointOf, which measures the cell where it now stands and cuts it to the
  // visible part.
  view->scrollTo(cell);  // which expands its parents
  return {view->viewport(), PointOf(*view, cell), cell};
}
